"""Each truck's own coins and the crate that they come in: python3 art/coins.py   writes CoinMicro.png, CrateMicro.png …"""
import json, os, re
from icons import LEMON, NAVY, VEHICLES, WHITE
from svg import PICTURES, write

DATA = os.path.join(PICTURES, "..", "data", "trucks.json")
COLOURS = {name: "#" + "".join(f"{round(float(part) * 255):02X}" for part in colour.split(",")[:3]) for name, colour in
           re.findall(r'"name": "(\w+)", "type".*?"colour": \[([^\]]*)\]', open(DATA).read(), re.S)}


def truck(name, x, y, scale, colour):
    body, rounds = VEHICLES[name]
    return (f'<g transform="translate({x} {y}) scale({scale}) translate(-36 -26)" stroke="none" fill="{colour}"><path d="{body}"/>' +
            "".join(f'<circle cx="{cx}" cy="{cy}" r="{r}"/>' for cx, cy, r in rounds) + "</g>")


for name, colour in COLOURS.items():
    edge = f'stroke="{NAVY}" stroke-width="4" stroke-linejoin="round"'
    write("Coin" + name, f'<g {edge}><circle cx="48" cy="48" r="44" fill="{LEMON}"/><circle cx="48" cy="48" r="33" fill="{colour}" stroke="none"/></g>' +
          truck(name, 48, 49, .72, WHITE), 96, 96, folder="trucks")
    write("Crate" + name, f'<g {edge}><path d="M10 34h108v76q0 8-8 8H18q-8 0-8-8z" fill="{colour}"/><path d="M6 16q0-6 6-6h104q6 0 6 6v24H6z" fill="{LEMON}"/>'
          f'<path d="M26 42v74M102 42v74" stroke="{LEMON}" stroke-width="9"/></g>' + truck(name, 64, 80, .95, WHITE), 128, 128, folder="trucks")
