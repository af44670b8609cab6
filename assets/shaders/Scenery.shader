// Models that stand about and take the truck's shadow.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Toy"
#include "Shadow"
uniform vec4 _Color;
void main() {
    float rim;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, Sunlight(vPlace), rim));
}
