// What lies in the air to be taken: coins and fuel cans. They swing to and fro
// and never show only their edge; along a row of them the swing runs as a wave.
//
// Coins are bronze, silver or gold, which is how one tells from afar what they
// are worth; the field behind the emblem leans towards the colour of the player's truck.
RenderType = Opaque   Queue = 2000

--- vertex
#include "SceneVertex"
void main() {
    float phase = 2.6 * uEye.w - 0.45 * aToWorld0.w;
    float turn = 0.25 + 0.6 * sin(phase), s = sin(turn), c = cos(turn);
    mat3 swing = mat3(c, 0.0, s, 0.0, 1.0, 0.0, -s, 0.0, c);
    Stand(swing * aPlace + vec3(0.0, 0.06 * sin(phase * 1.3), 0.0), swing * aNormal);
}

--- pass 0
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    vec3 paint = vPaint.a > 0.8 ? vPaint.rgb : mix(vPaint.rgb, FromScreen(_Color.rgb), 0.12);
    oColour = Solid(Toy(paint, vPaint.a, vec3(1.0), rim));
}
