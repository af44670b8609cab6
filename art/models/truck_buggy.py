"""The Buggy: a tub, a cage, an engine in the open."""
from truck_kit import *

FRONT, BACK, TRACK, HUB, R = 1.2, -1.1, .62, -.6, .5


def shell():
    tub = extrude(outline((-1.12, -.10, .08), (-1.20, .16, .08), (-.62, .24, .04), (.42, .20, .05), (1.05, .12, .2), (1.46, -.06, .08), (1.12, -.26, .1), (-.95, -.26, .1)), .92, "#FF9A1F" + BODY, bevel=.07)
    for x in (-.6, 0, .6):                       # or its long sides shade in streaks
        cut([tub], x, 0)
    warp(tub, lambda v: (v.x, v.y * (1 - .48 * max(0, v.x - .45)), v.z))
    paint(tub, "navy", lambda c, n: n.z > .8 and abs(c.y) < .3 and -.62 < c.x < .42)
    bar = lambda *points: tube(points, .045, "navy", 6)
    cage = mirrored(bar((1.18, -.24, .06), (.46, -.42, .22), (.12, -.36, .60), (-.52, -.36, .58), (-1.12, -.34, .18)), bar((-.52, -.36, .58), (-.50, -.42, .16)), bar((.44, -.42, .21), (-.50, -.42, .40)))
    cross = [bar((x, -.36, z), (x, .36, z)) for x, z in ((.12, .60), (-.52, .58))]
    roof = extrude(outline((-.42, .62, .02), (-.40, .68, .03), (.06, .66, .03), (.12, .60, .02)), .72, "white", bevel=.02, rounds=1)
    paint(roof, "coral", lambda c, n: n.z > .5 and abs(c.y) < .12)
    engine = [box((.42, .46, .26), "steel", .05, at=(-.92, 0, .26)), *mirrored(*(lathe([(.07, 0), (.09, .04), (.09, .16), (0, .18)], "slate", 8, at=(x, -.12, .38)) for x in (-.80, -1.0)),
                                                                           tube([(-.85, -.24, .24), (-1.1, -.30, .26), (-1.34, -.30, .38), (-1.48, -.28, .52)], .055, "steel", 6))]
    disc = lathe([(0, -.485), (.17, -.485), (.17, .485), (0, .485)], "white", 18, at=(-.16, 0, .0), turn=(90, 0, 0))
    seven = extrude([(-.235, .065), (-.235, .105), (-.08, .105), (-.08, .07), (-.17, -.11), (-.225, -.11), (-.145, .065)], .985, "ink", bevel=.004, rounds=1)
    fender = extrude([*arc(FRONT, HUB, .66, 55, 125, 6), *arc(FRONT, HUB, .60, 125, 55, 6)], .36, "white", bevel=.025, rounds=1, at=(0, -TRACK, 0))
    rear = extrude([*arc(BACK, HUB, .66, 50, 118, 6), *arc(BACK, HUB, .60, 118, 50, 6)], .36, "white", bevel=.025, rounds=1, at=(0, -TRACK, 0))
    lamp = [lathe([(0, -.10), (.10, -.07), (.12, .03), (.10, .06)], "navy", 12, at=(1.04, -.24, .22), turn=(0, 86, 0)), lathe([(.10, .05), (.06, .09), (0, .10)], "white", 12, at=(1.04, -.24, .22), turn=(0, 86, 0))]
    return [tub, *cage, *cross, roof, *engine, disc, seven, *mirrored(fender, rear, *lamp, *(ball(.062, "glow", .9, 8, at=(.17, y, .68)) for y in (-.10, -.27)), tube([(FRONT, -.2, -.02), (FRONT, -TRACK, .02)], .035, "navy", 6),
                                                                      tube([(BACK, -.3, .05), (BACK, -TRACK, .02)], .035, "navy", 6)),
            tube([(1.30, -.30, -.16), (1.50, -.22, -.04), (1.50, .22, -.04), (1.30, .30, -.16)], .05, "white", 8), box((.5, .5, .09), "navy", .03, at=(-.30, 0, .28)), box((.12, .5, .36), "coral", .05, at=(-.42, 0, .38), turn=(0, -14, 0))]


@model
def BuggyTruckModel():
    body(shell())
    wheels(wheel(R, .40, 18, "white", "navy", "#FF9A1FA0", 5), dict(F=(FRONT, HUB), B=(BACK, HUB)), TRACK)
    node("ArmF", arm(FRONT - .5, HUB + .22, .50, "coral"), (.5, 0, -.22))
    node("ArmB", arm(BACK + .5, HUB + .22, .50, "coral"), (-.5, 0, -.22))
    riders((-.14, -.02, .16), (-.50, .55), "coral", "navy")
