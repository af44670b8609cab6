// Sea, plain or ice to the horizon: flat, matt and half of the picture, so its
// light is worked out at its corners.
RenderType = Opaque   Queue = 2000

--- vertex
#include "SceneVertex"
#include "Ambient"
out vec3 vLight;
void main() {
    Stand(aPlace, aNormal);
    vec3 n = normalize(vNormal);
    vLight = vPaint.rgb * (Ambient(n) + OtherSuns(n) + uSun[0].rgb * max(dot(n, uSunDirection[0].xyz), 0.0));
}

--- pass 0
#include "Finish"
in vec3 vLight;
void main() { oColour = Solid(vLight); }
