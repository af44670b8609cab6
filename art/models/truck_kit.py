"""What all trucks share: driver, antenna, mascot, suspension, and where the nodes sit.

A truck's origin is that of its physics shell; wheels, arms and antenna sit on their physics anchors, so the rig moves
nodes and never corners. R is the near side (y < 0), L the far side. Zest, the lemon, rides the antenna.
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


def zest():
    """The mascot, standing on z = 0: a lemon with boots, arms up. It looks ahead and a little to the camera."""
    body = lathe([(0, .05), (.05, .06), (.12, .11), (.165, .20), (.165, .27), (.12, .36), (.05, .405), (.035, .44), (0, .45)], "zest", 12)
    leaf = warp(box((.18, .09, .02), "leaf", 0, at=(.08, 0, .46)), lambda v: (v.x, v.y * (1 if v.x < .1 else .15), v.z + v.x * .35))
    one_side = [ball(.052, "white", steps=8, at=(.125, -.062, .275)), ball(.028, "ink", steps=6, at=(.168, -.055, .28)),
                ball(.05, "coral", .8, steps=6, at=(.02, -.06, .035)),
                tube([(0, -.14, .24), (.02, -.23, .30), (.03, -.25, .40)], .02, "zest", 4), ball(.042, "white", steps=6, at=(.03, -.25, .42))]
    parts = [body, leaf, *mirrored(*one_side), tube([(.15, -.05, .19), (.168, 0, .17), (.15, .05, .19)], .012, "ink", 4)]
    for thing in parts:
        thing.data.transform(Matrix.Rotation(math.radians(-38), 4, "Z") @ Matrix.Scale(1.2, 4))
    return parts


def driver_torso(colour="teal"):
    return [lathe([(0, 0), (.13, .01), (.16, .12), (.12, .22), (0, .24)], colour, 10),
            *mirrored(tube([(0, -.14, .18), (.14, -.16, .10), (.28, -.09, .15)], .04, colour, 6), ball(.05, "white", steps=6, at=(.29, -.09, .15)))]


def driver_head(band="coral"):
    return [ball(.15, "white", .95, 12, at=(0, 0, .12)), lathe([(.152, -.03), (.156, 0), (.152, .03)], band, 12, at=(0, 0, .12), turn=(90, 0, 0)),
            ball(.135, "glass", .55, 10, at=(.035, 0, .11))]


def riders(seat, antenna, suit="teal", band="coral"):
    """Driver on his seat (x, y, z), antenna with the mascot on its foot (x, z)."""
    x, y, z = seat
    foot_x, foot = antenna
    return [node("DriverTorso", driver_torso(suit), (x, y, z)), node("DriverHead", driver_head(band), (x + .02, y, z + .19)),
            node("Antenna1", [coil(.16), ball(.05, "navy", .6, 8)], (foot_x, 0, foot)), node("Antenna2", [coil(.16)], (foot_x, 0, foot + .16)),
            node("Antenna3", [coil(.16), lathe([(0, .14), (.10, .15), (.10, .17), (0, .18)], "navy", 10)], (foot_x, 0, foot + .32)),
            node("Mascot", zest(), (foot_x, 0, foot + .49))]


def wheels(parts, axles, track):
    """One mesh, two nodes an axle. axles: letter -> (x, z), front first."""
    first, made = None, []
    for letter, (x, z) in axles.items():
        for side, y in (("R", -track), ("L", track)):
            if first:
                made.append(copy(first, f"Wheel{letter}{side}", (x, y, z)))
            else:
                first = node(f"Wheel{letter}{side}", parts, (x, y, z))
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
