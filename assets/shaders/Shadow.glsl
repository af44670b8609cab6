// The shadow of whatever stands above, drawn from the sun into one texture.
// Only the ground reads it; a truck would shade itself.
uniform sampler2D _ProjectedShadowTexture;
uniform mat4 _World2ProjectedShadowCamera;
uniform float _ProjectedShadowOrthographicSize;  // 1 / half its height
uniform float _ProjectedShadowStrength;  // 0 is full shadow
uniform vec4 _ProjectedShadowColour;
uniform int USING_PROJECTED_SHADOW;

// `at` is -1 to 1 in the shadow's picture.
vec3 SunlightAt(vec2 at) {
    float light = texture(_ProjectedShadowTexture, at * 0.5 + 0.5).a;
    // Past the picture nothing is known, so shadows fade out towards its rim.
    light = mix(light, 1.0, clamp(max(abs(at.x), abs(at.y)) * 10.0 - 9.0, 0.0, 1.0));
    vec3 shade = mix(light, 1.0, _ProjectedShadowStrength) * _ProjectedShadowColour.rgb;
    return USING_PROJECTED_SHADOW == 0 ? vec3(1.0) : shade;
}

vec3 Sunlight(vec3 place) {
    return SunlightAt((_World2ProjectedShadowCamera * vec4(place, 1.0)).xy * _ProjectedShadowOrthographicSize);
}
