// The opponent: see-through, whitest where its outline is. Depth comes first,
// so that only the skin shows and not what lies behind it.
RenderType = Ghost   Queue = 2501   Blend = Alpha

--- pass 0 ColourWrite=Off
out vec4 oColour;
void main() { oColour = vec4(0.0); }

--- pass 1 DepthWrite=Off
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    vec3 colour = Toy(vPaint.rgb, vPaint.a, vec3(1.0), rim);
    colour = mix(colour, mix(FromScreen(_Color.rgb), vec3(1.0), rim), 0.55);
    oColour = vec4(ToScreen(Haze(colour)), mix(0.58, 0.95, rim) * _Color.a);
}
