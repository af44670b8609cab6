// The blurred far country behind all that is near: a sky.
Cull = None   DepthWrite = Off

--- vertex
out vec2 vUv;
void main() {
    vUv = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
    gl_Position = vec4(vUv * 2.0 - 1.0, 1.0, 1.0);
}

--- pass 0
uniform sampler2D _FinalBlur;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = vec4(texture(_FinalBlur, vUv).rgb, 1.0); }
