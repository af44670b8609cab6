// As Scenery, on a car that can be flattened.
RenderType = Opaque   Queue = 2000   Vertex = CrushCar

--- pass 0
#include "Toy"
#include "Shadow"
uniform vec4 _Color;
void main() {
    float rim;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, Sunlight(vPlace), rim));
}
