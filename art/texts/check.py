#!/usr/bin/env python3
"""Checks the texts in assets/languages: ./check.py. Prints a line for each mistake and ends with 1 if there was any.

keys.txt says for every key what it is (which sets its length) and which arguments the game fills in.
"""
import pathlib, re, sys
import xml.etree.ElementTree as ET

HERE = pathlib.Path(__file__).resolve().parent
TEXTS = HERE.parent.parent / "assets/languages"
LENGTH = dict(button=12, truck=12, stage=24, title=24, label=24, body=140)  # letters in English; elsewhere a fifth more fits
ARGUMENT = re.compile(r"\{\d\}")
# English words that no other language of ours has.
ENGLISH = re.compile(r"\b(the|and|you|your|with|of|is|are|not|this|that|to|it|can|from|we|have)\b", re.I)
# Texts that may read as in English, and the only Latin words in a Cyrillic text.
SHARED = set("""Banana|Bronze|Canyon|Checkpoint!|Clementine|Disco|Distance|Forum|GT|Garage|Gas|Gold|Hold On, Zest!|Lava|Level|Level {0}|Live|MAX|Marathon|No|OK|Ooooh!
Options|Original|Panda|Replay|Robot|Robot 2|SX|Sand|Score|Server|Sopa Looping|Stunts|Tiger|Total|Triangles|Wheelie|d|h|m|s|-{0}%|{1}: +{0}""".replace("\n", "|").split("|"))
LATIN = {"Apple", "Esc", "Facebook", "GT", "Hold", "ID", "M", "OK", "On", "SX", "T", "X", "Zest"}

mistakes = []


def read(path):
    """Key -> text, or nothing when the file is no list of entries."""
    try:
        root = ET.parse(path).getroot()
    except ET.ParseError as error:
        mistakes.append(f"{path.name}: not well-formed: {error}")
        return {}
    texts = {}
    for entry in root:
        key = entry.get("name")
        if root.tag != "entries" or entry.tag != "entry" or not key or len(entry):
            mistakes.append(f"{path.name}: expected <entries> with <entry name=\"KEY\">text</entry>, found <{entry.tag}> {key or ''}")
        elif key in texts:
            mistakes.append(f"{path.name}: {key} stands there twice")
        else:
            texts[key] = entry.text or ""
    return texts


def faults(key, text, english, kind, arguments, foreign):
    if not text.strip():
        yield "is empty"
        return
    if text != " ".join(text.split(" ")).strip() or "  " in text or "\n" in text:
        yield "has a blank too many or a line break"
    if "&" in text or "<" in text:
        yield "holds & or <, which the game would unescape once more"
    if set(ARGUMENT.findall(text)) != arguments:
        yield f"needs the arguments {' '.join(sorted(arguments)) or 'none'}"
    words = ARGUMENT.sub("", text)
    if "{" in words or "}" in words:
        yield "has a stray brace, so its arguments would not be filled"
    limit = LENGTH[kind] * 6 // 5 if foreign else LENGTH[kind]
    if len(words) > limit:
        yield f"is {len(words)} letters long, a {kind} has {limit}"
    if kind == "stage" and text.split(" ")[0] != english.split(" ")[0]:
        yield "must begin with the same number as in English: the game cuts the name at the first blank"
    if foreign:
        latin = set(re.findall("[A-Za-z]+", words)) if re.search("[А-яЁё]", words) else set()
        if (text == english and text not in SHARED) or ENGLISH.search(words) or latin - LATIN:
            yield "still looks English"


rows = [line.split() for line in (HERE / "keys.txt").read_text("utf-8").splitlines()]
keys = {key: (kind, set(arguments)) for key, kind, *arguments in rows}
files = sorted(TEXTS.glob("*_Main.xml"))
english = read(TEXTS / "EN_Main.xml")
for path in files:
    texts = english if path.name == "EN_Main.xml" else read(path)
    if not texts:
        continue
    mistakes += [f"{path.name}: {key} is missing" for key in keys if key not in texts]
    mistakes += [f"{path.name}: {key} is not in keys.txt" for key in texts if key not in keys]
    for key in keys.keys() & texts.keys():
        mistakes += [f"{path.name}: {key} {fault}: {texts[key]}" for fault in faults(key, texts[key], english.get(key, ""), *keys[key], path.name != "EN_Main.xml")]

print("\n".join(sorted(mistakes)) or f"{len(keys)} keys in {len(files)} languages: all well")
sys.exit(bool(mistakes))
