"""The icons of the screens and the side views of the trucks, as SVG: a 64 x 64 box, flat colours, navy line 4 wide, light from the upper left.

White ones stand on keys, coloured ones on white discs and cards. art/interface.py puts them into the game's atlas."""
from palette import PALETTE

NAVY, INK, CORAL, BRICK, LEMON, LIME, TEAL, PINK = (PALETTE[c][:7] for c in "navy ink coral brick lemon lime teal pink".split())
WHITE, LEAF, PLUM, SEA, SKY = "#FFFFFF", "#3C9A2E", "#B02A78", "#0B7F80", "#7FC8FF"        # LEAF, PLUM, SEA: edges of lime, pink, teal keys
STAR = "M32 6 L39.6 22.6 L57.7 24.7 L44.3 37 L47.9 54.9 L32 46 L16.1 54.9 L19.7 37 L6.3 24.7 L24.4 22.6 Z"

# Every icon: a 64 x 64 box, two or three flat colours, a 4-wide navy line, round joins, light from the upper left.
ICONS = dict(
    coin=f'<circle cx="32" cy="32" r="27" fill="{LEMON}"/><circle cx="32" cy="32" r="19" fill="#FF9A1F" stroke="none"/>'
         f'<path d="{STAR}" transform="translate(12.8 12.2) scale(.6)" fill="{LEMON}" stroke="none"/>',
    fuel=f'<path d="M22 14V7h18v7" fill="none" stroke-width="6"/><path d="M44 18l8-8 6 6-6 8z" fill="{NAVY}"/><path d="M10 20q0-6 6-6h24l12 12v26q0 6-6 6H16q-6 0-6-6z" fill="{LIME}"/>'
         f'<path d="M22 30l18 18M40 30L22 48" stroke="{WHITE}" stroke-width="7"/>',
    time=f'<path d="M26 5h12M32 5v8" stroke-width="6"/><circle cx="32" cy="36" r="22" fill="{WHITE}"/><path d="M32 23v13l8 6" fill="none" stroke="{CORAL}" stroke-width="5"/>',
    flag=f'<path d="M14 6v52" stroke-width="7"/><path d="M16 9h38l-8 12 8 13H16z" fill="{WHITE}"/><path d="M16 9h10v12H16zM36 9h10v12H36zM26 21h10v13H26zM46 21h0l8 13h-8z" fill="{NAVY}" stroke="none"/>',
    pause=f'<path d="M23 16v32M41 16v32" stroke="{WHITE}" stroke-width="10"/>',
    back=f'<path d="M38 14L20 32l18 18" fill="none" stroke="{WHITE}" stroke-width="10"/>',
    boost=f'<path d="M37 4L12 36h16l-5 24 28-34H34z" fill="{LEMON}"/>',
    lock=f'<path d="M20 30V20a12 12 0 0 1 24 0v10" fill="none" stroke-width="7"/><rect x="12" y="28" width="40" height="30" rx="7" fill="{LEMON}"/><path d="M32 39v8" stroke-width="6"/>',
    speed=f'<path d="M8 46a24 24 0 1 1 48 0z" fill="{WHITE}"/><path d="M32 44L46 26" stroke="{CORAL}" stroke-width="6"/><circle cx="32" cy="45" r="4" fill="{NAVY}"/>',
    grip=f'<circle cx="32" cy="32" r="20" fill="#58607A" stroke-width="10" stroke-dasharray="9 6.7"/><circle cx="32" cy="32" r="19" fill="#58607A"/><circle cx="32" cy="32" r="9" fill="{WHITE}"/>',
    stability=f'<rect x="5" y="20" width="54" height="24" rx="12" fill="{TEAL}"/><circle cx="32" cy="32" r="8" fill="{WHITE}" stroke="none"/><path d="M20 21v22M44 21v22"/>',
    terrain=f'<path d="M4 54L24 16l12 20 8-10 16 28z" fill="{LIME}"/><path d="M24 16l8 14-7 3-6-4z" fill="{WHITE}" stroke="none"/>',
    lemon=f'<path d="M32 9c3-6 10-7 16-5-2 6-8 9-14 8" fill="{LEAF}"/><path d="M32 10c16 2 20 14 20 24S44 56 32 60C20 56 12 44 12 34S16 12 32 10z" fill="{LEMON}"/>'
          f'<circle cx="24" cy="32" r="6" fill="{WHITE}" stroke="none"/><circle cx="41" cy="32" r="6" fill="{WHITE}" stroke="none"/><circle cx="26" cy="33" r="3.2" fill="{INK}" stroke="none"/>'
          f'<circle cx="43" cy="33" r="3.2" fill="{INK}" stroke="none"/><path d="M26 45q7 6 13 0" fill="none"/>',
)

VIOLET, ICE, STEEL = "#7A5CE0", "#35D6FF", "#A9B6C8"


def line(path, colour=WHITE, width=9):
    return f'<path d="{path}" fill="none" stroke="{colour}" stroke-width="{width}"/>'


def shape(path, colour=WHITE, more=""):
    return f'<path d="{path}" fill="{colour}" {more}/>'


def dot(x, y, r, colour=WHITE, more='stroke="none"'):
    return f'<circle cx="{x}" cy="{y}" r="{r}" fill="{colour}" {more}/>'


speaker = shape("M6 23h12l17-14v46L18 41H6z")
ICONS.update(
    # white, for keys
    play=shape("M20 12l30 20-30 20z", WHITE, f'stroke="{WHITE}" stroke-width="8"'), close=line("M18 18l28 28M46 18L18 46", width=10), tick=line("M12 34l14 14 26-30", width=11),
    next=line("M26 14l18 18-18 18", width=10), again=line("M50 32a19 19 0 1 1-6-14") + shape("M50 6v18H32z", WHITE, 'stroke="none"'),
    home=shape("M32 10L8 32h8v22h12V40h8v14h12V32h8z", WHITE, f'stroke="{WHITE}"'), help=line("M21 23a11 11 0 1 1 16 9q-5 3-5 9M32 53v.1"),
    gear=dot(32, 32, 19, "none", f'stroke="{WHITE}" stroke-width="13" stroke-dasharray="8.5 6.42" stroke-linecap="butt"') + dot(32, 32, 14, "none", f'stroke="{WHITE}" stroke-width="10"'),
    people=dot(45, 21, 9, PINK, "") + shape("M32 56q-2-22 13-22t15 22z", PINK) + dot(23, 19, 11, SKY, "") + shape("M4 56q0-22 19-22t19 22z", TEAL),
    # money
    gem=shape("M17 10h30l13 17-28 30L4 27z", ICE) + shape("M22 27h20L32 57zM17 10l5 17L32 10z", "#B9F3FF", 'stroke="none"') + line("M5 27h54", NAVY, 3),
    nut=shape("M32 5l24 13.500v27L32 59 8 45.500v-27z", "#FF9A1F") + dot(32, 32, 11, WHITE, ""), crown=shape("M11 52L5 19l15 11L32 9l12 21 15-11-6 33z", VIOLET) + line("M14 43h36", WHITE, 5),
    # things to do
    film=f'<rect x="5" y="12" width="54" height="40" rx="9" fill="{VIOLET}"/>' + shape("M26 22l16 10-16 10z", WHITE, f'stroke="{WHITE}"'),
    gift=f'<rect x="10" y="28" width="44" height="30" rx="4" fill="{PINK}"/><rect x="5" y="18" width="54" height="13" rx="4" fill="{PINK}"/>'
         + shape("M27 18h10v40H27z", LEMON) + line("M32 17Q14 14 20 6t12 11Q50 14 44 6T32 17", LEMON, 6),
    quest=f'<rect x="11" y="9" width="42" height="50" rx="7" fill="{WHITE}"/><rect x="23" y="4" width="18" height="10" rx="4" fill="{LEMON}"/>'
          + line("M18 25l4 4 7-8M18 43l4 4 7-8", LEAF, 5) + line("M37 26h8M37 44h8", NAVY, 4),
    mail=f'<rect x="5" y="13" width="54" height="39" rx="7" fill="{WHITE}"/>' + line("M8 17l24 20 24-20", NAVY, 4),
    shop=shape("M10 28h44v29H10z") + shape("M9 8h46l6 20H3z", CORAL) + shape("M21 8h8l-2 20H14zM36 8h8l6 20H37z", WHITE, 'stroke="none"') + shape("M26 38h12v19H26z", TEAL),
    cards=f'<rect x="8" y="12" width="30" height="42" rx="6" fill="{VIOLET}" transform="rotate(-14 23 33)"/><rect x="25" y="10" width="31" height="44" rx="6" fill="{WHITE}" transform="rotate(9 40 32)"/>'
          + shape(STAR, LEMON, 'transform="translate(26 18) scale(.43)" stroke-width="6"'),
    trophy=line("M17 14H6q0 18 14 18M47 14h11q0 18-14 18", NAVY, 5) + shape("M16 7h32q0 32-12 35v7h9v9H19v-9h9v-7Q16 39 16 7z", LEMON),
    star=shape(STAR, LEMON), hand=shape("M24 10a6.500 6.500 0 0 1 13 0v18l14 4q7 2 6 9l-3 17H29L11 41q-4-7 3-9l10 6z"),
    truck=shape("M5 40l2-14h8l5-12h20l10 12 9 3v11z", CORAL) + dot(18, 43, 12, INK, "") + dot(47, 43, 12, INK, "") + dot(18, 43, 4) + dot(47, 43, 4),
    done=dot(32, 32, 27, LIME, "") + line("M19 33l9 10 17-21", WHITE, 8), noads=f'<rect x="5" y="12" width="54" height="40" rx="9" fill="{VIOLET}"/>' + shape("M26 22l16 10-16 10z") + line("M10 58L54 6", CORAL, 9),
    # settings
    sound=speaker + line("M43 22q8 10 0 20M51 13q15 19 0 38", NAVY, 5), mute=speaker + line("M43 25l15 15M58 25L43 40", CORAL, 6),
    music=line("M23 47V15l29-7v32", NAVY, 6) + dot(16, 48, 8, PINK, "") + dot(45, 41, 8, PINK, ""), bell=dot(32, 52, 7, CORAL, "") + shape("M10 47q8-6 8-21a14 14 0 0 1 28 0q0 15 8 21z", LEMON),
    swap=shape("M18 6L4 20l14 14v-9h30V15H18z", LIME) + shape("M46 30l14 14-14 14v-9H16V39h30z", CORAL), person=dot(32, 20, 13, SKY, "") + shape("M8 58q0-22 24-22t24 22z", TEAL),
    shield=shape("M32 5l23 8v17q0 20-23 29Q9 50 9 30V13z", TEAL) + line("M21 31l8 9 14-17", WHITE, 6), chat=shape("M12 8h40q8 0 8 8v20q0 8-8 8H34L20 57V44h-8q-8 0-8-8V16q0-8 8-8z", LIME)
    + dot(20, 26, 4) + dot(32, 26, 4) + dot(44, 26, 4),
    offline=line("M6 26q26-22 52 0M16 37q16-13 32 0", STEEL, 7) + dot(32, 49, 6, STEEL) + line("M12 55L52 9", CORAL, 7),
    # ends of a run and the card road
    boom=shape("M32 3l7 13 14-7-4 15 13 7-13 7 5 15-15-5-7 13-7-13-15 5 5-15L2 31l13-7-5-15 15 7z", "#FF9A1F") + shape("M32 18l5 9 9 5-9 5-5 9-5-9-9-5 9-5z", LEMON, 'stroke="none"'),
    fall=line("M32 6v27M20 23l12 12 12-12", CORAL, 8) + shape("M3 44h15v15H3zM46 44h15v15H46z", "#DB8F52"),
    block=line("M16 38v18M48 38v18", NAVY, 7) + f'<rect x="4" y="14" width="56" height="24" rx="5" fill="{WHITE}"/>' + shape("M12 16h11L13 36H6V28zM33 16h11L34 36H23zM54 16h4v10l-5 10h-9z", CORAL, 'stroke="none"'),
    # what the ground is made of
    tarmac=shape("M4 58L21 8h22l17 50z", "#58607A") + line("M32 15v7M32 32v9M32 50v5", WHITE, 5), sand=shape("M4 54V42q12-24 27-9t29-3v24z", "#FFCB66") + dot(20, 45, 2.500, "#B9653F") + dot(37, 47, 2.500, "#B9653F"),
    ice=shape("M20 10h24l12 18-24 31L8 28z", "#B9F3FF") + line("M20 24l8-7", WHITE, 5), snow=line("M32 6v52M9.500 19l45 26M54.500 19l-45 26", NAVY, 13) + line("M32 6v52M9.500 19l45 26M54.500 19l-45 26", WHITE, 6),
    mud=shape("M10 36q-8-14 8-16 4-14 18-8 14-4 14 10 12 4 4 16 2 14-14 12-8 8-16 0-14 2-14-14z", "#8A5A3C") + dot(25, 28, 4, "#B98A60"),
    water=shape("M32 5q21 25 21 35a21 21 0 0 1-42 0Q11 30 32 5z", "#2E9BF0") + line("M21 41q1 8 9 10", WHITE, 5))


# Ten side views in a 72 x 48 box, facing right: (body path, wheels as x, y, radius). A truck must read from this alone.
VEHICLES = dict(
    Micro=("M8 27l4-14q1-4 5-4h25l10 10 12 2v7z", ((17, 34, 11), (55, 34, 11))),
    Monster=("M5 23v-8h29V6h13l7 9 13 2v7z", ((17, 32, 14), (55, 32, 14))),
    Buggy=("M5 29l8-9 10-13h20l9 13 15 5v5zM25 12l-6 9h26l-6-9z", ((15, 35, 11), (57, 35, 11))),
    QuadBike=("M6 23l12-5h16l9-7-3-5 6-2 6 9 14 8v5H8z", ((16, 33, 13), (56, 33, 13))),
    OpenClassic=("M5 31q0-12 12-13l13 1 3 5h7l3-13 3 1-1 9 15 2q7 1 8 8z", ((17, 36, 9), (56, 36, 9))),
    Supercar=("M4 32l2-10-3-4h12l8 2 9-8h12l10 9 14 5 2 7z", ((17, 36, 9), (56, 36, 9))),
    Skidoo=("M6 30l4-12 20 1 9-10 4 2-2 6 15 9 4 6-10 2H12zM50 42h17q4 0 4-5l-3 2H46z", ((15, 38, 7), (26, 39, 6), (37, 38, 7))),
    Amphibian=("M2 17h20l4-10h16l6 10h22l-8 16H11z", ((17, 37, 9), (36, 38, 8), (55, 37, 9))),
    Boat=("M3 22h27l5-10h5l-2 10h32q-5 16-16 18H13Q5 36 3 22zM2 46q7-5 14 0t14 0 14 0 14 0 13 0v-3H2z", ()),
    Tank=("M9 25h12l3-12h20l2 4h24v5H46l2 3h14q8 2 8 10t-8 9H11q-8-1-8-9t6-10z", ((14, 35, 6), (29, 36, 6), (44, 36, 6), (59, 35, 6))))

ICONS.update(
    # tournaments
    up=shape("M32 7l23 25H42v25H22V32H9z", LIME), down=shape("M32 57L9 32h13V7h20v25h13z", CORAL),
    flame=shape("M31 5q17 13 13 24 5-2 6-8 8 9 6 20-3 18-24 18T8 41Q7 27 21 19q-1 7 3 10Q31 19 31 5z", "#FF9A1F") + shape("M33 32q10 8 9 16-1 8-10 8t-10-8q0-8 11-16z", LEMON, 'stroke="none"'),
    # on the way
    tilt=shape("M14 49l2-9h5l3-7h12l6 7 6 2v7z", CORAL, 'transform="rotate(-18 32 44)"') + dot(23, 52, 7, INK, "") + dot(44, 45, 7, INK, "") + line("M10 34A24 24 0 0 1 49 19", LEAF, 6) + shape("M56 25L42 25l11-15z", LEAF, 'stroke="none"'),
    passes=f'<rect x="7" y="11" width="50" height="47" rx="8" fill="{WHITE}"/>' + shape("M7 27v-8q0-8 8-8h34q8 0 8 8v8z", CORAL) + line("M20 5v11M44 5v11", NAVY, 6)
           + shape("M24 33h16l6 7-14 14-14-14z", ICE, 'stroke-width="3"'),
)

# On the phone's own windows only, so not in the atlas: art/prizes.py draws them.
PHONE_ICONS = dict(
    app=f'<rect x="3" y="3" width="58" height="58" rx="15" fill="{SKY}" stroke="none"/>' + shape("M3 47q14-10 29-3t29-3v5q0 15-15 15H18Q3 61 3 46z", "#FFCB66", 'stroke="none"')
        + f'<g transform="translate(9 5) scale(.74)" stroke-width="5">{ICONS["lemon"]}</g>',
    share=line("M32 38V9M21 19L32 8l11 11M20 28h-6v28h36V28h-6", "#5C6A99", 6), copy=f'<g fill="{WHITE}" stroke="#5C6A99" stroke-width="5"><rect x="9" y="9" width="32" height="36" rx="6"/><rect x="23" y="20" width="32" height="36" rx="6"/></g>',
)
