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
    """Stuck in the sand, upright. Not yellow: Zest drives past in front of it."""
    board = extrude(outline((-.02, -.2), (-.30, .5, .3), (-.30, 1.6, .5), (0, 2.35, .2), (.30, 1.6, .5), (.30, .5, .3), (.02, -.2), steps=5), .12, "white", .045)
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
        tree.data.materials.clear()
        trees.append(tree)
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


# ---- Canyon ---------------------------------------------------------------------------------------------
def cactus(high=1.7, thick=.2, arms=((.55, .75, .65), (-.5, 1.0, .5)), colour="leaf"):
    arm = lambda x, z, h: tube([(0, 0, z), (x * .8, 0, z), (x, 0, z + .18), (x, 0, z + h)], thick * .65, colour, 8)
    ribs = [tube([(thick * .9 * math.cos(a), thick * .9 * math.sin(a), .1), (thick * .9 * math.cos(a), thick * .9 * math.sin(a), high)], thick * .16, "lime", 4) for a in (math.tau * i / 5 + .3 for i in range(5))]
    return [tube([(0, 0, 0), (0, 0, high), (0, 0, high + .18, .6)], thick, colour, 8), *ribs, *(arm(*a) for a in arms), ball(.10, "pink", .7, 8, at=(0, 0, high + .23)),
            ball(.07, "pink", .7, 6, at=(arms[0][0], 0, arms[0][1] + arms[0][2] + .03))]


@model
def CactusTall():
    node("Cactus", cactus(3.0, .3, ((.95, 1.1, 1.2), (-.85, 1.6, .8))))


@model
def CactusRound():
    node("Cactus", [ball(.5, "leaf", .9, 10, at=(0, 0, .38)), ball(.32, "lime", .9, 10, at=(.62, -.15, .22)), ball(.12, "pink", .7, 8, at=(0, 0, .84)), ball(.08, "lemon", .7, 8, at=(.62, -.15, .52))], smooth=30)


@model
def RockRed():
    node("Rock", [stone(.95, "#C8603E", 5, .85, at=(0, 0, .5)), stone(.6, "#DB7A4A", 6, .8, at=(1.0, -.35, .28)), stone(.34, "#B04E38", 2, .8, at=(-.95, -.4, .14))], smooth=18)


@model
def RockArch():
    """An arch of red rock, 9 m wide."""
    path = [(-3.6, 0, -.4, 1.25), (-3.3, 0, 1.6, 1.1), (-2.2, 0, 3.5, .95), (0, 0, 4.3, .85), (2.2, 0, 3.6, .95), (3.3, 0, 1.7, 1.15), (3.7, 0, -.4, 1.4)]
    random.seed(4)
    arch = warp(tube(path, 1.0, "#CC5A3C", 8), lambda v: v * random.uniform(.97, 1.03))
    paint(arch, "#E8874E", lambda c, n: int(c.z * 1.4) % 3 == 1)
    node("Arch", [arch], smooth=25)


def mesa(r, high, x=0, y=0, steps=9, soft="#CC5A3C", hard="#98392F"):
    rings = [(r, -3), (r * .74, high * .3), (r * .78, high * .31), (r * .66, high * .78), (r * .70, high * .80), (r * .62, high), (0, high)]
    made = lathe(rings, soft, steps, at=(x, y, 0))
    return paint(made, hard, lambda c, n: high * .3 < c.z < high * .32 or high * .78 < c.z < high * .81 or c.z < high * .2)


@model
def MesaFar():
    node("Mesa", [mesa(15, 16), mesa(9, 10, 17, -4, 7, "#DB7A4A")], smooth=20)


@model
def MesaTowersFar():
    node("Mesa", [mesa(7, 20, -9, 0, 8), mesa(5, 26, 1, 3, 7, "#DB7A4A"), mesa(8, 12, 12, -2, 8)], smooth=20)


@model
def WindPump():
    """A farm wind wheel; the wheel turns about x."""
    legs = [tube([(a * 1.0, b * 1.0, 0), (a * .15, b * .15, 5.2)], .07, "wood", 5) for a in (-1, 1) for b in (-1, 1)] + [box((1.5, 1.5, .08), "wood", .01, at=(0, 0, 1.7)), box((.9, .9, .08), "wood", .01, at=(0, 0, 3.4))]
    node("Tower", legs + [extrude([(-.2, 5.1), (-1.5, 4.8), (-1.7, 5.8), (-.2, 5.5)], .08, "coral", .02, rounds=1), box((.7, .3, .3), "navy", .05, at=(0, 0, 5.3))])
    node("Wheel", [box((.06, .34, .95), ("cream", "white")[i % 2], .01, at=(0, .85 * math.sin(a), .85 * math.cos(a)), turn=(-math.degrees(a), 0, 14)) for i, a in enumerate(math.tau * i / 10 for i in range(10))]
         + [lathe([(0, -.1), (.2, -.1), (.2, .1), (0, .16)], "coral", 10, turn=(0, 90, 0))], (.45, 0, 5.3))


# ---- Snow -------------------------------------------------------------------------------------------------
def pine(snow=None, colour="palm", size=1):
    tiers = [(1.05, .5, 1.25), (.82, 1.15, 1.15), (.56, 1.8, 1.1)]
    parts = [tube([(0, 0, 0), (0, 0, .7)], .15, "wood", 6)]
    for r, z, h in tiers:
        parts.append(lathe([(0, z + .12), (r, z), (r * .92, z + .10), (0, z + h)], colour, 9))
        if snow:
            parts.append(lathe([(r * .70, z + .32), (r * .66, z + .44), (0, z + h + .04)], snow, 9))
    for part_ in parts:
        part_.data.transform(Matrix.Scale(size, 4))
    return parts


@model
def PineTreeSnow():
    node("Pine", pine("#F4FAFF", size=1.25), smooth=30)


@model
def PineTreeSnowTall():
    node("Pine", pine("#F4FAFF", "#2A8F6A", 1.8), smooth=30)


@model
def RockSnow():
    stones = [stone(.95, "#7F93BC", 5, .85, at=(0, 0, .45)), stone(.6, "#93A6CC", 6, .8, at=(1.0, -.35, .25))]
    for thing in stones:
        paint(thing, "#F4FAFF", lambda c, n: n.z > .55)
    node("Rock", stones, smooth=18)


@model
def Snowman():
    node("Snowman", [ball(.62, "#F4FAFF", .92, 14, at=(0, 0, .5)), ball(.46, "#F4FAFF", .95, 14, at=(0, 0, 1.28)), ball(.34, "#F4FAFF", 1, 14, at=(0, 0, 1.92)),
                     lathe([(.07, 0), (0, .38)], "orange", 7, at=(.08, -.3, 1.9), turn=(105, 0, 12)), *(ball(.05, "ink", 1, 6, at=(x, -.29, 2.05)) for x in (-.06, .2)), *(ball(.05, "ink", 1, 6, at=(.02, -.45, z)) for z in (1.2, 1.42)),
                     lathe([(.5, 2.2), (.5, 2.27), (.3, 2.28), (.27, 2.7), (0, 2.7)], "navy", 14), lathe([(.305, 2.3), (.3, 2.4)], "coral", 14), tube([(.3, 0, 1.4), (.85, -.1, 1.75)], .04, "wood", 5), tube([(-.3, 0, 1.4), (-.85, -.1, 1.6)], .04, "wood", 5),
                     lathe([(.36, 1.62), (.42, 1.68), (.38, 1.76), (.3, 1.76)], "coral", 14)], smooth=50)


@model
def Cabin():
    """Logs, snow on the roof, light in the windows."""
    parts = [box((3.0, 2.2, .3), ("wood", "#A5632F")[i % 2], .09, at=(0, 0, .16 + i * .27)) for i in range(6)]
    parts += [extrude([(-1.55, 1.7), (0, 2.9), (1.55, 1.7)], 2.1, "wood", .04, rounds=1), extrude([(-1.95, 1.55), (0, 3.05), (1.95, 1.55), (1.95, 1.85), (0, 3.38), (-1.95, 1.85)], 2.7, "#F4FAFF", .08)]
    parts += [box((.62, .12, .62), "cream", .02, at=(x, -1.1, 1.0)) for x in (-.9, .95)] + [box((.46, .16, .46), "glow", 0, at=(x, -1.1, 1.0)) for x in (-.9, .95)] + [box((.6, .1, 1.2), "coral", .03, at=(.05, -1.12, .62)), box((.4, .4, 1.1), "rock", .05, at=(-.9, .3, 2.9)), box((.5, .5, .16), "#F4FAFF", .04, at=(-.9, .3, 3.5))]
    node("Cabin", parts)


def peak(r, high, x=0, y=0, rock="#7FAEDC", snow="#F4FAFF", steps=7):
    parts = [lathe([(r, -3), (r * .4, high * .62)], rock, steps, at=(x, y, 0)), lathe([(r * .43, high * .57), (0, high)], snow, steps, at=(x, y, 0))]
    return parts


@model
def PeaksFar():
    node("Peaks", [*peak(20, 24), *peak(15, 16, 19, -3), *peak(13, 14, -17, -3)], smooth=20)


@model
def PeakFar():
    node("Peaks", [*peak(17, 27, steps=8), *peak(9, 10, 13, -5)], smooth=20)


@model
def IceSpikes():
    node("Ice", [lathe([(.4 * s, -.2), (.34 * s, 1.2 * s), (0, 2.2 * s)], ("#9FDCF8A0", "#BDEBFFA0")[i % 2], 6, at=(x, y, 0), turn=(t, u, 0)) for i, (x, y, s, t, u) in enumerate(((0, 0, 1, 4, 4), (.6, -.2, .65, 8, 18), (-.55, -.15, .75, 6, -16), (.2, -.5, .45, 20, 8)))], smooth=20)


# ---- Anywhere -----------------------------------------------------------------------------------------
@model
def LampPost():
    node("LampPost", [lathe([(0, 0), (.2, 0), (.17, .14), (.07, .24), (.07, 3.4), (0, 3.4)], "navy", 8), tube([(0, 0, 3.3), (.15, 0, 3.65), (.6, 0, 3.7)], .06, "navy"),
                      lathe([(0, -.2), (.19, -.13), (.26, .02), (0, .13)], "glow", 10, at=(.66, 0, 3.6))])


@model
def Lanterns():
    """A string of paper lanterns between two poles, 8 m long; they glow at night."""
    sag = lambda t: 3.1 - 1.0 * (1 - (2 * t - 1) ** 2)
    node("Lanterns", [tube([(x, 0, 0), (x, 0, 3.2)], .07, "wood", 6) for x in (-4, 4)] + [tube([(-4 + 8 * t, 0, sag(t)) for t in (i / 8 for i in range(9))], .03, "navy", 4)]
         + [ball(.2, ("#FF7A5CFF", "glow", "#FF8FC0FF")[i % 3], 1.15, 8, at=(-4 + 8 * t, 0, sag(t) - .24)) for i, t in enumerate((i + 1) / 8 for i in range(7))])


@model
def Plinth():
    """The turntable of the menus: 5.7 m across, the truck stands 0.58 m up."""
    bulbs = [ball(.09, "glow", steps=8, at=(2.62 * math.cos(a), 2.62 * math.sin(a), .30)) for a in (math.tau * i / 24 for i in range(24))]
    node("Plinth", [lathe([(2.85, 0), (2.85, .10), (2.75, .14)], "cream", 56), lathe([(2.75, .14), (2.58, .16), (2.58, .44), (2.68, .46)], "coral", 56),
                    lathe([(2.68, .46), (2.68, .56), (2.6, .60), (2.35, .60)], "cream", 56), lathe([(2.35, .60), (2.30, .58), (0, .58)], "teal", 56),
                    extrude(star(1.9), .03, "#35CFC8", bevel=.01, rounds=1, at=(0, 0, .585), turn=(90, 0, 0)), *bulbs], smooth=50)


@model
def Moon():
    """Place it 300 m away."""
    node("Moon", [ball(7, "#FFF4CCFF", steps=20), *(ball(r, "#F2DFA4FF", .4, 10, at=(x, -6.1, z), turn=(90, 0, 0)) for x, z, r in ((-2, 2, 1.4), (2.2, -1.2, 1.1), (.6, 2.9, .7)))], smooth=80)


@model
def Stars():
    """A sky full, 340 m wide and 90 m high; place it 320 m away, its foot at the horizon."""
    random.seed(5)
    node("Stars", [lathe([(0, -r), (r, 0), (0, r)], "#FFF8E0FF", 4, at=(random.uniform(-170, 170), 0, random.uniform(4, 90))) for r in (random.choice((.22, .3, .5)) for i in range(110))])


def beyond(stage):
    """Sea, plain or ice from under the track to the horizon, 800 m wide: let it follow the camera along x. Where the ground
    ends in a ravine one sees its front, another layer of the cake."""
    near, far = STAGES[stage]["ground"][5:]
    shore = STAGES[stage].get("shore", near)
    mix = lambda t: "#" + "".join(f"{round(int(near[i:i + 2], 16) * (1 - t) + int(far[i:i + 2], 16) * t):02X}" for i in (1, 3, 5))
    bands = [(900, far), (130, far), (85, mix(.8)), (58, mix(.45)), (40, mix(.15)), (28, near), (-5.9, near)]
    front = [(0, shore), (-.25, shore), (-.3, near), (-4, mix(.5)), (-40, far)]
    node("Beyond", [sheet([[(x, y, 0) for y, _ in bands] for x in (-400, 400)], [c for _, c in bands], blend=True),
                    sheet([[(x, -5.9, z) for z, _ in front] for x in (-400, 400)], [c for _, c in front], blend=True)])


for stage in STAGES:
    MODELS[stage + "Beyond"] = lambda stage=stage: beyond(stage)


def garage(stage):
    """The ground round the plinth of the garage, which is seen from all sides: a beach with the sea about it, or a plain."""
    front, top, rim, _, _, near, far = STAGES[stage]["ground"]
    shore = STAGES[stage].get("shore", near)
    rings = [(0, top), (6, top), (9, rim), (13, top), (16, front), (16.6, shore), (17.2, near), (60, far), (700, far)]
    rows = [[(r * math.cos(a), r * math.sin(a), -.02 * k) for k, (r, _) in enumerate(rings)] for a in (math.tau * i / 64 for i in range(65))]
    node("Ground", [sheet(rows, [c for _, c in rings], blend=True)])


for stage in STAGES:
    MODELS[stage + "Garage"] = lambda stage=stage: garage(stage)


@model
def BlobShadow():
    """A soft dark spot, 2 m across, for material BlobShadow."""
    rings = [(0, "#0C1236B8"), (.55, "#0C1236A0"), (.8, "#0C123650"), (1, "#0C123600")]
    rows = [[(r * math.cos(a), r * math.sin(a), 0) for r, _ in rings][::-1] for a in (math.tau * i / 24 for i in range(25))]
    node("Blob", [sheet(rows, [c for _, c in rings][::-1], blend=True)])
