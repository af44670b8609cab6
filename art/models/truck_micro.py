"""The Micro: a small hatchback on huge wheels."""
from truck_kit import *

AXLE, TRACK, HUB = 1.25, .55, -.55                       # wheel anchors: x +-AXLE, y +-TRACK, z HUB


def shell():
    coral = "#F5391F" + BODY
    arch = lambda x: [p for p in arc(x, HUB, .66, 157, 23, 10) if abs(p[0]) < 1.38]
    hull = extrude([*outline((-1.41, .09, .03), (-1.43, .25, .10), (.68, .28, .06), (1.36, .25, .20), (1.43, .09, .05)),
                    *reversed(arch(AXLE)), (.58, -.27), (-.58, -.27), *reversed(arch(-AXLE))], 1.06, coral, bevel=.07)
    paint(hull, "navy", lambda c, n: n.z > .9 and abs(c.y) < .2 and -1 < c.x < .5 and c.z > .2)          # the cabin floor
    cabin = extrude(outline((-1.38, .12), (-1.22, .56, .16), (.30, .56, .20), (.86, .12), steps=5), 1.0, coral, bevel=.03, rounds=2,
                    holes=(outline((-1.17, .19, .05), (-1.08, .485, .09), (-.43, .485, .05), (-.43, .19, .05), steps=3),
                           outline((-.33, .19, .05), (-.33, .485, .05), (.27, .485, .09), (.60, .19, .05), steps=3)))
    paint(cabin, "navy", lambda c, n: abs(c.y) < .1 and -1.15 < c.x < .6 and c.z < .5)                # inside the windows
    paint(cabin, "glass", lambda c, n: abs(n.x) > .5 and abs(c.y) < .1 and (c.x > .42 and n.x > 0 or c.x < -1.2))
    warp(cabin, lambda v: (v.x, v.y * (1 - .42 * max(0, v.z - .2)), v.z))
    roof = extrude(outline((-1.22, .49, .03), (-1.19, .58, .05), (.26, .58, .05), (.37, .49, .03), steps=3), .90, "cream", bevel=.025)
    sill = extrude(outline((-.52, -.24, .02), (-.62, -.10, .03), (.62, -.10, .03), (.52, -.24, .02), steps=2), 1.10, "cream", bevel=.02, rounds=1)
    guard = lambda x, a, b: extrude([*arc(x, HUB, .75, a, b, 8), *arc(x, HUB, .67, b, a, 8)], .30, "cream", bevel=.025, rounds=1, at=(0, -.57, 0))
    lamp = [lathe([(0, -.10), (.12, -.06), (.14, .04), (.11, .07)], "coral", 14, at=(1.28, -.32, .25), turn=(0, 80, 0)),
            lathe([(.115, .065), (.08, .10), (0, .115)], "white", 14, at=(1.28, -.32, .25), turn=(0, 80, 0))]
    return [hull, cabin, roof, sill, extrude(star(.125, -.02, .07), 1.08, "lemon", bevel=.008, rounds=1),
            *mirrored(guard(AXLE, 76, 150), guard(-AXLE, 104, 30), *lamp,
                      ball(.058, "glow", at=(.27, -.11, .61), steps=8), ball(.058, "glow", at=(.25, -.31, .60), steps=8),
                      box((.04, .16, .07), "brick", .015, at=(-1.43, -.36, .17))),
            tube([(.20, -.40, .56), (.24, 0, .58), (.20, .40, .56)], .024, "navy", 4),
            box((.13, .80, .11), "tread", .04, at=(1.385, 0, .05)), box((.13, .80, .11), "tread", .04, at=(-1.385, 0, .05)),
            box((.05, .34, .09), "navy", .02, at=(1.415, 0, .155)),
            box((1.5, .50, .12), "navy", .03, at=(0, 0, -.28))]


@model
def MicroTruckModel():
    body(shell(), (-1.42, -0.3, 0.12))
    wheels(wheel(), dict(F=(AXLE, HUB), B=(-AXLE, HUB)), TRACK)
    node("ArmF", arm(AXLE - .40, HUB + .28), (.40, 0, -.28))
    node("ArmB", arm(.40 - AXLE, HUB + .28), (-.40, 0, -.28))
    riders((-.02, -.20, .02), (-.55, .50))
