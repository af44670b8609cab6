// As Flat, for pictures that a camera drew: a truck before a screen, say. Their
// colours are multiplied by their alpha, or smooth edges would get dark rims.
Vertex = Flat   Blend = Premultiplied   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv) * vec4(vPaint.rgb * vPaint.a, vPaint.a); }
