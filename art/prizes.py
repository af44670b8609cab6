"""Gem packs, cards, medals and the shields of the leagues: assets/pictures/prizes, one file each, loaded when a screen shows it. The phone's own icons go to assets/phone/pictures.

python3 art/prizes.py"""
from icons import *
from interface import OUT, box, circle, render
import os

LINE = f'stroke="{NAVY}" stroke-width="4" stroke-linejoin="round" stroke-linecap="round"'
SACK, SACK_DARK, WOOD, PLANK, DARK = "#FF6FA5", "#D94E86", "#E0A15E", "#B9733D", "#7A4A2A"


def gem(x, y, size=.6, turn=0):
    return f'<g transform="translate({x} {y}) rotate({turn}) scale({size}) translate(-32 -34)" {LINE}>{ICONS["gem"]}</g>'


def glint(x, y, r):
    return f'<path d="M{x} {y - r}Q{x} {y} {x + r} {y}Q{x} {y} {x} {y + r}Q{x} {y} {x - r} {y}Q{x} {y} {x} {y - r}z" fill="{WHITE}" stroke="{NAVY}" stroke-width="2.500" stroke-linejoin="round"/>'


def pocket():
    return gem(52, 98, .78, -14) + gem(110, 100, .74, 12) + gem(80, 70, .98) + glint(122, 50, 12)


def bag():
    return (gem(60, 42, .62, -20) + gem(102, 40, .62, 18) + gem(80, 32, .72) + f'<g {LINE}>'
            + shape("M50 60Q14 84 22 114q4 18 58 18t58-18q8-30-28-54z", SACK) + shape("M106 64q26 22 20 48-4 12-26 16 22-30 6-64z", SACK_DARK, 'stroke="none"')
            + shape("M46 50h68l-6 16H52z", LEMON) + "</g>" + gem(78, 99, .56))


def crate():
    return (gem(46, 52, .66, -16) + gem(114, 52, .66, 16) + gem(64, 40, .7, -6) + gem(97, 40, .7, 8) + gem(80, 52, .8) + f'<g {LINE}>'
            + f'<rect x="20" y="66" width="120" height="66" rx="7" fill="{WOOD}"/>' + line("M22 88h116M22 110h116", PLANK, 4)
            + f'<rect x="20" y="66" width="18" height="66" rx="5" fill="{PLANK}"/><rect x="122" y="66" width="18" height="66" rx="5" fill="{PLANK}"/>' + dot(80, 99, 21, WHITE, "") + "</g>" + gem(80, 101, .42))


def chest():
    heap = "".join(gem(x, y, s, t) for x, y, s, t in ((38, 62, .6, -18), (122, 62, .6, 18), (56, 46, .66, -10), (104, 46, .66, 10), (80, 40, .74, 0), (66, 64, .66, -6), (96, 64, .66, 8)))
    return (f'<g {LINE}>' + shape("M18 58L28 14Q30 6 40 6h80q10 0 12 8l10 44z", PLANK) + shape("M32 54l8-36h80l8 36z", DARK, 'stroke="none"') + "</g>" + heap + f'<g {LINE}>'
            + f'<rect x="12" y="72" width="136" height="60" rx="9" fill="{WOOD}"/>' + shape("M30 72h16v60H30zM114 72h16v60h-16z", LEMON) + f'<rect x="66" y="64" width="28" height="34" rx="7" fill="{LEMON}"/>' + dot(80, 78, 5, NAVY)
            + line("M80 80v8", NAVY, 5) + "</g>" + glint(146, 26, 13) + glint(12, 38, 9))


def medal(place, face, edge):
    return (f'<g {LINE}>' + shape("M26 4h24l14 40H40z", CORAL) + shape("M94 4H70L56 44h24z", BRICK) + dot(60, 84, 42, edge, "") + dot(60, 82, 34, face) + "</g>"
            + f'<text x="60" y="102" font-family="Dosis" font-weight="800" font-size="56" text-anchor="middle" fill="{NAVY}">{place}</text>' + shape("M36 68a28 28 0 0 1 22-15", "none", f'stroke="{WHITE}" stroke-width="6" stroke-linecap="round"'))


def league(rank, face, edge, star):
    """The higher, the more it wears: wings from silver on, a crown from platinum on."""
    wing = shape("M40 58Q12 56 6 26q22 2 32 12zM40 84Q16 88 4 64q22-4 34 6z", WHITE)
    crown = shape("M59 25L54 9l15 6L80 3l11 12 15-6-5 16z", LEMON)
    return (f'<g {LINE}>' + (wing + f'<g transform="translate(160 0) scale(-1 1)">{wing}</g>' if rank > 2 else "") + shape("M80 16l46 14v42q0 38-46 58-46-20-46-58V30z", edge) + shape("M80 30l34 10v32q0 28-34 44-34-16-34-44V40z", face, 'stroke="none"')
            + shape("M80 30l34 10v32q0 28-34 44z", edge, 'stroke="none" fill-opacity=".35"') + (crown if rank > 4 else "") + f'<path d="{STAR}" transform="translate(51 41) scale(.9)" fill="{star}"/>' + "</g>")


def card(kind):
    """Faces and back of the cards on the road, 176 x 256."""
    face, low, mark = dict(Back=("#7A5CE0", "#5F43C4", "#9179EC"), Face=("#FFFFFF", "#DDF1FF", "#EAF6FF"), Roadblock=("#FFE3DA", "#FFB9A8", "#FFD2C6"))[kind]
    inside = f'<defs><linearGradient id="g" x2="0" y2="1"><stop stop-color="{face}"/><stop offset="1" stop-color="{low}"/></linearGradient><clipPath id="c"><rect x="9" y="9" width="158" height="238" rx="17"/></clipPath></defs>'
    inside += box(0, 0, 176, 256, 25) + box(9, 9, 158, 238, 17, "url(#g)") + '<g clip-path="url(#c)">'
    if kind == "Back":
        inside += "".join(f'<path d="{STAR}" transform="translate({x} {y}) scale(.36)" fill="{mark}" fill-opacity=".55"/>' for y in range(6, 250, 40) for x in range(-6 + (y // 40 % 2) * 20, 170, 40))
        inside += circle(88, 128, 60, low) + circle(88, 128, 52, mark) + f'<path d="{STAR}" transform="translate(44 83) scale(1.38)" fill="{LEMON}" {LINE}/>'
    else:
        inside += "".join(f'<path d="M88 96L{88 - 17} -90h34z" fill="{mark}" transform="rotate({a} 88 96)"/>' for a in range(0, 360, 30))
        if kind == "Roadblock":
            inside += "".join(f'<path d="M{x} {y}h14l-16 18h-14z" fill="{CORAL}"/>' for y in (9, 229) for x in range(10, 200, 28))
    return inside + "</g>"


def main():
    os.makedirs(os.path.join(OUT, "prizes"), exist_ok=True)
    for name, inside in dict(Pocket=pocket(), Bag=bag(), Crate=crate(), Chest=chest()).items():
        render(inside, 320, 276, 2, "prizes/Gems" + name)
    for place, (name, *colours) in enumerate((("Gold", "#FFD94F", "#F0A41C"), ("Silver", "#E8EFF7", "#A9B6C8"), ("Bronze", "#F6AE72", "#C9713A")), 1):
        render(medal(place, *colours), 240, 264, 2, "prizes/Medal" + name)
    for rank, (name, *colours) in enumerate((("Wood", "#E9C48E", DARK, "#8FD13F"), ("Stone", "#C3CADB", "#8794B4", WHITE), ("Bronze", "#F6AE72", "#C9713A", "#FFE9C2"), ("Silver", "#E8EFF7", "#A9B6C8", WHITE),
                                            ("Gold", "#FFD94F", "#F0A41C", WHITE), ("Platinum", "#B9F3FF", "#6FB4E0", WHITE), ("Ruby", "#FF6F7E", "#C22444", "#FFE9C2"), ("Diamond", "#8DF0FF", "#7A5CE0", WHITE))):
        render(league(rank, *colours), 320, 272, 2, "prizes/League" + name)
    for name, inside in PHONE_ICONS.items():
        render(f"<g {LINE}>{inside}</g>", 128, 128, 2, "../phone/pictures/icon-" + name)
    for kind in ("Back", "Face", "Roadblock"):
        render(card(kind), 352, 512, 2, "prizes/Card" + kind)


main()
