"""Sixteen posters for the stages, 512 x 256, in six languages: python3 billboards.py [NAME]. At most four words, one picture, readable from a driving truck."""
from kit import *

W, H = 512, 256
LANGS = ["EN", "DE", "ES", "FR", "PT-BR", "RU"]

WORDS = dict(
    SuperSour=["SUPER|SOUR", "SUPER|SAUER", "SÚPER|LIMÓN", "SUPER|CITRON", "SUPER|LIMÃO", "КИСЛЫЙ|95"],
    AlmostBridges=["ALMOST BRIDGES", "FAST BRÜCKEN", "CASI PUENTES", "PRESQUE UN PONT", "QUASE PONTES", "ПОЧТИ МОСТЫ"],
    FlatParking=["FLAT RATE|PARKING", "FLATRATE|PARKEN", "TARIFA|PLANA", "PARKING|À PLAT", "VAGA|AMASSADA", "ПЛОСКАЯ|ПАРКОВКА"],
    MudSpa=["MUD SPA", "MATSCH-SPA", "SPA DE BARRO", "SPA DE BOUE", "SPA DE LAMA", "СПА «ЛУЖА»"],
    SproingBeds=["SPROING|BEDS", "SPRING-|BETTEN", "CAMAS|BRINCO", "LITS|HOP-HOP", "CAMAS|PULA-PULA", "ПРЫГ-|КРОВАТЬ"],
    SnailExpress=["SNAIL|EXPRESS", "SCHNECKEN-|POST", "CARACOL|EXPRÉS", "ESCARGOT|EXPRESS", "CARACOL|EXPRESSO", "УЛИТКА-|ЭКСПРЕСС"],
    Brrr=["BRRR!|ICE CREAM", "BRRR!|EIS", "¡BRRR!|HELADOS", "BRRR !|GLACES", "BRRR!|SORVETE", "БРРР!|ПЛОМБИР"],
    GrannySchool=["GRANNY’S|DRIVING|SCHOOL", "OMAS|FAHR-|SCHULE", "AUTO-|ESCUELA|ABUELA", "AUTO-|ÉCOLE|MAMIE", "AUTO-|ESCOLA|DA VOVÓ", "БАБУШКИНА|АВТО-|ШКОЛА"],
    OopsGlue=["WHOOPS!|GLUE", "HOPPLA!|KLEBER", "¡UY!|PEGAMENTO", "OUPS !|COLLE", "OPA!|COLA", "ОЙ!|КЛЕЙ"],
    PeelGood=["PEEL|GOOD", "SCHÄL DICH|WOHL", "BUENA|CÁSCARA", "BELLE|PELURE", "BOA|CASCA", "КРЕМ|«КОЖУРА»"],
    HonkHorns=["HONK!|HORNS", "GANS|LAUT", "¡CUAC!|BOCINAS", "COIN-COIN|KLAXONS", "QUÁ-QUÁ!|BUZINAS", "ГА-ГА!|ГУДКИ"],
    LoopSoup=["LOOP|SOUP", "LOOPING-|SUPPE", "SOPA|LOOPING", "SOUPE|LOOPING", "SOPA|LOOPING", "СУП|С ПЕТЛЁЙ"],
    SpareDoughnuts=["SPARE|DOUGHNUT", "ERSATZ-|KRINGEL", "ROSCA DE|REPUESTO", "BEIGNET DE|SECOURS", "ROSQUINHA|ESTEPE", "ЗАПАСНОЙ|ПОНЧИК"],
    MotelZzz=["MOTEL ZZZ", "MOTEL ZZZ", "MOTEL ZZZ", "MOTEL ZZZ", "MOTEL ZZZ", "МОТЕЛЬ ХРР"],
    PieTooLate=["PIE?|TOO LATE!", "KUCHEN?|ZU SPÄT!", "¿TARTA?|¡TARDE!", "TARTE ?|TROP TARD !", "TORTA?|TARDE!", "ПИРОГ?|ПОЗДНО!"],
    TomatoIsFruit=["TOMATO|IS FRUIT!", "TOMATE|IST OBST!", "¡TOMATE|ES FRUTA!", "TOMATE :|UN FRUIT !", "TOMATE|É FRUTA!", "ПОМИДОР —|ЭТО ФРУКТ!"],
)


def back(a, b, x=150, y=128, ray=WHITE):
    return rect(0, 0, W, H, down(a, b)) + rays(x, y, 560, ray, 12, .13)


def fuel_can(x, y, s=1, turn=0):
    return at(x, y, line("M-16-52v-16h32v16", NAVY, 9) + path("M24-50l18-20 14 12-18 22z", NAVY) + rect(-44, -52, 84, 108, ball(LIME), 16) + line("M-22-20l40 44M18-20l-40 44", WHITE, 12), s, turn)


def super_sour(t):
    face_ = oval(-44, -2, 14, 9, "#FF7A5C", 'opacity=".6"') + oval(46, -2, 14, 9, "#FF7A5C", 'opacity=".6"') + line("M-38-20l22 10-22 10M38-20l-22 10 22 10", INK, 7) + oval(0, 34, 10, 12, "#6A1430") + line("M-58-44l10 8M58-44l-10 8M0 52v6", "#E8A81A", 5)
    lemon = path(LEMONY, ball("#FFDC2E")) + leaf(2, -78, .9) + face_
    return back("#12B5B0", "#0B7F80") + fuel_can(212, 142, 1.1, 9) + at(108, 130, limbs("#FFD92B", "cheer") + lemon, 1.12, -7) + label(380, 128, t, 230, 92, LEMON)


def almost_bridges(t):
    planks = "".join(rect(x, 196 + (8 if x in (180, 300) else 0), 27, 16, ball("#C98646"), 4, f'transform="rotate({(-9 if x == 300 else 9) if x in (180, 300) else 0} {x + 13} 204)"') for x in list(range(-8, 200, 30)) + list(range(292, 512, 30)))
    fall = rect(232, 226, 27, 15, ball("#C98646"), 4, 'transform="rotate(38 245 233)"')
    return rect(0, 0, W, H, down("#2E9BF0", "#C4F0FF")) + cloud(70, 108, .5) + cloud(450, 112, .5) + line("M-10 168Q100 192 206 190M290 190Q400 192 524 168", WOOD, 6) + planks + fall + truck("Micro", 112, 202, 168, 3) \
        + at(392, 152, fruit("pear", mood="happy", lips="wow", look=(-1, .2), pose="cheer"), .46) + label(256, 46, t, 470, 74, WHITE)


def flat_parking(t):
    car = path("M8 226Q20 208 62 210L92 202Q140 194 182 208Q232 208 240 228Q242 238 226 238H22Q4 238 8 226z", ball(TEAL)) + path("M96 206Q134 200 172 210L168 214H100z", "#BDEBFF") + oval(56, 238, 20, 7, TYRE) + oval(196, 238, 20, 7, TYRE)
    return back("#8A6CF0", "#5A3EC4") + car + truck("Monster", 124, 215, 236, -3) + star(232, 214, 11, LEMON) + star(16, 196, 8, LEMON) + star(250, 186, 6, LEMON) + rect(468, 10, 34, 34, "#2E7BF0", 7, 'stroke="#FFFFFF" stroke-width="4"') + words(485, 37, "P", 30, WHITE, None) \
        + label(374, 136, t, 244, 74, WHITE)


def mud_spa(t):
    mud = path("M-10 178Q60 160 130 176T270 174T400 178T530 172V270H-10z", down("#A56A40", "#6A3E26")) + "".join(oval(x, y, r, fill=ball("#8A5634")) for x, y, r in ((40, 206, 12), (170, 224, 9), (330, 214, 13), (470, 220, 10), (90, 236, 8), (420, 238, 7)))
    tom = at(130, 160, fruit("tomato", mood="joy", worn=path("M-58-30Q-54-78 0-78Q54-78 58-30Q0-52-58-30z", ball("#F6F6F6", .14)) + path("M30-70q30-18 36 2-4 20-30 10z", ball("#F6F6F6", .14))), .92)
    car = truck("Supercar", 368, 214, 240, -4)
    return rect(0, 0, W, H, down("#FFD9A0", "#FFB56E")) + rays(256, 240, 500, WHITE, 14, .2) + tom + car + mud + line("M96 176q-22 8-40-4M164 178q22 8 42-6", "#F0402C", 11) + oval(54, 170, 11, fill=ball(WHITE, .16)) + oval(208, 170, 11, fill=ball(WHITE, .16)) + label(256, 48, t, 440, 82, WHITE, "#6A3218")


def sproing_beds(t):
    spring = "".join(line(f"M{98 + (i % 2) * 56} {212 - i * 15}L{154 - (i % 2) * 56} {197 - i * 15}", "#DCE4F0", 7) for i in range(5))
    legs = at(128, -2, line("M-18-10Q-22 14-18 26M18-10Q24 12 20 24", "#F0468C", 13) + path("M-34 42q-4-22 14-22t14 22z", CORAL) + rect(-36, 38, 34, 8, WHITE, 4) + path("M8 40q-4-22 14-22t14 22z", CORAL) + rect(6, 36, 34, 8, WHITE, 4))
    bed = rect(16, 208, 224, 24, ball(WHITE, .16), 12) + rect(16, 222, 224, 14, WOOD, 5) + rect(22, 176, 14, 72, WOOD, 5) + rect(220, 194, 14, 54, WOOD, 5) + rect(62, 126, 130, 20, ball("#7FC8FF"), 10, 'transform="rotate(-5 128 136)"')
    return back("#FF8FBC", "#E8508C", 128, 60) + line("M92 104V68M128 112V66M164 104V70", WHITE, 6, 'opacity=".8"') + legs + spring + bed + label(376, 132, t, 236, 92, WHITE)


def snail(x, y, s=1, hat=True):
    shell = oval(-14, -50, 54, 52, ball("#FF9A4C")) + line("M-14-50q10-8 14 4t-16 18-28-14 16-34 44 12-10 50", "#D8662A", 7)
    body = path("M-92 0Q-60-26 20-20Q40-28 44-62Q48-92 74-88Q100-82 94-50Q88-4 50 2Q-20 6-92 0z", ball("#F6D79A"))
    eyes = line("M66-84q-4-20-12-30M84-84q4-20 12-28", "#EBC47E", 9) + eye(52, -118, 15, (.6, 0)) + eye(100, -116, 15, (.6, 0)) + line("M66-52q12 12 24 2", "#6A1430", 5) + oval(62, -56, 7, 5, "#FF7A5C", 'opacity=".5"')
    box = rect(-46, -138, 58, 42, ball("#D9A05C"), 4) + rect(-22, -138, 10, 42, "#F6E2B8") + line("M-17-138q-14-16-4-18t4 18q14-16 4-18t-4 18", CORAL, 5)
    return at(x, y, body + shell + box + eyes, s)


def snail_express(t):
    return back("#8FD13F", "#4E9A2E", 130, 150) + line("M-6 96h46M-10 128h30M-6 160h40M-8 192h24", WHITE, 7, 'opacity=".8"') + shadow(140, 226, 100, 10) + snail(126, 226, 1.06) + label(388, 128, t, 222, 82, WHITE)


def brrr(t):
    lolly = rect(-9, 62, 18, 50, ball("#E0A15E"), 7) + path("M-52 70V-28Q-52-82 0-82Q52-82 52-28V70Q52 78 44 78H-44Q-52 78-52 70z", down("#7BE6FF", "#2E9BF0")) + path("M-52 6V-28Q-52-82 0-82Q52-82 52-28V10Q40 24 30 8T6 10T-18 12T-52 6z", ball("#FF6FA5"))
    cold = face(0, 0, .92, mood="happy", lips="teeth", look=(0, -.4), cheeks="#FF3C7A") + path("M-54 42Q0 58 54 42V60Q0 76-54 60z", CORAL) + path("M26 54l10 40 18-6-10-36z", BRICK)
    waves = line("M-78-40q-10 14 0 28t0 28M78-40q10 14 0 28t0 28M-96-24q-8 12 0 24t0 24M96-24q8 12 0 24t0 24", WHITE, 6, 'opacity=".85"')
    flakes = "".join(at(x, y, "".join(line("M0-10V10", WHITE, 3.5, f'transform="rotate({a})"') for a in (0, 60, 120)), s) for x, y, s in ((30, 40, 1), (252, 30, 1.2), (236, 224, .9), (22, 214, 1.1), (488, 30, 1), (290, 226, .8)))
    return back("#35B6F0", "#2A5FCC", 134) + flakes + at(134, 118, waves + lolly + cold, 1.06, -5) + label(378, 128, t, 236, 74, WHITE, big=1.5)


def granny_school(t):
    granny = fruit("greenapple", mood="happy", lips="smile", look=(.7, 0), worn=bun() + round_glasses())
    return back("#FFD02E", "#FF9A1F", 130, 170) + puff(52, 226, 1.1) + at(124, 76, granny, .66, -14) + truck("OpenClassic", 150, 206, 276, -17) + rect(18, 14, 50, 50, WHITE, 8, f'stroke="{CORAL}" stroke-width="7"') + words(43, 53, "L", 44, CORAL, None) \
        + label(392, 128, t, 216, 76, WHITE)


def plaster(x, y, turn, s=1):
    return at(x, y, rect(-50, -14, 100, 28, "#F6C79A", 14) + rect(-17, -14, 34, 28, "#FFE3C4") + "".join(oval(a, b, 2, fill="#D89A68") for a in (-8, 0, 8) for b in (-5, 5)), s, turn)


def oops_glue(t):
    vase = path("M-40-78H40Q30-56 34-40Q70-10 62 34Q54 76 0 76Q-54 76-62 34Q-70-10-34-40Q-30-56-40-78z", ball("#7A5CE0")) + line("M-56 6L-30-8-16 12 6-10 26 8 58-6M8-8L0-40 12-74M-14 12L-22 44-8 74", "#F6F6F6", 4)
    cracked = vase + face(0, 14, .86, mood="happy", lips="grin", look=(.8, -.2), lid="#5A3EC4", cheeks=PINK) + plaster(-32, -32, -38, .62) + plaster(40, 46, 30, .56)
    tube = at(226, 178, path("M-24 56L-20-28Q-18-40 0-40Q18-40 20-28L24 56z", ball(CORAL)) + rect(-26, 50, 52, 14, "#DCE4F0", 3) + path("M-9-40L-5-66H5L9-40z", LEMON) + oval(0, 6, 15, fill=WHITE) + line("M-6 2v-4M6 2v-4M-6 12q6-8 12 0", INK, 4), 1, 12)
    return back("#FFB56E", "#F0703C", 120) + at(116, 138, cracked, 1.22, -4) + tube + label(386, 128, t, 226, 72, WHITE, big=1.4)


def peel_good(t):
    banana = at(150, 150, fruit("banana", lips="smile", worn=at(22, -6, glasses(s=.74), 1)), 1.05, -58)
    return rect(0, 0, W, H, down("#35C4F0", "#C4F6FF")) + oval(470, 34, 44, fill=ball("#FFE05A", .1)) + rays(470, 34, 700, "#FFF6C0", 11, .22) + rect(0, 176, W, 80, down("#FFE09A", "#F2C272")) + path("M24 214L60 178H250L276 214z", CORAL) + path("M60 202L88 178H110L86 202zM132 202L150 178H174L162 202zM208 202L212 178H234L240 202z", WHITE) \
        + banana + parasol(40, 214, .9) + label(384, 120, t, 230, 84, WHITE)


def honk_horns(t):
    horn = path("M-14 34Q-44 30-44 8Q-44-18-14-20L64-54Q78-60 80-44V62Q78 76 64 68z", ball("#FFC21A")) + oval(78, 8, 15, 58, dark("#FFC21A", .3)) + oval(-56, 7, 30, 25, ball(NAVY, .2))
    goose = line("M64 22Q98-4 92-46", "#F6F6F6", 34) + oval(94, -62, 34, 29, ball("#FDFDFD", .16)) + path("M116-76L164-84Q170-76 160-70L120-60z", ORANGE) + path("M118-58L158-44Q160-36 150-36L114-46z", dark(ORANGE, .15)) + eye(98, -70, 11, (.5, 0)) + line("M84-90l18 5", INK, 5)
    waves = line("M180-92q14 12 10 34M200-108q22 22 14 62", WHITE, 8)
    return back("#7FC8FF", "#3C7BE0", 160, 110) + at(92, 156, horn + goose + waves, 1) + label(396, 142, t, 212, 74, WHITE, big=1.2)


def loop_soup(t):
    loop = oval(136, 130, 104, 104, "none", f'stroke="{WOOD}" stroke-width="20"') + oval(136, 130, 104, 104, "none", 'stroke="#F0D9A0" stroke-width="5" stroke-dasharray="18 14"')
    bowl = path("M-58-12H58Q54 42 0 44Q-54 42-58-12z", ball(CORAL)) + oval(0, -12, 58, 13, ball("#FFB42E", .14)) + line("M-36-14q10-8 18 0t18 0 18 0", "#FFF0B8", 5) + face(0, 10, .5, mood="joy", lips="grin", cheeks="#FFD02E")
    return back("#3FB54A", "#22783C", 136) + loop + at(136, 62, bowl, 1.16, 180) + star(72, 196, 9) + star(212, 188, 7) + label(388, 128, t, 218, 92, LEMON)


def doughnut(x, y, s=1, turn=0, happy=True):
    r = random.Random(4)
    sprinkles = "".join(f'<rect x="-8" y="-3" width="16" height="6" rx="3" fill="{r.choice((LEMON, WHITE, TEAL, LIME))}" transform="rotate({a}) translate(0 {-r.uniform(58, 80):.0f}) rotate({r.uniform(0, 180):.0f})"/>' for a in range(0, 360, 20))
    lugs = "".join(oval(0, -106, 17, 13, TYRE, f'transform="rotate({a})"') for a in range(0, 360, 24))
    return at(x, y, lugs + oval(0, 0, 106, fill=ball("#E0A15E")) + oval(0, 0, 92, fill=ball(PINK)) + sprinkles + oval(0, 0, 40, fill="#C98646") + oval(0, 0, 32, fill="#8794B4") + oval(0, 0, 25, fill=ball("#DCE4F0")) + "".join(oval(0, -15, 4.5, fill=NAVY, more=f'transform="rotate({a})"') for a in range(0, 360, 72)), s, turn)


def spare_doughnuts(t):
    return back("#12B5B0", "#0A7F92", 126) + doughnut(126, 130, .98, 10) + label(384, 128, t, 226, 78, WHITE)


def motel_zzz(t):
    sleeper = fruit("blueberry", mood="asleep", lips="smile", worn=path("M-50-38Q-44-92 6-88Q70-84 92-38Q60-60 44-50Q0-62-50-38z", ball(CORAL)) + oval(94, -34, 12, fill=ball(WHITE, .14)) + line("M-52-36Q-4-60 48-48", WHITE, 13))
    bed = rect(24, 176, 230, 56, ball("#F6F6F6", .14), 18) + path("M70 176Q170 132 262 168V232H70z", ball(TEAL)) + rect(14, 132, 16, 112, WOOD, 6) + rect(256, 168, 14, 76, WOOD, 6) + "".join(oval(x, 246, 15, fill=TYRE) + oval(x, 246, 6, fill=LEMON) for x in (62, 222))
    stars = "".join(star(x, y, r, "#FFE68A") for x, y, r in ((300, 30, 5), (340, 210, 4), (470, 196, 6), (40, 32, 5), (214, 26, 4), (420, 226, 4)))
    return rect(0, 0, W, H, down("#1A2266", "#4C50B8")) + stars + path("M484 10a30 30 0 1 0 18 50a36 36 0 0 1-18-50z", "#FFE68A") + at(108, 140, sleeper, .86, -10) + bed + "".join(words(206 + i * 24, 116 - i * 32, "Z" if "Z" in t[0] else "Х", 30 + i * 10, WHITE, NAVY, turn=-8) for i in range(3)) + label(392, 150, t[0].split(" "), 210, 82, LEMON)


def pie(x, y, s=1):
    tin = path("M-92 4H92L74 54Q72 60 64 60H-64Q-72 60-74 54z", ball("#C9D4E6")) + "".join(line(f"M{a} 8L{a * .84:.0f} 56", "#9FB0CC", 4) for a in range(-72, 80, 24))
    crust = "".join(oval(a, 2, 15, 12, ball("#E8A850")) for a in range(-90, 100, 20)) + path("M-90 0Q-80-52 0-54Q80-52 90 0z", ball("#F0B45C"))
    return at(x, y, tin + crust + line("M-40-34l10 14M0-44v16M40-34l-10 14", "#B8752C", 6) + face(0, 0, .6, mood="wink", lips="grin"), s)


def pie_too_late(t):
    arrow = path("M16 196L72 148V174H272V218H72V244z", ball(CORAL), f'stroke="{WHITE}" stroke-width="10" stroke-linejoin="round"')
    steam = line("M140 54q-10-12 0-22t0-20M176 50q-10-12 0-22t0-20M212 54q-10-12 0-22t0-20", WHITE, 7, 'opacity=".8"')
    return back("#FFC94A", "#FF9A1F", 150) + arrow + steam + pie(176, 118, 1) + label(388, 128, t, 230, 78, WHITE, "#8A3410", big=1.15)


def tomato_is_fruit(t):
    return rect(0, 0, W, H, down("#2E9BF0", "#1F5FC8")) + rect(0, 216, W, 8, WHITE) + rect(0, 224, W, 32, CORAL) + rays(134, 130, 560, WHITE, 16, .18) + "".join(star(x, 240, 8, WHITE) for x in range(26, 512, 46)) \
        + at(132, 118, fruit("tomato", pose="cheer", worn=at(0, 62, bow(0, 0, NAVY, .8)) + oval(44, 40, 13, fill=LEMON) + star(44, 40, 6, CORAL)), 1.05) + label(384, 108, t, 236, 78, WHITE)


DRAW = dict(SuperSour=super_sour, AlmostBridges=almost_bridges, FlatParking=flat_parking, MudSpa=mud_spa, SproingBeds=sproing_beds, SnailExpress=snail_express, Brrr=brrr, GrannySchool=granny_school,
            OopsGlue=oops_glue, PeelGood=peel_good, HonkHorns=honk_horns, LoopSoup=loop_soup, SpareDoughnuts=spare_doughnuts, MotelZzz=motel_zzz, PieTooLate=pie_too_late, TomatoIsFruit=tomato_is_fruit)



def poster(job):
    name, lang, text = job
    draw(DRAW[name](text.split("|")), f"{GAME}/assets/languages/Assets/{lang}/{name}.png", W, H, colours=255)


if __name__ == "__main__":
    many(poster, [(name, lang, text) for name in sys.argv[1:] or DRAW for lang, text in zip(LANGS, WORDS[name])])
