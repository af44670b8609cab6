"""What stands behind and beside the track, one set for each stage. Everything stands on z = 0 unless its recipe says otherwise.

Far shapes (islands, hills, peaks, clouds) are big and plain: haze does the rest. Place them 100 to 300 m away.
"""
from kit import *


def palm(height=4.2, lean=.9, fronds=8, colour="palm", light="leaf", seed=0):
    path = [(lean * t * t, 0, height * t, 1.25 - .5 * t) for t in (i / 6 for i in range(7))]
    top = Vector(path[-1][:3])
    parts = [tube(path, .13, "plank", 6)] + [lathe([(.135 - .05 * t, -.05), (.185 - .05 * t, .05)], "wood", 6, at=(lean * t * t, 0, height * t))
                                              for t in (i / 7 for i in range(1, 7))]
    for i in range(fronds):                            # a blade: left edge, fold, right edge, belly; drooping along its length
        turn, droop, rows = Matrix.Rotation(math.tau * i / fronds + .3 + seed, 4, "Z"), .40 + .08 * (i % 3), []
        for x, half in ((0, .05), (.4, .24), (.8, .33), (1.2, .30), (1.6, .20), (2.0, .01)):
            z = .08 + x * .62 - x * x * droop
            rows.append([top + turn @ Vector((x * (.95 - .09 * x), y, z + dz)) for y, dz in ((half, -half * .6), (0, .04), (-half, -half * .6), (0, -.04), (half, -half * .6))])
        parts.append(sheet(rows, [colour, light, colour, colour]))
    return node("Palm", parts + [ball(.14, "wood", steps=8, at=top + Vector((.14 * math.cos(a), .14 * math.sin(a), -.12))) for a in (0, 2.1, 4.2)], smooth=25)


@model
def PalmTree():
    palm()


@model
def PalmTreeTall():
    palm(6.0, -1.3, 9, seed=.3)


@model
def PalmTreeSmall():
    palm(2.4, .35, 7, seed=.6)


@model
def Bush():
    """Big leaves from one root."""
    parts = []
    for i in range(11):
        turn, rows, long = Matrix.Rotation(math.tau * i * .382, 4, "Z"), [], 1.25 - .05 * i
        rise = .35 + .09 * i
        for x, half in ((0, .05), (.25, .17), (.5, .23), (.75, .17), (1, .01)):
            rows.append([turn @ Vector((x * long, y, x * rise * 1.7 - x * x * rise * 1.1 + dz)) for y, dz in ((half, half * .4), (0, -.02), (-half, half * .4), (0, -.06), (half, half * .4))])
        parts.append(sheet(rows, [("leaf", "palm", "lime")[i % 3], ("palm", "leaf", "leaf")[i % 3], "palm", "palm"]))
    node("Bush", parts, smooth=25)


@model
def BushFlower():
    parts = [stone(r, c, i, .8, .08, at=(x, y, r * .45)) for i, (r, c, x, y) in enumerate(((.62, "palm", 0, 0), (.48, "leaf", .62, -.15), (.42, "leaf", -.58, -.1)))]
    for x, y, z in ((-.1, -.52, .62), (.28, -.42, .78), (.68, -.55, .42), (-.45, -.42, .48), (.05, -.1, .84), (.9, -.35, .55)):
        parts += [ball(.085, "pink", .6, 6, at=(x, y, z)), ball(.04, "lemon", 1, 6, at=(x, y - .06, z + .02))]
    node("Bush", parts, smooth=35)


@model
def Rock():
    node("Rock", [stone(.62, "rock", 4, .8, at=(0, 0, .3))], smooth=18)


@model
def RockGroup():
    node("Rock", [stone(.9, "rock", 7, .9, at=(0, 0, .5)), stone(.55, "#8A8298", 8, .8, at=(.95, -.3, .25)), stone(.38, "rock", 9, .8, at=(-.85, -.45, .15))], smooth=18)


@model
def Pebble():
    """A small stone stuck in the side of the ground."""
    node("Pebble", [stone(.25, "plank", 4, .85)], smooth=18)


@model
def Parasol():
    cloth = lathe([(0, 1.95), (1.35, 1.68), (.9, 2.05), (0, 2.35)], "cream", 8)
    paint(cloth, "coral", lambda c, n: int(math.atan2(c.y, c.x) / math.tau * 8 + 8) % 2)
    node("Parasol", [cloth, tube([(0, 0, 0), (0, 0, 2.1)], .05, "white"), ball(.09, "lemon", 1, 8, at=(0, 0, 2.36))], smooth=10)


@model
def BeachChair():
    cloth = sheet([[Vector((x, y, z)) for y in (.36, -.36)] for x, z in ((-.75, 1.0), (-.35, .42), (.35, .32), (.8, .36))], ["teal"])
    back = sheet([[Vector((x, y, z - .03)) for y in (-.36, .36)] for x, z in ((-.75, 1.0), (-.35, .42), (.35, .32), (.8, .36))], ["teal"])
    node("BeachChair", [cloth, back, *mirrored(tube([(-.85, -.4, 1.1), (-.3, -.4, .36), (.85, -.4, .36)], .045, "white"), tube([(.55, -.4, .36), (.65, -.4, 0)], .045, "white"),
                                               tube([(-.3, -.4, .36), (-.45, -.4, 0)], .045, "white"))])


@model
def Surfboard():
    """Stuck in the sand, upright."""
    board = extrude(outline((-.02, -.2), (-.30, .5, .3), (-.30, 1.6, .5), (0, 2.35, .2), (.30, 1.6, .5), (.30, .5, .3), (.02, -.2), steps=5), .12, "lemon", .045)
    stripe = extrude([(-.05, .1), (-.05, 2.1), (.05, 2.1), (.05, .1)], .14, "coral", .01, rounds=1)
    board.data.transform(Matrix.Rotation(math.radians(9), 4, "Y"))
    stripe.data.transform(Matrix.Rotation(math.radians(9), 4, "Y"))
    node("Surfboard", [board, stripe])


def hut(wall="#F6C98A", roof="coral", lit="glow"):
    parts = [box((2.6, 2.0, 1.5), wall, .05, at=(0, 0, .95)), box((2.9, 2.3, .2), "wood", .04, at=(0, 0, .12)),
             box((1.5, .1, .7), "navy", .02, at=(0, -1.0, 1.15)), box((1.7, .5, .1), "cream", .03, at=(0, -1.15, .78))]
    for i in range(8):
        parts.append(box((.36, 1.0, .06), (roof, "cream")[i % 2], .015, at=((i - 3.5) * .36, -1.32, 1.72), turn=(22, 0, 0)))
    thatch = extrude(outline((-1.6, 1.66), (-1.0, 2.5, .1), (1.0, 2.5, .1), (1.6, 1.66)), 2.3, "plank", .05)
    return node("Hut", parts + [thatch, ball(.09, lit, 1, 8, at=(-1.25, -1.1, 1.5)), ball(.09, lit, 1, 8, at=(1.25, -1.1, 1.5))])


@model
def BeachHut():
    hut()


@model
def Lighthouse():
    parts = [lathe([(1.1 - .07 * i, i * 1.1), (1.1 - .07 * (i + 1), (i + 1) * 1.1)], ("white", "coral")[i % 2], 14, at=(0, 0, .3)) for i in range(6)]
    node("Lighthouse", parts + [lathe([(1.5, 0), (1.4, .35), (1.0, .4)], "rock", 12), lathe([(.62, 6.9), (1.0, 6.95), (1.0, 7.1), (.55, 7.12)], "navy", 14), lathe([(.5, 7.1), (.5, 7.8)], "glow", 10),
                                lathe([(.5, 7.8), (.8, 7.8), (0, 8.5)], "coral", 14), ball(.12, "lemon", 1, 8, at=(0, 0, 8.52))])


@model
def SailBoat():
    """For the open sea; floats at z = 0."""
    hull = extrude(outline((-1.5, .55), (-1.2, -.2, .2), (1.1, -.2, .4), (1.9, .6)), 1.0, "white", .08)
    warp(hull, lambda v: (v.x, v.y * (1 - max(0, v.x) * .42), v.z))
    stripe = warp(extrude([(-1.42, .36), (-1.38, .22), (1.6, .22), (1.72, .36)], 1.03, "teal", .01, rounds=1), lambda v: (v.x, v.y * (1 - max(0, v.x) * .42), v.z))
    node("SailBoat", [hull, stripe, tube([(.2, 0, .4), (.2, 0, 4.3)], .06, "wood"), extrude(outline((.1, .9), (.1, 4.1), (-1.5, .9)), .06, "cream", .01, rounds=1), extrude(outline((.3, .9), (.3, 3.7), (1.6, .9)), .06, "lemon", .01, rounds=1)])


# ---- Far away -----------------------------------------------------------------------------------------
def hill(r, high, colour, x=0, y=0, steps=14):
    """A soft dome with one wooded shoulder; its foot goes 2 m under the sea."""
    profile = [(r * math.cos(a), -2 + (high + 2) * math.sin(a)) for a in (math.pi / 2 * i / 5 for i in range(6))]
    return lathe(profile, colour, steps, at=(x, y, 0))


@model
def IslandFar():
    node("Island", [hill(14, 4.4, "leaf", 0), hill(9, 6, "palm", 8, 3, 12), hill(6, 3, "palm", -9, 2, 10), lathe([(19, -2), (18, -.4), (15, .5), (0, .6)], "#FFCB66", 18, at=(1, -1, 0))], smooth=80)


@model
def IslandPalms():
    """A sand bank with three palms, for the middle distance: 12 m wide."""
    bank = lathe([(6.2, -.8), (5.8, -.1), (4, .35), (0, .8)], "#FFCB66", 16)
    trees = []
    for x, y, size, turn in ((-1, 0, 1.0, 0), (.6, .8, 1.25, 160), (2.0, -.3, .8, 40)):
        tree = palm(seed=x)
        tree.data.transform(Matrix.Translation((x, y, .5)) @ Matrix.Rotation(math.radians(turn), 4, "Z") @ Matrix.Scale(size, 4))
        trees.append(tree)
    for tree in trees:
        tree.data.materials.clear()
    node("Island", [bank, stone(.8, "rock", 3, at=(-3, -1, .4)), *trees], smooth=30)


@model
def VolcanoFar():
    cone = lathe([(26, -2), (15, 6), (8, 14), (4.6, 19), (3.6, 18.2), (0, 17.6)], "palm", 14)
    paint(cone, "#8A6A78", lambda c, n: c.z > 9)
    paint(cone, "#FF7A3CFF", lambda c, n: c.z > 17 and n.z > .5)
    node("Volcano", [cone, hill(13, 5, "leaf", -14, -4, 12), hill(10, 4, "leaf", 15, -5, 12)], smooth=45)


@model
def HillsFar():
    """A green ridge 90 m wide."""
    node("Hills", [hill(r, h, c, x, y, 14) for r, h, c, x, y in ((16, 6, "leaf", -30, 0), (20, 9, "palm", -8, 6), (15, 6.5, "leaf", 12, 0), (18, 8, "palm", 30, 5))], smooth=80)


def cloud(seed, balls, colour="white"):
    random.seed(seed)
    parts = []
    for x, r in balls:
        puff = ball(r, colour, .82, 10, at=(x, 0, r * .5))
        parts.append(warp(puff, lambda v: (v.x, v.y, max(v.z, 0))))
    return node("Cloud", parts, smooth=80)


@model
def CloudA():
    """Six metres wide: scale it up four to seven times."""
    cloud(1, ((-2.3, .75), (-1.2, 1.2), (.2, 1.7), (1.6, 1.1), (2.6, .65)))


@model
def CloudB():
    cloud(2, ((-1.4, .7), (-.3, 1.15), (.9, .8)))


@model
def CloudC():
    cloud(3, ((-3.4, .6), (-2.3, 1.0), (-.8, .9), (.6, 1.35), (2.0, 1.05), (3.2, .7)))
