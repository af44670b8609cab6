// 8 shows what stands in the picture's alpha, 10 copies, 11 shows the depth
// that soft particles read, 12 smooths edges.
Vertex = Screen   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 8
uniform sampler2D _MainTex;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = vec4(texture(_MainTex, vUv).aaa, 1.0); }

--- pass 10
uniform sampler2D _MainTex;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv); }

--- pass 11
uniform sampler2D _CameraDepthTexture;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = vec4(texture(_CameraDepthTexture, vUv).rrr, 1.0); }

--- pass 12
uniform sampler2D _MainTex;
out vec4 oColour;
const vec3 k_brightness = vec3(0.30, 0.59, 0.11);
// Mixes a pixel with its neighbours along the edge that runs through it. Five plain reads:
// whoever has no graphics card has no time for more.
void main() {
    ivec2 at = ivec2(gl_FragCoord.xy), last = textureSize(_MainTex, 0) - 1;
    vec4 own = texelFetch(_MainTex, at, 0);
    vec3 left = texelFetch(_MainTex, ivec2(max(at.x - 1, 0), at.y), 0).rgb;
    vec3 right = texelFetch(_MainTex, ivec2(min(at.x + 1, last.x), at.y), 0).rgb;
    vec3 below = texelFetch(_MainTex, ivec2(at.x, max(at.y - 1, 0)), 0).rgb;
    vec3 above = texelFetch(_MainTex, ivec2(at.x, min(at.y + 1, last.y)), 0).rgb;
    float across = abs(dot(right - left, k_brightness)), up = abs(dot(above - below, k_brightness));
    vec3 along = 0.5 * mix(left + right, below + above, across / max(across + up, 0.001));
    oColour = vec4(mix(own.rgb, along, clamp(max(across, up) * 6.0 - 0.25, 0.0, 0.5)), own.a);
}
