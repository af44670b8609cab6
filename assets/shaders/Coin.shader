// Coins are bronze, silver or gold, which is how one tells from afar what they
// are worth; the field behind the emblem leans towards the colour of the player's truck.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    vec3 paint = vPaint.a > 0.8 ? vPaint.rgb : mix(vPaint.rgb, FromScreen(_Color.rgb), 0.12);
    oColour = Solid(Toy(paint, vPaint.a, vec3(1.0), rim));
}
