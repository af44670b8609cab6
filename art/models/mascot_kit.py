"""What every mascot has: a happy face, gloves, boots, and arms in the air.

It stands on z = 0 and looks ahead along x. `fine` says how many more corners
round things get: 1 on the antenna, where it is 45 pixels high, 3 for a picture of its own.
"""
from kit import *


class Skin:
    """The front of some parts: where a face goes."""
    def __init__(self, parts):
        corners, faces = [], []
        for thing in parts:
            start = len(corners)
            corners += [v.co.copy() for v in thing.data.vertices]
            faces += [[start + i for i in f.vertices] for f in thing.data.polygons]
        self.tree = BVHTree.FromPolygons(corners, faces)

    def at(self, y, z, lift=0):
        """The place on the skin that is seen from ahead at (y, z)."""
        hit = self.tree.ray_cast(Vector((2, y, z)), Vector((-1, 0, 0)))[0]
        return (hit or Vector((0, y, z))) + Vector((lift, 0, 0))

    def patch(self, outline_, colour, lift=.004, columns=8, rows=2):
        """A flat thing stuck on, that follows the skin. outline_(t) -> (y, lower z, upper z) from one side to the other."""
        grid = []
        for i in range(columns + 1):
            y, low, high = outline_(i / columns)
            grid.append([self.at(y, high + (low - high) * k / rows, lift) for k in range(rows + 1)])
        return sheet(grid, [colour])


def eye(middle, radius, look, fine=1):
    """A white ball with a big pupil that looks along `look`, and a spark in it."""
    def cap(half, lift, colour, corners, way):
        line = [(radius * lift * math.sin(a), radius * lift * math.cos(a)) for a in (math.radians(half * (1 - k / 3)) for k in range(4))]
        made = lathe(line, colour, corners * (1 + fine) // 2)
        made.data.transform(Vector((0, 0, 1)).rotation_difference(way).to_matrix().to_4x4())
        return made

    look = Vector(look).normalized()
    parts = [ball(radius, "#FFFFFFA0", 1, int(5 + 5 * fine)), cap(40, 1.015, "#1B1F3AA0", 10, look), cap(13, 1.035, "#FFFFFFFF", 6, (look + Vector((0, .20, .30))).normalized())]
    for thing in parts:
        thing.data.transform(Matrix.Translation(middle) @ Matrix.Diagonal((1, 1, 1.12, 1)))
    return parts


def face(skin, height, size=.058, apart=.064, mouth=1, fine=1, cheeks=None):
    """Big eyes that look at the camera, and a smile with the mouth open. height: of the eyes. Below 0, mouth is as wide but sad."""
    parts, round_ = [], lambda n: int(n * (1 + fine) / 2) * 2
    for side in (-1, 1):
        at = skin.at(side * apart, height)
        parts += eye((at.x - size * .35, side * apart, height), size, (1, -side * .16, .06 if mouth >= 0 else -.28), fine)
    if mouth < 0:
        arch = lambda t: height - size - .050 + .030 * (1 - (2 * t - 1) ** 2)
        parts.append(skin.patch(lambda t: (-.046 * mouth * (2 * t - 1), arch(t) - .007, arch(t) + .007), "#5E1C30", .005, round_(5), 1))
    if mouth > 0:
        wide, low = .072 * mouth, height - size - .022
        smile = lambda t: (wide * (2 * t - 1), low - .060 * mouth * (1 - (2 * t - 1) ** 2) ** .6 + .018 * (2 * t - 1) ** 2, low + .004 + .018 * (2 * t - 1) ** 2)
        tongue = lambda t: (wide * .55 * (2 * t - 1), low - .056 * mouth * (1 - (1.1 * t - .55) ** 2 * .9) ** .6, low - .034 * mouth - .012 * (2 * t - 1) ** 2)
        teeth = lambda t: (wide * .80 * (2 * t - 1), low - .013 * mouth + .016 * (2 * t - 1) ** 2, low + .001 + .012 * (2 * t - 1) ** 2)
        parts += [skin.patch(smile, "#5E1C30", .005, round_(5)), skin.patch(tongue, "#FF6F7C", .008, round_(3), 1), skin.patch(teeth, "#FFFFFFC0", .008, round_(3), 1)]
        if cheeks:
            for side in (-1, 1):
                y, r = side * (apart + size * 1.05), .026
                half = lambda t: r * .72 * math.sin(math.pi * t) + .0002
                parts.append(skin.patch(lambda t: (y - r * math.cos(math.pi * t), low + .006 - half(t), low + .006 + half(t)), cheeks, .004, round_(3)))
    return parts


def glove(at, up, thumb, fine=1, size=.050):
    """A round mitten with a thumb and a cuff; it points along `up`."""
    round_ = lambda n: int(n * (1 + fine) / 2) * 2
    turn = Vector((0, 0, 1)).rotation_difference(Vector(up).normalized()).to_matrix().to_4x4()
    parts = [ball(size, "#FFFFFF90", 1.05, round_(5), at=(0, 0, size * .8)), ball(size * .42, "#FFFFFF90", 1.25, round_(3), at=(0, thumb * size * .92, size * .75)),
             lathe([(size * .5, -size * .22), (size * .66, -size * .05), (size * .5, size * .14)], "#FFFFFF90", round_(4))]
    for thing in parts:
        thing.data.transform(Matrix.Translation(at) @ turn)
    return parts


def boot(at, fine=1, roll=0, colour="coral"):
    """A fat boot on a white sole, its toe ahead; roll shows the sole outwards."""
    corners = 5 + 5 * fine
    parts = [warp(ball(.050, colour, .92, corners), lambda v: (v.x * 1.45 + .018, v.y, max(v.z, -.012))),
             warp(lathe([(0, -.030), (.052, -.030), (.056, -.018), (.050, -.006)], "#FFF6E6", corners), lambda v: (v.x * 1.45 + .018, v.y, v.z))]
    for thing in parts:
        thing.data.transform(Matrix.Translation(at) @ Matrix.Rotation(math.radians(roll), 4, "X") @ Matrix.Translation((0, 0, .03)))
    return parts


def limbs(arm, skin="zest", fine=1, shoulder=.22, lifts=(0, 0), feet=((.062, 0, 0), (.062, 0, 0))):
    """Arms in the air from `arm` beside the middle, and legs; the near side first. lifts: of the hands.
    feet: their distance from the middle, height and roll."""
    parts, sides = [], 6 if fine < 2 else 12
    for side, lift, (apart, high, roll) in zip((-1, 1), lifts, feet):
        hand = Vector((.035, side * (arm + .105 + lift * .2), .385 + lift))
        line = flow([(0, side * (arm - .03), shoulder), (.02, side * (arm + .075), shoulder + .045), hand], 2 if fine < 2 else 5)
        parts += [tube(line, .021, skin, sides), *glove(hand, (.1, side * .25, 1 if lift > -.1 else -1), -side, fine)]
        parts += [tube([(0, side * .055, .11), (.006, side * (apart - .004), .045 + high)], .022, skin, sides), *boot((.012, side * apart, high), fine, side * roll)]
    return parts


def lemon(fine=1):
    """Zest's body with its leaf."""
    line = [(0, .045), (.030, .050), (.085, .078), (.142, .135), (.170, .210), (.164, .285), (.118, .358), (.064, .400), (.045, .424), (.034, .446), (0, .454)]
    body = lathe(flow(line, fine) if fine > 1 else line, "zest", 14 if fine < 2 else 40)
    leaf = warp(ball(.075, "#4CC94FA0", .16, 8 if fine < 2 else 20), lambda v: (v.x * 1.35, v.y * .62 * (1 - .35 * max(0, v.x / .075)), v.z - v.y * v.y * 5 - v.x * v.x * 1.6))
    leaf.data.transform(Matrix.Translation((-.02, .075, .490)) @ Matrix.Rotation(math.radians(62), 4, "Z") @ Matrix.Rotation(math.radians(-24), 4, "Y"))
    stalk = tube([(0, 0, .44), (0, .005, .466), (-.006, .012, .482)], .013, "#3E8E3A", 6)
    return [body], [leaf, stalk]


def friend(body, eyes, more=(), size=.058, apart=.064, mouth=1, cheeks=None, arm=.15, skin="zest", fine=1, **pose_):
    """A body with a face at the height `eyes`, and limbs; `more` is what the face mustn't sit on."""
    return [*body, *more, *face(Skin(body), eyes, size, apart, mouth, fine, cheeks), *limbs(arm, skin, fine, **pose_)]


def zest(fine=1, mouth=1, **pose_):
    """The star of the game: a happy lemon."""
    body, more = lemon(fine)
    return friend(body, .272, more, mouth=mouth, cheeks="#FF9468F4", fine=fine, **pose_)
