"""The driver with all limbs, for when he leaves his seat, and what flies off a truck."""
from truck_kit import *

# Joints of the seated figure (x, z from the hip; half their distance), as the bones of a skeleton: each node's origin is its joint.
JOINTS = dict(Torso=(0, .02, 0), Neck=(-.01, .24, 0), Head=(0, .27, 0), ArmUpper=(.0, .20, .16), ArmLower=(.10, .09, .18), Hand=(.26, .13, .12), LegUpper=(.03, .0, .07), LegLower=(.25, .06, .08), Foot=(.33, -.13, .08))


@model
def Driver():
    """Nodes Torso, Neck, Head, then ArmUpper, ArmLower, Hand, LegUpper, LegLower and Foot, each with Right (near) and Left."""
    suit = "teal"

    def limb(name, to, radius, colour, more=lambda x, y, z: []):
        x, z, y = JOINTS[name]
        far, high, wide = JOINTS[to][0] - x, JOINTS[to][1] - z, JOINTS[to][2] - y
        for side, sign in (("Right", -1), ("Left", 1)):
            node(name + side, [tube([(0, 0, 0), (far, sign * wide, high)], radius, colour, 6), ball(radius * 1.05, colour, 1, 6), *more(far, sign * wide, high)], (x, sign * y, z), 60)

    node("Torso", [lathe([(0, -.04), (.12, -.03), (.155, .10), (.12, .20), (0, .22)], suit, 10), extrude(star(.06, 0, .09), .32, "lemon", .006, rounds=1, turn=(0, 0, 90))], (0, 0, .02), 60)
    node("Neck", [lathe([(.05, -.02), (.05, .04)], "skin", 8)], (-.01, 0, .24))
    helmet = driver_head()
    for part in helmet:
        part.data.transform(Matrix.Translation((.02, 0, .02)))
    node("Head", helmet, (0, 0, .25))
    limb("ArmUpper", "ArmLower", .045, suit)
    limb("ArmLower", "Hand", .040, suit)
    limb("LegUpper", "LegLower", .058, "navy")
    limb("LegLower", "Foot", .048, "navy")
    for side, sign in (("Right", -1), ("Left", 1)):
        x, z, y = JOINTS["Hand"]
        node("Hand" + side, [ball(.058, "white", 1, 10)], (x, sign * y, z), 60)
        x, z, y = JOINTS["Foot"]
        node("Foot" + side, [warp(ball(.064, "coral", .85, 10), lambda v: (v.x * 1.5 + .045, v.y, max(v.z, -.035)))], (x, sign * y, z), 60)


@model
def TruckDebris():
    """What flies when a truck gives up, around where it sat on the truck. White panels take the truck's colour."""
    node("Bonnet", [extrude(outline((-.35, -.02, .02), (.30, .04, .05), (.36, -.04, .02), (-.34, -.07, .02)), .90, "#F6F6F6" + BODY, .02)], (.95, 0, .28))
    for side, y in (("R", -.53), ("L", .53)):
        node("Door" + side, [extrude(outline((-.34, -.2, .06), (-.30, .22, .08), (.30, .22, .08), (.38, -.2, .06)), .07, "#F6F6F6" + BODY, .02, holes=(outline((-.2, .04, .04), (-.18, .16, .04), (.2, .16, .04), (.24, .04, .04), steps=2),)), box((.12, .1, .04), "steel", .01, at=(-.2, 0, -.04))], (0, y, .1))
    node("Bumper", [tube([(0, -.45, 0), (.08, 0, 0), (0, .45, 0)], .06, "steel", 8)], (1.4, 0, -.05))
    node("Seat", [box((.34, .36, .1), "coral", .04), box((.1, .36, .36), "coral", .04, at=(-.16, 0, .18))], (-.2, 0, .15))
    node("Steering", [lathe([(.13, -.025), (.16, 0), (.13, .025), (.11, 0), (.13, -.025)][::-1], "navy", 14), box((.24, .04, .03), "navy", .01), box((.04, .24, .03), "navy", .01)], (.3, -.2, .4))
    node("Engine", [box((.34, .30, .2), "steel", .04), *(lathe([(.05, .08), (.06, .2), (0, .21)], "slate", 8, at=(x, y, 0)) for x in (-.09, .09) for y in (-.08, .08))], (1.0, 0, .1))
    node("Spring", [tube([(.08 * math.cos(a), .08 * math.sin(a), a * .016 - .15) for a in (math.tau * i / 8 for i in range(25))], .022, "lemon", 5)], (-.9, .3, -.2))
    node("Exhaust", [lathe([(.05, -.2), (.08, -.16), (.08, .12), (.05, .16), (.05, .3)], "steel", 10, turn=(0, -90, 0))], (-1.2, -.3, -.1))
