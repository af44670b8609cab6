"""SVG text to a small PNG. Needs rsvg-convert and pngquant: apt-get install librsvg2-bin pngquant"""
import os, subprocess, tempfile

PICTURES = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "assets", "pictures")


def write(name, body, width, height, scale=1, colours=256, folder=""):
    """body is what stands between the <svg> tags; the picture is scale times as big as its drawing units."""
    path = os.path.join(PICTURES, folder, name + ".png")
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with tempfile.TemporaryDirectory() as room:
        svg, png = os.path.join(room, "a.svg"), os.path.join(room, "a.png")
        with open(svg, "w") as file:
            file.write(f'<svg xmlns="http://www.w3.org/2000/svg" width="{width * scale:g}" height="{height * scale:g}" viewBox="0 0 {width:g} {height:g}">{body}</svg>')
        subprocess.check_call(["rsvg-convert", "--unlimited", svg, "-o", png])
        subprocess.check_call(["pngquant", "--force", "--strip", "--speed", "1", str(colours), png, "-o", path])
    return path
