// Hills. The picture holds the top (upper four fifths, far edge first) and the
// front below it. Vertex colours: r is how much of this surface shows over that
// of the hill before, g falls to 0 in deep mud, alpha is occlusion.
//
// Hills fill half of the picture and bend gently, so they are lit at their
// corners and not at each pixel.
RenderType = Opaque   Queue = 2000

--- vertex
#include "SceneVertex"
#include "Ambient"
uniform mat4 _World2ProjectedShadowCamera;
uniform float _ProjectedShadowOrthographicSize;
out vec3 vSoft, vSun;
out vec2 vShadow, vTone;
void main() {
    Stand(aPlace, aNormal);
    vec3 n = normalize(vNormal);
    vSoft = Ambient(n) + OtherSuns(n);
    vSun = uSun[0].rgb * max(dot(n, uSunDirection[0].xyz), 0.0);
    vShadow = (_World2ProjectedShadowCamera * vec4(vPlace, 1.0)).xy * _ProjectedShadowOrthographicSize;
    vTone = vec2(aPaint.r, aPaint.a * mix(0.72, 1.0, aPaint.g));
}

--- pass 0
#include "Finish"
#include "Shadow"
uniform sampler2D _MainTex, _BlendTex;
in vec3 vSoft, vSun;
in vec2 vShadow, vTone, vUv;
void main() {
    vec3 paint = FromScreen(mix(texture(_BlendTex, vUv).rgb, texture(_MainTex, vUv).rgb, vTone.x)) * vTone.y;
    oColour = Solid(paint * (vSoft + vSun * SunlightAt(vShadow)));
}
