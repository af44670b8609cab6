// As Sticker, but it adds its light: sparks, flames, boost.
RenderType = Transparent   Queue = 3001   Blend = Add   Cull = None   DepthWrite = Off

--- pass 0
uniform sampler2D _MainTex;
uniform vec4 _Color;
in vec4 vPaint;
in vec2 vUv;
out vec4 oColour;
void main() { oColour = texture(_MainTex, vUv) * vPaint * _Color; }
