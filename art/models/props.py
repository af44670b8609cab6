"""Pickups and loose things on the track. Each stands on z = 0 and is as big as its collider: change both together."""
from kit import *


def coin(tier):
    """Three tiers differ in size, metal and emblem, so they read without colour too. The origin is the middle."""
    metal, r = (("bronze", .28), ("silver", .34), ("gold", .41))[tier]
    emblem = (arc(0, 0, r * .34, 0, 315, 7), outline((0, r * .5), (r * .4, 0), (0, -r * .5), (-r * .4, 0)), star(r * .56))[tier]
    rim = lathe([(r * .78, -.03), (r * .80, -.07), (r * .95, -.07), (r, -.03), (r, .03), (r * .95, .07), (r * .80, .07), (r * .78, .03)], metal, 20, turn=(90, 0, 0))
    face = lathe([(0, -.03), (r * .8, -.03), (r * .8, .03), (0, .03)], ("clay", "slate", "orange")[tier], 20, turn=(90, 0, 0))
    return node("Coin", [rim, face, extrude(emblem, .13, metal, bevel=.015, rounds=1)])


@model
def CoinBronze():
    coin(0)


@model
def CoinSilver():
    coin(1)


@model
def CoinGold():
    coin(2)


@model
def FuelCan():
    """Origin in the middle, as coins have it; about a metre high."""
    s = 1.65
    cross = lambda flip: extrude(outline(*((x * .15 * flip, z * .15 + .24) for x, z in ((-1, -.7), (-.7, -1), (1, .7), (.7, 1))[::flip])), .30, "cream", bevel=.012, rounds=1)
    parts = [extrude(outline((-.26, 0, .07), (-.26, .52, .09), (.10, .52, .07), (.26, .38, .07), (.26, 0, .07), steps=3), .26, "lime", bevel=.045), cross(1), cross(-1),
             tube([(-.20, 0, .50), (-.18, 0, .62), (.02, 0, .62), (.05, 0, .50)], .032, "leaf"), lathe([(.07, 0), (.07, .10), (0, .10)], "navy", 8, at=(.19, 0, .42), turn=(0, 40, 0))]
    for part in parts:
        part.data.transform(Matrix.Scale(s, 4) @ Matrix.Translation((0, 0, -.31)))
    node("FuelCan", parts)


def crate(s=1, plank="plank", frame="wood", mark=None):
    parts = [box((s * .92, s * .92, s * .92), plank, 0, at=(0, 0, s / 2))]
    for a in (-1, 1):
        for b in (-1, 1):
            parts += [box((s * .16, s * .16, s), frame, .02, at=(a * s * .42, b * s * .42, s / 2)),
                      box((s * .72, s * .15, s * .15), frame, .02, at=(0, a * s * .425, s / 2 + b * s * .425)),
                      box((s * .15, s * .72, s * .15), frame, .02, at=(a * s * .425, 0, s / 2 + b * s * .425))]
    if mark:
        parts += [lathe([(0, -s * .485), (s * .25, -s * .485), (s * .25, s * .485), (0, s * .485)], mark, 16, at=(0, 0, s / 2), turn=(90, 0, 0)),
                  extrude(star(s * .2, 0, s / 2), s, "lemon", bevel=.01, rounds=1)]
    else:
        parts.append(box((s * .90, s * .96, s * .13), frame, .01, at=(0, 0, s / 2), turn=(0, 45, 0)))
    return parts


@model
def Crate():
    node("Crate", crate())


@model
def CrateIncendiary():
    node("Crate", crate(1, "coral", "brick", "cream"))


@model
def CrateShockwave():
    node("Crate", crate(1, "#5C7FF0", "navy", "cream"))


def pallet(z=0):
    planks = [box((.19, 1.2, .05), "plank", .012, at=(x, 0, z + .122)) for x in (-.49, -.245, 0, .245, .49)]
    return planks + [box((1.2, .16, .09), "wood", .012, at=(0, y, z + .05)) for y in (-.48, 0, .48)]


@model
def Pallet():
    node("Pallet", pallet())


@model
def PalletB():
    """Four on a pile, a little askew."""
    pile = []
    for i in range(4):
        for part in pallet(i * .15):
            part.data.transform(Matrix.Rotation(math.radians((0, 4, -3, 2)[i]), 4, "Z"))
            pile.append(part)
    node("Pallet", pile)


def barrel(colour="teal", band="cream"):
    return [lathe([(0, .02), (.29, .02), (.32, .05), (.32, .28)], colour, 14), lathe([(.32, .28), (.35, .30), (.35, .37), (.32, .39)], band, 14),
            lathe([(.32, .39), (.32, .62)], colour, 14), lathe([(.32, .62), (.35, .64), (.35, .71), (.32, .73)], band, 14),
            lathe([(.32, .73), (.32, .96), (.29, 1), (.27, .96), (0, .96)], colour, 14)]


@model
def Barrel():
    node("Barrel", barrel())


@model
def BarrelIncendiary():
    node("Barrel", barrel("coral", "lemon"))


@model
def BarrelShockwave():
    node("Barrel", barrel("#5C7FF0", "lemon"))


@model
def BeachBall():
    ball_ = ball(.8, "white", 1, 18)
    for i, colour in enumerate(("coral", "white", "lemon", "white", "teal", "white")):
        paint(ball_, colour, lambda c, n: int((math.atan2(c.y, c.x) / math.tau + 1) * 6) % 6 == i)
    paint(ball_, "white", lambda c, n: abs(c.z) > .74)
    ball_.data.transform(Matrix.Translation((0, 0, .8)) @ Matrix.Rotation(math.radians(62), 4, "X"))      # its pole faces the camera: stripes show it rolling
    node("Ball", [ball_], smooth=80)


@model
def Tyre():
    r, w = .5, .17
    ring = [(r * .56, -w * .5), (r * .60, -w), (r * .82, -w), (r * .93, -w * .6), (r * .93, w * .6), (r * .82, w), (r * .60, w), (r * .56, w * .5), (r * .56, -w * .5)]
    parts = [lathe(ring, "tyre", 18, at=(0, 0, r), turn=(90, 0, 0)),
             lathe([(r * .62, -w * 1.04), (r * .70, -w * 1.04)], "cream", 18, at=(0, 0, r), turn=(90, 0, 0)), lathe([(r * .70, w * 1.04), (r * .62, w * 1.04)], "cream", 18, at=(0, 0, r), turn=(90, 0, 0))]
    for i in range(18):
        lug = box((r * .2, w * 1.9, r * .1), "tread", 0)
        lug.data.transform(Matrix.Translation((0, 0, r)) @ Matrix.Rotation(math.tau * i / 18, 4, "Y") @ Matrix.Translation((0, 0, r * .95)))
        parts.append(lug)
    node("Tyre", parts)


def log(length, r, **place):
    """A trunk along y with rings on its ends."""
    bark = [(r * .86, -length / 2), (r, -length / 2 + .06), (r * .97, 0), (r, length / 2 - .06), (r * .86, length / 2)]
    parts = [lathe(bark, "wood", 12, **place)]
    for tier, colour in ((.86, "plank"), (.52, "rope"), (.26, "plank")):
        h = length / 2 + (.86 - tier) * .01
        parts.append(lathe([(0, -h), (r * tier, -h), (r * tier, h), (0, h)], colour, 12, **place))
    return parts


@model
def Log():
    node("Log", log(2.2, .35, at=(0, 0, .35), turn=(90, 0, 0)), smooth=50)


@model
def LogB():
    """Lies along the track."""
    node("Log", log(3, .225, at=(0, 0, .225), turn=(0, 90, 0)) + [tube([(.5, -.1, .3), (.62, -.3, .38)], .07, "wood"), tube([(-.8, .1, .3), (-.9, .3, .4)], .06, "wood")], smooth=50)




@model
def Boulder():
    node("Boulder", [stone(.95, "rock", 3, at=(0, 0, .9))], smooth=18)


@model
def Trailer():
    """A low loader to jump from: ramp behind, flat deck in front. Truck-driving side is 2.6 m behind the origin."""
    deck = [extrude([(-2.6, .0), (-.4, .62), (2.4, .62), (2.4, .78), (-.4, .78), (-2.6, .1)], 2.2, "cream", .03, rounds=1),
            extrude([(-2.3, .02), (-.3, .58), (2.35, .58), (2.35, .38), (-.2, .38), (-1.2, .02)], 1.7, "coral", .03, rounds=1)]
    stripes = [box((.16, 2.0, .03), "teal", 0, at=(-2.2 + i * .45, 0, .232 + i * .139), turn=(0, -17.2, 0)) for i in range(4)]
    pair = [part for x in (.6, 1.45) for part in (lathe([(0, -.14), (.30, -.14), (.36, -.09), (.36, .09), (.30, .14), (0, .14)], "tyre", 14, at=(x, -.92, .36), turn=(90, 0, 0)),
                                                  lathe([(0, -.15), (.18, -.15), (.18, .15), (0, .15)], "cream", 10, at=(x, -.92, .36), turn=(90, 0, 0)))]
    node("Trailer", deck + stripes + mirrored(*pair) + mirrored(box((.08, .22, .12), "glow", .02, at=(2.4, -.8, .68)))
         + [tube([(2.3, 0, .5), (2.75, 0, .42), (2.75, 0, .2)], .06, "slate")])


@model
def Kicker():
    """A jump of planks, 1 m high at its front end."""
    bow = [(-1.8, 0), (-.8, .14), (.2, .42), (1.0, .68), (1.8, 1.0)]
    parts = [extrude([*bow, (1.8, .88), (1.0, .56), (.2, .30), (-.8, .03), (-1.75, -.0)], 2.6, "plank", .02, rounds=1)]
    for x, h in ((.3, .32), (1.05, .6), (1.68, .86)):
        parts += mirrored(box((.14, .14, h), "wood", .02, at=(x, -1.1, h / 2)))
    parts += mirrored(tube([(.3, -1.1, .06), (1.68, -1.1, .72)], .05, "wood", 4))
    arrow = lambda x, z: extrude([(0, 0), (.32, .0), (.55, .4), (.32, .8), (0, .8), (.23, .4)], .03, "coral", .005, rounds=1, at=(x, -.4, z), turn=(90, 0, 0))
    for x, z, tilt in ((-.45, .26, -19), (.65, .6, -22)):
        sign = extrude([(-.28, -.4), (.04, -.4), (.28, 0), (.04, .4), (-.28, .4), (-.04, 0)], .04, "coral", .005, rounds=1, turn=(90, 0, 0))
        sign.data.transform(Matrix.Translation((x, 0, z)) @ Matrix.Rotation(math.radians(tilt), 4, "Y"))
        parts.append(sign)
    node("Kicker", parts)


@model
def Explosive():
    """A round bomb with a fuse, 0.25 in radius. The origin is its middle."""
    node("Explosive", [ball(.25, "navy", 1, 14), lathe([(.09, .21), (.10, .29), (.07, .30), (0, .30)], "slate", 10), extrude(star(.11), .51, "lemon", .01, rounds=1),
                       tube([(0, 0, .28), (.03, 0, .38), (.12, 0, .42)], .025, "rope", 5), ball(.05, "glow", 1, 6, at=(.14, 0, .43))])


@model
def Fan():
    """Blows along x; 2.2 wide and 4.2 high. The blades turn about their own node's x axis."""
    frame = [box((2.0, 2.2, .3), "navy", .08, at=(0, 0, .15)), tube([(0, 0, .2), (0, 0, 1.2)], .16, "cream", 8),
             lathe([(1.25, -.22), (1.42, -.25), (1.42, .25), (1.25, .22), (1.25, -.22)], "teal", 22, at=(0, 0, 2.72), turn=(0, 90, 0))]
    for a in range(0, 180, 45):
        frame.append(tube([(.26, math.cos(math.radians(a)) * 1.3, 2.72 + math.sin(math.radians(a)) * 1.3), (.26, -math.cos(math.radians(a)) * 1.3, 2.72 - math.sin(math.radians(a)) * 1.3)], .03, "cream", 4))
    node("Fan", frame)
    blades = [lathe([(0, -.2), (.22, -.16), (.25, .1), (.14, .24), (0, .26)], "coral", 12, turn=(0, 90, 0))]
    for i in range(4):
        blade = box((.08, .5, .95), "lemon", .02, at=(0, 0, .62), turn=(0, 0, 32))
        blade.data.transform(Matrix.Rotation(math.tau * i / 4, 4, "X"))
        blades.append(blade)
    node("Blades", blades, (0, 0, 2.72))


def platform(length, ice):
    """Origin in the middle of its upper face's... underside-free box: as the collider, half a metre (ice: a quarter) thick."""
    deep = .25 if ice else .5
    if ice:
        parts = [box((length, 2.9, deep), "#BDEBFF90", .07, 2), box((length - .5, 2.3, .03), "white", 0, at=(0, 0, deep / 2))]
        random.seed(length)
        parts += [lathe([(0, -random.uniform(.3, .7)), (.12, -.05)], "#9FDCF8A0", 6, at=(x * length / 9 - length / 2, -1.2, -deep / 2 + .03)) for x in range(1, 9)]
    else:
        parts = [box((length, 2.9, deep * .45), "cream", .04, at=(0, 0, deep * .275)), box((length - .3, 2.7, deep * .6), "teal", .05, at=(0, 0, -deep * .2))]
        for i in range(int(length / 1.25)):
            parts.append(box((.5, .06, .16), "lemon", .02, at=((i + .5) * 1.25 - length / 2, -1.37, -deep * .2), turn=(0, 30, 0)))
    return node("Platform", parts)


@model
def Platform():
    platform(15, False)


@model
def PlatformB():
    platform(10, False)


@model
def PlatformC():
    platform(5, False)


@model
def PlatformIce():
    platform(15, True)


@model
def PlatformIceB():
    platform(10, True)


@model
def PlatformIceC():
    platform(5, True)


# ---- In pieces: nodes Debris1, 2 ... where the whole thing stood --------------------------------------
@model
def CrateDebris():
    shatter(crate(), (0,), (), (.33, .67))


@model
def CrateIncendiaryDebris():
    shatter(crate(1, "coral", "brick", "cream"), (0,), (), (.33, .67))


@model
def CrateShockwaveDebris():
    shatter(crate(1, "#5C7FF0", "navy", "cream"), (0,), (), (.33, .67))


@model
def PalletDebris():
    shatter(pallet(), (-.13, .13), (0,))


@model
def PalletBDebris():
    shatter([part for i in range(4) for part in pallet(i * .15)], (0,), (), (.15, .30, .45))


@model
def TrailerB():
    """A caravan with a ramp behind: ramp from 1.9 m behind the origin to 0.5 m, then a roof of 1.1 m that ends 1.9 m in front."""
    body = extrude(outline((-.55, .24, .1), (-.62, 1.06, .16), (1.86, 1.06, .24), (1.92, .24, .14)), 2.0, "cream", .07,
                   holes=(outline((-.2, .62, .05), (-.2, .9, .05), (.5, .9, .05), (.5, .62, .05), steps=3), outline((.8, .62, .05), (.8, .9, .05), (1.5, .9, .05), (1.5, .62, .05), steps=3)))
    paint(body, "glass", lambda c, n: abs(c.y) < .9 and -.25 < c.x < 1.55 and .55 < c.z < .95)
    glass = box((1.9, 1.86, .4), "glass", .02, at=(.65, 0, .76))
    stripe = extrude([(-.60, .40), (-.60, .54), (1.91, .54), (1.91, .40)], 2.03, "teal", .01, rounds=1)
    ramp = extrude([(-1.9, 0), (-.5, 1.05), (-.5, .90), (-1.7, 0)], 1.9, "plank", .02, rounds=1)
    wheel_ = [lathe([(0, -.12), (.26, -.12), (.32, -.07), (.32, .07), (.26, .12), (0, .12)], "tyre", 14, at=(.9, -.92, .32), turn=(90, 0, 0)), lathe([(0, -.135), (.16, -.135), (.16, .135), (0, .135)], "white", 10, at=(.9, -.92, .32), turn=(90, 0, 0))]
    node("Trailer", [body, glass, stripe, ramp, *mirrored(*wheel_, box((.07, .3, 1.3), "coral", .02, at=(-1.18, -.93, .50), turn=(0, 53, 0))), tube([(1.9, 0, .34), (2.4, 0, .3), (2.4, 0, .12)], .05, "slate", 6)])


@model
def Tornado():
    """Three rings of wind that turn about y, each its own node."""
    for i, (z, r) in enumerate(((.7, .55), (2.0, 1.1), (3.6, 1.8))):
        bands = [lathe([(r * .74 + h * .2, h - .32), (r + h * .2, h), (r * .9 + h * .2, h + .12)], ("#C9D3EA", "#E4EAF8", "#AEBBDA")[k], 14, at=(.08 * (k - 1), 0, 0), turn=(6 * (k - 1), 4 * k, 0)) for k, h in enumerate((-.42, 0, .42))]
        leaves = [box((.16, .04, .1), ("leaf", "orange", "lime")[k % 3], .01, at=(r * 1.15 * math.cos(a), r * 1.15 * math.sin(a), .2 * math.sin(a * 3)), turn=(k * 40, k * 70, 0)) for k, a in enumerate(math.tau * k / 5 for k in range(5))]
        node(f"Ring{i + 1}", bands + leaves, (0, 0, z), smooth=60)
