// A parked car that can be flattened. It throws a shadow and takes none: its own
// would darken it.
RenderType = Opaque   Queue = 2000   Vertex = CrushCar

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, vec3(1.0), rim));
}
