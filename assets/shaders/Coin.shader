// Coins keep their metal, which is shinier than the rest; the field behind the
// emblem has the colour of the player's truck.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    vec3 paint = vPaint.a > 0.8 ? vPaint.rgb : FromScreen(_Color.rgb);
    oColour = Solid(Toy(paint, vPaint.a, vec3(1.0), rim));
}
