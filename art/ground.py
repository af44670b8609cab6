"""The looks of the ground: python3 art/ground.py [Tropical ...]   writes <Environment>Tile<Surface>.png,
and one half as fine with "Low" behind its name, for weak phones

A picture holds 6 m of the track, which repeat. From above: the ground's top, 12 m across with the far edge first and two lanes
3.9 m beside the middle, then 3 m of the side that looks at the camera; below that its last row goes on. The top is only ever
seen at a flat angle, so a quarter of its rows is enough.
"""
import math, random, sys
from palette import STAGES
from svg import write

LONG, ACROSS, DEEP, SCALE, FLAT = 6, 12, 3, 128, 4  # metres, pixels a metre, metres across in the space of one
LANES, HALF = (-3.9, 3.9), 1.65

# lane, verge, lip, soil, deep soil; what a surface keeps of the stage is None. Soils must be, or a seam shows where two kinds of ground meet.
LOOKS = dict(
    Sand=("#F2C272", "#FBD990", "#FFCB66", None, None),
    Tarmac=("#6F7795", None, None, None, None),
    Ice=("#9FDCF8", "#C9F0FF", "#E6FAFF", None, None),
    Snow=("#C3DAF0", "#E4F0FA", "#F4FAFF", None, None),
    Mud=("#7A4A34", "#A46A48", "#8F5A3E", None, None))
NATURAL = dict(Tropical="Sand", Canyon="Sand", Snow="Snow")
DAY = dict(TropicalNight="Tropical", TropicalSunset="Tropical", CanyonNight="Canyon", SnowNight="Snow", SnowSunset="Snow")


def rgb(colour):
    return [int(colour[i:i + 2], 16) for i in (1, 3, 5)]


def text(colour):
    return "#" + "".join(f"{max(0, min(255, round(c))):02X}" for c in colour)


def mix(a, b, t):
    return text([x + (y - x) * t for x, y in zip(rgb(a), rgb(b))])


def colours(stage, surface):
    """The stage's own surface has the stage's colours; others take on some of its evening or night."""
    ground = STAGES[stage]["ground"][:5]
    if NATURAL[DAY.get(stage, stage)] == surface:
        return ground
    return [own if look is None else mix(look, own, .4 if stage in DAY else 0) for own, look in zip(ground, LOOKS[surface])]


def wave(level, swing, seed, step=.1):
    """A line across the tile that meets itself at the other end."""
    ways = [(n, random.Random(seed * 31 + n).uniform(0, 6.28), swing / n) for n in (1, 2, 3, 5)]
    return [(x, level + sum(a * math.sin(math.tau * n * x / LONG + p) for n, p, a in ways)) for x in (i * step for i in range(int(LONG / step) + 1))]


def path(points, colour, more=""):
    return f'<path d="M{"L".join(f"{x:.3f} {y:.3f}" for x, y in points)}z" fill="{colour}" {more}/>'


def soft(body, blur, **more):
    """Blurred across the track only, so that the tile still meets itself."""
    return f'<g filter="url(#soft{round(blur * 100)})" ' + " ".join(f'{key}="{value}"' for key, value in more.items()) + f">{body}</g>"


SOFT = "<defs>" + "".join(f'<filter id="soft{round(b * 100)}" filterUnits="userSpaceOnUse" x="0" y="-1" width="{LONG}" height="{ACROSS + DEEP}"><feGaussianBlur stdDeviation="0 {b}"/></filter>' for b in (.04, .08, .16)) + "</defs>"


def repeated(draw, x, *rest):
    """Things that reach over the edge of the tile go on at its other side."""
    return "".join(draw(x + shift, *rest) for shift in (-LONG, 0, LONG))


def top(stage, surface):
    lane, verge, lip, *_ = colours(stage, surface)
    out, chance = f'<rect width="{LONG}" height="{ACROSS}" fill="{verge}"/>', random.Random(surface)
    if surface in ("Sand", "Snow"):                                     # long soft ripples beside the lanes
        out += soft("".join(path(wave(level, .09, k) + wave(level + .3, .10, k + 50)[::-1], mix(verge, lip, .5)) for k, level in enumerate((5.1, 6.2))), .08)
    for k, middle in enumerate(LANES):
        near, far = ACROSS / 2 - middle + HALF, ACROSS / 2 - middle - HALF
        swing = dict(Tarmac=0, Ice=.05).get(surface, .07)
        out += path(wave(far, swing, k * 7 + 1) + wave(near, swing, k * 7 + 2)[::-1], lane)
        if surface == "Tarmac":
            out += "".join(f'<rect x="{x}" y="{near - HALF - .07}" width="1.5" height=".14" rx=".05" fill="#F6F2E6"/>' for x in (.75, 3.75))
            out += "".join(f'<rect x="{x}" y="{edge}" width=".75" height=".2" fill="{("#F5391F", "#F6F2E6")[i % 2]}"/>' for i, x in enumerate(n * .75 for n in range(8)) for edge in (far - .1, near - .1))
        elif surface == "Ice":
            for _ in range(5):
                x, y, w = chance.uniform(0, LONG), chance.uniform(far + .3, near - .5), chance.uniform(.5, 1.3)
                out += repeated(lambda x: f'<path d="M{x} {y}l{w} -.22M{x + .25} {y + .16}l{w * .5} -.11" stroke="#FFFFFF" stroke-opacity=".75" stroke-width=".06" stroke-linecap="round"/>', x)
        else:                                                           # a hollow with two wheel tracks, a ridge on either side
            dark = mix(lane, "#5A3A4A" if surface == "Mud" else mix(lane, "#8A5A50", .6), .22)
            out += soft(path(wave(far - .05, swing, k * 7 + 1) + wave(far + .3, swing, k * 7 + 1)[::-1], dark), .08)
            out += soft("".join(path(wave(y - .22, .04, k + y) + wave(y + .22, .04, k + y + 3)[::-1], dark, 'fill-opacity=".5"') for y in (near - .95, far + .95)), .08)
            for edge, seed in ((far - .13, k * 7 + 1), (near - .03, k * 7 + 2)):
                out += soft(path(wave(edge, swing, seed) + wave(edge + .17, swing, seed)[::-1], mix(verge, "#FFFFFF", .4)), .04)
    spots = dict(Sand=(16, .05, mix(verge, lane, .9)), Snow=(12, .08, "#FFFFFF"), Mud=(14, .16, mix(lane, "#2A1A20", .35)), Tarmac=(10, .05, mix(verge, lane, .25)), Ice=(0, 0, ""))[surface]
    for _ in range(spots[0]):
        x, y, r = chance.uniform(0, LONG), chance.uniform(.3, ACROSS - .3), spots[1] * chance.uniform(.6, 1.5)
        if surface == "Tarmac" and any(abs(ACROSS / 2 - y - lane_) < HALF + .2 for lane_ in LANES):
            continue
        out += repeated(lambda x: f'<ellipse cx="{x}" cy="{y}" rx="{r * 1.5}" ry="{r}" fill="{spots[2]}"/>', x)
        if surface == "Mud":
            out += repeated(lambda x: f'<ellipse cx="{x - r * .3}" cy="{y - r * .3}" rx="{r * .6}" ry="{r * .25}" fill="#FFFFFF" fill-opacity=".28"/>', x)
    return out + path(wave(ACROSS - .3, .03, 8) + [(LONG, ACROSS), (0, ACROSS)], mix(lip, "#FFFFFF", .35))          # the rim catches the sun


def front(stage, surface):
    _, verge, lip, soil, deep = colours(stage, surface)
    chance = random.Random(5)
    out = f'<rect width="{LONG}" height="{DEEP}" fill="{soil}"/>'
    line = wave(1.75, .16, 3)
    out += path(line + [(LONG, DEEP + 1), (0, DEEP + 1)], deep)
    for i in range(8):
        x, y, r = LONG * (i + chance.uniform(.1, .9)) / 8, chance.uniform(1.3, 2.65), chance.choice((.07, .1, .2))
        turns = [(math.tau * i / 7 + chance.uniform(-.2, .2), r * chance.uniform(.85, 1.1)) for i in range(7)]
        stone = mix(soil, lip, .5)

        def facets(x):
            """A stone, its shadow and the face that the sun finds."""
            around = lambda size, dx=0, dy=0: [(x + dx + a * size * math.cos(t), y + dy + a * size * math.sin(t) * .85) for t, a in turns]
            return (path(around(1, r * .12, r * .35), mix(deep, "#40182A", .3), 'fill-opacity=".55"') + path(around(1), mix(stone, deep, .35)) + path(around(.86, -r * .08, -r * .12), stone)
                    + path(around(.6, -r * .18, -r * .26), mix(stone, "#FFFFFF", .25)))
        out += repeated(facets, x)
    count = 5 if surface in ("Ice",) else 4
    wide = LONG / count

    def lips(down, colour):
        """Scallops like dripping icing; on ice they are icicles."""
        d = f"M0 -1V{.42 + down}"
        for i in range(count):
            x, low = i * wide, (.98, .82, .92, .78, .88)[i % 5] + down
            if surface == "Ice":
                d += f"C{x + wide * .2} {.5 + down} {x + wide * .42} {.5 + down} {x + wide * .5} {low + .28}C{x + wide * .58} {.5 + down} {x + wide * .8} {.5 + down} {x + wide} {.42 + down}"
            else:
                d += f"C{x + wide * .08} {low} {x + wide * .92} {low} {x + wide} {.42 + down}"
        return f'<path d="{d}V-1z" fill="{colour}"/>'
    shade = mix(soil, deep, .8)
    out += soft(lips(.2, shade), .08, opacity=.55) + lips(.1, shade) + lips(0, "url(#icing)")
    out += (f'<linearGradient id="icing" gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="0" y2=".95"><stop offset=".1" stop-color="{mix(lip, "#FFFFFF", .22)}"/>'
            f'<stop offset=".45" stop-color="{lip}"/><stop offset="1" stop-color="{mix(lip, soil, .3)}"/></linearGradient>')
    return out + soft(path([(0, -.2), (LONG, -.2)] + wave(.12, .015, 9)[::-1], mix(lip, "#FFFFFF", .45)), .04)


if __name__ == "__main__":
    for stage in sys.argv[1:] or STAGES:
        for surface in LOOKS:
            high = ACROSS / FLAT
            body = (SOFT + f'<svg width="{LONG}" height="{high}" viewBox="0 0 {LONG} {ACROSS}" preserveAspectRatio="none">{top(stage, surface)}</svg>'
                    + f'<svg y="{high}" width="{LONG}" height="{DEEP}">{front(stage, surface)}</svg>')
            write(f"{stage}Tile{surface}", body, LONG, high + DEEP, SCALE, 128, "ground")
            write(f"{stage}Tile{surface}Low", body, LONG, high + DEEP, SCALE / 2, 64, "ground")
