"""Pictures for particles: python3 art/effects.py   writes assets/pictures/effects, 128 pixels each

White ones take their colour in the game; flames and bursts have their own. Edges are crisp: this is a toy box.
"""
import math, os, subprocess, tempfile
from svg import PICTURES

OUT = os.path.join(PICTURES, "effects")
BALL = '<radialGradient id="ball" cx=".38" cy=".3" r=".75"><stop stop-color="#FFFFFF"/><stop offset=".6" stop-color="#F4F0F6"/><stop offset="1" stop-color="#CFC6DA"/></radialGradient>'
SOFT = '<radialGradient id="soft"><stop stop-color="#FFFFFF"/><stop offset=".35" stop-color="#FFFFFF" stop-opacity=".55"/><stop offset="1" stop-color="#FFFFFF" stop-opacity="0"/></radialGradient>'


def star(points, outer, inner, turn=0):
    corners = ((math.pi * i / points + turn, inner if i % 2 else outer) for i in range(points * 2))
    return "M" + "L".join(f"{64 + r * math.sin(a):.1f} {64 - r * math.cos(a):.1f}" for a, r in corners) + "z"


def flame(*colours):
    shape = "M64 4C92 40 104 62 100 86A36 36 0 0 1 28 86C24 62 36 40 64 4z"
    return "".join(f'<path d="{shape}" fill="{c}" transform="translate(64 {112 - 10 * i}) scale({1 - .28 * i}) translate(-64 -112)"/>' for i, c in enumerate(colours))


ROUND = 'stroke-linejoin="round" stroke-linecap="round"'
EFFECTS = dict(
    Puff=BALL + '<circle cx="64" cy="64" r="58" fill="url(#ball)"/>',
    Glow=SOFT + '<circle cx="64" cy="64" r="64" fill="url(#soft)"/>',
    Spark=f'<path d="{star(4, 62, 12)}" fill="#FFFFFF" {ROUND}/>',
    Star=f'<path d="{star(5, 56, 27)}" fill="#FFFFFF" stroke="#FFFFFF" stroke-width="10" {ROUND}/>',
    Ring='<circle cx="64" cy="64" r="52" fill="none" stroke="#FFFFFF" stroke-width="16"/>',
    Streak='<path d="M4 64Q64 48 124 64Q64 80 4 64z" fill="#FFFFFF"/>',
    SpeedLine='<path d="M2 64Q90 59 126 64Q90 69 2 64z" fill="#FFFFFF"/>',
    Drop='<path d="M64 6C84 40 104 62 104 84A40 40 0 0 1 24 84C24 62 44 40 64 6z" fill="#FFFFFF"/><path d="M42 84q2 18 20 20" fill="none" stroke="#B9E6FF" stroke-width="9" stroke-linecap="round"/>',
    Bubble='<circle cx="64" cy="64" r="54" fill="#FFFFFF" fill-opacity=".25" stroke="#FFFFFF" stroke-width="9"/><path d="M38 52q6 -16 22 -18" fill="none" stroke="#FFFFFF" stroke-width="11" stroke-linecap="round"/>',
    Chunk='<path d="M22 40L58 14 102 30 114 74 82 114 34 104 12 72z" fill="#FFFFFF"/><path d="M58 14L102 30 114 74 70 62z" fill="#E6DEEA"/><path d="M114 74L82 114 34 104 70 62z" fill="#C9BED2"/>',
    Splat='<path d="M64 16q14 -2 18 14 20 -10 28 6 6 14 -10 22 22 4 18 22 -6 16 -26 8 2 20 -16 24 -18 2 -20 -16 -14 16 -30 4 -12 -16 6 -26 -22 0 -22 -18 4 -18 24 -12 -8 -18 8 -26 14 -4 22 -2z" fill="#FFFFFF"/>',
    Confetti='<rect x="26" y="14" width="76" height="100" rx="8" fill="#FFFFFF"/>',
    Flame=flame("#FF5A1F", "#FF9A1F", "#FFE25A"),
    FlameBoost=flame("#FF3FA0", "#B26BFF", "#BFF2FF"),
    Boom=f'<path d="{star(11, 62, 38)}" fill="#FF9A1F" {ROUND}/><path d="{star(11, 44, 27, .14)}" fill="#FFD02E"/><path d="{star(9, 24, 15)}" fill="#FFFFFF"/>')


if __name__ == "__main__":
    os.makedirs(OUT, exist_ok=True)
    for name, body in EFFECTS.items():
        path = os.path.join(OUT, f"Effect{name}.png")
        svg = f'<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128">{body}</svg>'
        with tempfile.TemporaryDirectory() as room:                # clear pixels get their neighbours' colour, or edges turn dark when scaled
            drawn = os.path.join(room, "a.png")
            subprocess.run(["rsvg-convert", "-o", drawn], input=svg.encode(), check=True)
            near = ["(", "(", drawn, "-background", "black", "-alpha", "remove", "-blur", "0x4", ")", "(", drawn, "-alpha", "extract", "-blur", "0x4", ")", "-compose", "DivideSrc", "-composite", ")"]
            subprocess.check_call(["convert", *near, drawn, "-compose", "over", "-composite", "(", drawn, "-alpha", "extract", ")", "-compose", "CopyOpacity", "-composite", "-strip", path])
