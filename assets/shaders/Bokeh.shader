// Bright points of the far scenery, out of focus: soft discs with a clearer rim.
RenderType = Transparent   Queue = 3000   Blend = Alpha   Cull = None   DepthWrite = Off

--- pass 0
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() {
    float far = length(vUv * 2.0 - 1.0);
    oColour = vec4(vPaint.rgb, vPaint.a * (0.7 + 0.3 * far) * (1.0 - smoothstep(0.92, 1.0, far)));
}
