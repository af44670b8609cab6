"""Pictures of stages and trucks: art/make --pictures [stages] [trucks] ...   writes into assets/pictures

Icon_<Environment>[Dash|Marathon] for lists, LevelBackground_<Environment>, <Truck>[1|2]_Thumb, <Truck>_Big, the icons of looks, Zest for the results.
"""
import os, subprocess, sys
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [HERE, os.path.join(HERE, "models")]
from icons import ICONS, NAVY
from scenes import *

OUT = os.path.join(HERE, "..", "assets", "pictures")
TRUCKS = dict(Micro=(1.25, -1.25, 1.10), Tank=(1.5, -1.5, .97), Supercar=(1.5, -1.4, .70), Monster=(1.45, -1.45, 1.60), Buggy=(1.2, -1.1, 1.10), QuadBike=(.85, -.85, .86),
              Amphibian=(1.4, -1.4, 1.0), Boat=(1.4, -1.4, 1.01), Skidoo=(1.2, -1.1, .82), OpenClassic=(1.55, -1.5, .97))       # wheels in front and behind, ground below the origin


def small(path, colours=256):
    subprocess.check_call(["pngquant", "--force", "--strip", "--speed", "1", str(colours), path, "-o", path])


def clean_edges(path):
    """Clear pixels get the colour of their neighbours, or edges turn dark when the game scales the picture."""
    near = ["(", "(", path, "-background", "black", "-alpha", "remove", "-blur", "0x2", ")", "(", path, "-alpha", "extract", "-blur", "0x2", ")", "-compose", "DivideSrc", "-composite", ")"]
    subprocess.check_call(["convert", *near, path, "-compose", "over", "-composite", "(", path, "-alpha", "extract", ")", "-compose", "CopyOpacity", "-composite", "-strip", "-define", "png:compression-level=9", path])


def draw(body, width, height, path):
    svg = f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}">{body}</svg>'
    subprocess.run(["rsvg-convert", "-o", path], input=svg.encode(), check=True)


def stages(samples):
    for stage in STAGES:
        fresh()
        h = lambda x: .95 * math.sin((x - 2.4) * .36) + .28 * math.sin(x * .8 - .4)
        world(stage, h)
        truck("Micro", h, .6, TRUCKS["Micro"], sway=25)
        for i in range(3):
            thing("CoinGold", (4.2 + i, 0, h(4.2 + i) + 1.4 - .25 * abs(i - 1)), 10)
        path = os.path.join(OUT, "stages", f"LevelBackground_{stage}.png")
        os.makedirs(os.path.dirname(path), exist_ok=True)
        camera((5.6, -17, h(2) + 3.6), (2.4, 0, h(2) + 1.35), 40)
        picture(path, (1000, 540), samples, clear=False)
        small(path)
        tile = os.path.join(OUT, "stages", f"Icon_{stage}.png")
        camera((4.0, -13.5, h(2) + 3.1), (1.6, 0, h(2) + 1.0), 58)
        picture(tile, (354, 312), samples, clear=False)
        for kind, sign in (("Dash", "time"), ("Marathon", "terrain")):
            badged = tile.replace(".png", kind + ".png")
            draw(f'<circle cx="48" cy="48" r="48" fill="#FFFFFF"/><g transform="translate(14 14) scale({68 / 64})" stroke="{NAVY}" stroke-width="4" stroke-linejoin="round" stroke-linecap="round">{ICONS[sign]}</g>', 96, 96, badged + ".sign.png")
            subprocess.check_call(["convert", tile, badged + ".sign.png", "-gravity", "SouthEast", "-geometry", "+12+12", "-composite", "-strip", badged])
            os.remove(badged + ".sign.png")
            small(badged)
        small(tile)


def cut_out(path, size, samples, shrink=2):
    """What the camera sees, as large as fits, with a clear rim."""
    picture(path, (size[0] * shrink, size[1] * shrink), samples)
    inner = f"{size[0] - 6}x{size[1] - 6}"
    subprocess.check_call(["convert", path, "-trim", "+repage", "-resize", inner, "-gravity", "center", "-background", "none", "-extent", f"{size[0]}x{size[1]}", "-strip", path])
    clean_edges(path)


def trucks(samples):
    """From the front left. _Thumb is for lists, where it is 60 pixels wide: nearly from the side, and nothing on the roof.
    1 wears what makes a GT, 2 an SX."""
    os.makedirs(os.path.join(OUT, "trucks"), exist_ok=True)
    for name, stand in TRUCKS.items():
        long = max(1.0, (stand[0] - stand[1]) / 2.5) * (1.12 if name in ("Monster", "Boat", "Tank") else 1)
        for kind, extras in (("_Big", None), ("_Thumb", None), ("1_Thumb", "B"), ("2_Thumb", "C")):
            fresh()
            stage_light()
            made = truck(name, lambda x: 0, 0, stand, sway=8)
            if extras:
                thing(name + "TruckExtras", (0, 0, stand[2]), keep=lambda part: part == "Accessories" + extras)
            path = os.path.join(OUT, "trucks", name + kind + ".png")
            if kind == "_Big":
                camera((3.6 * long, -7.6 * long, stand[2] + 1.5 * long), (0, 0, stand[2] + .2), 50)
                cut_out(path, (800, 700), samples)
            else:
                drop([part for part in made if part.name.startswith(("Antenna", "Mascot"))])
                camera((2.6 * long, -11 * long, stand[2] + 1.2 * long), (0, 0, stand[2] - .1), 80)
                cut_out(path, (240, 168), samples, 4)


def portrait(recipe, path, look_from, middle, size, samples):
    """What a recipe builds."""
    reset()
    random.seed(1)
    recipe()
    bake_ao()
    stage_light()
    camera(look_from, (0, 0, middle), 120)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    cut_out(path, size, samples)


def looks(samples):
    """What the customisation lists show: CustIconMascot..., CustIconHub... and CustIconPaintJob..."""
    import mascot_kit, mascots
    from icons import VEHICLES
    from paint import LOOKS
    body, rounds = VEHICLES["Micro"]
    mascot_kit.limbs = lambda *args, **more: []          # only the face: it must be known at 40 pixels
    for look in ("Default", *LOOKS):
        portrait(MODELS["Mascot" + look], os.path.join(OUT, "Mascots", f"CustIconMascot{look}.png"), (1.4, -3.2, .55), .29, (192, 192), samples)
        portrait(MODELS["Hub" + look], os.path.join(OUT, "Hubs", f"CustIconHub{look}.png"), (.7, -3.4, .5), 0, (192, 192), samples)
        path = os.path.join(OUT, "PaintJob", f"CustIconPaintJob{look}.png")
        os.makedirs(os.path.dirname(path), exist_ok=True)
        paint_ = f'<g transform="scale(.75) translate(-2 -4)">{LOOKS[look]()}</g>' if look in LOOKS else '<rect width="72" height="60" fill="#F5391F"/>'
        tyres = "".join(f'<circle cx="{x}" cy="{y + 6}" r="{r}" fill="#2E2C3A" stroke="#FFFFFF" stroke-width="1.5"/><circle cx="{x}" cy="{y + 6}" r="{r * .45:.1f}" fill="#FFE9C2"/>' for x, y, r in rounds)
        shape = f'<path d="{body}" transform="translate(0 6)" '
        draw(f'<g transform="scale({192 / 72})"><g transform="translate(0 6)"><clipPath id="a">{shape}/></clipPath>{shape}fill="#FFFFFF" stroke="#FFFFFF" stroke-width="5" stroke-linejoin="round"/><g clip-path="url(#a)">{paint_}</g>{tyres}</g></g>', 192, 192, path)
        clean_edges(path)


def cheers(samples):
    """Zest when a run is over: he jumps for joy, or hangs his head."""
    from mascot_kit import zest

    def jump():
        node("Zest", zest(3, lifts=(0, .05), feet=((.085, -.075, 12), (.125, -.035, 42))), smooth=60).rotation_euler = (0, math.radians(7), math.radians(-84))

    def sulk():
        node("Zest", zest(3, mouth=-1, lifts=(-.27, -.27), shoulder=.20), smooth=60).rotation_euler = (math.radians(8), 0, math.radians(-84))
    portrait(jump, os.path.join(OUT, "Mascots", "ZestCheers.png"), (.25, -4.4, .42), .29, (520, 620), samples)
    portrait(sulk, os.path.join(OUT, "Mascots", "ZestSulks.png"), (.25, -4.4, .42), .26, (440, 520), samples)


if __name__ == "__main__":
    wanted = sys.argv[sys.argv.index("--") + 1:]
    samples = int(next((w for w in wanted if w.isdigit()), 64))
    for name in [w for w in wanted if not w.isdigit()] or ["stages", "trucks"]:
        globals()[name](samples)
