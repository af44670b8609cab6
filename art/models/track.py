"""Gates, bridges and obstacles. Sizes and pivots are those of their colliders: change both together.

Two lanes run side by side, 3.9 m in front of and behind the middle of the track. A part that a truck drives on is one lane
deep and has its origin in that lane's middle; gates, towers and water span both lanes, with their origin between them.
"""
from kit import *

LANE, WIDE, POST = 3.9, 3.3, 6.4                       # middle and width of a lane; where gate posts stand


def striped(height, radius, colours, x, y, steps=6):
    """A post that stands on the slope behind the track, where the ground may lie lower."""
    parts = [lathe([(radius, i * height / steps), (radius, (i + 1) * height / steps)], colours[i % 2], 10, at=(x, y, 0)) for i in range(steps)]
    return parts + [ball(radius * 1.7, "lemon", steps=10, at=(x, y, height + radius)), lathe([(radius * 2.6, -1.6), (radius * 2.6, .18), (radius * 2, .3), (0, .3)], "navy", 10, at=(x, y, 0))]


def cloth(x, y, z, long, high, paint_, waves=6, rows=2):
    """A flag seen from both sides, blowing forward; paint_(i, k) gives the colour of a square."""
    grid = lambda side: [[Vector((x + long * i / waves, y + .16 * math.sin(i * 1.25) * i / waves + side, z - high * k / rows - .05 * i / waves)) for k in range(rows + 1)] for i in range(waves + 1)]
    parts = []
    for side, order in ((-.012, 1), (.012, -1)):
        points = [row[::order] for row in grid(side)]
        face = sheet(points, ["white"])
        face.data.polygons.foreach_set("use_smooth", [True] * len(face.data.polygons))
        for n, polygon in enumerate(face.data.polygons):
            k = n % rows if order == 1 else rows - 1 - n % rows
            colour = linear(paint_(n // rows, k))
            for corner in polygon.loop_indices:
                face.data.color_attributes["Col"].data[corner].color = colour
        parts.append(face)
    return parts


def flag(x, y, z, colours, long=1.7, high=1.0, rows=2):
    """On a pole of its own, which stands on top of a post."""
    return [tube([(x, y, z - 1.3), (x, y, z)], .06, "white"), *cloth(x + .06, y, z - .05, long, high, lambda i, k: colours[(i + k) % 2], rows=rows)]


def chequers(x, z, columns, rows, size, y, colours=("ink", "white")):
    """A board of squares that looks at the camera."""
    return [sheet([[Vector((x + (i + side) * size, y, z - k * size)) for k in range(rows + 1)] for side in (0, 1)], [colours[(i + k) % 2] for k in range(rows)]) for i in range(columns)]


def line(x, colours, columns=2, size=.56):
    """Painted over both lanes, towards +x."""
    rows = int((POST - .6) * 2 / size)
    return [sheet([[Vector((x + (i + side) * size, (rows / 2 - k) * size, .03)) for k in range(rows + 1)] for side in (0, 1)], [colours[(i + k) % 2] for k in range(rows)]) for i in range(columns)]


def bunting(left, right, y, z, colours, count=9, sag=.35):
    """Pennants on a string."""
    drop_ = lambda t: z - sag * (1 - (2 * t - 1) ** 2)
    at = lambda t: Vector((left + (right - left) * t, y, drop_(t)))
    parts = [tube([at(i / 8) for i in range(9)], .03, "white", 4)]
    for i in range(count):
        a, b = at((i + .1) / count), at((i + .9) / count)
        parts.append(extrude([(a.x, a.z), (b.x, b.z), ((a.x + b.x) / 2, min(a.z, b.z) - .55)], .04, colours[i % len(colours)], .008, rounds=1, at=(0, y, 0)))
    return parts


# ---- Start, checkpoint, finish -------------------------------------------------------------------------
# Gates stand behind both lanes and look at the camera: one across the track is seen from its edge, and its near post hides
# the truck. What the truck crosses is the line on the ground.
BEHIND = POST + .7


@model
def StartGate():
    """Nodes: Gate, and the three lamps that the countdown lights one after another. The line ends at the origin's x."""
    left, right, y = -.8, 5.6, BEHIND
    middle = (left + right) / 2
    board = [box((5.5, .3, 1.45), "navy", .14, 2, at=(middle, y - .1, 3.65)), box((5.75, .2, 1.7), "cream", .16, 2, at=(middle, y, 3.65))]
    posts = [part for x in (left, right) for part in striped(4.5, .27, ("teal", "cream"), x, y)]
    node("Gate", posts + board + chequers(middle - 2.6, 4.17, 2, 2, .52, y - .27, ("lemon", "ink")) + chequers(middle + 1.56, 4.17, 2, 2, .52, y - .27, ("lemon", "ink"))
         + bunting(left, right, y - .2, 2.75, ("lemon", "teal", "pink", "cream"), 10, .2) + line(-1.17, ("ink", "white")))
    for i, colour in enumerate(("#FF5A3CFF", "#FFD02EFF", "#9BEA4AFF")):
        node(f"Lamp{i + 1}", [lathe([(0, 0), (.42, 0), (.38, .12), (0, .2)], colour, 18, turn=(90, 0, 0))], (middle + (i - 1) * 1.02, y - .26, 3.65))


@model
def CheckpointGate():
    """Nodes: Gate stays; Waiting shows until a truck has passed, then Reached does."""
    left, right, y = .3, 5.3, BEHIND
    node("Gate", [part for x in (left, right) for part in striped(4.0, .24, ("white", "slate"), x, y)])

    def dress(name, strong, pale, high):
        middle = (left + right) / 2
        node(name, [box((4.5, .16, 1.0), strong, .1, 2, at=(middle, y - .1, 3.2)), extrude(outline((-.3, -.3), (.0, -.3), (.3, 0), (.0, .3), (-.3, .3), (0, 0)), .1, pale, .01, rounds=1, at=(middle - 1.2, y - .2, 3.2)),
                    extrude(outline((-.3, -.3), (.0, -.3), (.3, 0), (.0, .3), (-.3, .3), (0, 0)), .1, pale, .01, rounds=1, at=(middle + 1.2, y - .2, 3.2)), extrude(star(.42, 0, 0), .12, pale, .01, rounds=1, at=(middle, y - .2, 3.2)),
                    *(part for x in (left, right) for part in flag(x, y, high, (strong, pale))), *line(0, (strong, pale), 1)])
    dress("Waiting", "coral", "cream", 5.3)
    dress("Reached", "lime", "white", 5.6)


@model
def FinishGate():
    """Nodes: Gate stays; Sign stands in the player's lane and is driven through; Debris1 to 8 are the same sign in pieces."""
    left, right, y = .2, 7.4, BEHIND
    middle = (left + right) / 2
    posts = [part for x in (left, right) for part in striped(4.4, .3, ("coral", "cream"), x, y) + flag(x, y, 6.0, ("ink", "white"), 1.7, 1.0)]
    node("Gate", posts + [box((6.3, .2, 1.75), "coral", .08, 2, at=(middle, y, 3.45))] + chequers(middle - 3.0, 4.2, 12, 3, .5, y - .12) + bunting(left, right, y - .2, 2.45, ("lemon", "lime", "pink", "teal"), 11, .2)
         + line(0, ("ink", "white")))
    frame = lambda: [box((.16, 3.4, .16), "coral", .03, at=(0, 0, h)) for h in (.15, 2.35)] + [box((.16, .16, 2.2), "coral", .03, at=(0, y, 1.25)) for y in (-1.62, 1.62)]
    tiles = lambda: [box((.1, .53, .52), ("ink", "white")[(i + k) % 2], 0, at=(0, (i - 2.5) * .53, .47 + k * .52)) for i in range(6) for k in range(4)]
    node("Sign", frame() + tiles(), (0, -LANE, 0))
    shatter(frame() + tiles(), widths=(-.8, 0, .8), heights=(1.25,), at=(0, -LANE, 0))


@model
def Launcher():
    """Rails over 12 m up to the line. Nodes: Rails; Pusher, whose origin is its front face on the ground."""
    rails = [box((12, .22, .14), "steel", .03, at=(-7.4, y + side, .07)) for y in (-LANE, LANE) for side in (-1.3, 1.3)]
    rails += [box((.3, 3.0, .08), "wood", .02, at=(-1.9 - i, y, .03)) for i in range(12) for y in (-LANE, LANE)]
    node("Rails", rails)
    plate = [box((.35, 2.7, 1.5), "coral", .08, 2, at=(-.2, 0, .95)), box((.1, 2.2, .3), "cream", .03, at=(-.02, 0, .95)), box((1.6, .3, .3), "navy", .05, at=(-1.0, 1.1, .3)), box((1.6, .3, .3), "navy", .05, at=(-1.0, -1.1, .3))]
    spring = tube([(-.4 - 1.9 * i / 40, .42 * math.cos(i * .785), .95 + .42 * math.sin(i * .785)) for i in range(41)], .07, "lemon", 5)
    node("Pusher", plate + [spring, box((.4, 2.0, 1.7), "navy", .08, at=(-2.4, 0, .85))], (-9, -LANE, 0))


# ---- Bridges --------------------------------------------------------------------------------------------
@model
def BridgePlank():
    """One plank of a rope bridge, a metre long; the ropes run on into the next one."""
    node("Plank", [box((.30, WIDE, .13), ("plank", "#D3914E", "plank")[i], .03, at=((i - 1) * .335, 0, -.085 - .01 * (i % 2))) for i in range(3)]
         + mirrored(tube([(-.5, -WIDE / 2 + .1, .02), (.5, -WIDE / 2 + .1, .02)], .055, "rope", 6), tube([(-.5, -WIDE / 2 + .02, .82), (0, -WIDE / 2 + .02, .78), (.5, -WIDE / 2 + .02, .82)], .05, "rope", 6),
                    tube([(0, -WIDE / 2 + .08, 0), (0, -WIDE / 2 + .02, .8)], .03, "rope", 4)))


@model
def BridgePost():
    """Holds the ropes at each rim: stands on both sides of a lane."""
    node("Post", mirrored(lathe([(.17, -.8), (.15, 1.1), (.19, 1.15), (.19, 1.3), (0, 1.36)], "wood", 8, at=(0, -WIDE / 2 - .02, 0)), lathe([(.17, .74), (.2, .8), (.17, .9)], "rope", 8, at=(0, -WIDE / 2 - .02, 0))))


def crumble(broken):
    deck = extrude([(-.6, 0), (.6, 0), (.58, -.14), (.28, -.3), (-.2, -.26), (-.56, -.16)], WIDE, "#E9B27A", .03, rounds=1)
    top = [box((1.14, WIDE - .1, .05), "#FBD990", .015, at=(0, 0, -.01))]
    if broken:
        top += [tube([(-.5, y, .02), (-.1, y + .25, .025), (.1, y - .1, .025), (.52, y + .2, .02)], .028, "clay", 4) for y in (-1.1, -.2, .8)]
    return [deck, *top]


@model
def BridgeCrumble():
    """A piece that falls soon after a truck has touched it. Nodes: Whole and Cracked, at the same place."""
    node("Whole", crumble(False))
    node("Cracked", crumble(True))


@model
def BridgePlatform():
    """A firm deck of 1 m over both lanes, to be repeated or stretched along x from its origin; with a pillar 12 m deep."""
    full = LANE * 2 + WIDE
    node("Deck", [box((1, full, .25), "cream", 0, at=(.5, 0, -.125)), box((1, full - .3, .35), "teal", 0, at=(.5, 0, -.42)), *(box((1, WIDE, .02), "plank", 0, at=(.5, y, .0)) for y in (-LANE, LANE))]
         + mirrored(box((1, .22, .34), "coral", 0, at=(.5, -full / 2 + .1, .05)), box((1, .24, .1), "white", 0, at=(.5, -full / 2 + .1, .0))))
    node("Pillar", [part for y in (-LANE, LANE) for part in (box((.9, 1.4, 12), "slate", .08, at=(0, y, -6.5)), box((1.5, 2.2, .4), "cream", .06, at=(0, y, -.78)))])


def drawbridge(length):
    """The leaf lies along x from its hinge; the tower stands beside it."""
    full = length - .56
    planks = int(full / .6)
    deck = [box((full, WIDE, .2), "wood", .03, at=(.06 + full / 2, 0, -.2))] + [box((full / planks - .05, WIDE - .1, .1), ("plank", "#D3914E")[i % 2], .02, at=(.06 + (i + .5) * full / planks, 0, -.05)) for i in range(planks)]
    node("Leaf", deck + mirrored(box((full, .16, .22), "coral", .03, at=(.06 + full / 2, -WIDE / 2 + .04, -.06))) + [box((.1, WIDE, .16), "lemon", .02, at=(full + .02, 0, -.12))])


@model
def DrawbridgeShort():
    drawbridge(12)


@model
def DrawbridgeMedium():
    drawbridge(18)


@model
def DrawbridgeLong():
    drawbridge(24)


def tower(high, wide, colour="cream", roof="teal", x=0, y=0):
    return [box((wide, wide, high), colour, .08, 2, at=(x, y, high / 2)), box((wide + .25, wide + .25, .3), "wood", .05, at=(x, y, high * .62)), box((wide + .3, wide + .3, .35), "wood", .06, at=(x, y, high)),
            lathe([(wide * .95, high + .12), (wide * .9, high + .25), (0, high + 1.5)], roof, 4, at=(x, y, 0), turn=(0, 0, 45)), ball(.16, "lemon", 1, 8, at=(x, y, high + 1.5)),
            box((wide * .4, .1, .6), "navy", .02, at=(x, y - wide / 2, high * .8))]


@model
def DrawbridgeTower():
    """Two at the hinge, behind both lanes: one in front would hide the truck."""
    node("Tower", [*tower(5.6, 1.2, x=-1.6, y=POST + .9), *tower(6.4, 1.2, x=1.6, y=POST + .9), box((2.2, .3, .35), "wood", .06, at=(0, POST + .9, 4.6)),
                   box((2.2, .5, 1.0), "cream", .06, at=(0, POST + .9, .5))], smooth=30)


# ---- Things that throw ------------------------------------------------------------------------------------
@model
def Booster():
    """A glowing strip 4 m long over both lanes, ending at the origin's x + 4. The wheels turn about y."""
    parts = []
    for lane in (-LANE, LANE):
        parts += [extrude([(0, 0), (.3, .1), (3.7, .1), (4, 0)], WIDE, "navy", .02, rounds=1, at=(0, lane, 0)), *(box((3.9, .24, .2), "pink", .05, at=(2, lane + s * (WIDE / 2), .12)) for s in (-1, 1))]
        parts += [extrude([(-.45, -1.1), (0, -1.1), (.5, 0), (0, 1.1), (-.45, 1.1), (.05, 0)], .04, "#FF6FA5FF", .008, rounds=1, at=(.85 + i * 1.1, lane, .11), turn=(90, 0, 0)) for i in range(3)]
    node("Strip", parts)
    wheel_ = lambda: [lathe([(0, -.2), (.5, -.2), (.62, -.1), (.62, .1), (.5, .2), (0, .2)], "pink", 16, turn=(90, 0, 0)), lathe([(0, -.23), (.3, -.23), (.3, .23), (0, .23)], "cream", 6, turn=(90, 0, 0)),
                      *(box((.2, .42, .2), "white", .03, at=(.62 * math.cos(a), 0, .62 * math.sin(a)), turn=(0, -math.degrees(a), 0)) for a in (math.tau * i / 8 for i in range(8)))]
    first = node("WheelF", wheel_(), (3.5, -LANE - WIDE / 2 - .45, .62))
    copy(first, "WheelB", (.5, -LANE - WIDE / 2 - .45, .62))


@model
def Ramp():
    """19 degrees up, 6 m long, both lanes; origin at its foot."""
    bow = [(6 * t, 2.0 * t ** 1.35) for t in (i / 8 for i in range(9))]
    parts = []
    for lane in (-LANE, LANE):
        parts += [extrude([*bow, (6, 1.75), *((x + .1, z - .22) for x, z in bow[-2:0:-1]), (.35, -.02)], WIDE, "plank", .03, rounds=1, at=(0, lane, 0))]
        parts += [box((.2, .2, h), "wood", .03, at=(x, lane + s * (WIDE / 2 - .25), h / 2)) for x, h in ((2.6, .6), (4.2, 1.15), (5.7, 1.7)) for s in (-1, 1)]
        parts += [box((.1, .1, 3.4), "wood", .02, at=(4.3, lane + s * (WIDE / 2 - .25), .85), turn=(0, 63, 0)) for s in (-1, 1)]
        parts += [extrude([*((x, z + .03) for x, z in bow), *((x, z - .1) for x, z in bow[::-1])], .3, "coral", .02, rounds=1, at=(0, lane + s * (WIDE / 2 - .1), 0)) for s in (-1, 1)]
    node("Ramp", parts)


@model
def SpringMine():
    """Nodes: Base; Plate, which shoots up; origin on the ground in the middle of the lane."""
    node("Base", [box((2.1, WIDE, .1), "navy", .03, at=(0, 0, -.28)), *(tube([(x + .16 * math.cos(i * .9), y + .16 * math.sin(i * .9), -.25 + i * .006) for i in range(28)], .03, "steel", 4) for x in (-.6, .6) for y in (-.9, .9))])
    node("Plate", [box((2, WIDE - .1, .18), "lemon", .05, at=(0, 0, -.1)), *(box((.32, WIDE - .08, .185), "ink", .01, at=(x, 0, -.1), turn=(0, 0, 0)) for x in (-.66, 0, .66)), ball(.12, "#FF5A3CFF", .7, 8, at=(.85, -WIDE / 2 + .1, -.02)), ball(.12, "#FF5A3CFF", .7, 8, at=(-.85, -WIDE / 2 + .1, -.02))])


def beam(length, thick, colour="coral", trim="cream"):
    """A drive-on arm, thickest at its middle, its upper face at z = 0."""
    half, fat = length / 2, thick
    arm = extrude([(-half, 0), (half, 0), (half, -.1), (2, -fat), (-2, -fat), (-half, -.1)], WIDE, trim, .03, rounds=1)
    rail = mirrored(extrude([(-half, .06), (half, .06), (half, -.14), (2.1, -fat - .06), (-2.1, -fat - .06), (-half, -.14)], .2, colour, .03, rounds=1, at=(0, -WIDE / 2, 0)))
    stripes = [box((.16, WIDE - .25, .05), colour, .01, at=(i * 1.5, 0, 0)) for i in range(-int(half / 1.5) + 1, int(half / 1.5)) if i]
    return [arm, *rail, *stripes]


@model
def SeeSaw():
    """Nodes: Plank, turning about its middle 1.9 m up; Stand."""
    node("Plank", beam(18, .4) + [tube([(0, -WIDE / 2 - .2, -.22), (0, WIDE / 2 + .2, -.22)], .2, "navy", 10)], (0, 0, 1.9))
    node("Stand", [extrude(outline((-1.5, 0, .1), (-.3, 1.75, .25), (.3, 1.75, .25), (1.5, 0, .1)), .35, "teal", .05, at=(0, y, 0)) for y in (-WIDE / 2 - .15, WIDE / 2 + .15)] + [box((2.6, WIDE, .2), "navy", .04, at=(0, 0, .1))])


@model
def SeeSawSmash():
    """Nodes: Arm, 28 m long, turning about its middle; Stand below it, 7 m high."""
    node("Arm", beam(28, .6, "violet") + [tube([(0, -WIDE / 2 - .3, -.32), (0, WIDE / 2 + .3, -.32)], .3, "navy", 10)])
    node("Stand", [extrude(outline((-2.4, -7, .1), (-.4, -.1, .4), (.4, -.1, .4), (2.4, -7, .1)), .4, "teal", .05, at=(0, y, 0), holes=(outline((-1.1, -6.2, .1), (-.25, -2.5, .1), (.25, -2.5, .1), (1.1, -6.2, .1)),)) for y in (-WIDE / 2 - .25, WIDE / 2 + .25)])


@model
def Lift():
    """A platform of 12.2 m that a truck's weight lowers; origin at its left upper edge."""
    node("Lift", [box((12.2, WIDE, .2), "cream", .03, at=(6.1, 0, -.1)), box((12.0, WIDE - .3, .2), "teal", .03, at=(6.1, 0, -.27)), *mirrored(box((12.2, .15, .3), "coral", .03, at=(6.1, -WIDE / 2, -.1))),
                  *(box((.5, WIDE - .3, .03), "lemon", 0, at=(.5 + i * 1.24, 0, .002)) for i in range(10)), *(tube([(x, y, 0), (x, y, 9)], .05, "rope", 5) for x in (.2, 12.0) for y in (-WIDE / 2, WIDE / 2))])


@model
def Catapult():
    """Nodes: Arm, 17.5 m, lying to the left of its hinge (the origin); Flap, the catch behind the truck."""
    arm = [box((17.44, WIDE, .26), "plank", .04, at=(-8.77, 0, -.13)), box((17.3, WIDE - .6, .2), "wood", .03, at=(-8.77, 0, -.3))]
    node("Arm", arm + mirrored(box((17.4, .2, .36), "coral", .04, at=(-8.77, -WIDE / 2, -.14))) + [box((.18, WIDE - .2, .04), "cream", .01, at=(-1.5 - i * 1.5, 0, .003)) for i in range(11)] + [tube([(-.1, -WIDE / 2 - .3, -.2), (-.1, WIDE / 2 + .3, -.2)], .24, "navy", 10)])
    node("Flap", [box((1.2, WIDE - .3, .1), "lemon", .03, at=(.6, 0, -.05)), *(box((.2, WIDE - .28, .11), "ink", .005, at=(x, 0, -.05)) for x in (.3, .9))], (-17.39, 0, 0))


@model
def CatapultGauge():
    """Stands beside the track: Face, and Needle, which turns about y from 30 to -216 degrees."""
    face = [lathe([(0, -.1), (1.0, -.1), (1.15, 0), (1.0, .1), (0, .1)], "navy", 24, at=(0, 0, 2.3), turn=(90, 0, 0)), lathe([(0, -.12), (.92, -.12), (.92, .12), (0, .12)], "white", 24, at=(0, 0, 2.3), turn=(90, 0, 0)), box((.26, .26, 1.5), "navy", .05, at=(0, 0, .6))]
    for i in range(12):
        a = math.radians(120 - i * 22.4)
        face.append(box((.22, .26, .14), "slate" if i < 2 else ("lime", "lemon", "coral")[min(2, (i - 2) // 4)], .02, at=(.72 * math.cos(a), 0, 2.3 + .72 * math.sin(a)), turn=(0, -math.degrees(a), 0)))
    node("Face", face)
    node("Needle", [extrude([(-.07, -.15), (-.03, .62), (.03, .62), (.07, -.15)], .08, "coral", .01, rounds=1), lathe([(0, -.07), (.12, -.07), (.12, .07), (0, .07)], "ink", 12, turn=(90, 0, 0))], (0, -.2, 2.3))


def button(length):
    return [box((length, WIDE - .1, .2), "coral", .06, 2, at=(0, 0, -.1)), box((length - .5, WIDE - .7, .05), "#FF7A5C40", .02, at=(0, 0, .0))]


@model
def ButtonLong():
    """A pressure plate of 3.9 m, its upper face at the origin."""
    node("Button", button(3.9))


@model
def ButtonWide():
    """7.9 m."""
    node("Button", button(7.9))


@model
def ButtonSmall():
    """The launch button on a catapult: 1 m, standing up 0.2 m below its origin."""
    node("Button", [extrude([(-.5, -.2), (-.3, 0), (.3, 0), (.5, -.2)], WIDE - .6, "lime", .03, rounds=1)])


@model
def FlipFlap():
    """Origin at its hinge; it rests 28 degrees up."""
    node("Flap", [extrude([(0, 0), (4.2, 0), (4.2, -.12), (0, -.2)], WIDE, "lemon", .025, rounds=1), *(extrude([(x - .3, -1.2), (x, -1.2), (x + .4, 0), (x, 1.2), (x - .3, 1.2), (x + .1, 0)], .03, "coral", .005, rounds=1, at=(0, 0, .0), turn=(90, 0, 0)) for x in (1.0, 2.1, 3.2)),
                  tube([(0, -WIDE / 2 - .08, -.08), (0, WIDE / 2 + .08, -.08)], .12, "navy", 8)])


@model
def DoorDrop():
    """Nodes: Frame, 14 m high, with no post in front, which would hide the truck; Door, one lane, 6 m high on its lower edge; Debris1 to 6, the same door in pieces."""
    frame = [part for y in (0, LANE + 1.95) for part in (box((.42, .32, 13), "slate", .06, at=(0, y, 6.5)), box((.5, .4, .5), "lemon", .05, at=(0, y, 6.8)))]
    node("Frame", frame + [box((1.0, LANE * 2 + 4.8, .7), "navy", .1, 2, at=(0, 0, 13.2)), *(lathe([(0, -.3), (.55, -.3), (.55, .3), (0, .3)], "lemon", 14, at=(0, y, 12.9), turn=(90, 0, 0)) for y in (-LANE, LANE))])
    door = lambda: [box((.34, WIDE, 1.94), ("coral", "cream", "coral")[i], .04, at=(0, 0, 1 + i * 2)) for i in range(3)] + [box((.4, .25, 6), "brick", .04, at=(0, y, 3)) for y in (-WIDE / 2 + .12, WIDE / 2 - .12)]
    node("Door", door() + [extrude(star(.75, 0, 3), .38, "lemon", .02, rounds=1, turn=(0, 0, 90))], (0, -LANE, .02))
    shatter(door(), widths=(0,), heights=(2, 4), at=(0, -LANE, .02))


@model
def WreckingBall():
    """Nodes: Ball, its origin the ring at its top; Link, one link of chain 0.8 m long, hanging from its origin; Crane, 9.6 m high to the hook."""
    node("Ball", [ball(1.1, "navy", 1, 18, at=(0, 0, -1.25)), lathe([(1.09, -.2), (1.14, 0), (1.09, .2)], "lemon", 20, at=(0, 0, -1.25)), tube([(.2 * math.sin(a), 0, .0 - .2 * math.cos(a)) for a in (math.tau * i / 8 for i in range(9))], .07, "steel", 6)], (0, 0, 1.6))
    ring = lambda turn, z: tube([(.13 * math.sin(a) * math.cos(turn), .13 * math.sin(a) * math.sin(turn), z - .27 * math.cos(a)) for a in (math.tau * i / 10 for i in range(11))], .055, "steel", 5)
    node("Link", [ring(0, -.2), ring(math.pi / 2, -.6)], (0, 0, 9.6))
    mast = [box((.6, .6, 10.2), "lemon", .07, at=(0, POST, 5.1)), *(box((.64, .64, .5), "ink", .04, at=(0, POST, h)) for h in (1.5, 3.5, 5.5, 7.5)), box((2.4, 1.6, .5), "navy", .08, at=(0, POST, .25))]
    node("Crane", mast + [box((.6, POST + LANE + 1, .6), "lemon", .08, 2, at=(0, (POST - LANE) / 2, 10.1)), tube([(0, POST, 8.2), (0, POST - 2.2, 9.9)], .14, "ink", 6), *(box((.5, .5, .4), "navy", .06, at=(0, y, 9.75)) for y in (-LANE, LANE))])


# ---- Loop, water, cars --------------------------------------------------------------------------------
@model
def LoopSegment():
    """15 degrees of a loop, 7.5 m in radius: 24 of them, turned about the loop's middle (the origin), make a circle.
    This one lies at the foot. For the double loop scale it by 6.5 / 7.5."""
    parts, r = [], 7.5
    band = lambda y, wide, inner, outer, colour: extrude([*arc(0, 0, inner, -97.5, -82.5, 3), *reversed(arc(0, 0, outer, -97.5, -82.5, 3))], wide, colour, .01, rounds=1, at=(0, y, 0))
    parts = [band(0, WIDE, r, r + .25, "cream"), band(-WIDE / 2, .3, r - .12, r + .4, "coral"), band(WIDE / 2, .3, r - .12, r + .4, "coral"), box((.5, WIDE - .4, .04), "teal", .005, at=(0, 0, -r + .01)),
             box((.35, WIDE + .3, .3), "navy", .05, at=(0, 0, -r - .4)), ball(.1, "glow", 1, 6, at=(0, -WIDE / 2 - .18, -r - .12))]
    node("Segment", parts)


@model
def WaterStrip():
    """A metre of water over both lanes: stretch it along x from its origin, which lies at the surface. Nodes: Surface, Front."""
    edge = POST - .55
    node("Surface", [sheet([[(x, y, 0) for y in (edge, 1.5, -2.5, -edge)] for x in (0, 1)], ["#35CFE0E0", "#2FB9EAE0", "#5FDDF0E0"], blend=False)])
    node("Front", [sheet([[(x, -edge, z) for z in (0, -.16, -2.4, -9)] for x in (0, 1)], ["foam", "#2FB9EA80", "#1C86D080"])])


def car(colour, trim="cream"):
    """A parked car to flatten, 4.4 m long, its tail at the origin. The shader CrushCar sinks it by front, middle and rear, each left and
    right; the body is cut where these meet, and once between, to bend well."""
    body = extrude(outline((.04, .22, .1), (.02, .62, .14), (1.15, .74, .08), (3.25, .74, .08), (4.3, .64, .2), (4.38, .22, .1)), 1.75, colour, .08)
    cabin = warp(extrude(outline((1.0, .70), (1.42, 1.13, .14), (2.72, 1.13, .16), (3.3, .70)), 1.5, "glass", .05), lambda v: (v.x, v.y * (1 - .3 * max(0, v.z - .7)), v.z))
    roof = extrude(outline((1.40, 1.06, .03), (1.44, 1.17, .05), (2.70, 1.17, .05), (2.80, 1.06, .03)), 1.34, trim, .025, rounds=1)
    wheels_ = [part for x in (.85, 3.5) for part in (lathe([(0, -.13), (.26, -.13), (.32, -.08), (.32, .08), (.26, .13), (0, .13)], "tyre", 14, at=(x, -.78, .32), turn=(90, 0, 0)),
                                                    lathe([(0, -.14), (.16, -.14), (.16, .14), (0, .14)], trim, 10, at=(x, -.78, .32), turn=(90, 0, 0)))]
    trims = [box((.1, 1.6, .14), trim, .03, at=(4.36, 0, .32)), box((.1, 1.6, .14), trim, .03, at=(.04, 0, .32)), *mirrored(ball(.13, "glow", .9, 8, at=(4.3, -.6, .55)), box((.06, .3, .14), "brick", .02, at=(.02, -.6, .56))),
             box((2.6, 1.8, .07), trim, .015, at=(2.2, 0, .48))]
    whole = [body, cabin, roof, *mirrored(*wheels_), *trims]
    for where, axis in ((.6, 0), (1.22, 0), (2.2, 0), (3.18, 0), (3.8, 0), (0, 1), (.48, 2)):
        cut([body, cabin, roof] if axis != 2 else [body], where, axis)
    node("Car", whole)


@model
def CrushCarTeal():
    car("teal")


@model
def CrushCarPink():
    car("pink", "white")


@model
def CrushCarViolet():
    car("violet")


@model
def CrushRamp():
    """2.7 m long and 0.7 high: up to the first car. Turn it round behind the last."""
    node("Ramp", [extrude([(0, 0), (2.7, .7), (2.7, 0)], WIDE, "plank", .02, rounds=1), *mirrored(extrude([(0, .0), (0, .1), (2.7, .8), (2.7, 0)], .2, "coral", .02, rounds=1, at=(0, -WIDE / 2, 0)))])
