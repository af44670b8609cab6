// A coin of a truck, turning. It paints the whole element, whose second texture coordinates it wants.
Vertex = Flat   Blend = Alpha   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform vec4 _Color;         // the truck's
uniform float _FrameOffset;  // parts of a turn by which it is ahead of others
uniform float _Turns;
in vec4 vPaint;
in vec2 vUv2;
out vec4 oColour;

float Star(vec2 at) {  // below 0 inside, with a radius of 1
    float sector = 6.2832 / 5.0, angle = mod(atan(at.x, at.y) + sector * 0.5, sector) - sector * 0.5;
    vec2 tip = length(at) * vec2(cos(angle), abs(sin(angle)));
    return dot(tip - vec2(1.0, 0.0), normalize(vec2(0.31, 0.95)));
}

void main() {
    const float thickness = 0.14;
    float turn = 6.2832 * (_Turns + _FrameOffset);
    float wide = max(abs(cos(turn)), 0.001), deep = thickness * abs(sin(turn));
    vec2 at = (vUv2 * 2.0 - 1.0) * 1.04;
    float whole = length(vec2(max(abs(at.x) - deep, 0.0) / wide, at.y));
    vec2 face = vec2((at.x - deep * sign(sin(2.0 * turn))) / wide, at.y);
    float rim = length(face), soft = 2.0 * fwidth(at.y), softX = soft / wide;

    vec3 paint = vec3(0.84, 0.58, 0.05);                                                       // its edge
    paint = mix(paint, vec3(1.0, 0.82, 0.18), smoothstep(0.94, 0.94 - softX, rim));            // lemon
    float disc = smoothstep(0.7, 0.7 - softX, rim);
    paint = mix(paint, _Color.rgb, disc);
    paint = mix(paint, vec3(1.0), disc * smoothstep(softX, 0.0, Star(face / 0.56)));  // never beyond the disc
    paint = mix(paint, vec3(0.133, 0.192, 0.353), smoothstep(0.9 - soft, 0.9, whole));         // navy around it
    oColour = vec4(paint, smoothstep(1.0, 1.0 - soft, whole)) * vPaint;
}
