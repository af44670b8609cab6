"""Pictures with the light that the game has: one sun, ambient from above and below, no bounces, so no noise.

stage_light(STAGES["Snow"]); camera((3, -7, 2), (0, 0, 0)); picture("thumb.png")      or  views("check.png") for all sides
"""
import bpy, math, os, subprocess
from mathutils import Vector
from palette import *


def look(light=DAY, name="Palette", ghost=None):
    """The one material: colour x (ambient from above or below + sun) + shine x sky at the rims, then haze.
    ghost="teal" makes the see-through opponent. Lights only directly, so pictures need no denoiser."""
    material = bpy.data.materials.get(name) or bpy.data.materials.new(name)
    material.use_nodes, material.cycles.sample_as_light = True, False
    tree = material.node_tree
    tree.nodes.clear()

    def add(kind, *inputs, **settings):
        made = tree.nodes.new("ShaderNode" + kind)
        for key, value in settings.items():
            setattr(made, key, value)
        for slot, value in zip(made.inputs, inputs):
            if isinstance(value, bpy.types.NodeSocket):
                tree.links.new(value, slot)
            elif value is not None:
                slot.default_value = value
        return made

    mix = lambda fac, a, b, how="MIX": add("MixRGB", fac, a, b, blend_type=how).outputs[0]
    solid = lambda colour: (*linear(colour)[:3], 1)
    paint_ = add("Attribute", attribute_name="Col")
    up = add("SeparateXYZ", add("NewGeometry").outputs["Normal"]).outputs[2]
    ambient = mix(add("MapRange", up, -1, 1, 0, 1).outputs[0], solid(light["below"]), solid(light["above"]))
    rim = add("Math", add("LayerWeight", .4).outputs["Facing"], 3.0, operation="POWER").outputs[0]
    sheen = add("Math", rim, add("Math", paint_.outputs["Alpha"], .7, operation="MULTIPLY").outputs[0], operation="MULTIPLY").outputs[0]
    base = mix(1, paint_.outputs["Color"], ambient, "MULTIPLY")
    lit = add("AddShader", add("Emission", mix(sheen, base, solid(light["low"])), 1).outputs[0],
              add("BsdfDiffuse", paint_.outputs["Color"]).outputs[0])
    glow = mix(add("MapRange", paint_.outputs["Alpha"], .9, 1, 0, 1).outputs[0], (0, 0, 0, 1), paint_.outputs["Color"])
    lit = add("AddShader", lit.outputs[0], add("Emission", glow, 1).outputs[0])
    spark = add("BsdfGlossy", mix(paint_.outputs["Alpha"], (0, 0, 0, 1), (.10, .10, .10, 1)), .32)
    shader = add("AddShader", lit.outputs[0], spark.outputs[0])
    if ghost:
        tint = add("Emission", mix(rim, solid(ghost), (1, 1, 1, 1)), 1.0)
        shader = add("MixShader", .55, shader.outputs[0], tint.outputs[0])
        shader = add("MixShader", add("MapRange", rim, 0, 1, .58, .95).outputs[0], add("BsdfTransparent").outputs[0], shader.outputs[0])
    far = add("MapRange", add("CameraData").outputs["View Distance"], *light["haze"], 0, 1).outputs[0]
    shader = add("MixShader", far, shader.outputs[0], add("Emission", solid(light["low"]), 1).outputs[0])
    shader = add("MixShader", add("NewGeometry").outputs["Backfacing"], shader.outputs[0], add("BsdfTransparent").outputs[0])  # as the game culls
    tree.links.new(shader.outputs[0], add("OutputMaterial").inputs[0])
    return material


def stage_light(light=DAY):
    """Sun, sky behind everything, and the material set to this light."""
    look(light)
    lamp = bpy.data.lights.new("Sun", "SUN")
    lamp.energy, lamp.color, lamp.angle = light["power"], linear(light["sun"])[:3], math.radians(2.5)
    sun = bpy.data.objects.new("Sun", lamp)
    sun.rotation_euler = [math.radians(a) for a in (light["angle"][0], 0, light["angle"][1])]
    bpy.context.scene.collection.objects.link(sun)
    world = bpy.context.scene.world = bpy.data.worlds.new("Sky")
    world.use_nodes, world.cycles.sampling_method = True, "NONE"
    world.cycles_visibility.diffuse = world.cycles_visibility.glossy = False      # the sky is a picture, not a lamp
    nodes, links = world.node_tree.nodes, world.node_tree.links
    window, split, ramp = nodes.new("ShaderNodeTexCoord"), nodes.new("ShaderNodeSeparateXYZ"), nodes.new("ShaderNodeValToRGB")
    ramp.color_ramp.elements[0].color, ramp.color_ramp.elements[1].color = [(*linear(light[k])[:3], 1) for k in ("low", "sky")]
    ramp.color_ramp.elements[0].position = light.get("horizon", .45)
    links.new(window.outputs["Window"], split.inputs[0])
    links.new(split.outputs[1], ramp.inputs[0])
    links.new(ramp.outputs[0], nodes["Background"].inputs[0])


def camera(place, target, lens=50):
    eye = bpy.context.scene.camera = bpy.data.objects.new("Camera", bpy.data.cameras.new("Camera"))
    bpy.context.scene.collection.objects.link(eye)
    eye.location, eye.data.lens, eye.data.clip_end = place, lens, 2000
    eye.rotation_euler = (Vector(target) - Vector(place)).to_track_quat("-Z", "Y").to_euler()


def picture(path, size=(512, 512), samples=48, clear=True):
    """Render to a PNG; clear=True leaves the background transparent (thumbnails, icons)."""
    scene = bpy.context.scene
    scene.render.engine, scene.cycles.samples, scene.cycles.use_denoising = "CYCLES", samples, False
    scene.cycles.max_bounces, scene.cycles.transparent_max_bounces = 0, 12
    scene.view_settings.view_transform, scene.render.film_transparent = "Standard", clear
    scene.render.resolution_x, scene.render.resolution_y = size
    scene.render.image_settings.color_mode = "RGBA" if clear else "RGB"
    for stamp in (s for s in dir(scene.render) if s.startswith("use_stamp_")):
        setattr(scene.render, stamp, False)            # no dates or file names inside the picture
    scene.render.filepath = os.path.abspath(path)
    bpy.ops.render.render(write_still=True)


def views(path, size=420):
    """Four sides of whatever stands in the scene on one sheet: look at it before you call a model done."""
    things = [o for o in bpy.context.scene.objects if o.type == "MESH"]
    spots = [o.matrix_world @ Vector(c) for o in things for c in o.bound_box]
    low, high = (Vector(f(p[i] for p in spots) for i in range(3)) for f in (min, max))
    middle, reach = (low + high) / 2, (high - low).length * 1.75
    shots = []
    for i, side in enumerate(((.45, -1, .3), (0, -1, .05), (1, -.35, .2), (-.8, -.7, .6))):
        camera(middle + Vector(side).normalized() * reach, middle, 60)
        shots.append(f"{path}.{i}.png")
        picture(shots[-1], (size, size), 16)
    subprocess.check_call(["convert", *shots, "-background", "#7DB7E8", "-alpha", "remove", "+append", "-strip", path])
    for shot in shots:
        os.remove(shot)
