"""Who rides the antenna, and what the wheels wear: one of each for every set of looks.

Mascots stand on z = 0, as high as Zest, and look ahead and a little to the camera. Hubs are caps for a wheel of 0.55 m radius, facing
the camera: scale them with the wheel, turn them round for the far side.
"""
from mascot_kit import *


def mascot(parts):
    """On the antenna, half turned to the camera."""
    for thing in parts:
        thing.data.transform(Matrix.Rotation(math.radians(-56), 4, "Z") @ Matrix.Scale(1.2, 4))
    node("Mascot", parts, smooth=55)


@model
def MascotDefault():
    mascot(zest())


@model
def MascotSupercharged():
    """Zest in full power: he glows, and wears a cape."""
    parts = zest()
    paint(parts[0], "#FFCC1EFF")
    cloth = lambda x, colour, order: sheet([[Vector((x - .035 * k - .012 * k * k, y * (1 + .30 * k), .345 - .085 * k + .014 * math.cos(y * 34 + k))) for y in (.14, .07, 0, -.07, -.14)] for k in range(4)][::order], [colour])
    mascot(parts + [cloth(-.125, "#FF6FA5F0", -1), cloth(-.130, "pink", 1), lathe([(.135, .335), (.150, .345), (.135, .358)], "#FF6FA5F0", 12)])


@model
def MascotTropical():
    """A pineapple."""
    line = [(0, .045), (.075, .055), (.140, .105), (.168, .195), (.160, .285), (.120, .365), (.060, .400), (0, .405)]
    body = lathe(line, "#FFAE2EB0", 16)
    eyes = lambda c: c.x > .6 * math.hypot(c.x, c.y)                                                   # no scales in his face
    scales = [lathe([(.030, 0), (.016, .010), (0, .014)], "#E08A1E60", 4, turn=(0, 90, 0)) for _ in range(30)]
    kept = []
    for i, scale in enumerate(scales):
        row, a = i // 10, math.tau * (i % 10 + (i // 10 % 2) / 2) / 10
        r, z, tilt = ((.161, .155, -.22), (.168, .235, .06), (.147, .315, .40))[row]
        scale.data.transform(Matrix.Rotation(a, 4, "Z") @ Matrix.Translation((r, 0, z)) @ Matrix.Rotation(-tilt, 4, "Y"))
        kept += [] if math.cos(a) > .55 else [scale]
    drop([scale for scale in scales if scale not in kept])
    leaves = []
    for ring, (count, lean, long) in enumerate(((6, 40, .15), (5, 16, .20))):
        for i in range(count):
            leaf = warp(ball(.5, ("#2FA65560", "#4CC94F80")[ring], 1, 6), lambda v: (v.x * .055, v.y * .022, (v.z + .5) * long))
            leaf.data.transform(Matrix.Translation((0, 0, .385)) @ Matrix.Rotation(math.tau * (i + ring * .5) / count, 4, "Z") @ Matrix.Rotation(math.radians(lean), 4, "Y"))
            leaves.append(leaf)
    mascot(friend([body], .272, kept + leaves, skin="#FFAE2EB0", cheeks="#FF7A3CE0"))


@model
def MascotTiger():
    """A cub."""
    body = lathe([(0, .045), (.08, .055), (.125, .12), (.115, .20), (.07, .25), (0, .26)], "orange", 12)
    paint(body, "#FFF0D6", lambda c, n: n.x > .75)
    head = ball(.165, "orange", .9, 16, at=(.02, 0, .32))
    stripe = Skin([head]).patch(lambda t: (.020 * (2 * t - 1), .455 - .050 * math.sin(math.pi * t), .458), "ink", .004, 6)
    side = [ball(.055, "orange", .9, 8, at=(-.01, -.115, .445)), ball(.034, "pink", .8, 6, at=(.020, -.115, .447)), *(tube([(.06, -.155 + .02 * i, .30 + .04 * i), (.00, -.172 + .016 * i, .305 + .045 * i)], .011, "ink", 4) for i in range(3))]
    muzzle = [ball(.066, "#FFF6E6", .75, 10, at=(.150, 0, .258)), ball(.026, "pink", .8, 8, at=(.212, 0, .288))]
    mouth = Skin(muzzle[:1]).patch(lambda t: (.044 * (2 * t - 1), .256 - .034 * (1 - (2 * t - 1) ** 2) ** .6, .258), "#5E1C30", .003, 8)
    tail = tube(flow([(-.10, 0, .10), (-.20, .03, .10), (-.26, .05, .18), (-.25, .05, .27)], 2), .026, "orange", 6)
    mascot(friend([head], .345, [body, stripe, *mirrored(*side), *muzzle, mouth, tail, ball(.036, "ink", 1, 8, at=(-.25, .05, .29))], .050, .068, 0, arm=.11, skin="orange", shoulder=.19))


@model
def MascotDisco():
    """A glitter ball with a taste for funk."""
    mirror = ball(.185, "silver", 1, 16, at=(0, 0, .24))
    random.seed(3)
    for face_ in mirror.data.polygons:
        tint = linear(random.choice(("#D5E1EEF0", "#F4FAFFF4", "#8FD8FFF0", "#FF9AD0F0", "#B9A4FFF0", "#A9B6C8E0")))
        for corner in face_.loop_indices:
            mirror.data.color_attributes["Col"].data[corner].color = tint
    shades = [*mirrored(box((.045, .125, .080), "ink", .018, at=(.192, -.068, .282), turn=(0, 0, 14))), box((.02, .06, .02), "ink", 0, at=(.214, 0, .292))]
    facets(mirror)
    mascot(friend([mirror], .27, [lathe([(.04, .41), (.04, .45), (0, .46)], "gold", 10), *shades], .04, arm=.16, skin="silver"))


@model
def MascotLava():
    """A little volcano, always about to sneeze."""
    cone = lathe([(0, .065), (.185, .07), (.20, .10), (.175, .18), (.125, .29), (.095, .375), (.085, .395), (.06, .385), (.045, .36), (0, .355)], "#6A5274", 14)
    paint(cone, "#FF7A3CFF", lambda c, n: c.z > .35 and math.hypot(c.x, c.y) < .075)
    streams = [tube([(r * math.cos(a), r * math.sin(a), z) for r, z in ((.07, .39), (.098, .385), (.115, .32), (.155, low), (.160, low - .01))], .024, "#FF6A2CFF", 6) for a, low in ((1.3, .235), (2.6, .18), (3.9, .25), (5.0, .24))]
    sparks = [ball(r, c, 1, 8, at=(x, y, z)) for r, c, x, y, z in ((.035, "#FFD23CFF", .02, .03, .45), (.026, "#FF7A3CFF", -.05, -.03, .49), (.02, "#FFD23CFF", .06, -.02, .52))]
    mascot(friend([cone], .235, streams + sparks, .052, .058, .9, arm=.13, skin="#6A5274", shoulder=.20))


@model
def MascotRainbow():
    """A cloud that brought its own."""
    puffs = [ball(r, "#FFFFFFA0", .88, 14, at=(x, y, z)) for r, x, y, z in ((.155, .01, 0, .225), (.11, 0, .135, .185), (.11, 0, -.135, .185), (.12, -.08, 0, .20))]
    bows = [tube([(-.08, r * math.cos(a), .22 + r * math.sin(a)) for a in (math.pi * i / 12 for i in range(13))], .020, c, 6) for r, c in ((.25, "coral"), (.215, "lemon"), (.18, "lime"), (.145, "#45B6FF60"))]
    mascot(friend(puffs, .258, bows, cheeks="#FF9CC0E0", arm=.20, skin="#FFFFFFA0"))


@model
def MascotDiamond():
    """A gem with a good heart."""
    gem = lathe([(0, .045), (.20, .27), (.14, .37), (0, .38)], "#5FDDFFE0", 8)
    gem.data.transform(Matrix.Rotation(math.tau / 16, 4, "Z"))                                         # a flat side ahead
    paint(gem, "#B9F3FFE0", lambda c, n: n.z > .3)
    paint(gem, "#35B6EEE0", lambda c, n: n.z < 0 and int(math.atan2(c.y, c.x) / math.tau * 8 + 8.5) % 2)
    facets(gem)
    stars = [extrude(star(.045, 0, 0, 4), .012, "#FFFFFFFF", .003, rounds=1, at=(x, y, z)) for x, y, z in ((.10, -.20, .40), (-.12, -.16, .45), (.02, .2, .46))]
    mascot(friend([gem], .275, stars, .056, .062, .85, arm=.16, skin="#35B6EEE0", shoulder=.24))


@model
def MascotGold():
    """Zest, gilded, with a crown."""
    (body,), (leaf, stalk) = lemon()
    drop([leaf, stalk])
    paint(body, "gold")
    ring = lathe([(.100, .375), (.115, .435), (.100, .435), (.088, .385)], "#FFDC5AF2", 12)
    points = [lathe([(.028, 0), (0, .08)], "#FFDC5AF2", 6, at=(.106 * math.cos(a), .106 * math.sin(a), .430)) for a in (math.tau * i / 6 for i in range(6))]
    gems = [ball(.018, "coral", 1, 6, at=(.112 * math.cos(a), .112 * math.sin(a), .408)) for a in (math.tau * (i + .5) / 6 for i in range(6))]
    mascot(friend([body], .268, [ring, *points, *gems], skin="gold"))


# ---- Hubs ----------------------------------------------------------------------------------------------
def cap(colour, rim, r=.33):
    return [lathe([(r, .02), (r, -.035), (r - .02, -.055), (r - .05, -.055)][::-1], rim, 32, turn=(-90, 0, 0)), lathe([(r - .05, -.05), (0, -.065)][::-1], colour, 32, turn=(-90, 0, 0))]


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
