"""The Boat: a speedboat that would not stay on its trailer, so it took the wheels along."""
from truck_kit import *

AXLE, TRACK, HUB, R = 1.4, .66, -.55, .46


def shell():
    bow = lambda v: (v.x, v.y * (1 - .62 * max(0, v.x - 1.0) ** 1.3 - .45 * max(0, .15 - v.z)), v.z)
    hull = extrude(outline((-2.04, .02, .06), (-2.10, .34, .06), (1.2, .36, .1), (2.52, .46, .05), (2.30, .22, .16), (1.34, -.36, .24), (-1.82, -.38, .10)), 1.36, "#F6F6F6" + BODY, bevel=.08, rounds=1)
    for x in (-1.2, -.4, .4, 1.1, 1.6, 2.0):              # to bend with the bow
        cut([hull], x, 0)
    stripe = extrude([(-2.10, .10), (-2.11, .22), (1.1, .24), (2.42, .36), (2.33, .26), (1.2, .11)], 1.40, "teal", bevel=.01, rounds=1)
    rail = extrude(outline((-2.16, .33, .03), (-2.16, .43, .03), (1.2, .45, .1), (2.62, .55, .03), (2.56, .45, .03), (1.2, .35, .1)), 1.44, "coral", bevel=.03, rounds=1)
    for thing in (stripe, rail):
        for x in (.4, 1.1, 1.6, 2.0):
            cut([thing], x, 0)
    deck = extrude([(.36, .47), (1.2, .49), (2.44, .585), (2.38, .50), (1.2, .40), (.36, .40)], 1.22, "plank", bevel=.02, rounds=1)
    for x in (1.1, 1.6, 2.0):
        cut([deck], x, 0)
    well = box((2.3, 1.14, .05), "#8A4E2A", .01, at=(-.88, 0, .425))
    for thing in (hull, stripe, rail, deck):
        warp(thing, bow)
    screen = extrude(outline((.28, .42), (-.02, .82, .05), (.06, .86, .03), (.56, .44)), 1.06, "glass", bevel=.025, rounds=1)
    warp(screen, lambda v: (v.x - .22 * abs(v.y) * 1.0, v.y * (1 - .2 * max(0, v.z - .42)), v.z))
    motor = [box((.42, .44, .46), "coral", .09, 2, at=(-2.26, 0, .62)), box((.44, .46, .08), "white", .02, at=(-2.26, 0, .54)), box((.16, .12, .9), "slate", .03, at=(-2.26, 0, .02)), box((.36, .08, .06), "slate", .02, at=(-2.30, 0, -.30)),
             *(box((.05, .11, .20), "lemon", .012, at=(-2.50, .11 * math.sin(a), -.36 + .11 * math.cos(a)), turn=(-math.degrees(a), 0, 25)) for a in (0, 2.094, 4.189)), tube([(-2.2, 0, -.36), (-2.54, 0, -.36)], .055, "slate", 6)]
    seats = [box((.50, .95, .16), "cream", .05, at=(-1.50, 0, .50)), box((.14, .95, .34), "teal", .05, at=(-1.80, 0, .62)), box((.42, .42, .14), "cream", .04, at=(-.36, -.18, .48)), box((.12, .42, .30), "teal", .04, at=(-.60, -.18, .60))]
    flag = [tube([(2.30, 0, .52), (2.34, 0, 1.0)], .025, "steel", 5), extrude([(2.33, .98), (2.33, .76), (1.98, .87)], .03, "lemon", bevel=.008, rounds=1)]
    return [hull, stripe, rail, deck, well, screen, *motor, *seats, *flag, *mirrored(tube([(AXLE - .1, -.40, -.22), (AXLE, -TRACK, HUB)], .055, "steel", 6), tube([(-AXLE + .1, -.40, -.25), (-AXLE, -TRACK, HUB)], .055, "steel", 6), ball(.08, "glow", .8, 8, at=(1.92, -.30, .56)))]


@model
def BoatTruckModel():
    body(shell())
    wheels(wheel(R, .34, 16, "white", "navy", "coral", 5), dict(F=(AXLE, HUB), B=(-AXLE, HUB)), TRACK)
    riders((-.32, -.18, .52), (-1.00, .40), "navy", "lemon")
