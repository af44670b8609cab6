// What hills look like in the light that their corners have.
#include "Finish"
#include "Shadow"
in vec3 vShade, vLit, vFar;
in vec2 vShadow, vUv;

vec4 Lit(vec3 paint) {
    return vec4(mix(Exposed(paint, mix(vShade, vLit, SunlightAt(vShadow))), vFar, HowHazy()), HowFar());
}
