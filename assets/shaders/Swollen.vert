// A little fatter than the mesh is: what shows of it behind the mesh is an outline.
#include "SceneVertex"
void main() {
    Stand(aPlace + aNormal * 0.035, aNormal);
    gl_Position.z += 0.0004 * gl_Position.w;  // some centimetres back, or corners pierce the skin
}
