// The look of every model: colour from above and below, one sun, a rim that
// mirrors the sky as far as the paint shines, and lamps that glow.
#include "Ambient"
#include "Finish"
in vec3 vPlace, vNormal;
in vec4 vPaint;
in vec2 vUv;

// What shiny paint mirrors at its rims: the horizon's colour, or a cubemap that the
// shader names before it includes this: `#define MIRROR _ShellReflectionCubemap`.
#ifdef MIRROR
uniform samplerCube MIRROR;
const float k_leastMirror = 0.06;
vec3 Mirrored(vec3 n, vec3 eye) {
    vec4 seen = texture(MIRROR, reflect(-eye, n));
    return mix(uHorizon.rgb, FromScreen(seen.rgb), seen.a);
}
#else
const float k_leastMirror = 0.0;
vec3 Mirrored(vec3 n, vec3 eye) { return uHorizon.rgb; }
#endif

vec3 Toy(vec3 paint, float shine, vec3 sunlight, out float rim) {
    vec3 n = normalize(vNormal), eye = normalize(uEye.xyz - vPlace);
    float facing = 1.0 - max(dot(n, eye), 0.0);
    rim = facing * facing * facing;
    vec3 sun = max(dot(n, uSunDirection[0].xyz), 0.0) * sunlight;
    vec3 colour = mix(paint * Ambient(n), Mirrored(n, eye), mix(k_leastMirror, 0.7, rim) * shine);
    colour += paint * (uSun[0].rgb * sun + OtherSuns(n));
    float glint = max(dot(n, normalize(eye + uSunDirection[0].xyz)), 0.0);
    glint *= glint; glint *= glint; glint *= glint; glint *= glint; glint *= glint;  // to the 32nd
    colour += shine * 0.25 * sun * glint;
    return colour + paint * clamp(shine * 10.0 - 9.0, 0.0, 1.0);
}
