// From linear light to what the screen shows, through the haze.
#include "Frame"
in float vDepth;
out vec4 oColour;

// A curve through the sRGB one that costs three square roots instead of a power.
vec3 ToScreen(vec3 c) {
    vec3 a = sqrt(max(c, 0.0)), b = sqrt(a), d = sqrt(b);
    return clamp(0.662002687 * a + 0.684122060 * b - 0.323583601 * d - 0.0225411470 * c, 0.0, 1.0);
}
vec3 FromScreen(vec3 c) { return c * (c * (c * 0.305306011 + 0.682171111) + 0.012522878); }

vec3 Haze(vec3 colour) {
    return mix(colour, uHorizon.rgb, clamp((vDepth - uHaze.x) * uHaze.y, 0.0, 1.0));
}

// What opaque things write. Alpha tells the blur how far behind its start this is.
vec4 Solid(vec3 colour) {
    float blur = uBlur.y > 0.0 ? clamp((vDepth - uBlur.x) * uBlur.y, 0.0, 1.0) : 1.0;
    return vec4(ToScreen(Haze(colour)), blur);
}
