// Behind everything: one triangle at the far plane, with the direction of sight.
#include "Frame"
out vec3 vSight;
void main() {
    vec2 place = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
    vec3 inCamera = vec3((place + uLens.zw) * uLens.xy, -1.0);
    vSight = inCamera * mat3(uToCamera);
    gl_Position = vec4(place, 1.0, 1.0);
}
