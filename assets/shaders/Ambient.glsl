// Light that has no shadow. All colours are linear light.
#include "Frame"

vec3 Ambient(vec3 n) { return mix(uBelow.rgb, uAbove.rgb, n.y * 0.5 + 0.5); }

// The suns after the first: stage rigs.
vec3 OtherSuns(vec3 n) {
    vec3 light = vec3(0.0);
    for (int i = 1; i < int(uScreen.z); ++i) light += uSun[i].rgb * max(dot(n, uSunDirection[i].xyz), 0.0);
    return light;
}
