// Hills. The picture holds the top (upper half, far edge first) and the front below it.
RenderType = Opaque   Queue = 2000   Vertex = Ground

--- pass 0
#include "Ground"
uniform sampler2D _MainTex;
void main() { oColour = Lit(texture(_MainTex, vUv).rgb); }
