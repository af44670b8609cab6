#include "SceneVertex"
void main() {
    Stand(aPlace, aNormal);
    vUv = aPlace.xy * 0.5;  // a paint job lies on the sides, 2 m wide
}
