"""kit.py: sounds from text. A sound is a numpy array, 48,000 samples a second; a stereo sound has two rows.

Every sound lives on a circle: noise, filters, echoes and late events run past the end and come in again at the start.
So a loop closes by construction, without a cross-fade, and a one-shot is simply a sound that is silent at its end.
Times are seconds, pitches Hz or note names ("C5"), gains decibels, decays the time to fall by 60 dB.
"""
import pathlib
import subprocess
import zlib

import numpy as np

RATE = 48000
BAKED = pathlib.Path(__file__).resolve().parents[2] / "assets/sounds"
random = np.random.default_rng(0)


def seed(name):
    """Gives each sound its own luck, so that a new sound leaves the old ones as they were."""
    random.bit_generator.state = np.random.default_rng(zlib.crc32(name.encode())).bit_generator.state


def between(low, high):
    """A random value, fair to the ear: as often in the lower octave as in the upper one."""
    return low * (high / low) ** random.random()


def gain(decibels):
    return 10 ** (decibels / 20)


def pitch(note):
    """"A4" -> 440. Numbers and curves pass through."""
    if not isinstance(note, str):
        return note
    steps = dict(C=-9, D=-7, E=-5, F=-4, G=-2, A=0, B=2)[note[0]] + note.count("#") + 12 * (int(note[-1]) - 4)
    return 440 * 2 ** (steps / 12)


# ---- Curves: for pitch, loudness and filters alike

def clock(seconds):
    return np.arange(round(seconds * RATE)) / RATE


def line(*points):
    """Straight lines through (time, value) points; the last time is the length."""
    times, values = zip(*points)
    return np.interp(clock(times[-1]), times, values)


def sweep(*points):
    """As `line`, but even to the ear: equal times, equal musical intervals."""
    return np.exp(line(*((time, np.log(pitch(value))) for time, value in points)))


def fall(seconds, decay, attack=.002):
    """The loudness of a struck thing: up at once, then down by 60 dB in `decay`, and silent at the end."""
    t = clock(seconds)
    return np.minimum(1, t / attack) * 10 ** (-3 * t / decay) * np.minimum(1, (seconds - t) / min(.02, seconds / 4))


def drift(seconds, low, high, rate=.5):
    """Wanders between two values about `rate` times a second, and ends where it began."""
    way = noise(seconds, rate / 9, rate, 0) / 2
    return low * (high / low) ** (.5 + .5 * np.tanh(way))


def whole(pitches):
    """Nudges a curve of pitches so that a looped tone closes."""
    turns = np.sum(pitches) / RATE
    return pitches * round(turns) / turns


def swell(seconds, power=1):
    """The loudness of a thing that comes and goes."""
    return np.sin(np.pi * clock(seconds) / seconds) ** power


# ---- Sources

def tone(pitches, partials=(1,), phase=0):
    """A steady or gliding tone from a curve of pitches. `partials`: loudness of the 1st, 2nd, 3rd ... harmonic."""
    turns = np.cumsum(pitches) / RATE + phase
    top = np.max(pitches)
    return sum(level * np.sin(2 * np.pi * k * turns) for k, level in enumerate(partials, 1) if level and k * top < 20000)


def noise(seconds, low=30, high=16000, slope=-3):
    """Noise between two pitches; `slope` in dB per octave: 0 hisses, -3 is natural, -6 rumbles."""
    n = round(seconds * RATE)
    f = np.fft.rfftfreq(n, 1 / RATE)
    spectrum = band(f, low, high) * np.maximum(f, 1) ** (slope / 6.02) * np.exp(2j * np.pi * random.random(len(f)))
    x = np.fft.irfft(spectrum, n)
    return x / np.std(x)


def ring(modes, seconds):
    """A struck body: each mode (pitch, decay, loudness) is a damped sine."""
    return sum(level * fall(seconds, decay, .0008) * tone(np.full(round(seconds * RATE), f), phase=random.random() * .1)
               for f, decay, level in modes if f < 18000)


# Mode ratios of real bodies, and how much sooner the high modes die.
BODIES = dict(bar=((1, 2.76, 5.40, 8.93, 13.3), .7), bell=((.5, 1, 1.19, 1.5, 2, 2.66, 3, 4.1), .5), tin=((1, 1.59, 2.14, 2.65, 3.16, 4.06, 5.13, 6.2), .3),
              box=((1, 1.42, 1.93, 2.51, 3.3, 4.4), .9), bars=((1, 2, 3.01, 4.02), 1))


def strike(body, note, decay, bright=.6, seconds=None):
    """Hits a body from BODIES. `bright`: loudness of each mode relative to the one below it."""
    ratios, damping = BODIES[body]
    modes = [(pitch(note) * r, decay / r ** damping, bright ** k) for k, r in enumerate(ratios)]
    return ring(modes, seconds or decay * .8)


def spring(note, seconds, wobble=.35, rate=(8, 17), decay=None):
    """A boing: a tone that is shaken ever faster and ever less, as a ruler pulled back over the edge of a table."""
    t = clock(seconds)
    shake = np.sin(2 * np.pi * np.cumsum(np.linspace(*rate, len(t))) / RATE) * np.exp(-3 * t / seconds)
    return tone(pitch(note) * 2 ** (wobble * shake), (1, .7, .5, .35, .25, .18, .12)) * fall(seconds, decay or seconds * 1.3, .004)


def bubble(note, rise=1.6):
    """One bubble in water: a short sine that climbs as the bubble nears the surface."""
    seconds = min(.12, 25 / pitch(note))
    return tone(sweep((0, note), (seconds, pitch(note) * rise))) * fall(seconds, seconds * 1.4, .002)


def engine(firing, seconds, throat, balance=1, rough=.08, air=.25):
    """A combustion engine on a circle: one pulse per firing, ringing in the exhaust (`throat`: modes as in `ring`).

    balance 1: every pulse alike, so all tone is on the firing pitch and its multiples (pulling).
    balance -1: every second pulse sucks instead of blowing, so all tone is on the odd halves between (coasting).
    The two never share a partial, and can be mixed in any proportion without cancelling.
    """
    count = 2 * round(firing * seconds / 2)
    n = round(count / firing * RATE)
    when = (np.arange(count) + random.normal(0, rough / 5, count)) % count * n / count
    strength = np.where(np.arange(count) % 2, balance, 1) * (1 + random.normal(0, rough, count))
    before = when.astype(int)  # a pulse between two samples is shared by them
    pulses = np.bincount(before, strength * (1 - when % 1), n) + np.bincount((before + 1) % n, strength * (when % 1), n)
    pulse = ring(throat, min(.25, n / RATE))
    blown = np.abs(echo(np.abs(pulses), fall(.5 / firing, .7 / firing)))
    breath = noise(n / RATE, 500, 7000) * blown / max(blown.max(), 1e-9)
    body = echo(pulses, pulse)
    return body / np.std(body) + air * breath / np.std(breath)


# ---- Shaping

def band(f, low, high, order=2):
    """How much of each frequency passes between two pitches."""
    f = np.maximum(f, 1e-3)
    return 1 / np.sqrt((1 + (low / f) ** (2 * order)) * (1 + (f / high) ** (2 * order)))


def keep(x, low=20, high=20000, order=2):
    """Keeps what lies between two pitches."""
    n = x.shape[-1]
    return np.fft.irfft(np.fft.rfft(x) * band(np.fft.rfftfreq(n, 1 / RATE), low, high, order), n)


def follow(x, centre, octaves=.5):
    """Keeps a band whose centre moves along a curve: whooshes, flames, mouths."""
    n, size = len(x), 1024
    starts = np.arange(0, n, 256)
    where = (starts[:, None] + np.arange(size)) % n
    window = np.hanning(size + 1)[:-1]
    f = np.maximum(np.fft.rfftfreq(size, 1 / RATE), 10)
    passes = np.exp(-.5 * (np.log2(f / np.asarray(centre)[where[:, size // 2]][:, None]) / octaves) ** 2)
    frames = np.fft.irfft(np.fft.rfft(x[where] * window) * passes) * window
    return np.bincount(where.ravel(), frames.ravel(), n) / np.bincount(where.ravel(), np.tile(window ** 2, len(starts)), n)


def echo(x, answer):
    """Plays `answer` at every sample of x (a convolution on the circle)."""
    n = x.shape[-1]
    answer = np.pad(answer, [(0, 0)] * (answer.ndim - 1) + [(0, -answer.shape[-1] % n)])
    answer = answer.reshape(*answer.shape[:-1], -1, n).sum(-2)
    return np.fft.irfft(np.fft.rfft(x) * np.fft.rfft(answer), n)


def room(x, size=.5, wet=-12):
    """Puts a sound in a place. One-shots need silence at the end for it: see `mix`."""
    answer = np.stack([noise(size, 250, 7000) * fall(size, size) for _ in range(x.ndim)])
    answer /= np.sqrt((answer ** 2).sum(-1, keepdims=True))
    return x + gain(wet) * echo(x, answer if x.ndim > 1 else answer[0])


def warm(x, amount=2):
    """Soft overload: thickens, tames peaks, adds harmonics that small speakers can play."""
    return np.tanh(amount * x / np.max(np.abs(x))) / np.tanh(amount)


def play(loop, speed):
    """Plays a loop at a changing speed, as the game does with its engine."""
    return np.interp(np.cumsum(speed) % len(loop), np.arange(len(loop) + 1), np.append(loop, loop[0]))


def higher(x, semitones):
    """A one-shot, played faster or slower as the game does."""
    return np.interp(np.arange(0, len(x), 2 ** (semitones / 12)), np.arange(len(x)), x)


# ---- Putting together

def mix(*layers, seconds=None):
    """Layers are a sound, (sound, time) or (sound, time, gain). Give a loop its `seconds`: what passes them comes in at the start."""
    layers = [layer if isinstance(layer, tuple) else (layer, 0) for layer in layers]
    n = round(seconds * RATE) if seconds else max(round(at * RATE) + x.shape[-1] for x, at, *_ in layers)
    out = np.zeros((*layers[0][0].shape[:-1], n))
    for x, at, *level in layers:
        start, x = round(at * RATE) % n, x * gain(*level or [0])
        while x.shape[-1]:
            fit = min(n - start, x.shape[-1])
            out[..., start:start + fit] += x[..., :fit]
            start, x = 0, x[..., fit:]
    return out


def row(step, sounds, drop=0):
    """One after the other, each `drop` dB softer."""
    return mix(*((x, i * step, -drop * i) for i, x in enumerate(sounds)))


def scatter(seconds, count, make, spread=12, times=None):
    """Many small events at random times and gains: gravel, bubbles, sparks, clapping. `times` draws a time from 0 to 1."""
    return mix(*((make(), (times or random.random)() * seconds, -spread * random.random()) for _ in range(round(count))))


def wide(make, *args, **settings):
    """Stereo from two takes of the same thing."""
    return np.stack([make(*args, **settings) for _ in range(2)])


def from_quietest(loop):
    """A loop may begin anywhere on its circle. Where it is quietest, the rounding of the file format does not click."""
    power = echo(np.atleast_2d(loop ** 2).sum(0), np.ones(960))
    return np.roll(loop, 480 - np.argmin(power), axis=-1)


# ---- Loudness and files

def weighted(x):
    """The sound as the ear weighs it (the K curve of broadcasting)."""
    z = np.exp(-2j * np.pi * np.fft.rfftfreq(x.shape[-1], 1))
    shelf = (1.53512485958697 - 2.69169618940638 * z + 1.19839281085285 * z ** 2) / (1 - 1.69065929318241 * z + .73248077421585 * z ** 2)
    rumble = (1 - z) ** 2 / (1 - 1.99004745483398 * z + .99007225036621 * z ** 2)
    return np.fft.irfft(np.fft.rfft(x) * shelf * rumble, x.shape[-1])


def loudness(x, steady=False):
    """LUFS: of the whole when steady (loops, music), else of the loudest 0.4 s, which is what one notices of a one-shot."""
    power = np.atleast_2d(weighted(x) ** 2).sum(0)
    if not steady:
        size = round(.4 * RATE)
        total = np.cumsum(np.concatenate([np.zeros(size), power, np.zeros(size)]))
        power = np.max(total[size:] - total[:-size]) / size
    return -.691 + 10 * np.log10(np.mean(power) + 1e-12)


def limit(x, ceiling=-2):
    """Turns down only the moments that would pass the ceiling."""
    size = 240
    peak = np.abs(np.atleast_2d(x)).max(0)
    held = np.lib.stride_tricks.sliding_window_view(np.pad(peak, size, mode="wrap"), 2 * size + 1).max(-1)
    smooth = np.pad(np.hanning(size) / np.hanning(size).sum(), (0, len(held) - size))
    return x * echo(np.minimum(1, gain(ceiling) / np.maximum(held, 1e-9)), np.roll(smooth, -size // 2))


def level(x, target, steady=False):
    """Brings a sound to its loudness, without rumble, offset or clipping; a one-shot also starts and ends in silence."""
    x, since = keep(x, 35), np.arange(x.shape[-1])
    edges = np.ones(len(since)) if steady else np.minimum(1, since / 30) * np.minimum(1, since[::-1] / 1500) ** 2
    x = x * edges
    for _ in range(4):
        x = limit(x * gain(target - loudness(x, steady)))
        x = x - edges * x.sum(-1, keepdims=True) / edges.sum()
    return x


def save(x, name, quality=3):
    pcm = np.round(np.clip(x, -1, 1) * 32767).astype("<i2")
    subprocess.run(["oggenc", "-Q", "-r", "-B16", f"-R{RATE}", f"-C{x.ndim}", f"-q{quality}", "-s1", "-o", BAKED / f"{name}.ogg", "-"], input=pcm.T.tobytes(), check=True)


def load(name):
    raw = subprocess.run(["oggdec", "-Q", "-o", "-", BAKED / f"{name}.ogg"], capture_output=True, check=True).stdout
    channels = raw[22]
    x = np.frombuffer(raw[44:len(raw) - len(raw[44:]) % (2 * channels)], "<i2").reshape(-1, channels).T / 32768
    return x[0] if channels == 1 else x
