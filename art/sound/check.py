#!/usr/bin/python3
"""check.py: listens for us. Measures every baked sound, draws them all into /tmp/look/sounds.png,
and fails with a list of what is wrong.

Name sounds to see only their rows: ./check.py Coin Engine
"""
import multiprocessing
import pathlib
import subprocess
import sys

from kit import *
from music import ANSWER, BRIDGE, TUNES, hummable
from sounds import FIRING, GROUPS, SOUNDS

ALL = {name: group for name, (group, _) in SOUNDS.items()} | {name: group for name, (group, *_) in TUNES.items()}
LONGEST = dict(ui=1.1, coin=.8, small=.8, medium=2, reward=2.2, fanfare=3, big=2.5)  # seconds of a one-shot
WHITE_KEYS = (0, 2, 4, 5, 7, 9, 11)
complaints = []
SHEET = pathlib.Path("/tmp/look/sounds.png")


def expect(truth, name, complaint):
    if not truth:
        complaints.append(f"{name}: {complaint}")


def decibels(power):
    return 10 * np.log10(np.maximum(power, 1e-12))


def moments(x, seconds=.05):
    """The power of every moment, as the ear weighs it."""
    size = round(seconds * RATE)
    total = np.cumsum(np.concatenate([np.zeros(size), np.atleast_2d(weighted(x) ** 2).sum(0), np.zeros(size)]))
    return (total[size:] - total[:-size])[::240] / size


# ---- What holds for every file

def measure(name):
    x, steady = load(name), GROUPS[ALL[name]][1]
    mono = np.atleast_2d(x).mean(0)
    loud = np.abs(mono) > np.abs(mono).max() / 100
    steps = np.abs(np.diff(np.concatenate([mono[-3:], mono, mono[:3]]), 2))  # how far each sample is from where the last two point
    power = moments(x)
    spectrum = np.abs(np.fft.rfft(mono)) ** 2
    return dict(
        seconds=len(mono) / RATE, lufs=loudness(x, steady), peak=decibels(np.abs(x).max() ** 2), offset=abs(mono.mean()),
        late=np.argmax(loud) / RATE, tail=decibels((mono[-48:] ** 2).mean() / (mono ** 2).max()),
        seam=max(steps[:5].max(), steps[-5:].max()) / np.quantile(steps, .999),
        phone=loudness(keep(x, 350, order=4), steady) - loudness(x, steady),
        fade=(len(power) - np.argmax(power[::-1] > power.max() / 100) - np.argmax(power)) * .005 - .05,
        bright=np.sum(spectrum * np.fft.rfftfreq(len(mono), 1 / RATE)) / spectrum.sum(), picture=picture(mono))


def judge(name, m):
    target, steady = GROUPS[ALL[name]]
    expect(abs(m["lufs"] - target) < 1, name, f"{m['lufs']:.1f} LUFS, should be {target}")
    expect(m["peak"] < -1, name, f"peaks at {m['peak']:.1f} dBFS")
    expect(m["offset"] < .001, name, "is off centre (DC)")
    expect(m["phone"] > -7, name, f"loses {-m['phone']:.0f} dB on a phone: add something above 350 Hz")
    if steady:
        expect(m["seam"] < 1.5, name, f"clicks where the loop closes ({m['seam']:.1f} times its usual steps)")
        expect(m["seconds"] >= 2.5, name, "is so short that one hears it repeat")
    else:
        expect(m["late"] < .012, name, f"starts {1000 * m['late']:.0f} ms late")
        expect(m["tail"] < -50, name, "is cut off at its end")
        expect(m["seconds"] < LONGEST[ALL[name]], name, f"lasts {m['seconds']:.1f} s")


# ---- What holds for some

def tuned(x, keys=WHITE_KEYS):
    """How much of the tonal power lies within 30 cents of these keys. Chance gives 0.35 for seven, 0.15 for three."""
    x = np.pad(x, (0, 4 * RATE))
    f, power = np.fft.rfftfreq(len(x), 1 / RATE), np.abs(np.fft.rfft(x)) ** 2
    heard = (f > 250) & (f < 4200)
    steps = 12 * np.log2(f[heard] / pitch("C4")) % 12
    return np.sum(power[heard] * np.any([np.abs((steps - key + 6) % 12 - 6) < .3 for key in keys], axis=0)) / power[heard].sum()


def orders(x, firing):
    """Tonal power on the firing pitch and its multiples, and on the odd halves between them."""
    f, power = np.fft.rfftfreq(len(x), 1 / RATE), np.abs(np.fft.rfft(x)) ** 2
    near = lambda half: sum(power[np.abs(f - k * firing / 2) < 1.5].sum() for k in range(1 + half, 24, 2))
    return near(1) / (near(0) + near(1))


def ease(t):
    return (1 - np.cos(np.pi * np.clip(t, 0, 1))) / 2


def race_engine(rpm, pull=.5, luck=0):
    """Mixes the four bands as the game does, for a curve of rpm from 0 to 1. Voices start anywhere in their loops."""
    start, out = np.random.default_rng(luck), 0
    for i in range(4):
        place = rpm * 4 - i
        weight = np.where((place > .5) & (i < 3), 1 - ease(place - .5), np.where((place < .5) & (i > 0), ease(place + .5), 1))
        for kind, share in (("On", pull), ("Off", 1 - pull)):
            loop = load(f"Engine{kind}{i + 1}")
            out = out + share * weight * play(np.roll(loop, start.integers(len(loop))), .8165 + .4082 * np.clip(place, 0, 1))
    return out


def check_engine():
    for i, firing in enumerate(FIRING):
        on, off = (orders(load(f"Engine{kind}{i + 1}"), firing) for kind in ("On", "Off"))
        expect(on > .9, f"EngineOn{i + 1}", f"only {on:.0%} of its tone is on the firing pitch")
        expect(off < .1, f"EngineOff{i + 1}", f"{off:.0%} of its tone is on the firing pitch, where it cancels the other layer")
    steady = lambda rpm, luck: decibels(moments(race_engine(np.full(2 * RATE, rpm), luck=luck))[20:-20])
    beats = {rpm: max(steady(rpm, luck).std() for luck in range(3)) for rpm in np.arange(.125, 1, .0625)}
    worst = max(beats, key=beats.get)
    expect(beats[worst] < 1, "Engine", f"beats by {beats[worst]:.1f} dB at rpm {worst:.2f}")
    air = load("EngineAir")
    for luck in range(3):
        rise = race_engine(np.linspace(0, 1, 2 * RATE), .6, luck) + play(air, np.linspace(.2, 1.3, 2 * RATE))
        curve = decibels(moments(rise, .1)[30:-30])
        expect(np.ptp(curve) < 5, "Engine", f"swells by {np.ptp(curve):.1f} dB on its way up")
    print(f"engine: beats at most {beats[worst]:.2f} dB (rpm {worst:.2f}), level varies {np.ptp(curve):.1f} dB from idle to full gas")


def thirds(x, loudest=True):
    """Level in each third of an octave from 100 Hz to 12 kHz, at the loudest moment or on average."""
    x = np.pad(x, (0, 2400))
    levels = [moments(keep(x, f / 1.12, f * 1.12, 4)) for f in 100 * 2 ** (np.arange(22) / 3)]
    return decibels(np.array([level.max() if loudest else np.median(level) for level in levels]))


def check_masking():
    """At full gas one must still hear what matters, and in the menu the buttons: by 6 dB, in at least four thirds of an octave."""
    engine = race_engine(np.ones(2 * RATE)) + load("EngineAir")[:2 * RATE]
    music = load("FrontendMusic").mean(0)[:20 * RATE]
    for place, bed, groups in (("at full gas", engine, ("coin", "reward", "medium", "big")), ("over the menu music", music, ("ui",))):
        floor = thirds(bed, loudest=False) + 6
        clear = {name: int(np.sum(thirds(load(name)) > floor)) for name, group in ALL.items() if group in groups}
        for name, count in clear.items():
            expect(count >= 4, name, f"drowns {place} (clear in {count} thirds of an octave)")
        print(f"least clear {place}: " + ", ".join(f"{name} {clear[name]}" for name in sorted(clear, key=clear.get)[:4]))


def check_headroom():
    """The worst moment of a race, all volumes at 1: full gas, skid, flames, music, place, and a wreck on top of a coin."""
    beds = [race_engine(np.ones(2 * RATE)), *(load(name) for name in ("EngineAir", "TyreSkid", "FlameLoop", "FrontendMusic", "AtmosphereBeach"))]
    together = sum(np.atleast_2d(x).mean(0)[:2 * RATE] for x in beds)
    together = mix(together, *((load(name), .5) for name in ("ImpactBig1", "Explosion1", "CoinBronze")))
    peak = decibels(np.abs(together).max() ** 2)
    expect(peak < 6, "Race", f"adds up to {peak:.1f} dBFS: more than a master volume of 0.5 can hold")
    print(f"the worst moment of a race peaks at {peak:+.1f} dBFS before the master volume")


def check_music_of_things(rows):
    for tier, name in enumerate(("CoinBronze", "CoinSilver", "CoinGold")):
        share = tuned(higher(load(name), tier), (0, 4, 7))
        expect(share > .85, name, f"only {share:.0%} of it is in the chord of C")
    tunes = [name for name, group in ALL.items() if group in ("fanfare", "music")]
    for name in tunes + ["Checkpoint", "SuccessStunt", "GiftContentsAppear", "HtwGetReward", "Purchase"]:
        share = tuned(np.atleast_2d(load(name)).mean(0)[:30 * RATE])
        expect(share > .6, name, f"only {share:.0%} of it is on white keys")
    for song in (ANSWER, BRIDGE):
        reach, small, rests = hummable(song)
        expect(reach <= 14 and small > .8 and rests > .7, "FrontendMusic",
               f"is hard to hum: {reach} semitones, {small:.0%} small steps, {rests:.0%} of the beats on the chord")
    sizes = [np.median([rows[f"Impact{size}{i}"]["fade"] for i in (1, 2, 3)]) for size in ("Small", "Medium", "Big")]
    expect(sizes[0] * 1.4 < sizes[1] and sizes[1] * 1.4 < sizes[2], "Impacts", f"do not ring longer with size: {sizes}")
    print("impacts fade by 20 dB in " + ", ".join(f"{1000 * s:.0f}" for s in sizes) + " ms")


def check_takes():
    """What happens often must not sound like a machine: no two takes of a thing may be nearly the same."""
    spread = {}
    for name in {name.rstrip("0123456789") for name, (group, _) in SOUNDS.items() if group in ("small", "medium")}:
        levels = [thirds(load(take)) for take in ALL if take.rstrip("0123456789") == name and take != name]
        levels = [np.maximum(level - level.max(), -40) for level in levels]
        apart = [np.abs(a - b).mean() for i, a in enumerate(levels) for b in levels[:i]]
        if apart:
            spread[name] = min(apart)
            expect(spread[name] > 1.2, name, f"has two takes that differ by only {spread[name]:.1f} dB")
    print("most alike takes: " + ", ".join(f"{name} {spread[name]:.1f} dB" for name in sorted(spread, key=spread.get)[:4]))


# ---- The sheet

def picture(x, width=150, height=96):
    """A spectrogram: time to the right, 60 Hz to 16 kHz upwards, 70 dB from navy to lemon."""
    size = 4096
    starts = np.linspace(-size // 2, len(x) - size // 2, width).astype(int)
    x = np.pad(x, size)
    power = np.abs(np.fft.rfft(x[starts[:, None] + size + np.arange(size)] * np.hanning(size))) ** 2
    edges = 60 * (16000 / 60) ** (np.arange(height + 1) / height) * size / RATE
    rows = np.array([power[:, int(a):max(int(a) + 1, int(np.ceil(b)))].max(1) for a, b in zip(edges, edges[1:])])[::-1]
    heat = np.clip(1 + (decibels(rows / rows.max())) / 70, 0, 1)
    colours = np.array([(18, 26, 56), (60, 50, 130), (200, 50, 90), (255, 140, 50), (255, 235, 130)])
    return np.stack([np.interp(heat, np.linspace(0, 1, 5), colours[:, c]) for c in range(3)], -1).astype(np.uint8)


def draw(rows, columns=12):
    tall, wide_ = 116, 156
    wide_engine = picture(race_engine(np.interp(clock(6), [0, .5, 2.5, 4, 6], [.12, .12, 1, 1, .12])), columns * wide_ - 6, 240)
    lines = -(-len(rows) // columns)
    sheet = np.full((lines * tall + 262, columns * wide_, 3), 255, np.uint8)
    labels = []
    for i, (name, row) in enumerate(rows.items()):
        y, x = i // columns * tall, i % columns * wide_
        sheet[y + 16:y + 112, x + 3:x + 153] = row["picture"]
        labels += ["-annotate", f"+{x + 4}+{y + 12}", f"{name} {row['seconds']:.1f}"]
    sheet[-244:-4, 3:-3] = wide_engine
    labels += ["-annotate", f"+4+{lines * tall + 12}", "The engine as the race mixes it: idle, full gas, idle (6 s)"]
    SHEET.parent.mkdir(exist_ok=True)
    font = subprocess.run(["fc-match", "-f", "%{file}", "Dosis"], capture_output=True, text=True).stdout
    paper = ["-size", f"{sheet.shape[1]}x{sheet.shape[0]}", "-depth", "8", "rgb:-", "-font", font, "-pointsize", "13", "-fill", "#22315A"]
    subprocess.run(["convert", *paper, *labels, f"PNG8:{SHEET}"], input=sheet.tobytes(), check=True)


if __name__ == "__main__":
    missing = [name for name in ALL if not (BAKED / f"{name}.ogg").exists()]
    assert not missing, f"not baked: {missing}"
    with multiprocessing.Pool() as pool:
        rows = dict(zip(ALL, pool.map(measure, ALL)))
    print(f"{'':20}seconds   LUFS   peak  phone  fade bright  seam")
    for name, m in rows.items():
        judge(name, m)
        if not sys.argv[1:] or any(word in name for word in sys.argv[1:]):
            print(f"{name:20}{m['seconds']:7.2f}{m['lufs']:7.1f}{m['peak']:7.1f}{m['phone']:7.1f}{m['fade']:6.2f}{m['bright']:7.0f}{m['seam']:6.1f}")
    check_engine()
    check_masking()
    check_headroom()
    check_takes()
    check_music_of_things(rows)
    draw(rows)
    size = sum(file.stat().st_size for file in BAKED.iterdir())
    expect(size < 6e6, "assets/sounds", f"{size / 1e6:.1f} MB, should be under 6")
    print(f"{len(rows)} sounds, {size / 1e6:.1f} MB\n" + "\n".join(f"WRONG  {complaint}" for complaint in complaints))
    sys.exit(bool(complaints))
