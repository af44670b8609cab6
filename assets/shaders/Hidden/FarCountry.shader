// The blurred far country behind all that is near: a sky. Its picture may be a few frames old, and
// moves along as if all of it stood 450 m away.
Cull = None   DepthWrite = Off

--- vertex
#include "Frame"
uniform mat4 _FinalBlurView;  // of the camera that drew it
out vec3 vSeen;
void main() {
    vec2 place = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
    vec3 sight = vec3((place + uLens.zw) * uLens.xy, -1.0) * mat3(uToCamera);
    vSeen = (_FinalBlurView * vec4(uEye.xyz + 450.0 * sight, 1.0)).xyw;
    gl_Position = vec4(place, 1.0, 1.0);
}

--- pass 0
uniform sampler2D _FinalBlur;
in vec3 vSeen;
out vec4 oColour;
void main() { oColour = vec4(texture(_FinalBlur, vSeen.xy / vSeen.z * 0.5 + 0.5).rgb, 1.0); }
