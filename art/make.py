"""Builds models: blender -b -P art/make.py -- PalmTree MicroTruckModel     (art/make does it for you)

With --look, four sides of each land in the temporary folder, lit and culled as in the game.
With --dry, nothing is written to assets/.
"""
import glob, importlib, os, sys, tempfile
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [HERE, os.path.join(HERE, "models")]
from kit import *

OUT = os.path.join(HERE, "..", "assets", "models")
LOOK = os.path.join(tempfile.gettempdir(), "look")


def main(args):
    for recipe in sorted(glob.glob(os.path.join(HERE, "models", "*.py"))):
        importlib.import_module(os.path.basename(recipe)[:-3])
    names = [a for a in args if not a.startswith("--")] or list(MODELS)
    unknown = [name for name in names if name not in MODELS]
    if unknown:
        sys.exit(f"no such model: {', '.join(unknown)}\nthere are: {', '.join(MODELS)}")
    os.makedirs(LOOK, exist_ok=True)
    for name in names:
        reset()
        random.seed(1)
        MODELS[name]()
        bake_ao()
        export(os.path.join(LOOK if "--dry" in args else OUT, name + ".glb"))
        if "--look" in args:
            stage_light()
            views(os.path.join(LOOK, name + ".png"))


main(sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else [])
