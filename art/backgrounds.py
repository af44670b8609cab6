"""Light and far country of each stage: python3 art/backgrounds.py   writes assets/environments/<Environment>Lighting.xml and ...Background.xml

A background stands on y = 0, from the foot of the hill's far slope (z = 20) to the sky. It comes in strips, near to far, each as wide as its
name says, made to be laid end to end: the near ones pass quickly, the far ones hardly move.
"""
import math, os, random, re
from palette import STAGES

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "assets", "environments")

# name, how often a strip holds it, z from and to, size from and to. Big things first: nothing stands where something else does.
STRIPS = dict(
    Tropical=dict(
        Near100=(("IslandPalms", 1, 30, 44, .9, 1.2), ("RockGroup", 2, 23, 32, .9, 1.6), ("SailBoat", 1, 50, 60, 1, 1.3)),
        Middle300=(("IslandPalms", 3, 85, 130, 1.4, 2.2), ("SailBoat", 2, 80, 140, 1.6, 2.4), ("Lighthouse", 1, 110, 120, 1.7, 1.9)),
        Far800=(("VolcanoFar", 1, 290, 300, 1.4, 1.5), ("HillsFar", 2, 240, 290, 1, 1.3), ("IslandFar", 6, 160, 240, 1, 1.7))),
    Canyon=dict(
        Near100=(("RockArch", 1, 42, 50, 1, 1.2), ("CactusTall", 4, 24, 48, .9, 1.5), ("RockRed", 3, 22, 46, 1, 2.2), ("CactusRound", 4, 21, 30, 1, 1.6), ("WindPump", 1, 30, 40, 1, 1.1)),
        Middle300=(("RockArch", 2, 90, 130, 2, 3), ("RockRed", 8, 70, 140, 3, 6), ("CactusTall", 10, 60, 100, 1.6, 2.2)),
        Far800=(("MesaFar", 6, 170, 280, 1, 1.6), ("MesaTowersFar", 5, 170, 280, 1, 1.5))),
    Snow=dict(
        Near100=(("Cabin", 1, 28, 34, 1.2, 1.3), ("PineTreeSnowTall", 5, 26, 50, 1, 1.4), ("PineTreeSnow", 5, 24, 46, 1, 1.5), ("RockSnow", 3, 21, 40, 1, 1.8), ("Snowman", 1, 21, 24, 1, 1.1), ("IceSpikes", 2, 22, 40, 1, 1.5)),
        Middle300=(("PineTreeSnowTall", 26, 60, 140, 1.5, 2.6),),
        Far800=(("PeaksFar", 7, 170, 260, 1, 1.5), ("PeakFar", 5, 230, 300, 1.2, 1.8))))
CLOUDS = (("CloudA", 2, 190, 210, 4, 7), ("CloudB", 2, 190, 210, 4, 6), ("CloudC", 2, 190, 210, 4, 6))
WIDE = dict(IslandPalms=6, RockGroup=1.5, SailBoat=2, Lighthouse=1.5, VolcanoFar=27, HillsFar=46, IslandFar=20, RockArch=5, CactusTall=1.4, RockRed=1.8, CactusRound=1, WindPump=1.5, MesaFar=22, MesaTowersFar=16,
            Cabin=2.5, PineTreeSnowTall=2, PineTreeSnow=1.4, RockSnow=1.8, Snowman=1, IceSpikes=1, PeaksFar=32, PeakFar=20, CloudA=3, CloudB=2, CloudC=4)
UPRIGHT = ("WindPump", "Cabin", "Snowman", "Lighthouse", "SailBoat", "CloudA", "CloudB", "CloudC", "RockArch", "HillsFar", "PeaksFar")


def strip(name, things, chance, heights=None):
    """Things spread over a strip, by chance but the same each time, and nothing over its ends."""
    long, taken, out = int("".join(c for c in name if c.isdigit())), [], []
    for model, count, near, far, small, big in things:
        for i in range(count):
            for _ in range(60):
                size, z = round(chance.uniform(small, big), 2), round(chance.uniform(near, far), 1)
                x, reach = round(long * (i + chance.uniform(.05, .95)) / count, 1), WIDE[model] * size
                if all(abs(x - a) % long > reach + r and long - abs(x - a) % long > reach + r or abs(z - b) > reach + r for a, b, r in taken):
                    break
            else:
                continue
            taken.append((x, z, reach))
            turn = "" if model in UPRIGHT else f' angles="0 {chance.randrange(0, 360, 15)} 0"'
            y = round(chance.uniform(*heights)) if heights else 0
            out.append(f'    <model file="{model}" at="{x:g} {y} {z:g}"{turn} scale="{size:g} {size:g} {size:g}"/>')
    return f'  <object name="{name}">\n' + "\n".join(out) + "\n  </object>"


def background(stage):
    kind, night = next(k for k in STRIPS if stage.startswith(k)), STAGES[stage].get("night")
    parts = [f'  <model file="{stage}Beyond" node="Beyond" name="Plain800" material="Beyond"/>']
    parts += [strip(name, things, random.Random(stage[:4] + name)) for name, things in STRIPS[kind].items()]
    parts.append(strip("Clouds400", CLOUDS[:2] if night else CLOUDS, random.Random(kind), (24, 62)))
    if night:
        parts.append('  <object name="Sky450">\n    <model file="Stars" at="225 6 320" scale="1.4 1.2 1"/>\n    <model file="Moon" at="150 52 300"/>\n  </object>')
    tiles = "".join(f'    <tiles tile="#{name}" tileWidth="{"".join(c for c in name if c.isdigit())}"/>\n' for name in re.findall(r'name="(\w+\d)"', "\n".join(parts)))
    return (f'<!-- Made by art/backgrounds.py. Each strip is as wide as its name says, and laid end to end along the track. -->\n<object name="{stage}Background">\n'
            f'  <BackgroundSettings/>\n  <ObjectTileManager>\n{tiles}  </ObjectTileManager>\n' + "\n".join(parts) + "\n</object>\n")


# What throws a shadow on the ground: trucks, loose things, and whatever is put on the first of these layers.
CASTERS = "Projected Shadow Caster, Player Only, Opponent Only, Wheel Mesh, Antenna Player, Antenna Opponent, Debris"


def lighting(stage):
    look = STAGES[stage]
    high, side = look["angle"]
    return (f'<!-- Made by art/backgrounds.py. Shadows fall nearly straight down, so that a jump can be judged by them. -->\n<object name="{stage}Lighting">\n'
            f'  <object name="Sun" angles="{90 - high} {-side} 0">\n    <Light colour="{look["sun"]}" intensity="{look["power"] / math.pi:.2f}"/>\n'
            f'    <ProjectedShadow layerMask="{CASTERS}" lockRotation="true" lockedRotation="76 {-side} 0"/>\n  </object>\n'
            f'  <Air above="{look["above"]}" below="{look["below"]}" sky="{look["sky"]}" horizon="{look["low"]}" haze="{look["haze"][0]} {look["haze"][1]}"/>\n'
            f'  <SceneLighting shellReflectionCubemap="{stage}Mirror"/>\n</object>\n')


if __name__ == "__main__":
    os.makedirs(OUT, exist_ok=True)
    for stage in STAGES:
        for name, text in (("Background", background(stage)), ("Lighting", lighting(stage))):
            with open(os.path.join(OUT, stage + name + ".xml"), "w") as file:
                file.write(text)
