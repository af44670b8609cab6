"""Paint jobs: python3 art/paint.py   writes the pictures that trucks are painted with, 2 x 2 m and repeating, and a material for each truck.

Body paint is marked in the models by its shine (BODY in models/truck_kit.py): only those faces take a paint job.
"""
import json, math, os, random, re, sys
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, HERE)
from palette import PALETTE
from svg import write

MATERIALS = os.path.join(HERE, "..", "assets", "materials", "trucks")
# The colour of the body below, so that the shader can tell paint from shade.
TRUCKS = dict(Micro="#F5391F", Monster="#7A5CE0", Buggy="#FF9A1F", Tank="#8FD13F", Supercar="#FF3F74", QuadBike="#8FD13F", Amphibian="#FF7A2F", Boat="#F6F6F6", Skidoo="#2F6BEA", OpenClassic="#FFE9C2")
SHINE = dict(Disco=.88, Diamond=.88, Gold=.9, Lava=.2)
SIZE = 100                                                          # drawing units: 50 a metre


def around(draw, x, y):
    """Draws again at the other edges, so that the picture repeats."""
    return "".join(draw(x + a, y + b) for a in (-SIZE, 0, SIZE) for b in (-SIZE, 0, SIZE))


def tropical():
    chance, out = random.Random(4), '<rect width="100" height="100" fill="#12B5B0"/>'
    for i, (x, y) in enumerate(((12, 16), (62, 10), (38, 58), (88, 44), (8, 70), (64, 84), (40, 8), (84, 22), (14, 42), (60, 42), (36, 84), (90, 74))):
        turn, colour = chance.uniform(0, 360), ("#3FB54A", "#8FD13F")[i % 2]
        out += around(lambda x, y: "".join(f'<path d="M0 0Q9 {-w} {long} 0Q9 {w} 0 0" fill="{colour}" transform="translate({x} {y}) rotate({turn + k * 38:.0f})"/>'
                                           for k, (long, w) in enumerate(((13, 5), (18, 6), (21, 7), (18, 6), (13, 5)))), x, y)
    for x, y in ((34, 26), (80, 74), (20, 54)):
        out += around(lambda x, y: "".join(f'<ellipse cx="{x + 5 * math.cos(a):.1f}" cy="{y + 5 * math.sin(a):.1f}" rx="4.4" ry="3.2" transform="rotate({math.degrees(a):.0f} {x + 5 * math.cos(a):.1f} {y + 5 * math.sin(a):.1f})" fill="#FF6FA5"/>'
                                           for a in (math.tau * i / 5 for i in range(5))) + f'<circle cx="{x}" cy="{y}" r="2.4" fill="#FFD02E"/>', x, y)
    return out


def tiger():
    out, chance = '<rect width="100" height="100" fill="#FF9A1F"/>', random.Random(2)
    for i in range(12):
        x, w, long, down = i * 100 / 12 + chance.uniform(-1, 1), chance.uniform(2.2, 3.4), chance.uniform(34, 44), 1 if i % 2 else -1
        for start in (12 if i % 2 else 38, 62 if i % 2 else 88):
            line = [(x + 2 * math.sin(t * 6 + i), start + down * t * long, w * math.sin(math.pi * (t * .9 + .05)) ** .8) for t in (k / 12 for k in range(13))]
            shape = [(a - half, b) for a, b, half in line] + [(a + half, b) for a, b, half in line[::-1]]
            out += around(lambda x, y: '<path d="M' + "L".join(f"{a + x:.1f} {b + y:.1f}" for a, b in shape) + 'z" fill="#1B1F3A"/>', 0, 0)
    return out


def disco():
    chance, out = random.Random(7), '<rect width="100" height="100" fill="#8794B4"/>'
    for i in range(16):
        for k in range(16):
            out += f'<rect x="{i * 6.25 + .4}" y="{k * 6.25 + .4}" width="5.45" height="5.45" rx=".7" fill="{chance.choice(("#F4FAFF", "#D5E1EE", "#8FD8FF", "#FF9AD0", "#B9A4FF", "#BFC9DC"))}"/>'
    return out


def lava():
    chance, out = random.Random(11), '<rect width="100" height="100" fill="#FF6A1C"/>'
    for i in range(5):
        for k in range(5):
            x, y = i * 20 + (10 if k % 2 else 0) + chance.uniform(-1, 1), k * 20 + 10 + chance.uniform(-1, 1)
            turns = [(math.tau * n / 6 + math.pi / 6 + chance.uniform(-.12, .12), chance.uniform(8.8, 10.4)) for n in range(6)]
            out += around(lambda x, y: '<path d="M' + "L".join(f"{x + r * math.cos(a):.1f} {y + r * math.sin(a):.1f}" for a, r in turns) + 'z" fill="#3C2F48" stroke="#3C2F48" stroke-width="1.5" stroke-linejoin="round"/>'
                          + f'<path d="M{x - 5} {y - 4}l6 -2" stroke="#5E4C68" stroke-width="2" stroke-linecap="round"/>', x, y)
    return out


def rainbow():
    bands = ("#7A5CE0", "#45A6FF", "#8FD13F", "#FFD02E", "#FF9A1F", "#FF5A5A")
    return "".join(f'<rect y="{i * 100 / 12:.3f}" width="100" height="8.6" fill="{bands[i % 6]}"/>' for i in range(12))


def diamond():
    chance, out, step = random.Random(3), "", 100 / 6
    spot = {(i, k): (i * step + chance.uniform(-3, 3), k * step + chance.uniform(-3, 3)) for i in range(6) for k in range(6)}
    at = lambda i, k: (spot[i % 6, k % 6][0] + i // 6 * 100, spot[i % 6, k % 6][1] + k // 6 * 100)
    for i in range(6):
        for k in range(6):
            for corners in ((at(i, k), at(i + 1, k), at(i, k + 1)), (at(i + 1, k), at(i + 1, k + 1), at(i, k + 1))):
                colour = chance.choice(("#35B6EE", "#5FDDFF", "#8FE6FF", "#B9F3FF", "#E6FBFF", "#4CC8F6"))
                path = lambda a, b: "M" + "L".join(f"{x + a:.2f} {y + b:.2f}" for x, y in corners) + "z"
                out += "".join(f'<path d="{path(a, b)}" fill="{colour}" stroke="{colour}" stroke-width=".3"/>' for a in (-100, 0, 100) for b in (-100, 0, 100))
    return out


def gold():
    out = '<rect width="100" height="100" fill="#FFC21A"/>'
    for x, w, colour in ((10, 14, "#FFD95A"), (28, 5, "#FFE98F"), (58, 20, "#F5AE12"), (84, 6, "#FFE07A")):
        out += "".join(f'<path d="M{x + a} 0h{w}l-100 100h-{w}z" fill="{colour}"/>' for a in (0, 100))
    return out


LOOKS = dict(Tropical=tropical, Tiger=tiger, Disco=disco, Lava=lava, Rainbow=rainbow, Diamond=diamond, Gold=gold)


def material(name, **values):
    with open(os.path.join(MATERIALS, name + ".material"), "w") as file:
        file.write(json.dumps({"shader": "Krestov/Special/Vehicle Shell"} | values) + "\n")


if __name__ == "__main__":
    os.makedirs(MATERIALS, exist_ok=True)
    for look, draw in LOOKS.items():
        write("Paint" + look, draw(), SIZE, SIZE, 5.12, 64, "paint")
    for truck, body in TRUCKS.items():
        for part in ("Shell", "Accessories"):
            material(f"{truck}{part}Mat")
            for look in LOOKS:
                painted = dict(_MainTex="Paint" + look, _BodyColor=body, _PaintJob=1, _Shine=SHINE.get(look, .6), _Glow=1.2 if look == "Lava" else 0) if part == "Shell" else {}
                material(f"{truck}{part}{look}Mat", **painted)
