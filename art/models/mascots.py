"""Who rides the antenna, and what the wheels wear: one of each for every set of looks.

Mascots stand on z = 0, as high as Zest, and look ahead and a little to the camera. Hubs are caps for a wheel of 0.55 m radius, facing
the camera: scale them with the wheel, turn them round for the far side.
"""
from truck_kit import *


def turned(parts, size=1.2):
    for thing in parts:
        thing.data.transform(Matrix.Rotation(math.radians(-38), 4, "Z") @ Matrix.Scale(size, 4))
    return parts


def friend(body, x, z, arm=.14, skin="white", eye=.052, smile=True, arms="zest", lip=0):
    """Eyes at (x, z) on the body's front, boots, and arms in the air."""
    side = [ball(eye, "white", steps=8, at=(x, -.062, z)), ball(eye * .54, "ink", steps=6, at=(x + eye * .82, -.055, z + .005)), ball(.05, "coral", .8, steps=6, at=(.02, -.06, .035)),
            tube([(0, -arm, .24), (.02, -arm - .09, .30), (.03, -arm - .11, .40)], .02, arms, 4), ball(.042, "white", steps=6, at=(.03, -arm - .11, .42))]
    mouth = [tube([(x + .025 + lip, -.05, z - .085), (x + .043 + lip, 0, z - .105), (x + .025 + lip, .05, z - .085)], .012, "ink", 4)] if smile else []
    return turned([*body, *mirrored(*side), *mouth])


@model
def MascotDefault():
    node("Mascot", zest())


@model
def MascotSupercharged():
    """Zest in full power: he glows, and wears a cape."""
    parts = [thing for thing in zest()]
    for thing in parts:
        paint(thing, "#FFE65AFF", lambda c, n: True) if thing is parts[0] else None
    cape = turned([sheet([[Vector((-.10 - .14 * k, y * (1 + .35 * k), .36 - .12 * k + .02 * math.cos(y * 20))) for y in (.13, .05, -.05, -.13)] for k in range(3)][::-1], ["#FF6FA5F0"]),
                   sheet([[Vector((-.11 - .14 * k, y * (1 + .35 * k), .355 - .12 * k + .02 * math.cos(y * 20))) for y in (.13, .05, -.05, -.13)] for k in range(3)], ["pink"])])
    node("Mascot", parts + cape)


@model
def MascotTropical():
    """A pineapple."""
    body = lathe([(0, .05), (.09, .07), (.155, .14), (.17, .24), (.145, .34), (.07, .39), (0, .40)], "#FFB52EA0", 10)
    knobs = [ball(.024, "#D9821C", .7, 4, at=(math.cos(a + k * .31) * r, math.sin(a + k * .31) * r, z)) for k, (r, z) in enumerate(((.165, .17), (.168, .25), (.14, .33))) for a in (math.tau * i / 6 + .5 for i in range(6)) if math.cos(a + k * .31) < .75]
    leaves = [warp(box((.05, .02, .20), "leaf", 0, at=(0, 0, .10)), lambda v: (v.x * (1 - v.z * 4.2) + v.z * .35, v.y, v.z)) for _ in range(6)]
    for i, leaf in enumerate(leaves):
        leaf.data.transform(Matrix.Translation((0, 0, .37)) @ Matrix.Rotation(math.tau * i / 6, 4, "Z"))
    node("Mascot", friend([body, *knobs, *leaves], .138, .275, arms="#FFB52EA0"))


@model
def MascotTiger():
    """A cub."""
    body = lathe([(0, .05), (.08, .06), (.13, .13), (.11, .22), (0, .25)], "orange", 10)
    head = ball(.165, "orange", .88, 12, at=(.02, 0, .32))
    paint(head, "ink", lambda c, n: c.z > .36 and abs(c.x) < .12 and int((c.x + 1) * 22) % 3 == 0)
    side = [lathe([(.055, -.02), (.06, 0), (0, .03)], "orange", 8, at=(-.01, -.12, .45), turn=(25, 0, 0)), tube([(.12, -.11, .30), (.06, -.165, .31)], .012, "ink", 4)]
    muzzle = [ball(.07, "white", .8, 8, at=(.15, 0, .27)), ball(.026, "pink", .8, 6, at=(.215, 0, .295))]
    tail = tube([(-.10, 0, .10), (-.22, .04, .12), (-.27, .05, .24)], .026, "orange", 5)
    node("Mascot", friend([body, head, *mirrored(*side), *muzzle, tail, ball(.034, "ink", 1, 6, at=(-.27, .05, .26))], .138, .355, .12, smile=False, arms="orange"))


@model
def MascotDisco():
    """A glitter ball with a taste for funk."""
    mirror = ball(.185, "silver", 1, 14, at=(0, 0, .24))
    random.seed(3)
    for face in mirror.data.polygons:
        tint = linear(random.choice(("#D5E1EEF0", "#F4FAFFF4", "#8FD8FFF0", "#FF9AD0F0", "#B9A4FFF0", "#A9B6C8E0")))
        for corner in face.loop_indices:
            mirror.data.color_attributes["Col"].data[corner].color = tint
    made = friend([mirror, lathe([(.04, .41), (.04, .45), (0, .46)], "gold", 8)], .150, .27, .16, arms="silver")
    node("Mascot", [*made, *turned(mirrored(box((.03, .11, .075), "ink", .012, at=(.195, -.068, .285))) + [box((.02, .06, .02), "ink", 0, at=(.205, 0, .29))], 1.2)], smooth=10)


@model
def MascotLava():
    """A little volcano, always about to sneeze."""
    cone = lathe([(0, .05), (.20, .06), (.18, .14), (.09, .36), (.10, .39), (.05, .37), (0, .35)], "#5A4660", 10)
    paint(cone, "#FF7A3CFF", lambda c, n: c.z > .345)
    streams = [tube([(.095 * math.cos(a), .095 * math.sin(a), .385), (.11 * math.cos(a), .11 * math.sin(a), .32), (.135 * math.cos(a), .135 * math.sin(a), z)], .024, "#FF6A2CFF", 5) for a, z in ((1.7, .22), (3.0, .17), (4.5, .23))]
    sparks = [ball(r, c, 1, 6, at=(x, y, z)) for r, c, x, y, z in ((.035, "#FFD23CFF", .02, .03, .45), (.026, "#FF7A3CFF", -.05, -.03, .49), (.02, "#FFD23CFF", .06, -.02, .52))]
    node("Mascot", friend([cone, *streams, *sparks], .125, .235, .13, arms="#5A4660", lip=.028), smooth=30)


@model
def MascotRainbow():
    """A cloud that brought its own."""
    puffs = [ball(r, "white", .85, 10, at=(x, y, z)) for r, x, y, z in ((.15, 0, 0, .23), (.11, 0, .13, .19), (.11, 0, -.13, .19), (.10, -.10, 0, .20))]
    bows = [tube([(-.08, r * math.cos(a), .22 + r * math.sin(a)) for a in (math.pi * i / 8 for i in range(9))], .020, c, 4) for r, c in ((.25, "coral"), (.215, "lemon"), (.18, "lime"), (.145, "#45B6FF60"))]
    node("Mascot", friend(puffs + bows, .125, .255, .20, arms="white"), smooth=60)


@model
def MascotDiamond():
    """A gem with a good heart."""
    gem = lathe([(0, .05), (.19, .27), (.13, .36), (0, .37)], "#5FDDFFE0", 8)
    paint(gem, "#B9F3FFE0", lambda c, n: n.z > .3)
    paint(gem, "#35B6EEE0", lambda c, n: n.z < 0 and int(math.atan2(c.y, c.x) / math.tau * 8 + 8) % 2)
    stars = [extrude(star(.045, 0, 0, 4), .012, "#FFFFFFFF", .003, rounds=1, at=(x, y, z)) for x, y, z in ((.10, -.20, .40), (-.12, -.16, .45), (.02, .2, .46))]
    node("Mascot", friend([gem, *stars], .150, .275, .15, arms="#35B6EEE0"), smooth=8)


@model
def MascotGold():
    """Zest, gilded, with a crown."""
    body = lathe([(0, .05), (.05, .06), (.12, .11), (.165, .20), (.165, .27), (.12, .36), (.05, .405), (0, .41)], "gold", 12)
    ring = lathe([(.115, .37), (.125, .43), (.105, .43), (.10, .37)], "#FFDC5AF2", 10)
    points = [lathe([(.028, 0), (0, .08)], "#FFDC5AF2", 5, at=(.112 * math.cos(a), .112 * math.sin(a), .425)) for a in (math.tau * i / 5 for i in range(5))]
    gems = [ball(.02, "coral", 1, 6, at=(.125 * math.cos(a), .125 * math.sin(a), .40)) for a in (math.tau * i / 5 for i in range(5))]
    node("Mascot", friend([body, ring, *points, *gems], .125, .275, arms="gold"))


# ---- Hubs ----------------------------------------------------------------------------------------------
def cap(colour, rim, r=.33):
    return [lathe([(r, .02), (r, -.035), (r - .02, -.055), (r - .05, -.055)][::-1], rim, 18, turn=(-90, 0, 0)), lathe([(r - .05, -.05), (0, -.065)][::-1], colour, 18, turn=(-90, 0, 0))]


def raised(profile, colour, high=.03, y=-.075, bevel=.008):
    return extrude(profile, high, colour, bevel, rounds=1, at=(0, y, 0))


def round_(x, z, r, steps=10):
    return arc(x, z, r, 0, 360 - 360 / steps, steps - 1)


@model
def HubDefault():
    node("Hub", [*cap("cream", "navy"), raised(star(.17), "coral"), raised(round_(0, 0, .05), "cream", .05)])


@model
def HubTropical():
    """A slice of pineapple on leaves."""
    node("Hub", [*cap("#FFC93C40", "leaf"), *(raised([(p * math.cos(a + d), p * math.sin(a + d)) for p, d in ((.08, -.05), (.26, -.12), (.26, .12), (.08, .05))][::1], "#F09A1E40", .02) for a in (math.tau * i / 8 for i in range(8))), raised(round_(0, 0, .065), "leaf", .03)])


@model
def HubTiger():
    """A paw."""
    node("Hub", [*cap("orange", "ink"), raised(outline((-.11, -.15, .05), (.11, -.15, .05), (.07, .02, .05), (-.07, .02, .05)), "ink"), *(raised(round_(x, z, .045, 8), "ink") for x, z in ((-.15, .02), (-.055, .11), (.055, .11), (.15, .02)))])


@model
def HubDisco():
    parts, tints = cap("slate", "silver"), ("#F4FAFFF4", "#8FD8FFF0", "#FF9AD0F0", "#B9A4FFF0", "#D5E1EEF0")
    random.seed(5)
    for ring, count in ((.08, 5), (.17, 9), (.255, 13)):
        parts += [box((.075, .03, .07), random.choice(tints), 0, at=(ring * math.cos(a), -.07, ring * math.sin(a)), turn=(0, 90 - math.degrees(a), 0)) for a in (math.tau * i / count for i in range(count))]
    node("Hub", parts, smooth=10)


@model
def HubLava():
    """Cooling crust over a glow."""
    parts = cap("#FF6A2CFF", "#5A4660")
    for i in range(6):
        a = math.tau * i / 6 + .2
        parts.append(raised([(r * math.cos(a + d), r * math.sin(a + d)) for r, d in ((.05, -.1), (.15, -.46), (.265, -.44), (.275, .0), (.26, .40), (.14, .36))], "#5A4660", .035, bevel=.01))
    node("Hub", parts, smooth=20)


@model
def HubRainbow():
    node("Hub", [*cap("coral", "white"), *(raised(round_(0, 0, r, 16), c, .02 + .012 * i, -.065) for i, (r, c) in enumerate(((.235, "orange"), (.195, "lemon"), (.155, "lime"), (.115, "#45B6FF60"), (.07, "violet"))))])


@model
def HubDiamond():
    stone_ = lathe([(.26, .0), (.17, .09), (0, .09)], "#5FDDFFE0", 8, at=(0, -.05, 0), turn=(90, 0, 0))
    paint(stone_, "#B9F3FFE0", lambda c, n: int(math.atan2(c.z, c.x) / math.tau * 8 + 8) % 2 and c.y > -.135)
    node("Hub", [*cap("#35B6EEE0", "silver"), stone_], smooth=8)


@model
def HubGold():
    node("Hub", [*cap("#E09A14F0", "gold"), raised(star(.25), "gold", .045), raised(round_(0, 0, .06), "#FFF0A0F4", .07)])
