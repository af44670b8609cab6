// The interface: pixels of the screen, or whatever view its canvas has.
uniform mat4 _FlatView;
layout(location = 0) in vec3 aPlace;
layout(location = 2) in vec4 aPaint;
layout(location = 3) in vec2 aUv;
layout(location = 4) in vec2 aUv2;
out vec4 vPaint;
out vec2 vUv;
out vec2 vUv2;
void main() {
    vPaint = aPaint;
    vUv = aUv;
    vUv2 = aUv2;
    gl_Position = _FlatView * vec4(aPlace, 1.0);
}
