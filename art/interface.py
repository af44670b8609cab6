"""Draws what the interface is made of: keys, pills, cards, icons, trucks from the side. What only menus show has a picture
of its own, which leaves the memory to the race.

python3 art/interface.py      writes Interface.png, Menus.png and their lists, Logo.png and SunnyHill.png into assets/pictures
Needs rsvg-convert, ImageMagick and the font Dosis: apt-get install librsvg2-bin imagemagick fonts-dosis

White shapes get their colour in the game. `border` is left, bottom, right, top: what stays as it is when the rest is stretched.
"""
import json, math, os, subprocess, sys, tempfile
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, HERE)
from icons import *

OUT = os.path.join(HERE, "..", "assets", "pictures")
SCALE, WIDTH, GAP = 2, 960, 8          # pixels of a canvas unit, of the picture, between sprites: small copies of it mix neighbours
TRUCKS = "Micro Monster Buggy Tank Supercar QuadBike Amphibian Boat Skidoo OpenClassic".split()
SAME = dict(CurrencyPremium="icon-gem", CurrencyWorkshop="icon-nut", CurrencyPrestige="icon-crown", CurrencyStamina="icon-fuel",     # a second name
            **{f"Currency{truck}Coins": "icon-coin" for truck in TRUCKS})
IN_RACE = {"icon-" + name for name in "again boom boost coin fall film flag fuel gem home lemon music mute pause play sound tick time trophy".split()}
SPRITES = {}                            # name: (svg, width, height, border) in canvas units

KEYS = dict(lime=(LIME, LEAF), teal=(TEAL, SEA), coral=(CORAL, BRICK), pink=(PINK, PLUM), lemon=(LEMON, "#D98E12"), navy=("#3D5296", NAVY), off=("#AEB8D2", "#8490B2"))
SIZES = dict(Big=(24, 11), Middle=(19, 7), Small=(13, 7))           # corner radius and height of the lower edge


def box(x, y, w, h, r, fill=WHITE, more=""):
    return f'<rect x="{x}" y="{y}" width="{w}" height="{h}" rx="{r}" fill="{fill}" {more}/>'


def circle(x, y, r, fill=WHITE, more=""):
    return f'<circle cx="{x}" cy="{y}" r="{r}" fill="{fill}" {more}/>'


def add(name, svg, w, h, border=0):
    SPRITES[name] = (svg, w, h, [border] * 4 if isinstance(border, (int, float)) else border)


def keys():
    """A toy key: white rim, coloured face, a thick darker edge below, a glint above. Pressed, it has sunk into its edge."""
    for size, (r, deep) in SIZES.items():
        for colour, (face, edge) in KEYS.items():
            for state, low in (("", deep), ("Down", 2)):
                w = h = 2 * r + 6
                add(colour + size + state, box(0, 0, w + 10, h + low + 10, r + 5) + box(5, 5, w, h + low, r, edge) + box(5, 5, w, h, r, face)
                    + box(5 + r * .7, 9, w - r * 1.4, 6 if size == "Big" else 4, 3 if size == "Big" else 2, WHITE, 'fill-opacity=".5"'),
                    w + 10, h + low + 10, (r + 5, r + low + 5, r + 5, r + 5))


def shapes():
    for r in (12, 18, 24, 30):
        add(f"box{r}", box(0, 0, 2 * r + 4, 2 * r + 4, r), 2 * r + 4, 2 * r + 4, r)
    for r, thick in ((16, 4), (18, 4), (20, 5), (26, 9)):           # only the rim
        add(f"rim{r}", box(thick / 2, thick / 2, 2 * r + 4 - thick, 2 * r + 4 - thick, r - thick / 2, "none", f'stroke="{WHITE}" stroke-width="{thick}"'), 2 * r + 4, 2 * r + 4, r)
    add("focus", "".join(box(6, 6, 44, 44, 21, "none", f'stroke="{colour}" stroke-width="{wide}"') for wide, colour in ((12, NAVY), (6, LEMON))), 56, 56, 27)  # round the chosen key: with dark edges, or it drowns on sand
    for name, r in (("head", 30), ("tab", 18)):                     # round above, square below
        add(name, f'<path d="M0 {r + 4}V{r}a{r} {r} 0 0 1 {r}-{r}h4a{r} {r} 0 0 1 {r} {r}v4z" fill="{WHITE}"/>', 2 * r + 4, r + 4, (r, 2, r, r))
    add("round", circle(32, 32, 32), 64, 64, 31.5)                  # pills up to 64 high
    bars = {colour: KEYS[colour][0] for colour in ("lime", "coral", "lemon", "navy")}
    bars["white"] = "#D9D9D9"                                       # takes any colour, and leaves the glint something to shine above
    for colour, face in bars.items():                               # what fills a bar: 22 high, with a glint
        add("fill-" + colour, box(0, 0, 26, 22, 11, face) + box(8, 3, 10, 4, 2, WHITE, 'fill-opacity=".5"'), 26, 22, (12, 11, 12, 10.5))
    add("disc", circle(64, 64, 64), 128, 128)
    add("badge", circle(22, 22, 22) + circle(22, 22, 19, CORAL), 44, 44)
    add("knob", circle(26, 26, 23, WHITE, f'stroke="{NAVY}" stroke-width="5"') + circle(26, 26, 8, LIME), 52, 52)
    add("tickGreen", f'<path d="M5 16l10 12L33 4" fill="none" stroke="{LEAF}" stroke-width="8" stroke-linecap="round" stroke-linejoin="round"/>', 38, 34)
    add("tail", f'<path d="M3 6l17 22L37 6z" fill="{WHITE}" stroke="{NAVY}" stroke-width="4" stroke-linejoin="round"/>' + box(5, 0, 30, 8, 0), 40, 32)
    add("ribbon", f'<path d="M0 14h140l-24 28 24 28H0l24-28z" fill="{LEAF}"/>', 140, 72, (40, 0, 40, 0))
    add("banner", box(2.5, 2.5, 39, 39, 14, LIME, f'stroke="{WHITE}" stroke-width="5"'), 44, 44, 19)
    add("ring", circle(59, 59, 45, "none", f'stroke="{WHITE}" stroke-width="10"'), 118, 118)
    add("ringSmall", circle(38, 38, 30, "none", f'stroke="{WHITE}" stroke-width="14"'), 76, 76)
    add("boost", circle(59, 59, 59) + circle(59, 62, 51, PLUM) + circle(59, 56, 50, PINK), 118, 118)
    add("rays", "".join(f'<path d="M80 80l-11.2 -80h22.400z" fill="{WHITE}" transform="rotate({a} 80 80)"/>' for a in range(0, 360, 30)), 160, 160)
    add("starFlat", f'<path d="{STAR}" fill="{WHITE}"/>', 64, 64)


def icons():
    for name, inside in ICONS.items():
        add("icon-" + name, f'<g stroke="{NAVY}" stroke-width="4" stroke-linejoin="round" stroke-linecap="round">{inside}</g>', 64, 64)
    for name, (body, wheels) in VEHICLES.items():                   # wheels are cut out, so that any colour shows them
        rounds = "".join(circle(x, y, r + 1.5, "black") + circle(x, y, r - 1) + circle(x, y, r * .36, "black") for x, y, r in wheels)
        add("truck-" + name, f'<mask id="{name}"><rect width="72" height="48" fill="white"/>{rounds}</mask><g mask="url(#{name})"><path d="{body}" fill="{WHITE}" fill-rule="evenodd" '
            f'stroke="{WHITE}" stroke-width="1.5" stroke-linejoin="round"/>' + "".join(circle(x, y, r - 1) for x, y, r in wheels) + "</g>", 72, 48)


def render(svg, width, height, scale, name):
    """SVG to PNG. Clear pixels get the colour of their neighbours, or edges turn dark when the picture is scaled."""
    with tempfile.TemporaryDirectory() as room:
        source, plain = os.path.join(room, "a.svg"), os.path.join(room, "a.png")
        with open(source, "w") as file:
            file.write(f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}"><g transform="scale({scale})">{svg}</g></svg>')
        subprocess.check_call(["rsvg-convert", "--unlimited", source, "-o", plain])
        near = ["(", "(", plain, "-background", "black", "-alpha", "remove", "-blur", "0x2", ")", "(", plain, "-alpha", "extract", "-blur", "0x2", ")", "-compose", "DivideSrc", "-composite", ")"]
        subprocess.check_call(["convert", *near, plain, "-compose", "over", "-composite", "(", plain, "-alpha", "extract", ")", "-compose", "CopyOpacity", "-composite", "-strip",
                               os.path.join(OUT, name + ".png")])


def logo():
    """Two rows of letters that bounce like the antenna."""
    under, over, wide = "", "", lambda c, size: size * (.27 if c in " .,:;!|ilI'" else .72 if c in "mwMW" else .56)
    for words, size, base, colour in (("HOLD ON,", 100, 100, WHITE), ("ZEST!", 194, 262, LEMON)):
        left = 380 - sum(wide(c, size) for c in words) / 2
        for i, letter in enumerate(words):
            turn = (-6, 4, -3, 6, -4, 5, -2, 4)[i]
            middle, down = left + wide(letter, size) / 2, base + turn * size * .006
            start = f'<g transform="rotate({turn} {middle} {down})"><text font-family="Dosis" font-weight="800" font-size="{size}" text-anchor="middle" x="{middle}"'
            under += f'{start} y="{down + size * .04}" fill="{NAVY}" stroke="{NAVY}" stroke-width="{size / 6 + 6}" stroke-linejoin="round">{letter}</text></g>'
            over += f'{start} y="{down + size * .07}" fill="{BRICK}">{letter}</text></g>{start} y="{down}" fill="{colour}">{letter}</text></g>'
            left += wide(letter, size)
    render(under + over, 1140, 450, 1.5, "Logo")


def hill():
    """The quiet ground behind the settings and while loading: sky, sun rays and a hill with frosting."""
    rays = "".join(f'<path d="M640 800L{640 + 1600 * a} -400h130z" fill="{WHITE}" fill-opacity=".13"/>' for a in (-1.0, -.72, -.46, -.22, .02, .26, .5, .76))
    top = lambda x: 600 + 26 * math.sin(x / 190 + 1.2)
    edge = lambda down: "".join(f"L{x} {top(x) + down:.0f}" for x in range(-20, 1320, 20))
    drips = "".join(f"Q{x - 32} {top(x - 32) + 76:.0f} {x - 64} {top(x - 64) + 34:.0f}" for x in range(1344, -64, -64))
    render(f'<linearGradient id="sky" x2="0" y2="1"><stop stop-color="#1390F0"/><stop offset="1" stop-color="#C4F0FF"/></linearGradient><rect width="1280" height="720" fill="url(#sky)"/>{rays}'
           f'<path d="M-20 740{edge(8)}V740z" fill="#DB8F52"/><path d="M-20 740{edge(92)}V740z" fill="#B9653F"/><path d="M-20 {top(-20):.0f}{edge(0)}L1344 {top(1344) + 34:.0f}{drips}z" fill="#FFCB66"/>'
           f'<path d="M-20 {top(-20):.0f}{edge(4)}" fill="none" stroke="#FBE3AC" stroke-width="12"/>', 1280, 720, 1, "SunnyHill")


def atlas(name, sprites):
    svg, table, x, y, shelf = "", {}, GAP, GAP, 0
    for sprite, (inside, w, h, border) in sorted(sprites.items(), key=lambda item: (-item[1][2], item[0])):      # the highest first
        wide, high = round(w * SCALE), round(h * SCALE)
        if x + wide + GAP > WIDTH:
            x, y, shelf = GAP, y + shelf + GAP, 0
        svg += f'<svg x="{x / SCALE}" y="{y / SCALE}" width="{w}" height="{h}">{inside}</svg>'
        table[sprite] = [x, y, wide, high, *(round(b * SCALE) for b in border)]
        x, shelf = x + wide + GAP, max(shelf, high)
    height = -(-(y + shelf + GAP) // 64) * 64
    render(svg, WIDTH, height, SCALE, name)
    table.update({again: table[other] for again, other in SAME.items() if other in table})
    rows = []
    for sprite, (x, y, w, h, *border) in sorted(table.items()):
        edge = f', "border": {border}' if any(border) else ""
        rows.append(f'    {{"name": "{sprite}", "at": [{x}, {height - y - h}, {w}, {h}]{edge}}}')                # counted from below, as the game does
    with open(os.path.join(OUT, name + ".json"), "w") as file:
        file.write(f'{{\n  "pixelsPerUnit": {SCALE},\n  "sprites": [\n' + ",\n".join(rows) + "\n  ]\n}\n")
    print(name, len(table), "sprites,", WIDTH, "x", height)


def main():
    keys(), shapes(), icons()
    os.makedirs(OUT, exist_ok=True)
    menus = {name for name in SPRITES if name.startswith(("icon-", "truck-", "rays", "pink", "lemon")) and name not in IN_RACE}
    atlas("Interface", {name: sprite for name, sprite in SPRITES.items() if name not in menus})
    atlas("Menus", {name: SPRITES[name] for name in menus})
    logo()
    hill()


if __name__ == "__main__":
    main()
