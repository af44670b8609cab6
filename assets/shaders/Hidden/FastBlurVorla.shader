// Blurs a picture in steps, and lays the blurred far over the sharp near.
// 0 halves; 1 and 2 blur upwards and sideways; 3 and 4 likewise with fewer
// looks; 5 mixes by the depth that opaque things left in alpha.
Vertex = Screen   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
in vec2 vUv;
out vec4 oColour;
void main() {
    vec2 step = 0.5 / vec2(textureSize(_MainTex, 0));
    oColour = 0.25 * (texture(_MainTex, vUv + step) + texture(_MainTex, vUv - step) +
                      texture(_MainTex, vUv + vec2(step.x, -step.y)) + texture(_MainTex, vUv - vec2(step.x, -step.y)));
}

--- pass 1
#include "Blur"
void main() { oColour = Blur7(vec2(0.0, _Parameter.x)); }

--- pass 2
#include "Blur"
void main() { oColour = Blur7(vec2(_Parameter.x, 0.0)); }

--- pass 3
#include "Blur"
void main() { oColour = Blur5(vec2(0.0, _Parameter.x)); }

--- pass 4
#include "Blur"
void main() { oColour = Blur5(vec2(_Parameter.x, 0.0)); }

--- pass 5
uniform sampler2D _MainTex, _FinalBlur;
in vec2 vUv;
out vec4 oColour;
void main() {
    vec4 sharp = texture(_MainTex, vUv);
    oColour = vec4(mix(sharp.rgb, texture(_FinalBlur, vUv).rgb, sharp.a), 1.0);
}
