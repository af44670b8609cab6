// The catapult's dial. Its twelve segments light up one after the other, as far
// as _Charge says, 0 to 1.
RenderType = Opaque   Queue = 2000

--- vertex
#include "SceneVertex"
out vec2 vDial;
void main() {
    Stand(aPlace, aNormal);
    vDial = aPlace.xy - vec2(0.0, 2.3);  // the needle's pivot
}

--- pass 0
#include "Toy"
uniform float _Charge;
in vec2 vDial;
void main() {
    float rim;
    vec3 paint = vPaint.rgb;
    float place = mod(131.2 - degrees(atan(vDial.y, vDial.x)), 360.0) / 22.4;  // in segments, from the first one's start
    bool isSegment = abs(length(vDial) - 0.72) < 0.14 && max(paint.r, max(paint.g, paint.b)) - min(paint.r, min(paint.g, paint.b)) > 0.1;
    if (isSegment && floor(place) + 0.5 > _Charge * 12.0) paint = mix(vec3(0.25, 0.28, 0.36), paint, 0.12);
    oColour = Solid(Toy(paint, vPaint.a, vec3(1.0), rim));
}
