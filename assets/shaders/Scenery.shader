// Models that stand about and take the truck's shadow.
RenderType = Opaque   Queue = 2000

--- pass 0
#include "Toy"
#include "Shadow"
uniform vec4 _Color;
uniform mat4 _World2ProjectedShadowCamera;
uniform float _ProjectedShadowOrthographicSize;
void main() {
    float rim;
    vec2 shadow = (_World2ProjectedShadowCamera * vec4(vPlace, 1.0)).xy * _ProjectedShadowOrthographicSize;
    oColour = Solid(Toy(vPaint.rgb * FromScreen(_Color.rgb), vPaint.a, SunlightAt(shadow), rim));
}
