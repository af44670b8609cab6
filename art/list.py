"""Writes the list of models in README.md from what assets/models/ really holds. Plain Python, no Blender."""
import glob, json, os, re, struct
HERE = os.path.dirname(os.path.abspath(__file__))


def row(path):
    data = open(path, "rb").read()
    size = struct.unpack("<I", data[12:16])[0]
    scene = json.loads(data[20:20 + size])
    low, high, triangles, names = [1e9] * 3, [-1e9] * 3, 0, []
    for node in scene["nodes"]:
        names.append(node["name"])
        place, grow = node.get("translation", [0, 0, 0]), node.get("scale", [1, 1, 1])
        for part in scene["meshes"][node["mesh"]]["primitives"] if "mesh" in node else ():
            box = scene["accessors"][part["attributes"]["POSITION"]]
            triangles += scene["accessors"][part["indices"]]["count"] // 3
            for i in range(3):
                low[i] = min(low[i], place[i] + box["min"][i] * grow[i])
                high[i] = max(high[i], place[i] + box["max"][i] * grow[i])
    # glTF looks at the track from behind: its z is the game's, negated.
    span = "; ".join(f"{a:.2f} to {b:.2f}".replace("-0.00", "0.00") for a, b in ((low[0], high[0]), (low[1], high[1]), (-high[2], -low[2])))
    return f"| {os.path.basename(path)[:-4]} | {span} | {triangles} | {' '.join(names)} |"


def main():
    rows = [row(path) for path in sorted(glob.glob(os.path.join(HERE, "..", "assets", "models", "*.glb")))]
    readme = os.path.join(HERE, "README.md")
    text = open(readme).read()
    table = "| model | x; y; z from the origin, metres | triangles | nodes |\n|---|---|---|---|\n" + "\n".join(rows) + "\n"
    text = re.sub(r"(?s)(<!-- models -->\n).*?(<!-- end -->)", lambda m: m[1] + table + m[2], text)
    open(readme, "w").write(text)


main()
