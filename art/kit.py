"""The toy box that every model is built with. Recipes stand in models/, make.py runs them.

Blender axes: x forward (right on screen), y away from the camera, z up, metres.
Game axes:    x forward, y up, z away.  So game (x, y, z) = Blender (x, z, y) = glTF (x, y, -z).

Make parts (each a painted mesh), join them into a named node, bake, export, take a picture:

    @model
    def Sledge():
        side = outline((0, 0), (1, 0, .2), (.8, .6, .1), (0, .6))        # x, z, corner radius
        node("Sledge", [extrude(side, .5, "coral"), *mirrored(tube([(0, -.3, 0), (1.2, -.3, .1)], .05, "steel"))])

One material for everything. Vertex colour = palette colour x baked occlusion; its alpha = shine or glow.
Colours are in palette.py, light and pictures in light.py; both come along with this module.
"""
import bpy, bmesh, math, numpy, os, random
from mathutils import Euler, Matrix, Vector
from mathutils.bvhtree import BVHTree
from light import *

MODELS = {}                                            # recipe by model name, in the order of the files


def model(recipe):
    """Marks a function that builds one model in an empty scene; its name is the name of the .glb."""
    MODELS[recipe.__name__] = recipe
    return recipe


def paint(part, colour, where=lambda centre, normal: True):
    """Colour the faces for which where(centre, normal) holds: two-tone paint, stripes, dirty feet."""
    mesh = part.data
    layer = mesh.color_attributes.get("Col") or mesh.color_attributes.new("Col", "BYTE_COLOR", "CORNER")
    value = linear(colour)
    for face in mesh.polygons:
        if where(face.center, face.normal):
            for corner in face.loop_indices:
                layer.data[corner].color = value
    return part


# ---- Parts ------------------------------------------------------------------------------------------------
def reset():
    bpy.ops.wm.read_factory_settings(use_empty=True)


def spot(at=(0, 0, 0), turn=(0, 0, 0)):
    """A place and a turn (degrees about x, y, z) as one matrix."""
    return Matrix.LocRotScale(Vector(at), Euler([math.radians(a) for a in turn]), None)


def part(source, colour, **place):
    """A painted object from a bmesh or a curve; place is at=(x, y, z), turn=(degrees), baked into the corners."""
    if isinstance(source, bpy.types.Curve):
        thing = bpy.data.objects.new("curve", source)
        bpy.context.scene.collection.objects.link(thing)
        mesh = bpy.data.meshes.new_from_object(thing.evaluated_get(bpy.context.evaluated_depsgraph_get()))
        bpy.data.objects.remove(thing)
        source = bmesh.new()
        source.from_mesh(mesh)
        bmesh.ops.remove_doubles(source, verts=source.verts, dist=1e-4)
    mesh = bpy.data.meshes.new("part")
    source.to_mesh(mesh)
    source.free()
    mesh.transform(spot(**place))
    thing = bpy.data.objects.new("part", mesh)
    bpy.context.scene.collection.objects.link(thing)
    return paint(thing, colour)


def outline(*corners, steps=4):
    """A side profile from (x, z) or (x, z, r) corners; r rounds the corner with `steps` pieces."""
    points = []
    for i, corner in enumerate(corners):
        p = Vector(corner[:2])
        r = corner[2] if len(corner) > 2 else 0
        before, after = (Vector(corners[j % len(corners)][:2]) - p for j in (i - 1, i + 1))
        a, b = (p + d.normalized() * min(r, d.length * .5) for d in (before, after))
        points += [a * (1 - t) ** 2 + p * 2 * t * (1 - t) + b * t * t for t in (k / steps for k in range(steps + 1))] if r else [p]
    return [tuple(p) for p in points]


def arc(x, z, radius, start, end, steps=8):
    """Points on a circle from start to end degrees (0 forward, 90 up): wheel arches, loops."""
    angles = (math.radians(start + (end - start) * i / steps) for i in range(steps + 1))
    return [(x + radius * math.cos(a), z + radius * math.sin(a)) for a in angles]


def flow(points, steps=3):
    """A soft line through the points, (x, z) or (x, y, z): `steps` pieces between each two. For lathe, tube and outlines of living things."""
    line = [Vector(p) for p in points]
    line = [line[0] * 2 - line[1], *line, line[-1] * 2 - line[-2]]
    piece = lambda a, b, c, d, t: (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * t * t + (b * 3 - a - c * 3 + d) * t ** 3) / 2
    return [tuple(piece(*line[i:i + 4], k / steps)) for i in range(len(line) - 3) for k in range(steps)] + [tuple(line[-2])]


def star(radius, x=0, z=0, points=5):
    turns = ((math.pi * i / points, radius * (.48 if i % 2 else 1)) for i in range(points * 2))
    return [(x + r * math.sin(a), z + r * math.cos(a)) for a, r in turns]


def extrude(profile, width, colour, bevel=.04, holes=(), rounds=2, **place):
    """A side profile made `width` deep in y, its rims bevelled inwards; holes are profiles too (windows).
    Bars between holes must be wider than two bevels, or their faces cover the holes."""
    curve = bpy.data.curves.new("profile", "CURVE")
    curve.dimensions, curve.fill_mode = "2D", "BOTH"
    curve.extrude, curve.bevel_depth, curve.offset, curve.bevel_resolution = width / 2 - bevel, bevel, -bevel, rounds - 1
    for loop in (profile, *holes):
        spline = curve.splines.new("POLY")
        spline.points.add(len(loop) - 1)
        spline.use_cyclic_u = True
        for point, (x, z) in zip(spline.points, loop):
            point.co = (x, z, 0, 1)
    thing = part(curve, colour, turn=(90, 0, 0))       # drawn flat, then stood up
    thing.data.transform(spot(**place))
    return thing


def tube(points, radius, colour, sides=6, **place):
    """A pipe through (x, y, z) points: bars, springs, ropes, trunks. A point may carry its own thickness."""
    curve = bpy.data.curves.new("tube", "CURVE")
    curve.dimensions, curve.bevel_depth, curve.bevel_resolution, curve.use_fill_caps = "3D", radius, max(0, sides // 2 - 2), True
    spline = curve.splines.new("POLY")
    spline.points.add(len(points) - 1)
    for point, p in zip(spline.points, points):
        point.co, point.radius = (*p[:3], 1), p[3] if len(p) > 3 else 1
    return part(curve, colour, **place)


def lathe(profile, colour, steps=16, **place):
    """(radius, height) points turned about z: cans, barrels, lemons. Draw the outside upwards; radius 0 closes it."""
    bm = bmesh.new()
    rings = [[bm.verts.new((r * math.cos(a), r * math.sin(a), h)) for a in (math.tau * i / steps for i in range(steps))]
             for r, h in profile]
    for low, high in zip(rings, rings[1:]):
        for i in range(steps):
            bm.faces.new((low[i - 1], low[i], high[i], high[i - 1]))
    bmesh.ops.remove_doubles(bm, verts=bm.verts, dist=1e-5)
    return part(bm, colour, **place)


def ball(radius, colour, squash=1, steps=12, **place):
    turns = [math.pi * i / (steps // 2) for i in range(steps // 2 + 1)]
    return lathe([(radius * math.sin(a), -radius * squash * math.cos(a)) for a in turns], colour, steps, **place)


def box(size, colour, bevel=.03, rounds=1, **place):
    bm = bmesh.new()
    bmesh.ops.create_cube(bm, size=1, matrix=Matrix.Diagonal((*size, 1)))
    if bevel:
        bmesh.ops.bevel(bm, geom=bm.edges[:], offset=bevel, segments=rounds, affect="EDGES", profile=.5)
    return part(bm, colour, **place)


def stone(radius, colour, seed=1, squash=1, rough=.14, **place):
    """A rock with flat facets; give its node smooth=18."""
    random.seed(seed)
    bm = bmesh.new()
    bmesh.ops.create_icosphere(bm, subdivisions=2, radius=radius)
    for v in bm.verts:
        v.co *= random.uniform(1 - rough, 1 + rough * .5)
        v.co.z *= squash
    bmesh.ops.dissolve_limit(bm, angle_limit=math.radians(16), verts=bm.verts, edges=bm.edges)
    return part(bm, colour, **place)


def sheet(rows, colours, blend=False):
    """Ground, water, cloth: corners rows[i][k], i to the right, k from far to near (or down), painted in bands
    along k: hard-edged, or blended from corner to corner."""
    bm = bmesh.new()
    grid = [[bm.verts.new(p) for p in row] for row in rows]
    for a, b in zip(grid, grid[1:]):
        for k in range(len(a) - 1):
            bm.faces.new((a[k], a[k + 1], b[k + 1], b[k]))
    thing = part(bm, colours[0])
    layer, shades, wide = thing.data.color_attributes["Col"], [linear(c) for c in colours], len(rows[0])
    for n, face in enumerate(thing.data.polygons):
        for corner, vertex in zip(face.loop_indices, face.vertices):
            layer.data[corner].color = shades[(vertex % wide if blend else n % (wide - 1)) % len(shades)]
    return thing


def wheel(radius=.55, width=.42, lugs=20, rim="cream", dish="navy", hub="coral", spokes=5):
    """Parts of a monster wheel round y. Both faces are alike, so one mesh serves all four corners."""
    r, w, lay = radius, width / 2, dict(turn=(90, 0, 0))
    ring = lambda *points: [*points, *((x, -h) for x, h in reversed(points))]      # the same on both faces
    parts = [lathe(ring((r * .62, -w * .8), (r * .80, -w), (r * .91, -w * .8), (r * .93, -w * .3)), "tyre", 22, **lay),
             lathe(ring((r * .50, -w * .5), (r * .54, -w * .92), (r * .62, -w * .95), (r * .67, -w * .8)), rim, 22, **lay),
             lathe(ring((0, -w * .5), (r * .52, -w * .5)), dish, 10, **lay),
             lathe(ring((0, -w * .98), (r * .12, -w * .98), (r * .19, -w * .8)), hub, 12, **lay)]
    for i in range(spokes):
        spoke = box((r * .42, w * 1.5, r * .15), rim, 0, at=(r * .34, 0, 0))
        spoke.data.transform(Matrix.Rotation(math.tau * i / spokes, 4, "Y"))
        parts.append(spoke)
    for i in range(lugs):                              # two staggered rows of fat blocks, tapered outwards
        lug = warp(box((r * .30, w, r * .17), "tread", 0), lambda v: (v.x * (.78 if v.z > 0 else 1), v.y * (.86 if v.z > 0 else 1), v.z))
        lug.data.transform(Matrix.Rotation(math.tau * i / lugs, 4, "Y") @ Matrix.Translation((0, (i % 2 - .5) * w, r * .915)))
        parts.append(lug)
    return parts


def warp(thing, bend):
    """Move every corner: bend(v) -> (x, y, z). Tapered roofs, narrowed noses, bent leaves."""
    for v in thing.data.vertices:
        v.co = bend(v.co.copy())
    return thing


def facets(thing):
    """Each face stays flat, however round its node is shaded: gems, mirror balls."""
    bm = bmesh.new()
    bm.from_mesh(thing.data)
    bmesh.ops.split_edges(bm, edges=bm.edges[:])
    bm.to_mesh(thing.data)
    bm.free()
    return thing


def mirrored(*parts):
    """The parts and their twins on the other side of the truck (y -> -y)."""
    twins = []
    for thing in parts:
        twin = thing.copy()
        twin.data = thing.data.copy()
        twin.data.transform(Matrix.Diagonal((1, -1, 1, 1)))
        twin.data.flip_normals()
        bpy.context.scene.collection.objects.link(twin)
        twins.append(twin)
    return [*parts, *twins]


def cut(parts, where, axis):
    """Cut every part at a height (axis 2), width (1) or length (0), so that faces end there."""
    for thing in parts:
        bm = bmesh.new()
        bm.from_mesh(thing.data)
        bmesh.ops.bisect_plane(bm, geom=bm.verts[:] + bm.edges[:] + bm.faces[:], plane_co=[where if i == axis else 0 for i in range(3)], plane_no=[i == axis for i in range(3)])
        bmesh.ops.remove_doubles(bm, verts=bm.verts, dist=.003)          # slivers would glitter
        bm.to_mesh(thing.data)
        bm.free()
    return parts


def pick(parts, inside):
    """Copies of the parts that keep only the faces for whose centre inside(centre) holds."""
    kept = []
    for thing in parts:
        bm = bmesh.new()
        bm.from_mesh(thing.data)
        bmesh.ops.delete(bm, geom=[f for f in bm.faces if not inside(f.calc_center_median())], context="FACES")
        if bm.faces:
            twin = thing.copy()
            twin.data = thing.data.copy()
            bm.to_mesh(twin.data)
            bpy.context.scene.collection.objects.link(twin)
            kept.append(twin)
        bm.free()
    return kept


def drop(parts):
    for thing in parts:
        bpy.data.objects.remove(thing)


def shatter(parts, lengths=(), widths=(), heights=(), name="Debris", at=(0, 0, 0)):
    """Nodes Debris1, 2 ... from copies of the parts, cut at these places along x, y and z; each sits in the middle of its piece."""
    for axis, places in enumerate((lengths, widths, heights)):
        for where in places:
            cut(parts, where, axis)
    cell = lambda c: tuple(sum(c[axis] > where for where in places) for axis, places in enumerate((lengths, widths, heights)))
    made = []
    for wanted in sorted({cell(f.center) for thing in parts for f in thing.data.polygons}):
        piece = pick(parts, lambda c: cell(c) == wanted)
        corners = [v.co for thing in piece for v in thing.data.vertices]
        middle = Vector((min(c[i] for c in corners) + max(c[i] for c in corners)) / 2 for i in range(3))
        for thing in piece:
            thing.data.transform(Matrix.Translation(-middle))
        made.append(node(f"{name}{len(made) + 1}", piece, middle + Vector(at)))
    drop(parts)
    return made


# ---- Nodes, occlusion, export -----------------------------------------------------------------------------
def node(name, parts, at=(0, 0, 0), smooth=40):
    """Join parts into one named node. Model the parts around their pivot; `at` is where the pivot sits."""
    if len(parts) > 1:
        with bpy.context.temp_override(active_object=parts[0], selected_editable_objects=parts):
            bpy.ops.object.join()
    thing = parts[0]
    thing.name = thing.data.name = name
    thing.data.polygons.foreach_set("use_smooth", [True] * len(thing.data.polygons))
    thing.data.use_auto_smooth, thing.data.auto_smooth_angle = True, math.radians(smooth)
    thing.modifiers.new("flat", "WEIGHTED_NORMAL").keep_sharp = True  # big faces stay flat, bevels catch the light
    graph = bpy.context.evaluated_depsgraph_get()
    mesh = bpy.data.meshes.new_from_object(thing.evaluated_get(graph), preserve_all_data_layers=True, depsgraph=graph)
    thing.modifiers.clear()
    thing.data = mesh
    mesh.name = name
    palette = bpy.data.materials.get("Palette") or bpy.data.materials.new("Palette")
    palette.use_backface_culling, palette.diffuse_color = True, (1, 1, 1, 1)
    mesh.materials.append(palette)
    thing.location = at
    bpy.context.view_layer.update()
    return thing


def puff(thing, middle=0, up=.5, ahead=.15, round_=0):
    """Flat sides (facing y) shade as if they swelled towards the camera, like a toy's: light above `middle`, darker below,
    and brighter to the front. round_ does the same around a wheel's axle. Only normals turn; the shape stays."""
    mesh = thing.data
    mesh.calc_normals_split()
    turned = []
    for loop in mesh.loops:
        normal, at = loop.normal.copy(), mesh.vertices[loop.vertex_index].co
        side = normal.y ** 2
        turned.append((normal + side * Vector((ahead * at.x + round_ * at.x, 0, up * (at.z - middle) + round_ * at.z))).normalized())
    mesh.use_auto_smooth = True
    mesh.normals_split_custom_set(turned)
    return thing


def pose(thing, name, parts):
    """Another shape of a node, to blend to: the same parts in the same order, bent or moved."""
    with bpy.context.temp_override(active_object=parts[0], selected_editable_objects=parts):
        bpy.ops.object.join()
    if not thing.data.shape_keys:
        thing.shape_key_add(name="Basis")
    for corner, v in zip(thing.shape_key_add(name=name).data, parts[0].data.vertices):
        corner.co = v.co
    drop(parts[:1])


def copy(thing, name, at, turn=(0, 0, 0), size=1):
    """Another node with the same mesh (the file holds it once)."""
    twin = bpy.data.objects.new(name, thing.data)
    bpy.context.scene.collection.objects.link(twin)
    twin.location, twin.rotation_euler, twin.scale = at, [math.radians(a) for a in turn], (size,) * 3
    return twin


def bake_ao(things=None, reach=.5, strength=.75, rays=48):
    """Darken vertex colours where little sky reaches. A node shades only itself, for the others move.
    Dark means richer, not greyer: the colour is multiplied by itself."""
    random.seed(7)
    sky = [Vector(random.gauss(0, 1) for _ in range(3)).normalized() for _ in range(rays)]
    for mesh in {o.data for o in things or bpy.context.scene.objects if o.type == "MESH"}:
        mesh.calc_normals_split()                      # first: it moves the colour layer in memory
        tree = BVHTree.FromPolygons([v.co for v in mesh.vertices], [f.vertices for f in mesh.polygons])
        layer, known = mesh.color_attributes["Col"], {}
        for face in mesh.polygons:
            for corner in face.loop_indices:
                loop = mesh.loops[corner]
                key = loop.vertex_index, tuple(round(n, 1) for n in loop.normal)
                if key not in known:
                    eye = mesh.vertices[loop.vertex_index].co.lerp(face.center, .04) + loop.normal * .012
                    hits = [tree.ray_cast(eye, (loop.normal * 1.02 + d).normalized(), reach)[3] for d in sky]
                    known[key] = sum(1 if h is None else min(1, h / reach) ** .5 for h in hits) / rays
                *rgb, shine = layer.data[corner].color
                dark = (1 - known[key]) * strength * (shine < .99)
                layer.data[corner].color = *(c * (1 - dark) + c * c * dark * .6 for c in rgb), shine


def triangles(things=None):
    return sum(len(f.vertices) - 2 for o in things or bpy.context.scene.objects if o.type == "MESH" for f in o.data.polygons)


def _corner_colours(creator, attribute):
    """Stands in for the exporter's own reader, which in Blender 3.4 mixes up corners and so smears the colours."""
    data = numpy.empty(len(creator.blender_mesh.loops) * 4, numpy.float32)
    creator.blender_mesh.color_attributes["Col"].data.foreach_get("color", data)
    for i in range(4):
        creator.dots[attribute["gltf_attribute_name"] + str(i)] = data[i::4]


def export(path, things=None):
    """Write the nodes to one .glb (vertex colours, normals, no textures) and say what it costs."""
    from io_scene_gltf2.blender.exp.gltf2_blender_gather_primitives_extract import PrimitiveCreator
    PrimitiveCreator._PrimitiveCreator__get_color_attribute = _corner_colours
    for thing in bpy.context.scene.objects:
        thing.select_set(things is None and thing.type in ("MESH", "EMPTY") or things is not None and thing in things)
    bpy.ops.export_scene.gltf(filepath=path, export_format="GLB", use_selection=True, export_texcoords=False, export_yup=True,
                              export_animations=False, export_skins=False, export_morph=any(o.type == "MESH" and o.data.shape_keys for o in things or bpy.context.scene.objects), export_morph_normal=False)
    print(f"{os.path.basename(path)}: {triangles(things)} triangles, {os.path.getsize(path) // 1024} KB;",
          *(f"{o.name} {triangles([o])}" for o in things or bpy.context.scene.objects if o.type == "MESH"))


def load(path):
    """A .glb back into the scene, to look at what the game will get. Returns its nodes."""
    numpy.bool = bool                                  # Debian's importer still asks for the old name
    bpy.ops.import_scene.gltf(filepath=os.path.abspath(path))
    things = [o for o in bpy.context.selected_objects if o.type == "MESH"]
    for thing in things:
        thing.data.color_attributes[0].name = "Col"
        thing.data.materials[0] = bpy.data.materials.get("Palette")
    return things
