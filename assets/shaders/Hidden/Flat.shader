// Pictures and letters of the interface, in the colours of the screen.
Vertex = Flat   Blend = Alpha   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv) * vPaint; }

--- pass 1 ColourWrite=Off
// The shape of a mask.
uniform sampler2D _MainTex;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() {
    if (texture(_MainTex, vUv).a * vPaint.a < 0.5) discard;
    oColour = vec4(1.0);
}
