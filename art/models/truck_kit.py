"""What all trucks share: driver, antenna, mascot, suspension, and where the nodes sit.

A truck's origin is that of its physics shell; wheels, arms and antenna sit on their physics anchors, so the rig moves
nodes and never corners. R is the near side (y < 0), L the far side. A mascot of mascots.py rides the antenna.
"""
from kit import *

BODY = "9C"                                              # the shine of body paint, by which paint jobs know it; nothing else has it


def arm(reach, drop, half=.42, bar="lemon", axle="steel", thick=1):
    """Suspension arm from its pivot under the chassis to the hub, with the axle; reach is negative behind."""
    return [*mirrored(tube([(0, -.22, 0), (reach, -.26, drop)], .05 * thick, bar)), tube([(reach, -half, drop), (reach, half, drop)], .06 * thick, axle),
            ball(.13 * thick, "navy", steps=10, at=(reach, 0, drop))]


def coil(height, radius=.035, turns=3):
    return tube([(radius * math.cos(a), radius * math.sin(a), height * a / (math.tau * turns)) for a in (math.tau * i / 6 for i in range(turns * 6))],
                .013, "steel", 4)


def body(parts, pipe=None):
    """The shell. Its sides are flat, but shade like those of a toy. pipe is where the exhaust's flame comes out, if no other part shows it."""
    end = [lathe([(.045, -.20), (.05, -.04), (.075, 0), (.075, .09), (.05, .09), (.04, -.02)], "steel", 10, at=pipe, turn=(0, -90, 0))] if pipe else []
    return puff(node("Shell", parts + end), .10, 1.3, .12)


def driver_torso(colour="teal"):
    return [lathe([(0, 0), (.13, .01), (.16, .12), (.12, .22), (0, .24)], colour, 10),
            *mirrored(tube([(0, -.14, .18), (.14, -.16, .10), (.28, -.09, .15)], .04, colour, 6), ball(.05, "white", steps=6, at=(.29, -.09, .15)))]


def driver_head(band="coral"):
    """A motocross helmet: what shows of it through a window must still look ahead. Its ball is turned about y, so that the visor follows its rings."""
    helmet = lambda radius, colour, **place: ball(radius, colour, 1, 16, turn=(90, 0, 0), **place)
    angle = lambda c: math.degrees(math.atan2(c.z - .12, c.x))
    shell = paint(helmet(.15, "white", at=(0, 0, .12)), band, lambda c, n: abs(c.y) < .03 and 60 < angle(c) < 180 or angle(c) < -110 and abs(c.y) < .03)
    glass = helmet(.157, "#27405FE0", at=(0, 0, .12))
    visor = pick([glass], lambda c: -24 < angle(c) < 46 and abs(c.y) < .135)
    drop([glass])
    return [shell, *visor, extrude(outline((.02, .262), (.06, .285, .02), (.235, .245, .015), (.235, .225, .01), (.10, .235)), .19, band, bevel=.012, rounds=1),
            extrude(outline((.06, -.03, .02), (.06, .055, .01), (.175, .055, .02), (.19, .0, .02), (.14, -.035, .02)), .17, "white", bevel=.02, rounds=1)]


def riders(seat, antenna, suit="teal", band="coral"):
    """Driver on his seat (x, y, z), antenna on its foot (x, z)."""
    x, y, z = seat
    foot_x, foot = antenna
    return [node("DriverTorso", driver_torso(suit), (x, y, z)), node("DriverHead", driver_head(band), (x + .02, y, z + .19)),
            node("Antenna1", [coil(.16), ball(.05, "navy", .6, 8)], (foot_x, 0, foot)), node("Antenna2", [coil(.16)], (foot_x, 0, foot + .16)),
            node("Antenna3", [coil(.16), lathe([(0, .14), (.10, .15), (.10, .17), (0, .18)], "navy", 10)], (foot_x, 0, foot + .32))]


def wheels(parts, axles, track):
    """One mesh, two nodes an axle. axles: letter -> (x, z), front first."""
    first, made = None, []
    for letter, (x, z) in axles.items():
        for side, y in (("R", -track), ("L", track)):
            if first:
                made.append(copy(first, f"Wheel{letter}{side}", (x, y, z)))
            else:
                first = puff(node(f"Wheel{letter}{side}", parts, (x, y, z)), up=0, ahead=0, round_=1)
                made.append(first)
    return made


def road_wheel(radius, width, rim="cream", tyre="tyre", hub="coral", steps=14):
    """A plain wheel: for belts, boats and everything with many of them."""
    r, w, lay = radius, width / 2, dict(turn=(90, 0, 0))
    ring = lambda *points: [*points, *((x, -h) for x, h in reversed(points))]
    return [lathe(ring((r * .66, -w * .9), (r * .88, -w), (r, -w * .72)), tyre, steps, **lay), lathe(ring((0, -w * .7), (r * .52, -w * .7), (r * .68, -w * 1.02)), rim, steps, **lay),
            lathe(ring((0, -w * 1.0), (r * .24, -w * .9)), hub, 6, **lay)]


def belt(circles, width, lugs, shift=0, thick=.06, colours=("tyre", "tread")):
    """A track round some (x, z, radius) circles; shift moves its lugs on, 1 by a whole one. For pose()."""
    points = sorted({(x + r * math.cos(a), z + r * math.sin(a)) for x, z, r in circles for a in (math.tau * i / 32 for i in range(32))})
    hull = []
    for way in (points, points[::-1]):                 # the outline of all circles, clockwise as the camera sees it
        side = []
        for p in way:
            while len(side) > 1 and (side[-1][0] - side[-2][0]) * (p[1] - side[-2][1]) - (side[-1][1] - side[-2][1]) * (p[0] - side[-2][0]) >= 0:
                side.pop()
            side.append(p)
        hull += side[:-1]
    hull = [Vector(p) for p in hull]
    steps = [(b - a).length for a, b in zip(hull, hull[1:] + hull[:1])]
    total = sum(steps)

    def at(way):
        way %= total
        for a, b, long in zip(hull, hull[1:] + hull[:1], steps):
            if way <= long:
                return a.lerp(b, way / long), (b - a).normalized()
            way -= long
        return hull[0], (hull[1] - hull[0]).normalized()

    w, count = width / 2, 36
    row = lambda i, inner: [(p.x - d.y * h, y, p.y + d.x * h) for p, d in [at(total * i / count)] for y, h in (((w, 0), (-w, 0)) if not inner else ((-w, 0), (-w, -thick), (w, -thick), (w, 0)))]
    parts = [sheet([row(i, False) for i in range(count + 1)], [colours[0]]), sheet([row(i, True) for i in range(count + 1)], [colours[0]])]
    for i in range(lugs):
        (p, d), long = at(total * (i + shift) / lugs), total / lugs
        lug = warp(box((long * .58, width * 1.04, thick * 1.5), colours[1], 0, at=(0, 0, thick * .35)), lambda v: (v.x * (.8 if v.z > thick * .4 else 1), v.y, v.z))
        lug.data.transform(Matrix.Translation((p.x, 0, p.y)) @ Matrix.Rotation(-math.atan2(d.y, d.x), 4, "Y"))
        parts.append(lug)
    return parts


def track(name, at, circles, width, lugs, **look):
    """A belt that runs by blending: Half is half a lug on, Whole a whole one, where it looks as at rest again."""
    made = node(name, belt(circles, width, lugs, 0, **look), at)
    pose(made, "Half", belt(circles, width, lugs, .5, **look))
    pose(made, "Whole", belt(circles, width, lugs, 1, **look))
    return made
