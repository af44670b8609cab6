uniform sampler2D _MainTex;
uniform vec4 _Parameter;   // x: the spread, in pixels of the picture that is read
uniform float _TapOffset;  // of the outer looks of the short blur
in vec2 vUv;
out vec4 oColour;

vec4 Pair(vec2 offset) { return texture(_MainTex, vUv + offset) + texture(_MainTex, vUv - offset); }

vec4 Blur7(vec2 spread) {
    vec2 step = spread / vec2(textureSize(_MainTex, 0));
    return texture(_MainTex, vUv) * 0.324 + Pair(step) * 0.232 + Pair(step * 2.0) * 0.0855 + Pair(step * 3.0) * 0.0205;
}
vec4 Blur5(vec2 spread) {
    vec2 step = spread * _TapOffset / vec2(textureSize(_MainTex, 0));
    return texture(_MainTex, vUv) * 0.4 + Pair(step) * 0.22 + Pair(step * 2.0) * 0.08;
}
