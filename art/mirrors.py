"""What shiny paint mirrors in each stage: python3 art/mirrors.py   writes assets/pictures/stages/<Environment>Mirror.png

Six squares side by side, for right, left, up, down, away and near: sky above the horizon, ground below, a bright window overhead.
"""
from palette import STAGES
from svg import write

SIDE = 64


def face(index, kind, light):
    sky, low, verge, soil = light["sky"], light["low"], light["ground"][1], light["ground"][3]
    bands = dict(side=((0, sky), (.42, low), (.5, low), (.5, verge), (1, soil)), up=((0, sky), (1, sky)), down=((0, soil), (1, soil)))[kind]
    stops = "".join(f'<stop offset="{at}" stop-color="{colour}"/>' for at, colour in bands)
    window = f'<rect x="{SIDE * .2}" y="{SIDE * .3}" width="{SIDE * .6}" height="{SIDE * .4}" rx="6" fill="{low}"/>' if kind == "up" else ""
    return (f'<linearGradient id="g{index}" x2="0" y2="1">{stops}</linearGradient>'
            f'<g transform="translate({index * SIDE})"><rect width="{SIDE}" height="{SIDE}" fill="url(#g{index})"/>{window}</g>')


for stage, light in STAGES.items():
    kinds = ("side", "side", "up", "down", "side", "side")
    write(f"{stage}Mirror", "".join(face(i, kind, light) for i, kind in enumerate(kinds)), 6 * SIDE, SIDE, folder="stages")
