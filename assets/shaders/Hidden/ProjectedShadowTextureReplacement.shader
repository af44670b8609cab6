// Black where something stands between sun and ground. The ground reads alpha.
--- pass 0 RenderType=Opaque
out vec4 oColour;
void main() { oColour = vec4(0.0); }

--- pass 0 RenderType=Ghost
out vec4 oColour;
void main() { oColour = vec4(0.55); }
