"""The Amphibian: a rescue boat that grew six wheels."""
from truck_kit import *

AXLE, TRACK, HUB, R = 1.4, .74, -.5, .5


def shell():
    hull = extrude(outline((-1.86, -.02, .10), (-1.92, .30, .10), (1.60, .34, .10), (2.12, .30, .06), (1.56, -.34, .20), (-1.62, -.36, .12)), 1.24, "#FF7A2F" + BODY, bevel=.09)
    warp(hull, lambda v: (v.x, v.y * (1 - .42 * max(0, v.x - 1.0) - .18 * max(0, .1 - v.z)), v.z))
    rim = extrude(outline((-1.98, .28, .03), (-1.98, .40, .04), (2.22, .42, .04), (2.16, .29, .03)), 1.34, "cream", bevel=.03, rounds=1)
    warp(rim, lambda v: (v.x, v.y * (1 - .42 * max(0, v.x - 1.0)), v.z))
    cabin = extrude(outline((-.62, .36), (-.56, .90, .12), (.72, .90, .16), (1.12, .36)), 1.00, "cream", bevel=.04,
                    holes=(outline((-.42, .50, .06), (-.38, .78, .07), (.10, .78, .05), (.10, .50, .05), steps=3), outline((.22, .50, .05), (.22, .78, .05), (.62, .78, .09), (.80, .50, .05), steps=3)))
    paint(cabin, "navy", lambda c, n: abs(c.y) < .1 and -.45 < c.x < .85 and c.z < .85)
    paint(cabin, "glass", lambda c, n: abs(n.x) > .5 and abs(c.y) < .1 and c.x > .72)
    warp(cabin, lambda v: (v.x, v.y * (1 - .26 * max(0, v.z - .4)), v.z))
    roof = extrude(outline((-.66, .86, .03), (-.64, .96, .04), (.72, .96, .05), (.84, .86, .03)), .98, "#FF7A2F" + BODY, bevel=.03)
    ring = [lathe([(.26, 0), (.20, .08), (.11, 0), (.20, -.08), (.26, 0)][::-1], "white", 12, turn=(90, 0, 0))]
    paint(ring[0], "coral", lambda c, n: int((math.atan2(c.z, c.x) / math.tau + 1 + 1 / 24) * 6) % 2 == 0)
    ring[0].data.transform(Matrix.Translation((-1.18, -.69, .12)))
    screw = [tube([(-1.75, 0, -.30), (-2.02, 0, -.30)], .06, "steel", 6), *(box((.05, .12, .24), "lemon", .015, at=(-2.02, .13 * math.sin(a), -.30 + .13 * math.cos(a)), turn=(-math.degrees(a), 0, 25)) for a in (0, 2.094, 4.189)), ball(.07, "lemon", 1, 8, at=(-2.04, 0, -.30))]
    light = [lathe([(0, 0), (.13, 0), (.13, .05), (0, .05)], "navy", 8, at=(.35, 0, .95)), lathe([(.10, .05), (.10, .16), (.06, .20), (0, .2)], "#45B6FFFF", 8, at=(.35, 0, .95))]
    eyes = mirrored(lathe([(0, -.12), (.13, -.07), (.155, .03), (.12, .07)], "cream", 10, at=(1.55, -.30, .50), turn=(0, 80, 0)), lathe([(.12, .06), (.07, .10), (0, .115)], "glow", 10, at=(1.55, -.30, .50), turn=(0, 80, 0)))
    return [hull, rim, cabin, roof, *mirrored(*ring, tube([(-1.78, -.56, .40), (-1.78, -.56, .62), (-.72, -.56, .62), (-.72, -.56, .40)], .03, "white", 5)), *screw, *light, *eyes, box((.9, .7, .10), "navy", .03, at=(-1.25, 0, .40))]


@model
def AmphibianTruckModel():
    """Six wheels: F, M and B."""
    body(shell(), (-2.05, -0.4, 0.45))
    wheels(wheel(R, .38, 10, "cream", "navy", "#FF7A2FA0", 3), dict(F=(AXLE, HUB), M=(0, HUB), B=(-AXLE, HUB)), TRACK)
    riders((.16, -.16, .34), (-.80, .45), "white", "#FF7A2FA0")
