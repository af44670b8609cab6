// Sea and pools: vertex colours from shore to deep, a mirror image where one is
// drawn, glints that wander, and foam where it meets the ground: at both ends of
// its mesh, which is a metre wide and stretched.
RenderType = Opaque   Queue = 2400

--- vertex
#include "SceneVertex"
#include "Ambient"
out vec3 vLit;
out vec2 vToEnds;  // metres
void main() {
    Stand(aPlace, aNormal);
    vToEnds = vec2(aPlace.x, 1.0 - aPlace.x) * aToWorld0.x;
    vec3 n = normalize(vNormal);
    vLit = aPaint.rgb * (Ambient(n) + OtherSuns(n) + uSun[0].rgb * max(dot(n, uSunDirection[0].xyz), 0.0));
}

--- pass 0
#include "Finish"
uniform sampler2D _RealtimeReflectionTex;
in vec3 vPlace, vLit;
in vec2 vToEnds;
void main() {
    vec2 p = vPlace.xz;
    float time = uEye.w, wave = sin(p.y * 1.7 + time * 0.9 + sin(p.x * 0.35 + time * 0.4) * 1.6);
    vec4 mirror = texture(_RealtimeReflectionTex, gl_FragCoord.xy / uScreen.xy + vec2(0.0, wave * 0.004));
    vec3 colour = mix(vLit, FromScreen(mirror.rgb), 0.35 * mirror.a);
    // Short bright lines, drawn out sideways; far away they would flicker.
    float line = wave * sin(p.x * 0.9 - time * 0.5 + p.y);
    colour += vec3(0.22) * smoothstep(0.82, 0.95, line) * clamp(1.0 - vDepth * 0.012, 0.0, 1.0);
    float shore = min(vToEnds.x, vToEnds.y) + 0.12 * wave + 0.1 * sin(p.y * 4.1 - time);
    colour = mix(vec3(0.9, 0.97, 1.0), colour, smoothstep(0.35, 0.5, shore));
    oColour = Solid(colour);
}
