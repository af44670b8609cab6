"""The Monster: a pick-up with horns and teeth on wheels as high as a door."""
from truck_kit import *

AXLE, TRACK, HUB, R = 1.45, .82, -.75, .85


def shell():
    violet = "#7A5CE0" + BODY
    arch = lambda x: [p for p in arc(x, HUB, .98, 149, 31, 12) if abs(p[0]) < 1.72]
    hull = extrude([*outline((-1.76, .20, .03), (-1.80, .40, .08), (-.60, .42, .04), (.70, .42, .06), (1.62, .34, .16), (1.76, .20, .04)),
                    *reversed(arch(AXLE)), (.5, -.27), (-.5, -.27), *reversed(arch(-AXLE))], 1.34, violet, bevel=.07)
    paint(hull, "navy", lambda c, n: n.z > .9 and abs(c.y) < .5 and c.x < -.3 and c.z > .3)
    cabin = extrude(outline((-.60, .30), (-.50, .84, .13), (.34, .84, .18), (.88, .30), steps=5), 1.20, violet, bevel=.03,
                    holes=(outline((-.40, .42, .05), (-.34, .74, .07), (.26, .74, .09), (.56, .42, .05), steps=3),))
    paint(cabin, "navy", lambda c, n: abs(c.y) < .1 and -.5 < c.x < .55 and c.z < .7)
    paint(cabin, "glass", lambda c, n: abs(n.x) > .5 and abs(c.y) < .1 and (c.x > .5 and n.x > 0 or c.x < -.5))
    warp(cabin, lambda v: (v.x, v.y * (1 - .36 * max(0, v.z - .4)), v.z))
    bed = [box((1.12, .12, .16), "cream", .03, at=(-1.18, -.60, .45)), box((.10, 1.16, .16), "cream", .03, at=(-1.74, 0, .45))]
    guard = lambda x, a, b: extrude([*arc(x, HUB, 1.10, a, b, 9), *arc(x, HUB, 1.0, b, a, 9)], .42, "cream", bevel=.03, rounds=1, at=(0, -.76, 0))
    horn = tube([(-.08, -.38, .80, 1.3), (-.08, -.60, .84, 1.15), (-.03, -.74, .97, .8), (.04, -.76, 1.13, .25)], .085, "cream", 6)
    whole = [ball(.225, "navy", 1, 10)]
    lid = pick(whole, lambda c: c.z - .55 * c.x + .25 * c.y > .03)         # angry: lower towards the nose
    drop(whole)
    for half in lid:
        half.data.transform(Matrix.Translation((1.52, -.38, .49)))
    eye = [ball(.20, "white", 1, 10, at=(1.52, -.38, .49)), ball(.10, "ink", .8, 8, at=(1.67, -.34, .46)), *lid]
    teeth = [lathe([(.075, 0), (0, -.17)], "white", 6, at=(1.80, y, .24)) for y in (-.48, -.29, -.1, .1, .29, .48)]
    for tooth in teeth:
        tooth.data.flip_normals()
    flame = extrude([(-.52, -.08), (.98, -.06), (1.02, .30), (.74, .12), (.46, .30), (.26, .12), (-.04, .28), (-.16, .10), (-.42, .20), (-.34, .06)], 1.36, "lemon", bevel=.008, rounds=1)
    pipe = tube([(-.72, -.50, .30), (-.72, -.50, .86), (-.80, -.50, .98)], .07, "steel", 6)
    return [hull, cabin, flame, extrude(outline((-.50, .80, .03), (-.46, .88, .04), (.30, .88, .04), (.40, .80, .03), steps=3), .98, "cream", bevel=.025),
            *mirrored(guard(AXLE, 70, 146), guard(-AXLE, 110, 34), horn, *eye, pipe, bed[0]), bed[1], *teeth,
            box((.16, 1.24, .16), "ink", .05, at=(1.74, 0, .27)), box((.16, 1.2, .14), "tread", .05, at=(-1.80, 0, .22)), *mirrored(box((.04, .2, .09), "brick", .015, at=(-1.82, -.5, .36))),
            box((.44, .40, .16), "steel", .04, at=(1.02, 0, .47)), box((.30, .30, .14), "coral", .04, at=(1.05, 0, .60)),
            box((1.9, .56, .14), "navy", .03, at=(0, 0, -.28))]


@model
def MonsterTruckModel():
    body(shell())
    wheels(wheel(R, .62, 16, "lemon", "navy", "coral", 6), dict(F=(AXLE, HUB), B=(-AXLE, HUB)), TRACK)
    node("ArmF", arm(AXLE - .45, HUB + .28, .62, "lemon", thick=1.35), (.45, 0, -.28))
    node("ArmB", arm(.45 - AXLE, HUB + .28, .62, "lemon", thick=1.35), (-.45, 0, -.28))
    riders((-.06, -.22, .22), (-.70, .60), "coral", "lemon")
