// As Ground, where the hill before has another surface, which shows here at first.
RenderType = Opaque   Queue = 2000   Vertex = Ground

--- pass 0
#include "Ground"
uniform sampler2D _MainTex, _BlendTex;
in float vTop;
void main() { oColour = Lit(mix(texture(_BlendTex, vUv).rgb, texture(_MainTex, vUv).rgb, vTop)); }
