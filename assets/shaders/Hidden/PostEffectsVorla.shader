// 8 shows what stands in the picture's alpha, 10 copies, 11 shows the depth
// that soft particles read.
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
