// A parked car, tail at x = 0, that sinks under wheels: 1 is 0.3 m, as deep as
// its colliders go. Front, middle and rear meet at x = 3.2 and 1.2.
#include "SceneVertex"
uniform float _CarCrushingFL, _CarCrushingFR, _CarCrushingML, _CarCrushingMR, _CarCrushingRL, _CarCrushingRR;
void main() {
    float front = smoothstep(2.8, 3.6, aPlace.x), rear = 1.0 - smoothstep(0.8, 1.6, aPlace.x);
    float far = smoothstep(-0.5, 0.5, aPlace.z);
    vec3 sunk = mix(vec3(_CarCrushingFR, _CarCrushingMR, _CarCrushingRR), vec3(_CarCrushingFL, _CarCrushingML, _CarCrushingRL), far);
    float crush = dot(sunk, vec3(front, 1.0 - front - rear, rear));

    vec3 place = aPlace;
    float high = smoothstep(0.2, 0.7, place.y);
    vec3 dent = sin(place.zxy * vec3(9.0, 7.0, 11.0) + place.yzx * 5.0);
    place.y -= crush * high * (0.3 + 0.04 * dent.y);
    place.z *= 1.0 + 0.10 * crush * smoothstep(0.1, 0.5, place.y);  // the sides bulge
    place.x += 0.05 * crush * high * dent.x;
    Stand(place, normalize(aNormal + 0.35 * crush * dent));
}
