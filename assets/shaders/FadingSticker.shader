// As Sticker, for particles that code fades by their whole colour: (0, 0, 0, 0) is gone, not black.
RenderType = Transparent   Queue = 3000   Blend = Premultiplied   Cull = None   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
uniform vec4 _Color;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() {
    vec4 picture = texture(_MainTex, vUv) * _Color;
    oColour = vec4(picture.rgb * picture.a, picture.a) * vPaint;
}
