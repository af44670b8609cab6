// Hills. Vertex colours: r is how much of this surface shows over that of the hill before,
// g falls to 0 in deep mud, alpha is occlusion.
//
// Hills fill half of the picture and bend gently, so they are lit at their corners and not
// at each pixel.
#include "SceneVertex"
#include "Ambient"
#include "Tone"
uniform mat4 _World2ProjectedShadowCamera;
uniform float _ProjectedShadowOrthographicSize;
out vec3 vShade, vLit, vFar;
out vec2 vShadow;
out float vTop;
void main() {
    Stand(aPlace, aNormal);
    vec3 n = normalize(vNormal);
    float tone = aPaint.a * mix(0.72, 1.0, aPaint.g);
    vec3 soft = Ambient(n) + OtherSuns(n);
    vShade = Exposure(soft * tone);
    vLit = Exposure((soft + uSun[0].rgb * max(dot(n, uSunDirection[0].xyz), 0.0)) * tone);
    vFar = ToScreen(uHorizon.rgb);
    vShadow = (_World2ProjectedShadowCamera * vec4(vPlace, 1.0)).xy * _ProjectedShadowOrthographicSize;
    vTop = aPaint.r;
}
