// As Toy, on a belt that bends.
RenderType = Opaque   Queue = 2000   Vertex = TankTrack

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, vec3(1.0), rim));
}
