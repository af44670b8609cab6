"""The Skidoo: skis in front, a belt behind, the driver in the wind."""
from truck_kit import *

HUB, R, SKIS = -.4, .42, .58
GROUND = HUB - R


def shell():
    blue = "#2F6BEA" + BODY
    body = extrude(outline((-1.30, .02, .08), (-1.42, .26, .08), (-.20, .30, .05), (.10, .48, .10), (.62, .50, .14), (1.52, .08, .14), (1.20, -.22, .12), (-.9, -.16, .1)), .78, blue, bevel=.08)
    warp(body, lambda v: (v.x, v.y * (1 + .16 * max(0, v.x) - .62 * max(0, v.x - .7)), v.z))
    seat = extrude(outline((-1.44, .24, .06), (-1.46, .40, .08), (-.95, .42, .06), (-.25, .37, .06), (-.10, .30, .04)), .52, "navy", bevel=.06)
    stripe = extrude([(-1.2, .06), (.55, .12), (1.34, .02), (1.34, .10), (.55, .24), (-1.2, .16)], .96, "cream", bevel=.01, rounds=1)
    warp(stripe, lambda v: (v.x, v.y * (.84 + .16 * max(0, v.x) - .50 * max(0, v.x - .7)), v.z))
    screen = extrude(outline((.30, .46), (.18, .80, .06), (.24, .82, .03), (.62, .46)), .62, "glass", bevel=.025, rounds=1)
    warp(screen, lambda v: (v.x, v.y * (1 - .5 * max(0, v.z - .46)), v.z))
    bars = [tube([(.12, 0, .44), (-.06, 0, .66)], .045, "steel", 6), tube([(-.14, -.36, .62), (-.05, -.12, .67), (-.05, .12, .67), (-.14, .36, .62)], .035, "ink", 6)]
    legs = mirrored(tube([(.95, -.24, -.02), (1.02, -SKIS, -.40)], .05, "coral", 6), tube([(.60, -.28, -.08), (.98, -SKIS, -.40)], .04, "coral", 6), lathe([(.07, 0), (.07, .30), (0, .30)], "steel", 8, at=(1.0, -SKIS, -.44)),
                    ball(.12, "glow", .8, 10, at=(1.06, -.17, .27)), box((.9, .16, .05), "tread", .02, at=(-.35, -.42, -.16)))
    return [body, seat, stripe, screen, *bars, *legs, box((.05, .4, .09), "brick", .02, at=(-1.47, 0, .32)), extrude(star(.14, -.55, .10), .99, "lemon", bevel=.008, rounds=1)]


@model
def SkidooTruckModel():
    """SkiR and SkiL start below the rear ski wheels, Track below the rear belt wheels: all three on the ground, x to the front."""
    body(shell(), (-1.45, -0.2, 0.2))
    blade = extrude(outline((-.42, 0, .02), (.78, 0, .12), (1.12, .26, .04), (1.08, .32, .03), (.74, .08, .12), (-.42, .08, .02)), .26, "coral", bevel=.025)
    first = node("SkiR", [blade, extrude([(-.1, .06), (.42, .06), (.22, .34), (.08, .34)], .10, "cream", bevel=.02, rounds=1), box((1.1, .06, .02), "steel", 0, at=(.15, 0, -.005))], (.85, -SKIS, GROUND))
    copy(first, "SkiL", (.85, SKIS, GROUND))
    circles = [(x + 1.1, z - GROUND, r) for x, z, r in ((-.15, HUB - .04, R - .10), (-1.1, HUB - .04, R - .10), (.25, -.22, .18))]
    track("Track", (-1.1, 0, GROUND), circles, .50, 22, thick=.085)
    node("Axles", [part for x in (-.15, -1.1) for y in (-.16, .16) for part in road_wheel_at(x, y)])
    riders((-.40, 0, .37), (-.90, .40), "coral", "#2F6BEAA0")


def road_wheel_at(x, y):
    parts = road_wheel(R - .16, .10, "cream", "slate", "coral", 16)
    for part in parts:
        part.data.transform(Matrix.Translation((x, y, HUB - .04)))
    return parts
