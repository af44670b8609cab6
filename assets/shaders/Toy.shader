// One material for every model: vertex colours are paint x occlusion, their
// alpha is shine, above 0.9 glow.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, vec3(1.0), rim));
}
