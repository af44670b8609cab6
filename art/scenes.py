"""Scenes for pictures, made of the baked models: a hill, what stands behind it, a truck on it. Needs Blender."""
import os
from kit import *

MODELS_ROOM = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "assets", "models")
_known = {}

# What stands on the slope behind the track (name, x, depth, size), and far away (name, x, distance, height, size).
SLOPES = dict(
    Tropical=(("PalmTree", -4.6, 6.8, 1.05), ("PalmTree", 3.2, 8.8, .9), ("PalmTreeTall", 10.2, 7.6, .85), ("PalmTree", -8.6, 8.2, 1.2), ("Parasol", -6.4, 5.8, .9), ("Parasol", 7.4, 6.0, 1), ("Bush", .9, 7.4, .8), ("PalmTree", 14.5, 8, 1.1)),
    Canyon=(("CactusTall", -4.6, 6.8, .9), ("CactusTall", 3.2, 8.6, .75), ("CactusTall", 10.0, 7.2, 1), ("CactusRound", -6.8, 5.8, 1.2), ("RockRed", 7.2, 6.2, 1), ("RockRed", -9.4, 8, 1.6), ("CactusRound", 1.2, 7.6, .9), ("WindPump", 14, 9, .8)),
    Snow=(("PineTreeSnow", -4.6, 6.8, 1), ("PineTreeSnow", 3.2, 8.8, .9), ("PineTreeSnowTall", 10.4, 8.0, .8), ("PineTreeSnowTall", -8.4, 8.6, .9), ("Snowman", -6.5, 5.8, .75), ("RockSnow", 7.2, 6.2, .9), ("PineTreeSnow", 1.0, 9.4, .7), ("PineTreeSnow", 14, 8, 1.2)))
FAR = dict(
    Tropical=(("IslandFar", -64, 170, 0, 1), ("IslandFar", 78, 190, 0, 1.5), ("VolcanoFar", 18, 300, 0, 1.2), ("SailBoat", 20, 90, 0, 1.3), ("IslandPalms", -18, 100, 0, 1.3)),
    Canyon=(("MesaFar", -60, 170, 0, 1.1), ("MesaTowersFar", 72, 190, 0, 1.2), ("MesaFar", 18, 260, 0, 1), ("RockArch", -18, 95, 0, 1.6)),
    Snow=(("PeaksFar", -58, 170, 0, 1), ("PeakFar", 12, 240, 0, 1.3), ("PeaksFar", 74, 190, 0, 1.3), ("PeakFar", -120, 220, 0, 1.5)))


def fresh():
    reset()
    _known.clear()


def thing(name, at=(0, 0, 0), turn=0, size=1, keep=lambda node: True):
    """The nodes of a baked model, placed; its meshes are read once a scene."""
    if name not in _known:
        _known[name] = load(os.path.join(MODELS_ROOM, name + ".glb"))
        for node_ in _known[name]:
            node_.hide_render = True
    place, made = Matrix.Translation(at) @ Matrix.Rotation(math.radians(turn), 4, "Z") @ Matrix.Scale(size, 4), []
    for node_ in _known[name]:
        if keep(node_.name.split(".")[0]):
            twin = bpy.data.objects.new(node_.name.split(".")[0], node_.data)
            bpy.context.scene.collection.objects.link(twin)
            twin.matrix_world = place @ node_.matrix_world
            made.append(twin)
    return made


def land(height, start, end, ground, step=.25, level=-1.6):
    """The track: two lanes on top, a scalloped lip, layered soil towards the camera, a slope behind."""
    lane, verge, lip, soil, deep = ground[:5]
    rows = [(16, 0, -1.9, verge), (9, .35, -.5, verge), (5.4, .9, -.12, lip), (4.6, 1, .0, verge), (3.5, 1, 0, lane), (1.5, 1, 0, verge), (.95, 1, 0, lane),
            (-.95, 1, 0, verge), (-1.45, 1, 0, lip), (-1.62, 1, -.07, lip), (-1.70, 1, -.24, lip), (-1.68, 1, -.46, lip), (-1.58, 1, -.50, soil),
            (-1.58, 1, -1.5, deep), (-1.58, 1, -9, deep)]
    grid = []
    for i in range(int((end - start) / step) + 1):
        x = start + i * step
        drip, wave = .30 * abs(math.sin(x * 2.1)) ** .6, .12 * math.sin(x * .8) + .06 * math.sin(x * 2.1)
        grid.append([(x, y, height(x) * w + (1 - w) * level * .2 + dz - (drip if k in (11, 12) else 0) + (wave if k == 13 else 0))
                     for k, (y, w, dz, _) in enumerate(rows)])
    return node("Land", [sheet(grid, [row[3] for row in rows])], smooth=50)


def bank(height, x, y):
    """Where the slope behind the track lies at a depth of 5.4 to 10 m."""
    t = (y - 5.4) / 3.6
    return height(x) * (.9 - .55 * t) - .18 - .56 * t


def world(stage, height):
    """Light, hill, far plane, far shapes, clouds and what grows there."""
    light = STAGES[stage]
    kind = next(k for k in SLOPES if stage.startswith(k))
    stage_light(dict(light, horizon=.76))
    land(height, -24, 36, light["ground"])
    thing(stage + "Beyond", (0, 10, -1.9))  # in the game it reaches under the track
    for name, x, y, z, size in FAR[kind]:
        thing(name, (x, y, z - 1.9), 0, size)
    for i, (x, z, s) in enumerate(((-52, 20, 6), (12, 36, 4.5), (70, 24, 7), (128, 40, 6), (-104, 38, 6))):
        thing("Cloud" + "ABC"[i % 3], (x, 200, z), 0, s)
    if light.get("night"):
        thing("Moon", (24, 300, 33))
        thing("Stars", (10, 320, 2))
    for name, x, y, size in SLOPES[kind]:
        thing(name, (x, y, bank(height, x, y)), x * 40 if name not in ("Snowman", "WindPump") else -20, size)
    if light.get("night"):
        thing("LampPost", (8.6, 6.0, bank(height, 8.6, 6.0)), 180, 1)
    return light


def truck(name, height, x, wheels, lane=0, lift=0, tilt=0, sway=0):
    """Stand a truck on the ground; wheels says where its first and last touch it (x, height below the origin). sway bends the antenna back."""
    made = thing(name + "TruckModel") + thing("MascotDefault")
    by = {o.name.split(".")[0]: o for o in made}
    up, bend = by["Antenna1"].matrix_world.translation.copy(), 0
    for part_, long in (("Antenna1", .16), ("Antenna2", .16), ("Antenna3", .17), ("Mascot", 0)):
        bend += sway / 4
        by[part_].matrix_world = Matrix.Translation(up) @ Matrix.Rotation(math.radians(-bend), 4, "Y")
        up = up + Matrix.Rotation(math.radians(-bend), 3, "Y") @ Vector((0, 0, long))
    front, back, low = wheels
    z0, z1 = height(x + back), height(x + front)
    angle = math.atan2(z1 - z0, front - back) + math.radians(tilt)
    place = Matrix.Translation((x, lane, (z0 + z1) / 2 + lift + low * math.cos(angle))) @ Matrix.Rotation(-angle, 4, "Y")
    for part_ in made:
        part_.matrix_world = place @ part_.matrix_world
    return made
