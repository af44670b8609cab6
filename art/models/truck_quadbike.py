"""The QuadBike: more driver than car."""
from truck_kit import *

AXLE, TRACK, HUB, R = .85, .50, -.42, .44


def shell():
    lime = "#8FD13F" + BODY
    tank = extrude(outline((-.30, .06, .05), (-.20, .34, .08), (.18, .46, .12), (.58, .34, .10), (.92, .12, .08), (.80, -.12, .06), (-.20, -.12, .05)), .46, lime, bevel=.08)
    warp(tank, lambda v: (v.x, v.y * (1 + .35 * max(0, v.x)), v.z))
    seat = extrude(outline((-.84, .22, .05), (-.86, .40, .08), (-.40, .36, .10), (-.02, .42, .06), (.04, .24, .05)), .40, "navy", bevel=.07)
    fender = lambda x, a, b: extrude([*arc(x, HUB, .62, a, b, 9), *arc(x, HUB, .55, b, a, 9)], .44, lime, bevel=.03, rounds=1, at=(0, -TRACK, 0))
    trim = lambda x, a, b: extrude([*arc(x, HUB, .645, a, b, 9), *arc(x, HUB, .56, b, a, 9)], .08, "white", bevel=.02, rounds=1, at=(0, -TRACK - .23, 0))
    bars = [tube([(.42, 0, .36), (.24, 0, .66)], .045, "steel", 6), tube([(.10, -.40, .64), (.22, -.14, .70), (.22, .14, .70), (.10, .40, .64)], .035, "ink", 6)]
    rack = mirrored(tube([(-1.16, -.30, .32), (-.62, -.30, .32)], .035, "ink", 6)) + [tube([(x, -.30, .32), (x, .30, .32)], .03, "ink", 5) for x in (-1.14, -.94, -.74)]
    eyes = mirrored(lathe([(0, -.12), (.11, -.07), (.135, .03), (.11, .07)], "white", 12, at=(.80, -.19, .34), turn=(0, 76, 0)), lathe([(.11, .06), (.06, .10), (0, .11)], "glow", 12, at=(.80, -.19, .34), turn=(0, 76, 0)))
    bumper = [tube([(.90, -.28, -.12), (1.16, -.24, .02), (1.16, .24, .02), (.90, .28, -.12)], .045, "steel", 6), tube([(1.16, -.12, .02), (1.02, -.10, .22), (1.02, .10, .22), (1.16, .12, .02)], .035, "steel", 6)]
    frame = [box((1.3, .40, .14), "navy", .04, at=(0, 0, -.16)), box((.40, .36, .30), "steel", .05, at=(-.05, 0, -.0)), *mirrored(box((.52, .18, .05), "navy", .02, at=(.10, -.36, -.18)), tube([(-.3, -.22, -.05), (-.7, -.26, .0), (-1.1, -.26, .16)], .055, "slate", 6))]
    return [tank, seat, *bars, *rack, *eyes, *bumper, *frame, *mirrored(fender(AXLE, 46, 142), fender(-AXLE, 134, 40), trim(AXLE, 46, 142), trim(-AXLE, 134, 40)), extrude(star(.10, .16, .22), .62, "white", bevel=.008, rounds=1), box((.05, .26, .08), "brick", .02, at=(-1.17, 0, .26))]


@model
def QuadBikeTruckModel():
    body(shell(), (-1.2, -0.2, 0.25))
    wheels(wheel(R, .40, 16, "white", "navy", "lime", 4), dict(F=(AXLE, HUB), B=(-AXLE, HUB)), TRACK)
    node("ArmF", arm(AXLE - .35, HUB + .16, .36, "white", thick=.8), (.35, 0, -.16))
    node("ArmB", arm(.35 - AXLE, HUB + .16, .36, "white", thick=.8), (-.35, 0, -.16))
    riders((-.20, 0, .40), (-.55, .40), "#2F6BEAA0", "lime")
