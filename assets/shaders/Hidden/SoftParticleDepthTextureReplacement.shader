// How far away things are, as a part of the camera's range.
--- pass 0 RenderType=Opaque
uniform float _CameraDepthRange;
in float vDepth;
out vec4 oColour;
void main() { oColour = vec4(vDepth / max(_CameraDepthRange, 0.001)); }
