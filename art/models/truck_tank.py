"""The Tank: a fat turret on two belts. Kind, in spite of its gun: it fires confetti."""
from truck_kit import *

HUB, R, TRACK = -.55, .42, .72
WHEELS = (1.5, .75, 0, -.75, -1.5)


def shell():
    green, lime = "#3FB54A" + BODY, "#8FD13F" + BODY
    hull = extrude(outline((-1.92, -.02, .06), (-1.86, .26, .10), (1.25, .26, .12), (1.98, .08, .10), (1.72, -.30, .12), (-1.66, -.30, .12)), 1.02, green, bevel=.06)
    skirt = extrude(outline((-2.26, .14, .05), (-2.06, .38, .10), (1.90, .38, .14), (2.42, .14, .06), (2.36, .02, .03), (1.90, .06, .06), (1.50, -.04, .1), (-1.50, -.04, .1), (-1.90, .06, .06), (-2.22, .02, .03)), .56, lime, bevel=.035, rounds=1, at=(0, -TRACK, 0))
    turret = lathe([(.78, .22), (.86, .30), (.80, .56), (.62, .72), (.40, .78), (0, .78)], green, 18, at=(.05, 0, .06))
    band = lathe([(.875, .33), (.90, .37), (.865, .44)], "cream", 18, at=(.05, 0, .06))
    gun = [lathe([(.20, 0), (.20, .16), (.145, .2), (.145, .78), (.21, .82), (.22, 1.06), (.15, 1.08), (.14, .9), (0, .9)], "leaf", 14, at=(.72, 0, .50), turn=(0, 82, 0)),
           lathe([(.222, .88), (.232, .94), (.222, 1.0)], "lemon", 14, at=(.72, 0, .50), turn=(0, 82, 0))]
    hatch = lathe([(.30, 0), (.34, .04), (.30, .09), (.22, .09)], "cream", 14, at=(.12, 0, .83))
    lid = lathe([(0, -.035), (.27, -.035), (.27, .035), (0, .035)], "cream", 14, at=(-.23, 0, 1.02), turn=(0, 72, 0))
    badge = extrude(star(.17, -1.25, .235), 2.04, "cream", bevel=.01, rounds=1)
    return [hull, turret, band, *gun, hatch, lid, badge, *mirrored(skirt, lathe([(0, -.08), (.11, -.05), (.13, .03), (.1, .07)], "leaf", 12, at=(1.74, -.32, .27), turn=(0, 84, 0)), ball(.09, "glow", .8, 8, at=(1.80, -.32, .28)),
                                                                 tube([(-1.5, -.3, .28), (-1.75, -.3, .42), (-2.05, -.3, .50)], .07, "slate", 6), box((.5, .3, .16), "cream", .04, at=(-.5, -TRACK, .44)), box((.3, .24, .3), "leaf", .05, at=(-.9, -.0, .34)))]


@model
def TankTruckModel():
    """Wheel1 in front to Wheel5; RunnerF and RunnerB where the belt turns; the belts TrackR and TrackL."""
    body(shell())
    first = node("Wheel1R", road_wheel(R - .08, .40, "cream", "leaf", "lemon", 14), (WHEELS[0], -TRACK, HUB), 60)
    for i, x in enumerate(WHEELS):
        for side, y in (("R", -TRACK), ("L", TRACK)):
            if (i, side) != (0, "R"):
                copy(first, f"Wheel{i + 1}{side}", (x, y, HUB))
    for letter, x in (("F", 2.05), ("B", -2.05)):
        for side, y in (("R", -TRACK), ("L", TRACK)):
            copy(first, f"Runner{letter}{side}", (x, y, -.12), size=.8)
    belt_ = track("TrackR", (0, -TRACK, 0), [(x, HUB, R - .05) for x in (1.5, -1.5)] + [(x, -.12, .31) for x in (2.05, -2.05)], .46, 34)
    copy(belt_, "TrackL", (0, TRACK, 0))
    riders((.10, 0, .66), (-.90, .50), "teal", "lemon")
