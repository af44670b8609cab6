"""What a rebuilt truck wears: GT a wing and side pipes, SX gold. They fit the truck's own origin."""
from truck_kit import *

# The wing's feet (x, z, half their distance), its height above them; the side pipes' ends (x, x), distance from the middle and height.
FITS = dict(
    Micro=((-1.28, .46, .34), .42, (.52, -.52), .62, -.16), Tank=((-1.86, .34, .72), .50, (-.4, -1.5), 1.04, .30), Supercar=((-1.92, .80, .50), .22, (.9, -.7), .84, -.20),
    Monster=((-1.66, .46, .52), .52, (.50, -.50), .74, -.16), Buggy=((-1.02, .36, .30), .54, (.60, -.60), .52, -.10), QuadBike=((-1.08, .32, .26), .42, (.22, -.32), .40, -.02),
    Amphibian=((-1.84, .40, .50), .50, (.9, -.7), .70, .22), Boat=((-1.98, .44, .56), .62, (.9, -1.3), .76, .16), Skidoo=((-1.38, .38, .20), .42, (.1, -.9), .50, -.04),
    OpenClassic=((-1.90, .52, .34), .40, (1.2, .3), .52, .02))


def wing(x, z, half, high, blade, foot, double):
    wide = half * 2 + .5
    profile = outline((x - .32, z + high + .09, .03), (x - .34, z + high + .15, .03), (x + .12, z + high + .04, .03), (x + .08, z + high - .02, .03))
    parts = [extrude(profile, wide, blade, bevel=.022, rounds=1), *mirrored(extrude([(x - .06, z), (x - .16, z + high + .05), (x + .02, z + high + .02), (x + .12, z)], .07, foot, bevel=.015, rounds=1, at=(0, -half, 0)),
                                                                          box((.50, .06, .22), foot, .02, at=(x - .11, -wide / 2, z + high + .07)))]
    if double:
        parts += [extrude([(px - .05, pz + .22) for px, pz in profile], wide - .1, blade, bevel=.022, rounds=1), *mirrored(box((.34, .06, .26), foot, .02, at=(x - .15, -wide / 2, z + high + .26)))]
    return parts


def side_pipes(ends, y, z, metal, tip):
    (front, back) = ends
    runs = [tube([(front, -y + .08, z + .06 + lift), (front - .14, -y, z + lift), (back, -y, z + lift), (back - .16, -y - .04, z + .05 + lift)], .05, metal, 8) for lift in (0, .11)]
    return mirrored(*runs, *(lathe([(.035, .02), (.065, 0), (.065, .12), (.04, .13)], tip, 8, at=(back - .14, -y - .035, z + .045 + lift), turn=(0, -72, 0)) for lift in (0, .11)))


def extras(name):
    (x, z, half), high, ends, y, low = FITS[name]
    node("AccessoriesB", wing(x, z, half, high, "white", "violet", False) + side_pipes(ends, y, low, "steel", "violet"))
    node("AccessoriesC", wing(x, z, half, high, "navy", "white", True) + side_pipes(ends, y, low, "gold", "coral"))


for name in FITS:
    MODELS[name + "TruckExtras"] = lambda name=name: extras(name)
