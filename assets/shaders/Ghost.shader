// The opponent, made of ice: see-through, white where light falls, with a bright
// outline. Depth comes first, so that only the skin shows and not what lies behind it.
RenderType = Ghost   Queue = 2501   Coarse = 4   Blend = Alpha

--- pass 0 ColourWrite=Off
out vec4 oColour;
void main() { oColour = vec4(0.0); }

--- pass 1 DepthWrite=Off
#include "Toy"
uniform vec4 _Color;
void main() {
    float rim;
    vec3 colour = Toy(vPaint.rgb, vPaint.a, vec3(1.0), rim);
    float light = min(dot(colour, vec3(0.45, 0.5, 0.1)), 0.75);
    colour = mix(FromScreen(_Color.rgb), vec3(1.0), max(light, rim));
    oColour = vec4(ToScreen(Haze(colour)), mix(0.64, 0.95, rim) * _Color.a);
}

--- pass 2 Cull=Front Vertex=Swollen
#include "Finish"
uniform vec4 _Color;
void main() { oColour = vec4(ToScreen(Haze(vec3(0.80, 0.96, 1.0))), 0.8 * _Color.a); }
