"""Draws SVG with the librsvg and cairo that every Debian desktop has, and holds what all pictures here share: shading, faces, fruit people, scenery.

Characters live in a box of 200 x 200 around (0, 0), light from the upper left, no outline, as the game's mascots."""
import colorsys, ctypes, glob, math, multiprocessing, os, random, shutil, subprocess, sys, tempfile

GAME = os.environ.get("GAME", ".")                 # where assets/pictures and art/palette.py are
OUT = os.environ.get("OUT", GAME + "/assets/phone")
ROOM = os.environ.get("ROOM", tempfile.gettempdir() + "/phone-art")            # SVG may only show pictures from its own folder: ROOM/img
NAVY, INK, CORAL, BRICK, LEMON, LIME, TEAL, PINK = "#22315A", "#1B1F3A", "#F5391F", "#B8232C", "#FFD02E", "#8FD13F", "#12B5B0", "#FF6FA5"
CREAM, WHITE, LEAF, VIOLET, ORANGE, SKY, TYRE, WOOD = "#FFE9C2", "#FFFFFF", "#3FB54A", "#7A5CE0", "#FF9A1F", "#7FC8FF", "#2E2C3A", "#B9733D"


for file in [*glob.glob(GAME + "/assets/pictures/trucks/*_Big.png"), *glob.glob(GAME + "/assets/pictures/Mascots/*.png")]:
    os.makedirs(ROOM + "/img", exist_ok=True)
    if not os.path.exists(f"{ROOM}/img/{os.path.basename(file)}"):
        shutil.copy(file, ROOM + "/img")


class Box(ctypes.Structure):
    _fields_ = [(n, ctypes.c_double) for n in "x y w h".split()]


P, D, I = ctypes.c_void_p, ctypes.c_double, ctypes.c_int
_rsvg, _cairo, _gio = (ctypes.CDLL(n) for n in ("librsvg-2.so.2", "libcairo.so.2", "libgio-2.0.so.0"))
_gio.g_memory_input_stream_new_from_data.restype = _gio.g_file_new_for_path.restype = P
_gio.g_memory_input_stream_new_from_data.argtypes = [ctypes.c_char_p, ctypes.c_ssize_t, P]
_gio.g_file_new_for_path.argtypes = [ctypes.c_char_p]
_rsvg.rsvg_handle_new_from_stream_sync.restype = P
_rsvg.rsvg_handle_new_from_stream_sync.argtypes = [P, P, I, P, P]
_rsvg.rsvg_handle_render_document.argtypes = [P, P, P, P]
_cairo.cairo_image_surface_create.restype = _cairo.cairo_create.restype = P
_cairo.cairo_create.argtypes = _cairo.cairo_destroy.argtypes = _cairo.cairo_surface_destroy.argtypes = [P]
_cairo.cairo_surface_write_to_png.argtypes = [P, ctypes.c_char_p]


def draw(body, path, width, height, scale=1, colours=0):
    """body, with places counted from the upper left of width x height, into a PNG."""
    global _defs
    w, h = round(width * scale), round(height * scale)
    svg = (f'<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="{w}" height="{h}" viewBox="0 0 {width} {height}">'
           f'<defs>{"".join(_defs.values())}</defs>{body}</svg>').encode()
    stream = _gio.g_memory_input_stream_new_from_data(svg, len(svg), None)
    error = ctypes.c_void_p()
    handle = _rsvg.rsvg_handle_new_from_stream_sync(stream, _gio.g_file_new_for_path((ROOM + "/x.svg").encode()), 1, None, ctypes.byref(error))
    if not handle:
        open(ROOM + "/bad.svg", "wb").write(svg)
        sys.exit(f"{path}: not well-formed, see {ROOM}/bad.svg")
    surface = _cairo.cairo_image_surface_create(0, w, h)
    context = _cairo.cairo_create(surface)
    box = Box(0, 0, w, h)
    _rsvg.rsvg_handle_render_document(handle, context, ctypes.byref(box), None)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    _cairo.cairo_surface_write_to_png(surface, path.encode())
    if colours:                                            # a third of the size; ImageMagick does it too slowly for big pictures
        subprocess.check_call(["convert", path, "-dither", "FloydSteinberg", "-colors", str(colours), "-define", "png:compression-level=9", "-strip", "PNG8:" + path])
    _cairo.cairo_destroy(context), _cairo.cairo_surface_destroy(surface)
    return path


# --- Colour and shading
_defs = {}


def rgb(c):
    return [int(c[i:i + 2], 16) for i in (1, 3, 5)]


def mix(a, b, t):
    return "#" + "".join(f"{round(x + (y - x) * t):02X}" for x, y in zip(rgb(a), rgb(b)))


def light(c, t=.4):
    return mix(c, "#FFFFFF", t)


def dark(c, t=.3):
    """Shade is richer, never grey: yellow goes to orange, green to teal, red to crimson."""
    h, s, v = colorsys.rgb_to_hsv(*(x / 255 for x in rgb(c)))
    h += t * (-.16 if .08 < h < .19 else .10 if .19 <= h < .45 else -.07 if h <= .08 or h > .9 else .04)
    r, g, b = colorsys.hsv_to_rgb(h % 1, min(1, s + t * .35 * (s > .05)), v * (1 - t * .78))
    return f"#{round(r * 255):02X}{round(g * 255):02X}{round(b * 255):02X}"


def ball(c, spread=.30):
    """A round thing's paint."""
    name = "b" + c[1:] + f"{spread * 100:.0f}"
    _defs[name] = (f'<radialGradient id="{name}" cx=".36" cy=".26" r=".82"><stop offset="0" stop-color="{light(c, .42)}"/><stop offset=".42" stop-color="{c}"/>'
                   f'<stop offset="1" stop-color="{dark(c, spread)}"/></radialGradient>')
    return f"url(#{name})"


def down(a, b, at=(0, 1)):
    """From a above to b below."""
    name = f"d{a[1:]}{b[1:]}{at[0] * 100:.0f}{at[1] * 100:.0f}"
    _defs[name] = f'<linearGradient id="{name}" x1="0" y1="{at[0]}" x2="0" y2="{at[1]}"><stop offset="0" stop-color="{a}"/><stop offset="1" stop-color="{b}"/></linearGradient>'
    return f"url(#{name})"


def soft(size):
    _defs[f"s{size}"] = f'<filter id="s{size}" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="{size}"/></filter>'
    return f'filter="url(#s{size})"'


# --- Simple shapes
def path(d, fill="none", more=""):
    return f'<path d="{d}" fill="{fill}" {more}/>'


def line(d, colour, width, more=""):
    return f'<path d="{d}" fill="none" stroke="{colour}" stroke-width="{width}" stroke-linecap="round" stroke-linejoin="round" {more}/>'


def oval(x, y, rx, ry=None, fill=WHITE, more=""):
    return f'<ellipse cx="{x:g}" cy="{y:g}" rx="{rx:g}" ry="{rx if ry is None else ry:g}" fill="{fill}" {more}/>'


def rect(x, y, w, h, fill, r=0, more=""):
    return f'<rect x="{x:g}" y="{y:g}" width="{w:g}" height="{h:g}" rx="{r:g}" fill="{fill}" {more}/>'


def at(x, y, what, scale=1, turn=0, flip=False):
    return f'<g transform="translate({x:g} {y:g}) rotate({turn:g}) scale({-scale if flip else scale:g} {scale:g})">{what}</g>'


def words(x, y, text, size, colour=WHITE, edge=NAVY, width=None, anchor="middle", turn=0, space=0):
    font = "Play" if any("\u0400" <= c <= "\u04FF" for c in text) else "Dosis"
    weight, size = ("bold", size * .86) if font == "Play" else ("800", size)
    width = size * .2 if width is None else width
    same = f'x="0" y="0" font-family="{font}" font-weight="{weight}" font-size="{size:.1f}" text-anchor="{anchor}" letter-spacing="{space}"'
    rim = f'<text {same} fill="{edge}" stroke="{edge}" stroke-width="{width:.1f}" stroke-linejoin="round">{text}</text>' if edge and width else ""
    return f'<g transform="translate({x:g} {y:g}) rotate({turn})">{rim}<text {same} fill="{colour}">{text}</text></g>'


def picture(file, x, y, w, h, turn=0, flip=False, more=""):
    """A PNG of ROOM/img with its centre at x, y."""
    mirror = " scale(-1 1)" if flip else ""
    return f'<g transform="translate({x:g} {y:g}) rotate({turn:g}){mirror}" {more}><image xlink:href="img/{file}.png" x="{-w / 2:g}" y="{-h / 2:g}" width="{w:g}" height="{h:g}"/></g>'


def truck(name, x, y, w, turn=0, flip=False, bare=False):
    """x, y: between the wheels, on the ground. A bare one (only of the Micro) has nobody on its antenna."""
    h = w * 700 / 800
    lift = dict(Micro=.10, Buggy=.07, QuadBike=.07, Monster=.125, Skidoo=.11, Amphibian=.17, Boat=.21, OpenClassic=.205, Supercar=.23, Tank=.205)[name]       # empty rows below the wheels
    clip = ""
    if bare:
        _defs[f"bare{w}"] = f'<clipPath id="bare{w}"><rect x="{-w / 2}" y="{-h * .258}" width="{w}" height="{h}"/></clipPath>'
        clip = f'clip-path="url(#bare{w})"'
    return f'<g transform="translate({x:g} {y:g}) rotate({turn:g})">{picture(name + "_Big", 0, -h * (.5 - lift), w, h, flip=flip, more=clip)}</g>'


def star(x, y, r, fill=LEMON, more="", points=5, inner=.5, turn=-90):
    p = [(r * (inner if i % 2 else 1), math.radians(turn + i * 180 / points)) for i in range(points * 2)]
    return path("M" + "L".join(f"{x + a * math.cos(t):.1f} {y + a * math.sin(t):.1f}" for a, t in p) + "z", fill, f'stroke="{fill}" stroke-width="{r * .18:.1f}" stroke-linejoin="round" {more}')


def rays(x, y, r, colour, count=14, opacity=.22):
    out = ""
    for i in range(count):
        a, b = (i + .0) * 2 * math.pi / count, (i + .5) * 2 * math.pi / count
        out += f"M{x} {y}L{x + r * math.cos(a):.0f} {y + r * math.sin(a):.0f}L{x + r * math.cos(b):.0f} {y + r * math.sin(b):.0f}z"
    return path(out, colour, f'opacity="{opacity}"')


# --- Faces
def eye(x, y, r, look=(0, 0), mood="happy"):
    if mood == "asleep":
        return line(f"M{x - r * .8:.1f} {y}q{r * .8:.1f} {r * .7:.1f} {r * 1.6:.1f} 0", INK, r * .24)
    if mood == "joy":
        return line(f"M{x - r * .8:.1f} {y + r * .3:.1f}q{r * .8:.1f} {-r * 1.1:.1f} {r * 1.6:.1f} 0", INK, r * .28)
    px, py = x + look[0] * r * .36, y + look[1] * r * .36
    out = oval(x, y + r * .1, r * 1.04, r * 1.1, INK, 'opacity=".13"') + oval(x, y, r, r * 1.06, ball("#FFFFFF", .12)) + oval(px, py, r * .62, r * .66, INK)
    out += oval(px + r * .2, py - r * .24, r * .22) + oval(px - r * .2, py + r * .26, r * .1, fill="#8FA0D8")
    if mood in ("bored", "cool"):
        out += path(f"M{x - r * 1.12:.1f} {y - r * .12:.1f}a{r * 1.12:.1f} {r * 1.16:.1f} 0 0 1 {r * 2.24:.1f} 0z", "LID")
    return out


def mouth(kind, s=1):
    if kind == "grin":
        return (path("M-23 0Q0 9 23 0Q21 29 0 29Q-21 29-23 0z", "#6A1430") + path("M-21 2Q0 10 21 2L20 9Q0 16-20 9z", WHITE) + path("M-13 22Q0 12 13 22Q7 29 0 29Q-8 29-13 22z", "#F0607A"))
    if kind == "smile":
        return line("M-18 4Q0 20 18 4", "#6A1430", 5)
    if kind == "wow":
        return oval(0, 13, 11, 14, "#6A1430") + oval(0, 20, 7, 5, "#F0607A")
    if kind == "sour":
        return line("M-15 14q5-9 9 0t9 0 9 0", "#6A1430", 5)
    if kind == "sad":
        return line("M-16 17Q0 2 16 17", "#6A1430", 5)
    if kind == "teeth":
        return rect(-21, 2, 42, 17, WHITE, 7, 'stroke="#6A1430" stroke-width="4"') + line("M-8 3v15M6 3v15M-20 10.500h40", "#6A1430", 2.5)
    return line("M-12 10h24", "#6A1430", 5)


def face(x=0, y=0, s=1, look=(.25, .1), mood="happy", lips="grin", cheeks="#FF7A5C", lid=None, gap=23):
    eyes = (eye(-gap, -6, 20, look, mood) + eye(gap, -6, 20, look, mood)).replace("LID", lid or "#888888")
    if mood == "wink":
        eyes = eye(-gap, -6, 20, look) + line(f"M{gap - 16} -4q16-14 32 0", INK, 5.5)
    blush = oval(-gap - 19, 20, 10, 6.5, cheeks, 'opacity=".5"') + oval(gap + 19, 20, 10, 6.5, cheeks, 'opacity=".5"')
    return at(x, y, blush + eyes + at(0, 22, mouth(lips)), s)


def limbs(colour, pose="cheer", boots=CORAL, reach=1, w=68, foot=74):
    """Arms with white gloves and legs with boots, behind a body about w wide on each side."""
    arm = dict(cheer=((-w + 8, 6, -w - 34, 0, -w - 26, -52), (w - 8, 6, w + 34, 0, w + 26, -52)), wave=((-w + 8, 10, -w - 30, 24, -w - 18, 48), (w - 8, 4, w + 36, 0, w + 30, -50)),
               rest=((-w + 8, 10, -w - 30, 24, -w - 16, 46), (w - 8, 10, w + 30, 24, w + 16, 46)), point=((-w + 8, 10, -w - 30, 24, -w - 16, 46), (w - 8, 10, w + 20, 14, w + 52, -4)),
               hold=((-w + 8, 14, -w - 14, 40, -20, 46), (w - 8, 14, w + 14, 40, 20, 46)))[pose]
    out = ""
    for side in (-1, 1):
        out += line(f"M{side * 22} {foot - 16}q{side * 4} 14 {side * 2} 22", dark(colour, .12), 12) + path(f"M{side * 24 - 13} {foot + 16}q-4-18 12-18 16 0 {16} 18z" if side > 0 else f"M{side * 24 + 13} {foot + 16}q4-18-12-18-16 0-16 18z", boots)
        out += rect(side * 24 - 16, foot + 13, 32, 7, WHITE, 3.5)
    for a in arm:
        out += line("M{} {}Q{} {} {} {}".format(*a), dark(colour, .08), 13) + oval(a[4], a[5], 13, fill=ball("#FFFFFF", .16)) + oval(a[4] + (9 if a[0] < 0 else -9), a[5] - 7, 5.5, fill="#F2F0FA")
    return out


# --- Fruit people
def leaf(x, y, s=1, turn=0, colour=LEAF):
    return at(x, y, path("M0 0Q6-26 40-26Q36 4 0 0z", ball(colour)) + line("M4-3Q16-16 32-22", dark(colour, .2), 2), s, turn)


def stalk(x=0, y=-70, h=16, colour="#7A5230"):
    return line(f"M{x} {y + 6}q-1-{h * .6:.0f} 5-{h}", colour, 8)


def shine(x=-34, y=-40, s=1, turn=-35):
    return oval(0, 0, 15 * s, 7 * s, WHITE, f'opacity=".5" transform="translate({x} {y}) rotate({turn})"')


def _seeds(colour, places):
    return "".join(oval(x, y, 2.6, 4, colour) for x, y in places)


ROUND = "M0-70C44-70 72-38 72 2C72 44 42 72 0 72C-42 72-72 44-72 2C-72-38-44-70 0-70z"
PEAR = "M0-80C24-80 30-58 34-36C40-12 68-4 68 32C68 62 38 78 0 78C-38 78-68 62-68 32C-68-4-40-12-34-36C-30-58-24-80 0-80z"
LEMONY = "M0-82C8-82 12-74 18-68C52-58 66-28 66 2C66 36 44 62 14 72C8 80-8 80-14 72C-44 62-66 36-66 2C-66-28-52-58-18-68C-12-74-8-82 0-82z"


def fruit(kind, mood="happy", lips="grin", pose=None, look=(.25, .1), worn=""):
    """A fruit with a face; worn is drawn on top. With a pose it has arms and legs."""
    f = dict(mood=mood, lips=lips, look=look)
    if kind == "lemon":
        c, body, front = "#FFD92B", path(LEMONY, ball("#FFDC2E")) + leaf(2, -78, .9), face(0, 2, 1, **f, lid="#F2BE1B")
    elif kind == "lime":
        c, body, front = "#7CCB3A", path(LEMONY, ball("#86D23E")) + leaf(2, -78, .8, 10, "#2F9440"), face(0, 2, 1, **f, lid="#5CA82C")
    elif kind == "orange":
        c, body, front = ORANGE, path(ROUND, ball("#FF9F24")) + stalk(0, -68, 12, LEAF) + leaf(2, -74, .9) + _seeds("#F0841A", [(-50, 10), (52, -14), (44, 40), (-36, 50), (8, -54), (30, -44)]), face(0, 0, 1, **f, lid="#E8821A")
    elif kind == "grapefruit":
        c, body, front = "#FF7F5E", path(ROUND, ball("#FF8A62")) + stalk(0, -68, 12, LEAF) + leaf(-2, -72, .9, -70), face(0, 0, 1, **f, lid="#E5654A")
    elif kind == "apple":
        b = "M0-56C12-72 66-74 70-18C74 34 42 74 14 72Q0 68-14 72C-42 74-74 34-70-18C-66-74-12-72 0-56z"
        c, body, front = "#EE3B3B", path(b, ball("#EE3B3B")) + stalk(0, -58, 24) + leaf(4, -70, .9, 8) + shine(-40, -36), face(0, 2, 1, **f, lid="#C42A34")
    elif kind == "greenapple":
        b = "M0-56C12-72 66-74 70-18C74 34 42 74 14 72Q0 68-14 72C-42 74-74 34-70-18C-66-74-12-72 0-56z"
        c, body, front = "#A6D63C", path(b, ball("#A6D63C")) + stalk(0, -58, 24) + leaf(4, -70, .9, 8) + shine(-40, -36), face(0, 2, 1, **f, lid="#83B32A")
    elif kind == "pear":
        c, body, front = "#C8D93C", path(PEAR, ball("#CDDC42")) + stalk(0, -76, 22) + leaf(4, -88, .8, 6) + _seeds("#A9BC2E", [(-46, 40), (44, 52), (-30, 60), (52, 30), (10, 66)]), face(0, 12, .96, **f, lid="#A5B82A", cheeks="#FF8A4C")
    elif kind == "avocado":
        c = "#5E8C3A"
        body = path(PEAR, ball("#4F7F35")) + at(0, 2, path(PEAR, ball("#E4EE9A", .16)), .84) + oval(0, 54, 19, 17, ball("#9A5A32"))
        front = face(0, -4, .8, **f, lid="#C4D67A")
    elif kind == "blueberry":
        c = "#4E66D6"
        body = path(ROUND, ball("#526CDC")) + star(0, -62, 24, "#3A4DB0", points=6, inner=.55, more='transform="matrix(1 0 0 .55 0 -28)"') + oval(0, -62, 8, 4, "#2B3A8C") + shine(-42, -34)
        front = face(0, 2, 1, **f, lid="#3C50B8", cheeks="#FF7FB0")
    elif kind == "coconut":
        c = "#9A6238"
        hair = "".join(line(f"M{x} {y}l{dx} {dy}", "#B98250", 3) for x, y, dx, dy in ((-56, -10, -6, 10), (-44, 42, -2, 10), (54, 8, 6, 9), (38, 50, 5, 8), (-20, -58, -6, 6), (30, -54, 7, 6), (0, 62, 0, 7), (-62, 18, -5, 8)))
        body, front = path(ROUND, ball("#9C6439")) + hair, face(0, 0, 1, **f, lid="#7A4A28", cheeks="#FFA070")
    elif kind == "dragon":
        c = "#F0468C"
        body = "".join(at(x, y, path("M-12 10Q-14-12 4-26Q14-8 12 10z", down("#7ED044", "#F0468C")), s, t) for x, y, s, t in ((-60, -20, 1.1, -50), (60, -20, 1.1, 50), (-66, 20, 1, -70), (66, 20, 1, 70), (-30, -62, 1.2, -22), (28, -62, 1.2, 24), (0, -70, 1.4, 0), (-50, 54, .9, -110), (50, 54, .9, 110)))
        body += path("M0-70C40-70 64-36 64 4C64 46 38 74 0 74C-38 74-64 46-64 4C-64-36-40-70 0-70z", ball("#F4508F"))
        front = face(0, 2, 1, **f, lid="#CC2E70", cheeks="#FFB03C")
    elif kind == "strawberry":
        b = "M0-52C30-74 74-54 68-10C62 34 26 76 0 78C-26 76-62 34-68-10C-74-54-30-74 0-52z"
        c = "#F0303C"
        body = path(b, ball("#F23A42")) + _seeds("#FFD75A", [(-52, -22), (52, -24), (-46, 18), (48, 16), (-26, 52), (26, 50), (0, 66), (0, -40), (-30, -46), (32, -46)])
        body += "".join(at(0, -54, path("M0 4Q-12-14 0-32Q12-14 0 4z", ball(LEAF)), 1, t) for t in (-100, -62, 62, 100, -22, 20)) + line("M0-60v-14", "#2F9440", 7)
        front = face(0, 2, .98, **f, lid="#C8222E", cheeks="#FFB070")
    elif kind == "mango":
        b = "M-14-72C30-82 72-44 70 4C68 48 34 76-8 74C-50 72-74 40-68 0C-64-34-52-64-14-72z"
        c = "#FFB02A"
        body = path(b, ball("#FFB42E")) + path(b, "#F0503C", f'opacity=".34" transform="translate(8 -10) scale(.8 .74)" {soft(14)}') + stalk(-12, -70, 14) + leaf(-8, -78, .8, 8)
        front = face(0, 2, 1, **f, lid="#E8921E", cheeks="#F0503C")
    elif kind == "plum":
        c = "#8A46B8"
        body, front = path(ROUND, ball("#8E4ABE")) + line("M2-66Q18-30 10-2", "#6A2E98", 4, 'opacity=".5"') + stalk(0, -66, 16) + leaf(4, -76, .8) + shine(-42, -34), face(0, 2, 1, **f, lid="#6C3296", cheeks="#FF7FB0")
    elif kind == "banana":
        b = "M20-92Q34-92 32-76C76-30 78 34 30 74Q14 88-6 86Q-18 78-8 68C24 40 26-16 4-62Q2-86 20-92z"
        c = "#FFD63A"
        body = at(-14, 0, path(b, ball("#FFD83E", .22)) + path("M18-93Q34-94 33-78L19-74Q12-90 18-93z", "#8A6A3A") + line("M44-40C62 0 50 44 18 72", "#EDB522", 4, 'opacity=".7"'), 1.15)
        front = face(20, -2, .66, **f, lid="#EDB522", gap=21)
    elif kind == "peach":
        c = "#FFA070"
        body = path(ROUND, ball("#FFA878")) + path(ROUND, "#FF5C6C", f'opacity=".35" transform="translate(20 14) scale(.66)" {soft(14)}') + line("M4-66Q-14-34-4-8", "#F07A5C", 4, 'opacity=".6"') + stalk(2, -66, 12) + leaf(4, -74, 1, 4) + leaf(0, -74, .8, -84)
        front = face(0, 4, 1, **f, lid="#EE8058", cheeks="#FF4C6C")
    elif kind == "grapes":
        c = "#8E5AD8"
        spots = [(-44, -40), (0, -46), (44, -40), (-58, -6), (-22, -10), (22, -10), (58, -6), (-40, 26), (0, 26), (40, 26), (-20, 56), (20, 56), (0, 80)]
        body = line("M0-60v-24", "#7A5230", 8) + leaf(2, -74, 1.1) + leaf(-2, -74, 1, -80) + "".join(oval(x, y, 25, fill=ball("#925EDC")) + shine(x - 8, y - 11, .42) for x, y in spots)
        front = face(0, -6, 1, **f, lid="#6E3EB4", cheeks="#FF7FB0")
    elif kind == "melon":
        c = "#3C9A4A"
        stripes = "".join(line(f"M{x * .3:.0f}-68Q{x * 1.5:.0f} 0 {x * .3:.0f} 70", "#226B38", 9, 'opacity=".75"') for x in (-62, -30, 30, 62))
        body, front = path(ROUND, ball("#52B45A")) + stripes + line("M0-70q2-14 14-12", LEAF, 6), face(0, 2, 1, **f, lid="#2F8040")
    elif kind == "kiwi":
        c = "#A87B48"
        fuzz = "".join(line(f"M{70 * math.cos(t):.0f} {62 * math.sin(t):.0f}l{9 * math.cos(t):.0f} {9 * math.sin(t):.0f}", "#8C6236", 3) for t in [i * .33 for i in range(19)])
        body, front = fuzz + path("M0-62C46-62 74-34 74 2C74 40 44 64 0 64C-44 64-74 40-74 2C-74-34-46-62 0-62z", ball("#AE814C")), face(0, 0, 1, **f, lid="#8A6236", cheeks="#FF9A6C")
    elif kind == "cherries":
        c = "#D8203C"
        body = line("M-36-10Q-30-64 8-88M38 4Q34-54 8-88", "#4E9A3A", 6) + leaf(8, -86, 1, 10) + oval(-38, 22, 46, fill=ball("#DE2844")) + oval(42, 34, 42, fill=ball("#DE2844")) + shine(-62, 0, .7) + shine(22, 12, .6)
        front = face(-38, 20, .6, **f, lid="#B01830") + face(42, 32, .55, mood="joy", lips="grin")
    elif kind == "fig":
        c = "#5E3C7C"
        b = "M0-84C8-84 8-66 14-56C28-34 70-20 70 24C70 58 40 76 0 76C-40 76-70 58-70 24C-70-20-28-34-14-56C-8-66-8-84 0-84z"
        ribs = "".join(line(f"M{x * .12:.0f}-60Q{x} -6 {x * .7:.0f} 62", "#7E5AA0", 3, 'opacity=".6"') for x in (-56, -28, 28, 56))
        body, front = path(b, ball("#64407F")) + ribs, face(0, 14, .98, **f, lid="#48295E", cheeks="#FF7FB0")
    elif kind == "tomato":
        c = "#F0402C"
        b = "M0-54C34-68 78-46 78 6C78 46 44 68 0 68C-44 68-78 46-78 6C-78-46-34-68 0-54z"
        body = path(b, ball("#F2452F")) + "".join(at(0, -54, path("M-6 2Q0-22 2-36Q12-16 6 2z", ball(LEAF)), 1, t) for t in (-96, -48, 0, 48, 96)) + shine(-48, -26)
        front = face(0, 4, 1, **f, lid="#C82E20")
    elif kind == "papaya":
        c = "#FFA63C"
        b = "M0-90C30-88 50-46 54 0C58 44 36 84 0 84C-36 84-58 44-54 0C-50-46-30-88 0-90z"
        body, front = path(b, ball("#FFAE42")) + path(b, "#7CC24A", f'opacity=".6" transform="translate(0 -60) scale(.5 .3)" {soft(12)}') + stalk(0, -86, 12, LEAF), face(0, 4, .9, **f, lid="#E88A22")
    elif kind == "apricot":
        c = "#FFA23C"
        body, front = path(ROUND, ball("#FFA844")) + line("M2-66Q16-34 8-6", "#EE8424", 4, 'opacity=".6"') + stalk(0, -66, 10) + leaf(2, -72, .8), face(0, 4, 1, **f, lid="#E88628", cheeks="#FF5C4C")
    elif kind == "raspberry":
        c = "#E83A78"
        spots = [(x, y) for y, xs in ((-44, (-34, 0, 34)), (-18, (-52, -18, 18, 52)), (10, (-56, -34, 0, 34, 56)), (36, (-42, -14, 14, 42)), (58, (-24, 4, 28)), (74, (0,))) for x in xs]
        body = "".join(oval(x, y, 21, fill=ball("#EC4680")) + shine(x - 6, y - 9, .34) for x, y in spots) + "".join(at(0, -56, path("M-5 4Q0-16 1-28Q9-12 5 4z", ball(LEAF)), 1, t) for t in (-84, -40, 0, 40, 84))
        front = face(0, 2, .98, **f, lid="#C02A60", cheeks="#FFB070")
    elif kind == "pineapple":
        c = "#F0A02A"
        b = "M0-50C40-50 58-24 58 14C58 54 34 78 0 78C-34 78-58 54-58 14C-58-24-40-50 0-50z"
        net = "".join(line(f"M{-70 + i * 28} -46l90 110M{70 - i * 28} -46l-90 110", "#C87A1A", 3, 'opacity=".5"') for i in range(5))
        _defs["pine"] = f'<clipPath id="pine"><path d="{b}"/></clipPath>'
        body = "".join(at(0, -46, path("M-8 4Q-4-30 0-48Q8-28 8 4z", ball("#2F9A4A")), 1, t) for t in (-62, -34, 34, 62, -14, 14)) + path(b, ball("#F4A832")) + f'<g clip-path="url(#pine)">{net}</g>'
        front = face(0, 12, .92, **f, lid="#D08A1E")
    else:
        raise KeyError(kind)
    return (limbs(c, pose) if pose else "") + body + front + worn


# --- Things to wear
def cap(colour=NAVY, y=-58, badge=True):
    return path(f"M-46 {y}Q-50 {y - 40} 0 {y - 40}Q50 {y - 40} 46 {y}z", ball("#F6F6F6", .14)) + path(f"M-48 {y + 2}Q0 {y - 16} 48 {y + 2}L44 {y + 14}Q0 {y - 2}-44 {y + 14}z", colour) + (star(0, y - 17, 9) if badge else "")


def glasses(colour=INK, y=-6, s=1, lens="#2A3358"):
    return at(0, y, path("M-48-16h40q6 0 5 7-2 24-25 24-20 0-24-24 0-6 4-7zM8-16h40q6 0 4 7-3 24-24 24-22 0-25-24 0-7 5-7z", lens, f'stroke="{colour}" stroke-width="5" stroke-linejoin="round"') + line("M-6-11h12", colour, 6)
              + line("M-38-6l12 12M18-6l12 12", "#9FB4E8", 4, 'opacity=".7"'), s)


def round_glasses(y=-6, colour="#C88A2A"):
    return oval(-23, y, 25, fill="none", more=f'stroke="{colour}" stroke-width="5"') + oval(23, y, 25, fill="none", more=f'stroke="{colour}" stroke-width="5"')


def bow(x, y, colour=PINK, s=1, turn=0):
    return at(x, y, path("M0 0Q-26-22-32-8Q-38 16 0 0Q38 16 32-8Q26-22 0 0z", ball(colour)) + oval(0, 0, 8, 8, dark(colour, .2)), s, turn)


def moustache(y=18, colour="#5A3420"):
    return path(f"M0 {y}Q-14 {y - 10}-26 {y}Q-38 {y + 10}-46 {y - 4}Q-42 {y + 22}-20 {y + 18}Q-6 {y + 16} 0 {y + 6}Q6 {y + 16} 20 {y + 18}Q42 {y + 22} 46 {y - 4}Q38 {y + 10} 26 {y}Q14 {y - 10} 0 {y}z", colour)


def helmet(colour=CORAL, y=-34):
    return path(f"M-70 {y + 22}Q-72 {y - 46} 0 {y - 46}Q72 {y - 46} 70 {y + 22}Q36 {y - 8} 0 {y - 8}Q-36 {y - 8}-70 {y + 22}z", ball(colour)) + path(f"M-10 {y - 45}h20l4 37h-28z", WHITE)


def party(y=-66):
    return at(4, y, path("M-24 6L0-50L24 6Q0 14-24 6z", ball(PINK)) + line("M-16-8L12-22M-20 4L18-8", WHITE, 6) + star(0, -52, 11), 1, 8)


def headband(colour=CORAL, y=-36):
    return path(f"M-62 {y + 6}Q0 {y - 18} 62 {y + 6}L60 {y + 20}Q0 {y - 4}-60 {y + 20}z", colour) + path(f"M-62 {y + 10}l-20-8 4 18 16 2z", dark(colour, .2))


def feather_hat(colour="#D03A7C", y=-58):
    return line(f"M24 {y - 10}Q50 {y - 54} 74 {y - 40}", light(LEMON, .2), 11) + path(f"M-66 {y + 4}Q0 {y - 18} 66 {y + 4}Q50 {y + 16} 0 {y + 8}Q-50 {y + 16}-66 {y + 4}z", dark(colour, .12)) + path(f"M-36 {y - 4}Q-34 {y - 36} 0 {y - 36}Q34 {y - 36} 36 {y - 4}Q0 {y - 14}-36 {y - 4}z", ball(colour))


def headphones(colour=TEAL):
    return line("M-70 0Q-74-78 0-78Q74-78 70 0", NAVY, 9) + rect(-84, -16, 24, 40, ball(colour), 11) + rect(60, -16, 24, 40, ball(colour), 11)


def bun(colour="#E8E4EE"):
    return oval(0, -84, 20, 17, ball(colour)) + path("M-60-34Q-54-74 0-74Q54-74 60-34Q30-58 0-56Q-30-58-60-34z", ball(colour))


# --- Scenery: hills are cake
sys.path.insert(0, GAME + "/art")
from palette import STAGES  # noqa: E402


def cloud(x, y, s=1, colour="#FFFFFF", opacity=1):
    spots = [(-62, 8, 30), (-26, -10, 40), (20, -16, 46), (62, 4, 34), (0, 14, 40), (36, 16, 34), (-40, 18, 26)]
    _defs["cl" + colour[1:]] = f'<linearGradient id="cl{colour[1:]}" gradientUnits="userSpaceOnUse" x1="0" y1="-60" x2="0" y2="50"><stop offset="0" stop-color="{light(colour, .3)}"/><stop offset="1" stop-color="{mix(colour, "#9FB8F0", .45)}"/></linearGradient>'
    return at(x, y, f'<g opacity="{opacity}">' + "".join(oval(a, b, r, r * .92, f"url(#cl{colour[1:]})") for a, b, r in spots) + "</g>", s)


def palm(x, y, s=1, lean=14):
    trunk = path(f"M-11 0Q-6-90 {lean + 16}-176L{lean + 30}-172Q14-90 12 0z", down("#D99A56", "#B9733D")) + "".join(line(f"M{-9 + i * i * .55 + i:.0f} {-22 * i - 14}l18 3", "#9A5C30", 3, 'opacity=".6"') for i in range(7))
    crown = "".join(at(lean + 23, -174, path("M0 0Q34-40 92 2Q88 10 74 8Q70 20 56 12Q50 24 38 12Q30 20 0 0z", ball("#2FA655")), .95, t, f) for t, f in ((-30, 0), (8, 0), (42, 0), (30, 1), (-8, 1), (-42, 1)))
    return at(x, y, trunk + crown + oval(lean + 16, -166, 9, fill=ball("#8A5430")) + oval(lean + 32, -163, 9, fill=ball("#8A5430")), s)


def pine(x, y, s=1, snow=True):
    tiers = "".join(path(f"M0 {-h - 70}L{w} {-h}Q0 {-h + 16}-{w} {-h}z", ball("#2E8C5C")) + (path(f"M0 {-h - 70}L{w * .62:.0f} {-h - 27}Q{w * .3:.0f} {-h - 14} {w * .1:.0f} {-h - 26}Q-{w * .2:.0f} {-h - 10}-{w * .62:.0f} {-h - 27}z", "#F6FBFF") if snow else "") for h, w in ((22, 62), (64, 50), (104, 38)))
    return at(x, y, rect(-9, -30, 18, 32, "#8A5A3A", 3) + tiers, s)


def cactus(x, y, s=1):
    c = ball("#3FA65A")
    return at(x, y, line("M-36-84v18q0 18 36 18M36-110v24q0 20-36 20", "#2F8C4C", 22) + rect(-16, -150, 32, 152, c, 16) + "".join(line(f"M{a}-132v124", "#2A7C44", 3, 'opacity=".5"') for a in (-6, 6)) + oval(0, -150, 8, fill=PINK), s)


def parasol(x, y, s=1):
    return at(x, y, line("M0 0L8-120", "#F6F6F6", 7) + path("M-74-96Q-50-160 14-158Q72-150 82-84z", CORAL) + path("M-40-94Q-24-150 14-158Q12-120 10-90zM44-87Q44-140 14-158Q66-146 82-84z", WHITE), s)


def lamp(x, y, s=1):
    return at(x, y, oval(56, -146, 80, 64, "#FFE68A", 'opacity=".22" ' + soft(10)) + line("M0 0V-150Q0-172 24-172L40-168", "#22315A", 9) + path("M30-176h36l10 22H20z", "#22315A") + path("M22-154h52Q48-136 22-154z", "#FFF3B8"), s)


def snowman(x, y, s=1):
    return at(x, y, oval(0, -26, 36, 32, ball("#F4FAFF", .14)) + oval(0, -76, 26, 24, ball("#F4FAFF", .14)) + oval(-8, -80, 3.5, fill=INK) + oval(10, -80, 3.5, fill=INK) + path("M0-74l26 5-26 5z", ORANGE)
              + path("M-26-62Q0-50 26-62v10Q0-40-26-52z", CORAL) + path("M16-54l10 26 10-4-8-26z", BRICK) + rect(-24, -104, 48, 8, INK, 4) + rect(-16, -130, 32, 28, INK, 4), s)


def bush(x, y, s=1, colour="#3FB54A"):
    return at(x, y, "".join(oval(a, b, r, fill=ball(colour)) for a, b, r in ((-30, -14, 24), (28, -14, 26), (0, -28, 30))), s)


def rock(x, y, s=1, colour="#9A93A6"):
    return at(x, y, path("M-44 0L-36-30L-8-46L28-36L46-6L44 2z", colour) + path("M-36-30L-8-46L4-18L-20-6z", light(colour, .28)) + path("M28-36L46-6L44 2L8 2L4-18z", dark(colour, .2)), s)


def _back(stage, w, y, seed):
    look, r, out = STAGES[stage], random.Random(seed), ""
    low, night = look["low"], look.get("night")
    if look["back"] == "island":
        for x, s in ((w * .12, 1.1), (w * .55, .8), (w * .88, 1.3)):
            c = mix("#59B86A", low, .35 if not night else .55)
            out += path(f"M{x - 130 * s:.0f} {y}Q{x - 90 * s:.0f} {y - 46 * s:.0f} {x:.0f} {y - 48 * s:.0f}Q{x + 90 * s:.0f} {y - 44 * s:.0f} {x + 130 * s:.0f} {y}z", c) + rect(x - 138 * s, y - 5, 276 * s, 8, mix("#FBD990", low, .3), 4)
    elif look["back"] == "mesa":
        for x, s, tall in ((w * .1, 1.2, 1), (w * .34, .8, .8), (w * .72, 1.3, 1.1), (w * .94, .8, .9)):
            c = mix("#D0583C", low, .3 if not night else .45)
            h = 130 * s * tall
            out += path(f"M{x - 96 * s:.0f} {y}L{x - 66 * s:.0f} {y - h:.0f}H{x + 66 * s:.0f}L{x + 96 * s:.0f} {y}z", c) + path(f"M{x - 70 * s:.0f} {y - h * .86:.0f}L{x - 66 * s:.0f} {y - h:.0f}H{x + 66 * s:.0f}L{x + 70 * s:.0f} {y - h * .86:.0f}zM{x - 80 * s:.0f} {y - h * .54:.0f}l3-{h * .1:.0f}h{154 * s:.0f}l3 {h * .1:.0f}z", light(c, .16))
    else:
        for x, s in ((w * .06, 1.1), (w * .2, .7), (w * .42, 1.25), (w * .6, .75), (w * .82, 1.15), (w * .97, .8)):
            c, h = mix("#86A8E0", low, .25), 210 * s
            out += path(f"M{x - 120 * s:.0f} {y}L{x:.0f} {y - h:.0f}L{x + 120 * s:.0f} {y}z", c) + path(f"M{x:.0f} {y - h:.0f}L{x + 120 * s:.0f} {y}H{x + 14 * s:.0f}z", dark(c, .14)) + path(f"M{x:.0f} {y - h:.0f}l{44 * s:.0f} {77 * s:.0f}l-{22 * s:.0f}-12l-{18 * s:.0f} 18l-{22 * s:.0f}-16l-{24 * s:.0f} 8z", mix("#FFFFFF", low, .15))
    return out


def scene(w, h, stage="Tropical", horizon=.5, hill=lambda x: 0, ground=.76, seed=1, things=True, clouds=True):
    """Sky, far country and the hill; y of the drive at x is h * ground - hill(x). Draw trucks and people on top."""
    look = STAGES[stage]
    lane, verge, lip, soil, deep, near, far = look["ground"]
    r, y0 = random.Random(seed), h * horizon
    out = rect(0, 0, w, y0 + 4, down(look["sky"], look["low"]))
    if look.get("night"):
        out += "".join(oval(r.uniform(0, w), r.uniform(0, y0 * .8), r.choice((1.2, 1.8, 2.6)), fill="#FFF6D0", more=f'opacity="{r.uniform(.4, 1):.1f}"') for _ in range(60)) + oval(w * .84, h * .13, h * .06, fill=ball("#FFF6DC", .12))
    if clouds:
        c = "#FFFFFF" if not look.get("night") else mix("#FFFFFF", look["sky"], .45)
        if "Sunset" in stage:
            c = "#FFE2D6"
        out += "".join(cloud(x * w, y * h, s * h / 560, c) for x, y, s in ((.14, .13, .8), (.47, .08, 1), (.78 if not look.get("night") else .66, .17, .7)))
    out += _back(stage, w, y0 + 2, seed) + rect(0, y0, w, h - y0, down(far, near))
    if look["back"] == "island":
        out += "".join(line(f"M{r.uniform(0, w):.0f} {y0 + 14 + r.random() * h * .2:.0f}h{r.uniform(30, 90):.0f}", light(near, .5), 3, 'opacity=".5"') for _ in range(12))
    f = lambda x: h * ground - hill(x)      # noqa: E731
    xs = range(-40, int(w) + 81, 20)
    edge = lambda d: "M" + "L".join(f"{x} {f(x) + d:.1f}" for x in xs)      # noqa: E731
    fill = lambda d: edge(d) + f"L{w + 80} {h + 20}L-40 {h + 20}z"      # noqa: E731
    u = h / 560
    if things:
        out += f'<g opacity="{.8 if look.get("night") else 1}">'
        for t, x, s in _things(look, w, r):
            out += dict(palm=palm, parasol=parasol, cactus=cactus, rock=lambda a, b, c: rock(a, b, c, mix("#9A93A6", soil, .5)), pine=pine, lamp=lamp, cabin=snowman)[t](x, f(x) - 14 * u, s * u)
        out += "</g>"
    scallops = edge(58 * u) + f"L{w + 80} {f(w + 80) + 86 * u:.1f}"
    x, step = w + 80, 64 * u
    while x > -40:
        scallops += f"Q{x - step / 2:.1f} {f(x - step / 2) + 124 * u:.1f} {x - step:.1f} {f(x - step) + 86 * u:.1f}"
        x -= step
    out += path(fill(-16 * u), verge) + line(edge(0), lane, 15 * u) + line(edge(33 * u), lane, 17 * u) + path(fill(54 * u), soil) + path(scallops + "z", lip) + line(edge(56 * u), light(lip, .4), 5 * u)
    wave = "M-40 " + f"{h}L" + "L".join(f"{x} {max(f(x) + 150 * u, h * .9) + 12 * u * math.sin(x / 90):.1f}" for x in xs) + f"L{w + 80} {h + 20}L-40 {h + 20}z"
    return out + path(wave, deep)


def _things(look, w, r):
    kinds = look["things"]
    return [(kinds[i % 2 if i != 3 else 0], w * x + r.uniform(-14, 14), s) for i, (x, s) in enumerate(((.05, 1.1), (.16, .85), (.9, 1), (.985, 1.2)))]


def coin(x, y, s=1):
    return at(x, y, oval(0, 0, 26, fill=ball("#FFC21A")) + oval(0, 0, 18, fill="#FF9A1F") + star(0, 0, 11, "#FFD640"), s)


def gem(x, y, s=1):
    return at(x, y, path("M-18-22h36l16 18-34 34-34-34z", "#35D6FF") + path("M-10-4h20L0 30zM-18-22l8 18L0-22z", "#B9F3FF") + path("M18-22l16 18H10L0-22z", "#7BE6FF"), s)


def nut(x, y, s=1):
    return at(x, y, path("M0-30L26-15V15L0 30L-26 15V-15z", ball("#FF9A1F")) + oval(0, 0, 12, fill="#FFF3E0"), s)


def puff(x, y, s=1, colour="#FFF1DC", n=5, seed=3):
    r = random.Random(seed)
    return at(x, y, "".join(oval(-i * 22 + r.uniform(-6, 6), r.uniform(-12, 6), r.uniform(10, 22), fill=ball(colour, .12), more=f'opacity="{.95 - i * .1:.2f}"') for i in range(n)), s)


def confetti(w, h, n=70, seed=5, top=0):
    r = random.Random(seed)
    return "".join(f'<rect x="-5" y="-8" width="10" height="16" rx="2" fill="{r.choice((CORAL, LEMON, LIME, TEAL, PINK, VIOLET))}" transform="translate({r.uniform(0, w):.0f} {r.uniform(top, h):.0f}) rotate({r.uniform(0, 180):.0f}) scale({r.uniform(.6, 1.2):.2f})"/>' for _ in range(n))


def shadow(x, y, rx, ry=None, opacity=.22):
    return oval(x, y, rx, ry or rx * .16, "#3A2050", f'opacity="{opacity}"')


# --- Words that fit
_cairo.cairo_select_font_face.argtypes = [P, ctypes.c_char_p, I, I]
_cairo.cairo_set_font_size.argtypes = [P, D]
_cairo.cairo_text_extents.argtypes = [P, ctypes.c_char_p, P]
_ruler = _cairo.cairo_create(_cairo.cairo_image_surface_create(0, 8, 8))


def measure(text, size):
    cyrillic = any("\u0400" <= c <= "\u04FF" for c in text)
    _cairo.cairo_select_font_face(_ruler, b"Play" if cyrillic else b"Dosis", 0, 1)
    _cairo.cairo_set_font_size(_ruler, size * (.86 if cyrillic else 1.045))      # the rim and ExtraBold are a little wider
    e = (D * 6)()
    _cairo.cairo_text_extents(_ruler, text.encode(), e)
    return e[4]


def label(x, y, lines, room, size, colour=WHITE, edge=NAVY, turn=0, gap=.9, anchor="middle", big=1, rim=.2):
    """Lines of words around x, y, as big as `room` (width) and `size` allow; the first line may be `big` times the others."""
    sizes = [min(size * (big if i == 0 else 1), size * (big if i == 0 else 1) * room / measure(t, size * (big if i == 0 else 1))) for i, t in enumerate(lines)]
    if big == 1:
        sizes = [min(s, min(sizes) * 1.35) for s in sizes]
    tall, out = sum(s * gap for s in sizes), ""
    top = -tall / 2
    for i, (t, s) in enumerate(zip(lines, sizes)):
        top += s * (gap + (.1 if i and any(c in "ÀÁÂÃÄÉÊÍÓÔÖÚÜЙЁ" for c in t) else 0))
        out += words(0, top - s * gap * .18, t, s, colour, edge, width=s * rim, anchor=anchor)
    return at(x, y, out, 1, turn)


def stand(x, y, what, s=1, turn=0, flip=False):
    """A fruit with legs, its soles at y."""
    return shadow(x, y, 52 * s, 8 * s) + at(x, y - 92 * s, what, s, turn, flip)


def cake(x, y, s=1, candles=3):
    """On its plate at y."""
    tiers = oval(0, -4, 128, 15, ball("#F6F6F6", .16)) + path("M-104-8V-74H104V-8Q0 10-104-8z", down("#FFE9C2", "#F2C272")) + path("M-104-74Q-104-92 0-92Q104-92 104-74Q104-54 90-52T62-62T34-46T4-60T-26-44T-56-60T-84-50Q-104-54-104-74z", ball(PINK, .18))
    tiers += path("M-64-86V-142H64V-86Q0-72-64-86z", down("#FFE9C2", "#F2C272")) + path("M-64-142Q-64-156 0-156Q64-156 64-142Q64-126 52-124T28-132T4-118T-22-130T-46-120Q-64-126-64-142z", ball(LEMON, .18))
    for i in range(candles):
        cx = (i - (candles - 1) / 2) * 32
        tiers += rect(cx - 5, -190, 10, 42, (TEAL, CORAL, VIOLET, LIME)[i % 4], 4) + oval(cx, -206, 20, 24, "#FFF0A0", 'opacity=".35"') + path(f"M{cx} -222Q{cx + 13} -200 {cx} -192Q{cx - 13} -200 {cx} -222z", ORANGE) + path(f"M{cx} -210Q{cx + 6} -200 {cx} -194Q{cx - 6} -200 {cx} -210z", LEMON)
    return at(x, y, tiers + "".join(oval(a, -30, 8, fill=c) for a, c in ((-80, CORAL), (-40, TEAL), (0, LEMON), (40, VIOLET), (80, LIME))), s)


def present(x, y, s=1, colour=PINK, ribbon=LEMON, turn=0):
    return at(x, y, rect(-46, -70, 92, 70, ball(colour, .25), 8) + rect(-9, -70, 18, 70, ribbon) + rect(-54, -88, 108, 24, ball(colour, .2), 8) + rect(-9, -88, 18, 24, ribbon) + bow(0, -92, ribbon, .95), s, turn)


def card(x, y, s=1, turn=0, what="", colour=WHITE):
    return at(x, y, rect(-58, -82, 116, 164, "#3A2050", 16, 'opacity=".25" transform="translate(5 8)"') + rect(-58, -82, 116, 164, WHITE, 16) + rect(-49, -73, 98, 146, colour, 11) + what, s, turn)


def many(work, jobs):
    """On all cores; each needs its own process, for the shading found on the way is global."""
    with multiprocessing.Pool(min(6, os.cpu_count()), maxtasksperchild=8) as pool:
        pool.map(work, list(jobs), chunksize=1)
