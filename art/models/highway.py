"""The card road: the present at each mile, and the gates behind it. Gates span one lane, 6 m; their origin is the road's middle."""
from kit import *

HALF = 3.2


def arch(colour, trim, high=4.6):
    bow = [(-HALF, 0, 0)] + [(HALF * math.cos(a), high - HALF * .55 + HALF * .55 * math.sin(a)) for a in (math.pi * (1 - i / 10) for i in range(11))] + [(HALF, 0, 0)]
    points = [(0, p[0], p[-1]) for p in bow]
    rings = [lathe([(.34, -.16), (.37, 0), (.34, .16)], trim, 12, at=(0, y, z)) for y in (-HALF, HALF) for z in (.7, 1.7)]
    return [tube(points, .30, colour, 10), *rings, *(lathe([(.55, 0), (.55, .2), (.42, .3), (0, .3)], "navy", 12, at=(0, y, 0)) for y in (-HALF, HALF))]


def bulbs(count, high=4.6):
    return [ball(.12, "glow", 1, 8, at=(-.30, HALF * math.cos(a), high - HALF * .55 + HALF * .55 * math.sin(a))) for a in (math.pi * (i + .5) / count for i in range(count))]


@model
def HighwayGate():
    """An ordinary mile."""
    node("Gate", arch("teal", "cream") + [box((.70, 1.8, .9), "navy", .12, 2, at=(0, 0, 4.6)), extrude(star(.34, 0, 4.6), .78, "lemon", .015, rounds=1, turn=(0, 0, 90))], smooth=50)


@model
def HighwayGateJackpot():
    """Every fifth mile."""
    node("Gate", arch("violet", "lemon") + bulbs(9) + [extrude(star(1.0, 0, 4.8), .34, "gold", .05, turn=(0, 0, 90)), extrude(star(.62, 0, 4.8), .40, "#FFE98FF2", .02, rounds=1, turn=(0, 0, 90))], smooth=50)


@model
def HighwayGateSuper():
    """Every thirtieth: gold, a crown and all the lamps."""
    crown = extrude([(-1.1, 4.5), (-1.25, 5.9), (-.62, 5.2), (0, 6.2), (.62, 5.2), (1.25, 5.9), (1.1, 4.5)], .36, "gold", .05, turn=(0, 0, 90))
    gems = [ball(.16, c, 1, 8, at=(-.2, y, 4.85)) for y, c in ((-.7, "coral"), (0, "#45B6FFF0"), (.7, "coral"))] + [ball(.15, "#FFE98FF2", 1, 8, at=(0, y, z)) for y, z in ((-1.25, 5.98), (0, 6.28), (1.25, 5.98))]
    node("Gate", arch("gold", "coral") + bulbs(13) + [crown, *gems], smooth=50)


@model
def Present():
    """1.6 m high. Nodes: Box, Lid; the lid may fly."""
    node("Box", [box((1.5, 1.5, 1.1), "pink", .08, 2, at=(0, 0, .55)), box((.34, 1.54, 1.12), "lemon", .02, at=(0, 0, .55)), box((1.54, .34, 1.12), "lemon", .02, at=(0, 0, .55))])
    loops = [warp(lathe([(.12, -.10), (.26, -.10), (.26, .10), (.12, .10), (.12, -.10)], "lemon", 12, turn=(90, 0, 0)), lambda v: (v.x * 1.25, v.y, v.z * .8)) for _ in range(2)]
    for loop, side in zip(loops, (-1, 1)):
        loop.data.transform(Matrix.Translation((side * .28, 0, .40)) @ Matrix.Rotation(math.radians(-side * 22), 4, "Y"))
    node("Lid", [box((1.66, 1.66, .3), "pink", .07, 2, at=(0, 0, .08)), box((.36, 1.70, .31), "lemon", .02, at=(0, 0, .08)), box((1.70, .36, .31), "lemon", .02, at=(0, 0, .08)), *loops, ball(.13, "lemon", .8, 8, at=(0, 0, .36))], (0, 0, 1.12))
