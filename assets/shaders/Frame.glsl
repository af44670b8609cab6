// What holds for a whole camera. Laid out as FrameValues in Device.h.
layout(std140) uniform Frame {
    mat4 uToClip, uToCamera;
    vec4 uEye;     // w: game time in seconds
    vec4 uAbove, uBelow, uSky, uHorizon;  // linear light
    vec4 uHaze;    // from, 1 / length
    vec4 uBlur;    // from, 1 / length
    vec4 uLens;
    vec4 uScreen;  // width, height, number of suns
    vec4 uSunDirection[4], uSun[4];
};
