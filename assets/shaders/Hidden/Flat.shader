// Pictures and letters of the interface, in the colours of the screen.
Vertex = Flat   Blend = Alpha   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv) * vPaint; }

--- pass 1 ColourWrite=Off
// The shape of a mask. Where a pixel has several samples, alpha says how many of them it covers.
uniform sampler2D _MainTex;
uniform float _LeastCover;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() {
    oColour = vec4(texture(_MainTex, vUv).a * vPaint.a);
    if (oColour.a < _LeastCover) discard;
}
