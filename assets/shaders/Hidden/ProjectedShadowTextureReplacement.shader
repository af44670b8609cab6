// Black where something stands between sun and ground.
--- pass 0 RenderType=Opaque
out vec4 oColour;
void main() { oColour = vec4(0.0, 0.0, 0.0, 1.0); }

--- pass 0 RenderType=Ghost
out vec4 oColour;
void main() { oColour = vec4(0.55, 0.55, 0.55, 1.0); }
