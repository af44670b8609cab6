// A tank's belt, whose lower run follows the five road wheels: they stand
// 0.75 m apart, the first one 1.5 m ahead, and have moved up by so many metres.
#include "SceneVertex"
uniform float _Suspension1, _Suspension2, _Suspension3, _Suspension4, _Suspension5;
void main() {
    vec3 place = aPlace;
    float wheel = clamp((1.5 - place.x) / 0.75, 0.0, 4.0);
    float lift = _Suspension1 * max(0.0, 1.0 - wheel) + _Suspension2 * max(0.0, 1.0 - abs(wheel - 1.0)) +
                 _Suspension3 * max(0.0, 1.0 - abs(wheel - 2.0)) + _Suspension4 * max(0.0, 1.0 - abs(wheel - 3.0)) +
                 _Suspension5 * max(0.0, wheel - 3.0);
    place.y += lift * (1.0 - smoothstep(-0.75, -0.25, place.y));
    Stand(place, aNormal);
}
