"""The OpenClassic: a long tourer with sweeping wings, white-walled tyres and nothing overhead."""
from truck_kit import *

FRONT, BACK, TRACK, HUB, R = 1.55, -1.5, .68, -.45, .52


def shell():
    red = "#A81F3CB0"
    tub = extrude(outline((-1.96, -.06, .10), (-2.04, .30, .16), (-1.50, .46, .12), (.30, .42, .06), (.52, .46, .05), (1.96, .40, .06), (1.98, -.16, .05), (-1.70, -.26, .10)), .94, "#FFE9C2" + BODY, bevel=.08)
    floor = box((1.52, .72, .04), "#7A3A2C", 0, at=(-.56, 0, .455))
    belt_ = extrude([(-1.98, .22), (-1.96, .28), (1.94, .30), (1.94, .24)], 1.0, red, bevel=.01, rounds=1)
    for thing in (tub, belt_):                             # narrower towards the radiator
        for x in (-.7, .5):
            cut([thing], x, 0)
        warp(thing, lambda v: (v.x, v.y * (1 - .16 * max(0, v.x - .5)), v.z))
    wing = lambda x, start, end: extrude([*arc(x, HUB, .70, start, end, 9), *arc(x, HUB, .62, end, start, 9)], .34, red, bevel=.035, rounds=1, at=(0, -TRACK, 0))
    board = extrude(outline((-1.05, -.30, .02), (-1.02, -.20, .03), (1.06, -.20, .03), (1.02, -.30, .02)), .30, red, bevel=.025, rounds=1, at=(0, -TRACK + .03, 0))
    sweep = [tube([(FRONT - .66, -TRACK + .02, -.18), (FRONT - .80, -TRACK + .02, -.24), (FRONT - 1.05, -TRACK + .02, -.26)], .06, red, 6)]
    grille = [box((.14, .62, .60), "steel", .06, at=(2.0, 0, .14)), *(box((.04, .06, .44), "navy", .01, at=(2.07, y, .12)) for y in (-.2, -.1, 0, .1, .2)), extrude(star(.08, 0, 0), .04, "lemon", bevel=.008, rounds=1, at=(2.02, 0, .53), turn=(0, 0, 90))]
    lamps = mirrored(lathe([(0, -.16), (.11, -.10), (.17, .03), (.15, .07)], "steel", 12, at=(1.92, -.42, .28), turn=(0, 90, 0)), lathe([(.15, .06), (.08, .10), (0, .115)], "glow", 12, at=(1.92, -.42, .28), turn=(0, 90, 0)))
    seats = [part for x in (-.55, -1.22) for part in (box((.42, .70, .14), red, .05, at=(x, 0, .50)), box((.14, .72, .36), red, .06, at=(x - .26, 0, .62)))]
    screen = [box((.05, .84, .34), "glass", .01, at=(.30, 0, .64), turn=(0, -14, 0)), *mirrored(tube([(.34, -.43, .44), (.25, -.43, .84)], .028, "steel", 5)), tube([(.25, -.43, .83), (.25, .43, .83)], .028, "steel", 5)]
    hood = extrude(outline((-1.98, .38, .06), (-2.00, .58, .08), (-1.62, .58, .08), (-1.56, .42, .05)), .86, "#8A4A34", bevel=.06)
    wheel_ = [lathe([(.14, -.03), (.17, 0), (.14, .03), (.12, 0), (.14, -.03)][::-1], "plank", 12, at=(.02, -.19, .64), turn=(0, -62, 0)), tube([(.02, -.19, .64), (.26, -.19, .50)], .025, "steel", 5)]
    spare = road_wheel(.36, .18, "white", "tyre", "steel", 10)
    for part in spare:
        part.data.transform(Matrix.Translation((-2.14, 0, .16)) @ Matrix.Rotation(math.radians(90), 4, "Z"))
    bumpers = [tube([(2.20, -.78, -.16), (2.26, 0, -.16), (2.20, .78, -.16)], .055, "steel", 6), *mirrored(tube([(2.2, -.3, -.16), (1.8, -.3, -.18)], .04, "steel", 5), box((.05, .14, .1), "brick", .02, at=(-2.08, -.40, .2)))]
    vents = mirrored(*(box((.05, .03, .22), red, .008, at=(x, -.44, .06), turn=(0, 14, 0)) for x in (.72, .86, 1.0)))
    return [tub, floor, belt_, *mirrored(wing(FRONT, 20, 158), wing(BACK, 160, 14), board, *sweep), *grille, *lamps, *seats, *screen, hood, *wheel_, *spare, *bumpers, *vents, box((3.0, .5, .1), "navy", .03, at=(0, 0, -.28))]


@model
def OpenClassicTruckModel():
    body(shell(), (-2.2, -0.4, 0))
    r, w, lay = R, .13, dict(turn=(90, 0, 0))
    ring = lambda *points: [*points, *((x, -h) for x, h in reversed(points))]
    parts = [lathe(ring((r * .84, -w * .98), (r * .93, -w), (r, -w * .6)), "tyre", 18, **lay), lathe(ring((r * .62, -w * .9), (r * .70, -w * 1.06), (r * .84, -w * 1.0)), "white", 18, **lay),
             lathe(ring((0, -w * .4), (r * .62, -w * .4), (r * .64, -w * .9)), "#A81F3CB0", 16, **lay), lathe(ring((0, -w * 1.2), (r * .14, -w * 1.1), (r * .2, -w * .4)), "steel", 10, **lay)]
    for i in range(8):
        spoke = box((r * .46, w * 1.2, r * .06), "cream", 0, at=(r * .38, 0, 0))
        spoke.data.transform(Matrix.Rotation(math.tau * i / 8, 4, "Y"))
        parts.append(spoke)
    wheels(parts, dict(F=(FRONT, HUB), B=(BACK, HUB)), TRACK)
    node("ArmF", arm(.5, HUB + .28, .55, "navy", thick=.8), (FRONT - .5, 0, -.28))
    node("ArmB", arm(-.5, HUB + .28, .55, "navy", thick=.8), (BACK + .5, 0, -.28))
    riders((-.52, -.18, .46), (-1.10, .35), "navy", "#A81F3CB0")
