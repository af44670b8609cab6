Vertex = Screen   Cull = None   DepthTest = Off   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv); }
