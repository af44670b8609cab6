// Hills. The picture holds the top (upper four fifths, far edge first) and the
// front below it. Vertex colours: r is how much of this surface shows over that
// of the hill before, g falls to 0 in deep mud, alpha is occlusion.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Light"
#include "Shadow"
uniform sampler2D _MainTex, _BlendTex;
void main() {
    vec3 paint = FromScreen(mix(texture(_BlendTex, vUv).rgb, texture(_MainTex, vUv).rgb, vPaint.r));
    paint *= vPaint.a * mix(0.72, 1.0, vPaint.g);
    vec3 n = normalize(vNormal);
    vec3 sun = uSun[0].rgb * max(dot(n, uSunDirection[0].xyz), 0.0) * Sunlight(vPlace);
    oColour = Solid(paint * (Ambient(n) + sun + OtherSuns(n)));
}
