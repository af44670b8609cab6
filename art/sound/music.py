#!/usr/bin/python3
"""music.py: the music, written as text, played by the General MIDI instruments of FluidR3 (MIT licence) and closed to loops.

A melody is "E5 G5 . G5- A5--": one word per eighth note, - holds on, . rests, | only helps to count.
Keep to white keys, and every reward sound fits the music at any moment.
"""
import os
import struct
import subprocess

from kit import *
from sounds import GROUPS

MARIMBA, UKULELE, BASS, TUBA, CLARINET, WHISTLE, STEELDRUM, GLOCKENSPIEL, ACCORDION = 12, 24, 32, 58, 71, 78, 114, 9, 21
KICK, STICK, CLAP, TAMBOURINE, SHAKER, BLOCK, LOW_BLOCK, TRIANGLE = 36, 37, 39, 54, 70, 76, 77, 81  # on the drum channel

VERSE = """E5 G5 . E5 G5- A5- | G5-- E5 C5--- | D5 F5 . D5 F5- G5- | F5-- D5 B4--- |
           E5 G5 . E5 G5- C6- | B5-- G5 E5--- | F5 A5 . F5 G5- B4- | """
# Melody and chords of eight bars each. The question stays open, the answer comes home.
QUESTION = VERSE + "D5-- E5 D5--.", "C Am Dm G C Em F+G G"
ANSWER = VERSE + "C5- C5 C5 C5--.", "C Am Dm G C Em F+G C"
BRIDGE = """A5--- G5- F5- | G5-- E5 C5--- | F5--- E5- D5- | E5----- . . |
            A5--- G5- F5- | G5-- E5 C5- E5- | D5 D5 . D5 E5- F5- | G5--- G4 A4 B4 D5""", "F C Dm C F C Dm G"
CHORDS = dict(C="C4 E4 G4 C5", Am="C4 E4 A4 C5", Dm="D4 F4 A4 D5", Em="B3 E4 G4 B4", F="C4 F4 A4 C5", G="B3 D4 G4 B4")
ROOTS = dict(C="C2 G2", Am="A2 E2", Dm="D2 A2", Em="E2 B2", F="F2 C2", G="G2 D2")


def key(note):
    return round(69 + 12 * np.log2(pitch(note) / 440))


def melody(text, instrument, loud=90, octave=0, start=0):
    """Notes as (eighth, length, instrument, key, loudness)."""
    notes, now = [], start
    for word in text.replace("|", " ").replace(".", " . ").split():
        length = 1 + word.count("-")
        if word != ".":
            notes.append((now, length * .92, instrument, key(word.strip("-")) + 12 * octave, loud + 8 * (now % 4 == 0)))
        now += length
    return notes


def chords(text):
    """The chord of every half bar."""
    return [half for bar in text.split() for half in (bar.split("+") * 2)[:2]]


def strum(text, start=0, loud=70, instrument=UKULELE):
    """Down, down-up, up-down-up, one string after the other."""
    notes = []
    for i, chord in enumerate(chords(text)):
        strings = [key(note) for note in CHORDS[chord].split()]
        for at, down in (((0, 1), (2, 1), (3, 0)) if i % 2 == 0 else ((1, 0), (2, 1), (3, 0))):
            for k, string in enumerate(strings if down else strings[::-1]):
                notes.append((start + 4 * i + at + .05 * k, .9, instrument, string, loud + 10 * down - 4 * k))
    return notes


def oompah(text, start=0, loud=116, instrument=BASS):
    return [(start + 4 * i, 1.7, instrument, key(ROOTS[chord].split()[i % 2]), loud) for i, chord in enumerate(chords(text))]


def beat(bars, start=0, **patterns):
    """Drum patterns of one bar in eighths, x loud and o soft: beat(8, CLAP="..x...x.")"""
    return [(start + 8 * bar + i, .5, "drums", globals()[drum], 108 if hit == "x" else 64)
            for drum, pattern in patterns.items() for bar in range(bars) for i, hit in enumerate(pattern) if hit != "."]


def section(start, song, players, strings=70, bass=116, **drums):
    """Eight bars: a melody by some players (instrument: loudness and octave) over ukulele, bass and drums."""
    text, harmony = song
    notes = strum(harmony, start, strings) + beat(8, start, **drums) + (oompah(harmony, start, bass) if bass else [])
    return notes + [note for instrument, (loud, octave) in players.items() for note in melody(text, instrument, loud, octave, start)]


def frontend():
    """A whistle, then a glockenspiel with it, a bridge for the steel drum, the tuba's turn, and everybody."""
    groove = dict(SHAKER="oxoxoxox", KICK="x...x...", STICK="..x...x.")
    everybody = {WHISTLE: (80, 0), MARIMBA: (84, -1), GLOCKENSPIEL: (60, 0)}
    return 40, [
        *section(0, QUESTION, {WHISTLE: (80, 0)}, SHAKER="o.x.o.x.", KICK="x...x..."),
        *section(64, ANSWER, {WHISTLE: (80, 0), GLOCKENSPIEL: (58, 0)}, **groove),
        *section(128, BRIDGE, {STEELDRUM: (118, 0), CLARINET: (84, -1)}, **groove, TAMBOURINE="..o...o."),
        *section(192, QUESTION, {TUBA: (94, -2)}, 62, 0, BLOCK="..x...x.", LOW_BLOCK="x...x.x.", SHAKER="o.o.o.o."),
        *section(256, ANSWER, everybody, **groove, CLAP="..x...x.", TAMBOURINE="o.o.o.o.")]


TUNES = dict(FrontendMusic=("music", frontend, 112.5))  # beats a minute; 2880000 / tempo must be whole


def hummable(song):
    """Semitones from lowest to highest note, share of small steps, share of beats that rest on the chord."""
    notes, beneath = melody(song[0], 0), chords(song[1])
    keys = [note for _, _, _, note, _ in notes]
    rests = [note % 12 in [key(c) % 12 for c in CHORDS[beneath[now // 4]].split()] for now, _, _, note, _ in notes if now % 4 == 0]
    return max(keys) - min(keys), np.mean(np.abs(np.diff(keys)) <= 4), np.mean(rests)


def midi(notes, tempo):
    """A MIDI file, 480 ticks a beat."""
    instruments = sorted({instrument for _, _, instrument, _, _ in notes if instrument != "drums"})
    channel = {instrument: i + (i > 8) for i, instrument in enumerate(instruments)} | {"drums": 9}
    events = [(0, bytes((0xC0 + channel[i], i))) for i in instruments]
    events += [(0, bytes((0xB0 + channel[i], 10, 64 + (-1) ** n * 7 * n))) for n, i in enumerate(instruments)]  # from left to right
    for at, length, instrument, note, loud in notes:
        events.append((round(240 * at), bytes((0x90 + channel[instrument], note, min(127, loud)))))
        events.append((round(240 * (at + length)), bytes((0x80 + channel[instrument], note, 0))))
    track, now = b"\0\xff\x51\x03" + struct.pack(">I", round(60e6 / tempo))[1:], 0
    for at, event in sorted(events, key=lambda e: (e[0], e[1][0] >= 0x90, e[1])):
        wait, now = at - now, at
        track += bytes([0x80 | wait >> 7] if wait > 127 else []) + bytes([wait & 127]) + event
    track += b"\0\xff\x2f\0"
    return b"MThd" + struct.pack(">IHHH", 6, 0, 1, 480) + b"MTrk" + struct.pack(">I", len(track)) + track


def soundfont():
    files = subprocess.run(["dpkg", "-L", "fluid-soundfont-gm"], capture_output=True, text=True, check=True).stdout
    return next(file for file in files.split() if file.endswith("GM.sf2"))


def perform(name):
    _, arrange, tempo = TUNES[name]
    bars, notes = arrange()
    with open(f"{name}.mid", "wb") as file:
        file.write(midi(notes, tempo))
    dry = ["-niq", "-g0.4", "-R0", "-C0", f"-r{RATE}", "-Traw", "-Os16", "-F-"]
    played = subprocess.run(["fluidsynth", *dry, soundfont(), file.name], capture_output=True, check=True).stdout
    os.remove(file.name)
    x = np.frombuffer(played[:len(played) // 4 * 4], "<i2").reshape(-1, 2).T / 32768
    seed(name)
    return room(mix(x, seconds=bars * 240 / tempo), .9, -15)  # the last notes ring on into the first


if __name__ == "__main__":
    BAKED.mkdir(exist_ok=True)
    for name in TUNES:
        save(level(perform(name), *GROUPS[TUNES[name][0]]), name, quality=3)
        print(name, "baked")
