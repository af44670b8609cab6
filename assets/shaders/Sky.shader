// From the horizon's colour to that overhead.
Vertex = Sky   Cull = None   DepthWrite = Off

--- pass 0
#include "Frame"
in vec3 vSight;
out vec4 oColour;
void main() {
    float height = normalize(vSight).y;
    vec3 colour = mix(uHorizon.rgb, uSky.rgb, 1.0 - exp(-14.0 * max(height, 0.0)));
    vec3 a = sqrt(colour), b = sqrt(a), d = sqrt(b);
    oColour = vec4(0.662002687 * a + 0.684122060 * b - 0.323583601 * d - 0.0225411470 * colour, 1.0);
}
