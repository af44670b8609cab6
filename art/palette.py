"""Every colour of the game, for models, rendered pictures and the flat pictures of the screens."""

# Paint. #RRGGBB and two digits of shine: 00 matt ... E0 glass; above E6 the colour glows by itself (lamps, coins at night).
PALETTE = dict(
    coral="#F5391FA0", brick="#B8232CA0", cream="#FFE9C270", lemon="#FFD02E70", zest="#FFD631EE", lime="#8FD13F40", leaf="#3FB54A30", palm="#2FA65500",
    teal="#12B5B0A0", navy="#22315A60", ink="#1B1F3A40", white="#F6F6F670", pink="#FF6FA540", violet="#7A5CE0A0", orange="#FF9A1FA0",
    tyre="#2E2C3A18", tread="#423F4E10", steel="#A9B6C8C0", slate="#8794B4A0", glass="#3C6E9CE0", glow="#FFE68AFF",
    gold="#FFC21AF0", silver="#D5E1EEF0", bronze="#EE8B45F0", wood="#B9733D00", plank="#E0A15E00", rope="#F0D9A000", clay="#B5683F00",
    rock="#9A93A600", foam="#F4FFFF00", skin="#F2A97700")

# Light of a stage: sky above and at the horizon, sun (colour, power, height and side in degrees), ambient on faces that look up
# and down, haze from and to (metres). Ground: lane, verge, lip, soil, deep soil, plain near and far.
DAY = dict(sky="#2E9BF0", low="#BDEBFF", sun="#FFF0D0", power=2.7, angle=(46, -34), above="#BCC8EA", below="#A07E88", haze=(60, 700))
NIGHT = dict(DAY, sun="#A9C4FF", power=2.3, angle=(44, -30), above="#8C9EE4", below="#5E5698", night=True)
STAGES = dict(
    Tropical=dict(DAY, sky="#1390F0", low="#C4F0FF", back="island", things=("palm", "parasol"),
                  ground=("#F2C272", "#FBD990", "#FFCB66", "#DB8F52", "#B9653F", "#3CD2C6", "#0F74D0"), shore="foam"),
    TropicalNight=dict(NIGHT, sky="#0A1145", low="#4C66D0", back="island", things=("palm", "lamp"),
                       ground=("#B79BC4", "#CDB2D2", "#E0BFD0", "#8E6AA0", "#5F4A86", "#3E7FC8", "#1A3A96"), shore="#BFD4FF"),
    Canyon=dict(DAY, sky="#2FA6E0", low="#FFE9C0", back="mesa", things=("cactus", "rock"), above="#D2BCC6", below="#B87A6C",
                ground=("#EC8F4C", "#F8A862", "#FFB45E", "#CC5A3C", "#98392F", "#F2A866", "#E07F4E")),
    CanyonNight=dict(NIGHT, sky="#1B0F45", low="#B0559A", back="mesa", things=("cactus", "lamp"), sun="#E0C0FF", above="#A47CCC", below="#704890",
                     ground=("#B5628A", "#CC7898", "#E58C98", "#7C3C78", "#52286A", "#8A4A8C", "#6A3A88")),
    Snow=dict(DAY, sky="#2E9AEC", low="#E2F6FF", back="peak", things=("pine", "rock"), power=2.5, above="#BCD2F4", below="#A0AED4",
              ground=("#C3DAF0", "#E4F0FA", "#F4FAFF", "#7FAEDC", "#4E7FBC", "#A8DCF0", "#6FB4E0")),
    SnowNight=dict(NIGHT, sky="#06143C", low="#27A08E", back="peak", things=("pine", "lamp"), sun="#C4F0FF", above="#78ACD4",
                   ground=("#8FB2DC", "#AECBEA", "#C8E2F4", "#4A74B4", "#2F4F92", "#4AA0B4", "#2A6A98")),
    SnowSunset=dict(DAY, sky="#6B4FD0", low="#FFC08A", back="peak", things=("pine", "cabin"), sun="#FFB070", power=3.0, angle=(58, -42), above="#C4AEEC", below="#A884C0",
                    ground=("#E6C4DC", "#F4D8E2", "#FFE6E0", "#B07CC0", "#7A52A4", "#F0A8A8", "#B070B8")),
    TropicalSunset=dict(DAY, sky="#5A4BD6", low="#FFB27A", back="island", things=("palm", "parasol"), sun="#FFB070", power=3.0, angle=(58, -42), above="#D0AEE0", below="#B0849C",
                        ground=("#EFAE84", "#F8C79C", "#FFC07A", "#C8705E", "#8E4A5E", "#F08A8A", "#6A4CC0"), shore="#FFE0C0"),
)


def linear(name):
    """Palette name or hex text -> (r, g, b, shine), linear light as the game and glTF want it."""
    h = PALETTE.get(name, name).lstrip("#").ljust(8, "0")
    r, g, b, a = (int(h[i:i + 2], 16) / 255 for i in (0, 2, 4, 6))
    return *((c / 12.92 if c < .04045 else ((c + .055) / 1.055) ** 2.4) for c in (r, g, b)), a
