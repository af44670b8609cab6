#include "SceneVertex"
void main() {
    Stand(aPlace, aNormal);
    // A paint job, 2 m wide, lies on the near side and bends over the top, which starts 0.6 m in front of the middle.
    vUv = vec2(aPlace.x, aPlace.y + aPlace.z + 0.6) * 0.5;
}
