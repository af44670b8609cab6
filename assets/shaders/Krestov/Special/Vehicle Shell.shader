// A truck's body. A paint job puts a picture, 2 m wide and repeating, over the
// faces that are body paint; those are marked by their shine. Without one the
// truck shows the colours it was made in.
RenderType = Opaque   Queue = 2000   Vertex = Paint

--- pass 0
#define MIRROR _ShellReflectionCubemap
#include "Toy"
uniform vec4 _Color;
uniform sampler2D _MainTex;
uniform vec4 _BodyColor;  // the paint below, to tell how much the model shades it
uniform float _PaintJob, _Shine, _Glow;
const float k_bodyShine = 156.0 / 255.0;

float Brightest(vec3 c) { return max(c.r, max(c.g, c.b)); }

void main() {
    vec3 paint = vPaint.rgb;
    float shine = vPaint.a, glow = 0.0;
    if (_PaintJob > 0.5 && abs(shine - k_bodyShine) < 0.004) {
        vec3 picture = FromScreen(texture(_MainTex, vUv).rgb);
        paint = picture * min(1.0, Brightest(paint) / max(Brightest(FromScreen(_BodyColor.rgb)), 0.01));
        shine = _Shine;
        glow = _Glow * smoothstep(0.25, 0.8, Brightest(picture));
    }
    float rim;
    oColour = Solid(Toy(paint * FromScreen(_Color.rgb), shine, vec3(1.0), rim) + paint * glow);
}
