#!/usr/bin/python3
"""sounds.py: every sound of the game but the music. Run it to bake them all, or name some: ./sounds.py CoinPickup Idle

Whatever has a pitch plays white keys: rewards C D E G A, so that they fit each other and the music in any order.
"""
import multiprocessing
import sys

from kit import *

# Loudness in LUFS, and whether it is that of the whole (loops) or of the loudest 0.4 s (one-shots).
GROUPS = dict(engine=(-20, True), surface=(-26, True), breath=(-30, True), swell=(-21, True), place=(-33, True), ui=(-23, False), small=(-23, False), medium=(-19, False),
              big=(-15, False), coin=(-20, False), reward=(-18, False), fanfare=(-16, False), music=(-21, True))
SOUNDS = {}  # name: (group, recipe)


def add(group, **recipes):
    SOUNDS.update({name: (group, recipe) for name, recipe in recipes.items()})


place = .5  # of the take being made among its sisters, 0 to 1


def takes(group, name, count, recipe):
    """Several sounds from one recipe: each has its own luck and its own place in `vary`, so that repeats do not tire."""
    def take(i):
        global place
        place = (i - .5) / count
        sound = recipe()
        place = .5
        return sound
    add(group, **{f"{name}{i}": lambda i=i: take(i) for i in range(1, count + 1)})


def vary(low, high):
    """Even steps from take to take, in the middle for a sound that has only one."""
    return low * (high / low) ** place


# ---- Instruments and materials that several sounds share

def toy(note, decay=.7):
    """Our signature: a toy glockenspiel, hit with a wooden stick."""
    return mix(strike("bars", note, decay, .3), (strike("box", 1900, .05, .8), 0, -16))


def tune(notes, step=.08, decay=.7, play=toy):
    """"C5 E5+G5 . C6": one after the other, + together, . a rest."""
    return mix(*((play(note, decay), i * step) for i, chord in enumerate(notes.split()) if chord != "." for note in chord.split("+")))


def horn(note, seconds=.3, scoop=.94):
    """A small brass band of one: scoops up to its note and brightens as it is blown."""
    curve = sweep((0, pitch(note) * scoop), (.05, note), (seconds, note)) * (1 + .006 * np.sin(2 * np.pi * 5.5 * clock(seconds)))
    swell = line((0, 0), (.03, 1), (seconds * .7, .75), (seconds, 0))
    return tone(curve, (1, .7, .45, .2)) * swell + tone(curve, (0, 0, .3, .4, .4, .3, .25, .2, .12, .08)) * swell ** 3


def whistle(*points):
    """A slide whistle."""
    curve = sweep(*points)
    return (tone(curve, (1, .12, .1)) + .12 * follow(noise(points[-1][0]), curve, .15)) * line((0, 0), (.03, 1), (points[-1][0] - .05, .8), (points[-1][0], 0))


def thud(note, decay):
    """Something heavy and soft. The knock on top is what a phone plays of it."""
    return mix(tone(sweep((0, note * 2.4), (.03, note * 1.2), (decay, note)), (1, .5, .3, .2)) * fall(decay, decay, .001), (burst(150, 1600, decay * .5), 0, -6))


def burst(low, high, decay):
    return noise(decay, low, high) * fall(decay, decay, .0005)


def whoosh(*points, octaves=.6):
    """Air along a curve of pitches, loudest in the middle."""
    seconds = points[-1][0]
    return follow(noise(seconds, 60, 14000), sweep(*points), octaves) * np.sin(np.pi * (clock(seconds) / seconds) ** .7) ** 1.2


def bounces(make, gap, count, shrink=.7):
    """Something falls, bounces lower and sooner, and comes to rest."""
    return mix(*((make(), gap * (1 - shrink ** i) / (1 - shrink), -3 * i) for i in range(count)))


def early():
    """For `scatter`: most events near the start."""
    return random.random() ** 2.5


def plank():
    return mix(strike("box", between(170, 700), between(.08, .2), .75), (burst(500, 5000, .05), 0, -10))


def bolt():
    return strike("bar", between(1800, 4200), between(.1, .3), .5)


def creak(note, seconds, rasp=30):
    """Wood or rope under load."""
    stick = 1 + .75 * np.sin(2 * np.pi * rasp * clock(seconds))
    return tone(sweep((0, note), (seconds, note * 1.3)), (1, .8, .7, .5, .4, .3, .2)) * swell(seconds, 1.5) * stick


def squeak(low=900, high=1700, seconds=.2):
    """A rubber toy, pressed."""
    curve = sweep((0, low), (seconds * .3, high), (seconds * .7, high * .9), (seconds, low * .8))
    return (tone(curve, (1, .35, .5, .15, .2)) + .1 * follow(noise(seconds), curve * 2, .3)) * line(
        (0, 0), (.01, 1), (seconds * .6, .7), (seconds * .9, .05), (seconds, 0))


def shout(note, seconds):
    """One of a crowd: hey!"""
    formants = ((650, 1), (1750, .5), (2700, .25))
    levels = [sum(loud * np.exp(-((k * note - f) / 160) ** 2) for f, loud in formants) + .02 for k in range(1, 14)]
    return tone(sweep((0, note * .85), (seconds * .3, note * 1.15), (seconds, note * .8)), levels) * swell(seconds)


# ---- The truck's voice

FIRING = (49, 73.5, 110.25, 165.4)  # Hz of the four bands: a fifth apart. The game plays each from 0.8165 to 1.2247 of its speed.


def throat(size):
    """What rings in the exhaust; a bigger one is deeper."""
    return [(95 / size, .09, .8), (190 / size, .06, 1), (390 / size, .04, .8), (760 / size, .03, .9), (1500 / size, .018, .7), (2700 / size, .01, .45)]


for i, firing in enumerate(FIRING):
    add("engine", **{f"EngineOn{i + 1}": lambda f=firing, i=i: warm(engine(f, 3, throat(1.12 ** -i)), 1.5),
                     f"EngineOff{i + 1}": lambda f=firing, i=i: warm(engine(f, 3, throat(1.12 ** -i), balance=-1, air=.15), 1.5)})


def rev(*speeds):
    """The engine blips: `speeds` are times and firing pitches."""
    sound = play(engine(100, 2, throat(.9), balance=.5), sweep(*speeds) / 100)
    return warm(sound * line((0, 0), (.02, .6), (speeds[1][0], 1), (speeds[-1][0] - .02, .12), (speeds[-1][0], 0)))


def flutter(seconds, rate=18):
    """Fire and wind never hold still."""
    return drift(seconds, .35, 1.6, rate)


def tyres():
    """Rubber that sings in thirds."""
    squeal = drift(3, 820, 980, 6)
    return (tone(whole(squeal), (1, .5, .35, .2, .1)) + .5 * tone(whole(squeal * 1.25), (1, .3, .2))) * flutter(3, 9) + .5 * noise(3, 600, 6000)


add("breath",
    # No tone of its own, so that it cannot beat with the bands; it fills the dips where two of them meet.
    EngineAir=lambda: follow(noise(3, 200, 12000), drift(3, 700, 1100, 3), .9) * flutter(3, 30) + .3 * noise(3, 300, 3000))
add("surface",
    Idle=lambda: engine(30, 4, throat(.8), balance=.45, rough=.12),
    WaterEngine=lambda: mix(scatter(3, 260, lambda: bubble(between(250, 1100)), 9), (keep(engine(42, 3, throat(1)), 60, 500), 0, -14), seconds=3),
    Gravel=lambda: mix(scatter(3, 1300, lambda: burst(between(500, 1800), 6500, between(.006, .03)), 18), (noise(3, 120, 900) * flutter(3), 0, -22), seconds=3),
    TyreSkid=tyres,
    MudSkid=lambda: mix(scatter(3, 120, lambda: bubble(between(160, 600), 2.2), 10), (noise(3, 150, 1400) * flutter(3, 11) ** 1.5, 0, -14), seconds=3),
    SnowSkid=lambda: mix(scatter(3, 700, lambda: burst(between(900, 2500), 5500, between(.01, .04)), 12), (noise(3, 400, 5000) * flutter(3, 6), 0, -14), seconds=3),
    FlameLoop=lambda: follow(noise(3, 60, 9000, -4), drift(3, 260, 620, 7), 1.3) * flutter(3, 22))

takes("medium", "Backfire", 3, lambda: mix(burst(vary(150, 900), 5000, .12), thud(vary(110, 200), .16), (whoosh((0, 900), (.2, 300)), .02, -8)))
add("medium", FlameOneShot=lambda: mix(whoosh((0, 180), (.12, 900), (.55, 250), octaves=1.1), (thud(90, .2), 0, -6)))


# ---- Knocks, landings and wrecks

def dent(size):
    """The truck's shell is hit: a thud, a knock, a tin body and loose bolts. `size` 1 to 3."""
    body = strike("tin", vary(220, 420) / size ** .5, .16 * size, .75)
    return mix(thud(vary(150, 200) / size ** .6, .12 * size), (strike("box", vary(420, 800), .06 * size), 0, -7 + 2 * size), (body, 0, -5 + size), (burst(vary(400, 1400), 6000, .03 * size), 0, -8),
               (scatter(.1 * size, 2 * size, bolt), .02, -16))


def splash(size, drops):
    falling = scatter(size, drops, lambda: bubble(between(400, 2200)), times=early)
    return mix(whoosh((0, 500), (.1, vary(1300, 2600)), (size, vary(700, 1200)), octaves=1.2), (thud(vary(85, 140), .2), 0, -6), (falling, .05, -4))


def boom(seconds=1.6):
    """A cork, a blast and a rumble: more party popper than war."""
    cork = tone(sweep((0, vary(300, 800)), (.05, vary(900, 1900)))) * fall(.05, .08)
    blast = follow(noise(seconds, 40, 10000, -4), sweep((0, 1800), (.15, vary(300, 800)), (seconds, vary(90, 190))), 1.3) * fall(seconds, seconds * 1.1, .001)
    rumble = tone(sweep((0, 210), (.1, vary(80, 115)), (seconds, 45)), (1, .6, .4, .2)) * fall(seconds, seconds * .8)
    sparks = scatter(seconds * .8, 40, lambda: burst(vary(500, 3000), 9000, .03), times=early)
    return warm(mix((cork, 0, 2), (blast, 0, 4), rumble, (sparks, .05, -4)), 3)


takes("small", "ImpactSmall", 3, lambda: dent(1))
takes("medium", "ImpactMedium", 3, lambda: dent(2))
takes("big", "ImpactBig", 3, lambda: dent(3.5))
takes("medium", "LandWater", 2, lambda: splash(.7, 30))
takes("medium", "LandMud", 2, lambda: mix(thud(vary(75, 140), .25), (whoosh((0, vary(600, 1500)), (.08, 300), (.3, vary(500, 1100)), octaves=.8), .02),
                                          (scatter(.35, 9, lambda: bubble(between(.6, 1.6) * vary(220, 450), 2.4)), .06)))
takes("medium", "LandSand", 2, lambda: mix(thud(vary(85, 150), .2), (noise(.4, vary(400, 2200), 7000) * fall(.4, .45, .01), .01, -9),
                                           (scatter(.3, 40, lambda: burst(1500, 7000, .01), times=early), .05, -12)))
takes("medium", "LandSnow", 2, lambda: mix(thud(vary(90, 170), .16), (scatter(.24, 110, lambda: burst(vary(500, 2200), 5000, .02), times=early), .01, -4)))
takes("big", "Explosion", 2, boom)
add("medium",
    # A hubcap spins down, a tyre hops away, bolts rain, and a spring has had enough.
    Debris1=lambda: mix(*((strike("tin", 620 + 12 * i, .25, .7), .9 * (1 - .86 ** i), -i) for i in range(16))),
    Debris2=lambda: bounces(lambda: mix(thud(130, .15), (spring(190, .22, .15), 0, -8)), .38, 5),
    Debris3=lambda: scatter(.9, 16, bolt, times=early),
    Debris4=lambda: mix(strike("tin", 300, .3), (spring("C4", .8, .5), .05)),
    AxleBreak=lambda: mix(burst(400, 7000, .06), (strike("bar", 340, .5, .7), 0, -2), (spring("G3", .6, .6), .08, -3), (bounces(bolt, .16, 5), .2, -8)),
    Booster=lambda: mix(whoosh((0, 300), (.25, 1700), (.8, 4500), octaves=.9), (follow(noise(.6, 60, 9000, -4), sweep((0, 900), (.6, 250)), 1.3) * fall(.6, .7), 0, -4), (thud(90, .25), 0, -6)),
    LandContainer=lambda: mix(thud(75, .4), (strike("tin", 118, 1.1, .85), 0, 2), (scatter(.4, 7, lambda: strike("tin", between(300, 600), .2)), .08, -12)))
takes("medium", "CrateDestruction", 4, lambda: mix(burst(300, 6000, .1), (thud(140, .15), 0, -3), (scatter(.4, 14, plank, times=early), 0, 2)))
takes("medium", "CarCrunch", 3, lambda: mix(strike("tin", vary(150, 260), .3, .85), (thud(vary(95, 130), .2), 0, -1), (scatter(.22, 12, lambda: strike("tin", between(350, 1100), .1), times=early), .01, -2),
                                             (burst(900, 7000, .1), 0, -6), (scatter(.3, 6, lambda: strike("bar", between(2600, 5200), .15), times=early), .05, -14)))  # sheet metal, then glass
takes("small", "PalletCollision", 4, lambda: mix(plank(), (plank(), between(.03, .09), -4), (thud(150, .1), 0, -6)))
takes("small", "BodyCollision", 3, lambda: mix(thud(between(140, 190), .14), (squeak(between(420, 560), between(700, 850), .13), .03, -9)))


# ---- Rewards, and the mascot

def coin(notes, tier):
    """The three coins are one chord, so any row of them is a tune. The game plays each tier a semitone above the one before."""
    return higher(tune(notes, .045, .55), -tier)


add("coin", CoinBronze=lambda: coin("C6", 0), CoinSilver=lambda: coin("E6", 1), CoinGold=lambda: coin("G6 C7", 2))
add("small", CoinPickup=lambda: mix(strike("bar", 4186, .12, .4), (burst(3000, 9000, .03), 0, -9)))  # rings along with every coin
add("reward",
    FuelPickup=lambda: mix((strike("tin", 520, .15), 0, -8), (row(.075, [bubble(300 * 1.19 ** i, 1.9) for i in range(5)]), .04, 2), (tune("G5 C6"), .38, -3)),
    FuelCollected=lambda: mix(row(.07, [bubble(260 * 1.12 ** i, 1.9) for i in range(7)]), (tune("C6"), .5, -4)),
    Checkpoint=lambda: mix(tune("G5 C6 E6+G6", .09, .9), (whoosh((0, 700), (.3, 3000)), 0, -12)),
    SuccessStunt=lambda: mix(tune("C5 E5 G5 C6 E6+G6", .06, .9), (horn("G4", .3), .24, -6), (horn("C5", .3), .24, -6)),
    SuccessWheelie=lambda: mix(whistle((0, "C5"), (.3, "G5"), (.36, "G5")), (tune("G5 C6+E6", .08, .8), .32)),
    SuccessBigAir=lambda: mix(whistle((0, "G4"), (.5, "G5"), (.6, "G5")), (tune("C6 E6 G6", .07, .9), .55)),
    OutOfFuel=lambda: mix(tune("A5 E5 . A5 E5", .13, .35), (strike("tin", 380, .2), 0, -12)),
    RunOutOfFuel=lambda: mix(rev((0, 70), (.1, 75), (.9, 18)), (horn("E4", .2), .75, -8), (horn("C4", .45, 1.06), .95, -8)),
    MascotTriggered=lambda: mix((squeak(1000, 2100, .28), 0), (spring("A4", .5, .5), .1, -2)),
    BombTimer=lambda: mix(row(.2, [strike("box", note, .07, .5) for note in (1050, 800) * 3]), (toy("A5", .5), 1.2, -2)),
    HawkCry=lambda: mix(tone(sweep((0, 2100), (.08, 2900), (.8, 1900)), (1, .5, .3)) * line((0, 0), (.05, 1), (.4, .7), (.8, 0)),
                        (whoosh((0, 3000), (.8, 2000), octaves=.3), 0, -8)))


def parade(melody, low, step=.13, last=.8):
    """Horns in two parts with the toy on top; the last note is held, over a drum and a cymbal."""
    def part(notes, play, level):
        return [(play(note, last if i == len(notes) - 1 else step * 1.15), i * step, level) for i, note in enumerate(notes) if note != "."]
    high, end = melody.split(), step * melody.count(" ")
    return mix(*part(high, horn, 0), *part(low.split(), horn, -3), *part(high, lambda note, _: toy(note, .8), -6),
               (thud(110, .3), end, -2), (noise(.5, 3000, 12000, 0) * fall(.5, .8), end, -17))


def cheer(seconds):
    """Everybody at once, then fewer and fewer."""
    return mix(scatter(seconds, 110, lambda: shout(between(190, 560), between(.4, .8)), times=early),
               (scatter(seconds, 300, lambda: burst(900, 3500, .03), times=early), 0, 2), (whistle((0, 1500), (.2, 2300), (.45, 1700)), .7, -12))


# The sign bursts, two poppers throw confetti, and the crowd is beside itself.
add("big", FinishLine=lambda: mix((mix(burst(300, 6000, .1), scatter(.3, 10, plank, times=early)), 0, 2), *((pop(180, 1500, .07), at, 2) for at in (.03, .16)),
                                  *((burst(900, 9000, .12), at, -6) for at in (.05, .18)), (tune("C6 E6 G6", .07, .9), .1, -8), (cheer(1.6), .12, 2)))
add("fanfare",
    ResultsFanfare=lambda: parade("G4 C5 E5 . D5 E5 G5", "E4 G4 C5 . B4 C5 E5"),
    RaceWon=lambda: parade("C5 C5 E5 G5 . E5 G5 A5 . G5 C6", "G4 G4 C5 E5 . C5 E5 F5 . D5 G5", last=1.2),
    RaceLost=lambda: mix(row(.3, [horn("G4", .28), horn("E4", .28), horn("D4", .28), horn("C4", .9, 1.06)]),
                         (spring("G3", .7, .4), 1.7, -4)),
    NewRecord=lambda: parade("E5 G5 E5 G5 A5 . C6", "C5 E5 C5 E5 F5 . G5", .1, 1),
    Prestige=lambda: mix(tune("C5 D5 E5 G5 A5 C6 D6 E6 G6", .055, .9), (parade("C5 . G5", "G4 . E5", .16, 1.2), .45)),
    GiftTruck=lambda: mix(rev((0, 60), (.25, 190), (.8, 60)), (parade("G4 C5 . E5", "E4 G4 . C5", .12, .9), .5)))


# ---- Screens and cards

def pop(low, high, seconds=.09):
    return tone(sweep((0, low), (seconds, high)), (1, .25)) * fall(seconds, seconds * 1.5, .003)


def flick():
    """A card: air and a snap of paper."""
    return mix((whoosh((0, 2200), (.09, 5000)), 0, -4), (burst(1800, 9000, .02), .07), (strike("box", 640, .04), .075, -8))


add("ui",
    DefaultButtonPress=lambda: mix(strike("bars", "C5", .12, .35), (strike("box", 1200, .04), 0, -6)),
    DefaultTabPress=lambda: mix(strike("bars", "E5", .1, .35), (strike("box", 1500, .04), 0, -6)),
    BackButton=lambda: mix(strike("bars", "E5", .09, .35), (strike("bars", "C5", .12, .35), .06), (strike("box", 1000, .04), 0, -8)),
    LockedButton=lambda: mix(strike("box", 260, .09), (strike("box", 220, .1), .1), (strike("tin", 900, .1), .1, -12)),
    PopupOpening1=lambda: mix(pop("C5", "G5"), (pop("G5", "C6", .12), .06), (whoosh((0, 600), (.2, 2400)), 0, -12)),
    PopupClosing1=lambda: mix(pop("G5", "C5", .12), (whoosh((0, 2000), (.18, 500)), 0, -12)),
    StoreOpen=lambda: mix(tune("E6 C6", .11, .9), (strike("tin", 1500, .15), 0, -14)),
    Purchase=lambda: mix((scatter(.14, 6, bolt), 0, -8), (strike("box", 300, .1), .12), (tune("G5+C6 E6", .07, .9), .14)),
    EquipCustomisation=lambda: mix((row(.035, [strike("bar", 1500 + 90 * i, .04) for i in range(6)]), 0, -8),
                                   (strike("box", 330, .12), .23, 2), (toy("G5", .4), .24, -4)),
    ResultsWhoosh=lambda: whoosh((0, 350), (.5, 1400), (1, 3200)),
    ResultsLand=lambda: mix(thud(150, .14), (toy("C5", .3), 0, -3)),
    HtwDrawCard=lambda: mix((row(.04, [strike("box", between(170, 190), .07) for _ in range(21)], drop=-.7), 0, -16), (flick(), .86)),  # a drum roll
    HtwShowCards=lambda: row(.085, [flick() for _ in range(4)]),
    GiftOpens=lambda: mix(whoosh((0, 1500), (.12, 6000), octaves=.9), (scatter(.25, 20, lambda: burst(2000, 9000, .015)), 0, -8),
                          (pop("C5", "C6"), .2)),
    UIEngineRev=lambda: rev((0, 55), (.22, 180), (.8, 50)))
add("reward",
    GiftContentsAppear=lambda: tune("C5 E5 G5 A5 C6 E6", .05, .9),
    GiftCoins=lambda: row(.07, [toy(note, .4) * between(.6, 1) for note in ("C6", "E6", "G6") * 3]),
    HtwNotRoadblock=lambda: tune("C5 G5 C6+E6", .09, .9),
    HtwGetReward=lambda: mix(tune("G5 A5 C6 E6+G6", .07, 1), (scatter(.5, 10, bolt), .2, -18)),
    HtwRoadblock=lambda: mix(dent(2), (horn("E4", .25), .12, -3), (horn("C4", .5, 1.1), .38, -3), (strike("box", 300, .1), .02)),
    HtwRev=lambda: rev((0, 50), (.2, 150), (.4, 90), (.65, 200), (1.2, 50)))
add("big", HtwAbandon=lambda: mix((whistle((0, "C5"), (.72, "C6"), (.78, "C6")), 0, -14), (boom(1.4), .8)))  # the truck flies at 0.8 s


# ---- Obstacles and the crowd

add("surface",
    BoulderRoll=lambda: mix(noise(3, 60, 500, -4) * flutter(3, 7) ** 1.6, scatter(3, 70, lambda: thud(between(110, 240), .08)),
                            (scatter(3, 200, lambda: burst(700, 4000, .015)), 0, -10), seconds=3),
    Pulley=lambda: mix(row(1 / 8, [strike("bar", note, .06) for note in (700, 640) * 12]),
                       (tone(whole(drift(3, 330, 380, 2)), (1, .7, .6, .4, .3, .2)) * flutter(3, 8), 0, -16), seconds=3),
    SeeSawSmash=lambda: mix(row(1, [creak(note, .75) for note in (150, 130, 170)]), (scatter(3, 9, plank), 0, -6), seconds=3))
add("swell",  # these come and go with a bridge, a jump or a stunt
    BridgeCrumble=lambda: mix(scatter(3, 60, plank), (noise(3, 100, 900) * flutter(3), 0, -16), seconds=3),
    RopeBridge=lambda: mix(scatter(3, 40, plank), *((creak(note, .45, 38), at, -8) for note, at in ((210, .2), (260, 1.1), (190, 1.9), (240, 2.6))), seconds=3),
    BigAir=lambda: follow(noise(4, 100, 12000), drift(4, 500, 1500, .8), .5) * flutter(4, 3),
    CrowdCheering=lambda: mix(scatter(4, 110, lambda: shout(between(170, 520), between(.4, .9))), (scatter(4, 260, lambda: burst(900, 3500, .03)), 0, 2),
                              (whistle((0, 1500), (.2, 2300), (.45, 1700)), 1.2, -14), seconds=4))
add("medium",
    SpringMine=lambda: mix(row(.16, [strike("box", 1050, .06, .5) for _ in range(3)]), (thud(110, .2), .5), (spring("G3", .7, .5), .5, 2)),  # it waits half a second
    SeeSawStop=lambda: mix(thud(100, .22), plank(), (plank(), .07, -5)),
    PulleyStop=lambda: mix(strike("bar", 290, .4, .7), thud(120, .15)),
    BoulderGround=lambda: mix(thud(70, .4), (scatter(.4, 25, lambda: burst(500, 4000, .03), times=early), 0, -5)),
    WreckingBallSwing=lambda: whoosh((0, 160), (.5, 620), (1, 170), octaves=.7))
add("big", BoulderTruck=lambda: mix(dent(3), (thud(75, .4), .01)), WreckingBallHit=lambda: mix(dent(3), (strike("bell", 260, 1.3, .85), 0, -4)))


# ---- Places: long and quiet, in stereo. The ear must find nothing to count, so events are few and soft.

def pan(x, side):
    """-1 left to 1 right."""
    return np.stack([x * np.sqrt((1 - side) / 2), x * np.sqrt((1 + side) / 2)])


def chirp(low, high, notes=3):
    return row(.1, [tone(sweep((0, between(low, high)), (.07, between(low, high)))) * swell(.07) for _ in range(notes)])


def afar(*events):
    """Places (sound, time, side, gain) in an open space. Distance takes the highs."""
    scene = mix(*((pan(x, side), at, level) for x, at, side, level in events), seconds=24)
    return room(keep(scene, 200, 2500), 1.2, -4)


def beach():
    def wave(seconds):
        return follow(noise(seconds, 60, 12000), 250 + 900 * swell(seconds, 2), 1.1) * swell(seconds, 2)
    def gull():
        return row(.34, [shout(between(900, 1150), .28) for _ in range(3)], drop=2)
    surf = mix((wide(wave, 8), 0), (wide(wave, 9), 7), (wide(wave, 9.5), 15), (wide(noise, 24, 200, 5000), 0, -16), seconds=24)
    return mix(surf, afar((gull(), 6.8, -.6, 0), (gull(), 15, .5, -2), (chirp(2400, 3600), 23, .8, -6)))


def city():
    def traffic():
        return noise(24, 70, 700, -4) * drift(24, .6, 1.5, .3) + .5 * follow(noise(24), drift(24, 250, 900, .25), .6)
    return mix(wide(traffic), afar(
        (horn("C5", .22) + horn("E5", .22), 3, -.7, -8), (row(.3, [horn("G5", .2), horn("G5", .2)]), 9.2, .6, -10), (tune("E6 E6", .2, .8), 15, .3, -10),
        *((chirp(3000, 4800, 4), at, side, -12) for at, side in ((6, .8), (12.4, -.4), (18.1, -.8), (21, .5)))))


def mountain():
    def wind():
        return follow(noise(24, 80, 9000), drift(24, 260, 800, .35), .45) * drift(24, .4, 1.6, .3) + .25 * noise(24, 100, 2500)
    def cow(note):
        return mix(*((strike("tin", note, .3, .5), at) for at in (0, .42, .95)))
    brook = scatter(24, 900, lambda: pan(bubble(between(700, 2600)), random.uniform(-.9, .1)), 9)
    return mix(wide(wind), (brook, 0, -27), afar((cow("G5"), 2, .6, 2), (cow("E5"), 10.6, .2, 0), (cow("G5"), 17, .7, 1),
                                                 (chirp(2000, 2900, 2), 7, -.7, -6), (chirp(2000, 2900, 2), 20, -.5, -8)), seconds=24)


add("place", AtmosphereBeach=beach, AtmosphereCity=city, AtmosphereMountain=mountain)


# ---- Baking

def bake(name):
    group, recipe = SOUNDS[name]
    seed(name)
    target, steady = GROUPS[group]
    x = from_quietest(recipe()) if steady else recipe()
    save(level(x, target, steady), name, quality=2 if group == "place" else 3)
    return name


if __name__ == "__main__":
    BAKED.mkdir(exist_ok=True)
    chosen = [name for name in SOUNDS if not sys.argv[1:] or any(word in name for word in sys.argv[1:])]
    with multiprocessing.Pool() as pool:
        print(f"{len(list(pool.imap_unordered(bake, chosen)))} sounds baked")
