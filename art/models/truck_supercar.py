"""The Supercar: a wedge with a wing, close to the ground."""
from truck_kit import *

FRONT, BACK, TRACK, HUB, R = 1.5, -1.4, .66, -.2, .5


def shell():
    paint_ = "#FF3F74" + BODY
    arch = lambda x: arc(x, HUB, .55, 187, -7, 12)
    hull = extrude([*outline((-1.98, .12, .03), (-2.02, .38, .06), (-1.66, .49, .12), (-1.05, .47, .1), (.66, .34, .1), (1.18, .49, .16), (1.74, .42, .2), (2.08, .10, .05)),
                    *reversed([p for p in arch(FRONT) if p[0] < 1.95]), *reversed([p for p in arch(BACK) if p[0] > -1.86])], 1.62, paint_, bevel=.05)
    warp(hull, lambda v: (v.x, v.y * (1 - .10 * max(0, abs(v.x) - 1.2) - .16 * max(0, v.z)), v.z))
    cabin = extrude(outline((-1.15, .36), (-.62, .70, .14), (.02, .72, .20), (.82, .32)), 1.16, "glass", bevel=.05, rounds=2)
    warp(cabin, lambda v: (v.x, v.y * (1 - .62 * max(0, v.z - .36)), v.z))
    roof = warp(extrude(outline((-.62, .66, .03), (-.56, .745, .05), (.02, .755, .07), (.16, .68, .03), steps=3), .96, paint_, bevel=.025), lambda v: (v.x, v.y * .98, v.z))
    post = warp(extrude([(-.36, .36), (-.42, .70), (-.27, .70), (-.20, .36)], 1.20, paint_, bevel=.02, rounds=1), lambda v: (v.x, v.y * (1 - .62 * max(0, v.z - .36)), v.z))
    stripes = mirrored(extrude([(.86, .405), (1.20, .50), (1.66, .445), (2.00, .16), (1.94, .12), (1.64, .38), (1.20, .44), (.86, .34)], .17, "white", bevel=.008, rounds=1, at=(0, -.15, 0)), box((.62, .17, .03), "white", 0, at=(-.28, -.15, .752)))
    wing = [extrude(outline((-2.12, .74, .03), (-2.14, .84, .03), (-1.62, .76, .03), (-1.66, .70, .03)), 1.56, "white", bevel=.025, rounds=1), *mirrored(extrude([(-1.96, .40), (-1.98, .76), (-1.74, .74), (-1.66, .40)], .08, "navy", bevel=.015, rounds=1, at=(0, -.5, 0)),
                                                                                                                                              box((.60, .07, .26), paint_, .025, at=(-1.88, -.79, .79)))]
    lamps = mirrored(warp(ball(.15, "glow", .5, 10), lambda v: (v.x * 1.3 + 1.74, v.y - .50, v.z - v.x * .8 + .33)), box((.05, .42, .10), "#FF5A3CFF", .02, at=(-2.01, -.44, .25)), tube([(-1.9, -.22, -.0), (-2.14, -.22, .0)], .075, "steel", 8),
                     extrude([(-.72, .02), (-.50, .25), (-.98, .28), (-.92, .02)], .04, "navy", bevel=.008, rounds=1, at=(0, -.80, 0)), box((.16, .12, .09), paint_, .03, at=(.62, -.70, .46)))
    sill = extrude(outline((-.80, -.26, .02), (-.82, -.13, .03), (.92, -.13, .03), (.90, -.26, .02), steps=2), 1.66, "navy", bevel=.02, rounds=1)
    return [hull, cabin, roof, post, *stripes, *wing, *lamps, sill, box((.40, 1.4, .07), "navy", .025, at=(2.05, 0, -.12)), box((.22, 1.28, .24), paint_, .05, at=(2.0, 0, .02)), box((.06, .8, .1), "navy", .02, at=(2.10, 0, .03)), box((.16, 1.3, .2), "navy", .05, at=(-1.92, 0, .04)), box((1.9, .9, .1), "navy", .03, at=(0, 0, -.18))]


@model
def SupercarTruckModel():
    body(shell())
    first = [*road_wheel(R, .38, "white", "tyre", "coral", 18)]
    for i in range(5):
        spoke = box((R * .5, .36, R * .14), "navy", 0, at=(R * .36, 0, 0))
        spoke.data.transform(Matrix.Rotation(math.tau * i / 5, 4, "Y"))
        first.append(spoke)
    wheels(first, dict(F=(FRONT, HUB), B=(BACK, HUB)), TRACK)
    node("ArmF", arm(.5, 0, .40, "steel"), (FRONT - .5, 0, HUB))
    node("ArmB", arm(-.5, 0, .40, "steel"), (BACK + .5, 0, HUB))
    riders((-.10, -.20, .10), (-.90, .40), "white", "#FF3F74B0")
