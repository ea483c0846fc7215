// Lights with one cell that don't move.
#pragma once

#include "tools/generate/engine/fixture_types/generic.h"

// ---- Conventional lanterns ----

inline FixtureMaker lantern(const char *name, const char *full_name, uint32_t shape, float narrow, float wide)
{
    // The shape goes straight into the body here, while the sizes come later from lanterns().
    // Equal narrow and wide angles mean a fixed beam, as for the PAR with 14 and 14.
    FixtureMaker f("Generic", name, "", full_name);
    dimmer(f);
    beam_angles(f, narrow, wide);
    f->body.shape = shape;
    return f;
}

inline FixtureList lanterns()
{
    FixtureList list;
    list.push_back(lantern("Par64", "PAR 64 1 kW", SHAPE_PAR64LN, 14, 14));
    // back() is the lantern that was just added, so this call has to stay directly behind its
    // push_back. The shape is given again and must be the same one.
    head_size(list.back(), SHAPE_PAR64LN, {204, 204, 425}, 200, 3);
    list.push_back(lantern("Fresnel", "Fresnel 2 kW", SHAPE_FRESNEL8, 9, 62));
    head_size(list.back(), SHAPE_FRESNEL8, {330, 330, 360}, 200, 8.5f);
    list.push_back(lantern("Profile", "Profile 25/50 1 kW", SHAPE_PROFILE, 25, 50));
    head_size(list.back(), SHAPE_PROFILE, {230, 230, 680}, 150, 13);
    list.push_back(lantern("Blinder 4", "Blinder with 4 lamps", SHAPE_DWE4LITESQ, 60, 60));
    head_size(list.back(), SHAPE_DWE4LITESQ, {400, 500, 100}, 115, 6);
    return list;
}

// ---- LED pars: one lamp, each way to ask it for a colour ----

inline FixtureMaker led_par(const char *mode)
{
    // The name stays the same for all modes and the mode text tells them apart. Channels are left
    // to the caller, since they are what differs.
    FixtureMaker f("Generic", "LED Par", mode, "LED par");
    head_size(f, SHAPE_PARLEDROUND, {240, 240, 200}, 200, 3.5f);
    beam_angles(f, 25, 25);
    return f;
}

inline FixtureMaker led_par_rgb()
{
    FixtureMaker f = led_par("RGB 5ch");
    dimmer(f);
    red_green_blue(f);
    strobe(f);
    f.leds({red_led, green_led, blue_led});
    colour_palettes(f);
    return f;
}

// The place in this list becomes the mode number in static_lights(), so a new mode belongs at the
// end. One put in the middle would shift the numbers of those after it.
inline FixtureList led_pars()
{
    FixtureList list;
    list.push_back(led_par_rgb());

    FixtureMaker plain = led_par("RGB 3ch");
    // Three colours and no dimmer channel, so the flag asks for a dimmer that is worked out
    // instead.
    plain->options2 |= HEAD_OPTIONS2_VIRTUAL_DIM;
    red_green_blue(plain);
    plain.leds({red_led, green_led, blue_led});
    colour_palettes(plain);
    // The maker is moved into the list and must not be used after this.
    list.push_back(std::move(plain));

    FixtureMaker six = led_par("RGBWAUV 8ch");
    dimmer(six);
    red_green_blue(six);
    white(six);
    // The flag and the amber channel belong together, and so do the flag and the channel for UV
    // below.
    six->options |= HEAD_OPTIONS_AMBER;
    six.channel("Amber", ATTRIB_AMBER);
    six->options2 |= HEAD_OPTIONS2_UVLIME;
    six.channel("UV", ATTRIB_UVLIME);
    strobe(six);
    six.leds({red_led, green_led, blue_led, white_led, amber_led, uv_led});
    colour_palettes(six);
    list.push_back(std::move(six));

    FixtureMaker hsi = led_par("HSI 4ch");
    // Hue and saturation have no attributes of their own here. They borrow those of cyan and
    // magenta, and this flag is what tells them from real colour mixing. The dimmer serves as the
    // intensity.
    hsi->options |= HEAD_OPTIONS_HSI;
    dimmer(hsi);
    hsi.channel("Hue", ATTRIB_CYAN);
    hsi.channel("Saturation", ATTRIB_MAGENTA);
    strobe(hsi);
    hsi.leds({red_led, green_led, blue_led});
    colour_palettes(hsi);
    list.push_back(std::move(hsi));

    FixtureMaker cie = led_par("CIE xy 6ch");
    cie->options2 |= HEAD_OPTIONS2_CIE_XY;
    dimmer(cie);
    // D65 lies at x 0.3127 and y 0.3290. The home values fit a scale on which 65535 stands for
    // 0.8: 0x6410 is 25616, and 25616 / 65535 x 0.8 = 0.3127.
    cie.channel("X", ATTRIB_CYAN).fine().home(0x6410); // D65
    cie.channel("Y", ATTRIB_MAGENTA).fine().home(0x6947);
    strobe(cie);
    colour_palettes(cie);
    list.push_back(std::move(cie));
    return list;
}

// ---- Others ----

// White from warm to cold.
inline FixtureMaker led_fresnel()
{
    FixtureMaker f("Generic", "LED Fresnel", "7ch", "LED fresnel, tunable white");
    f->options2 |= HEAD_OPTIONS2_CTC;
    dimmer(f, true);
    // If the range is read as a straight line, 145 is 2700 + 4800 x 145 / 255, about 5430 K.
    f.channel("CCT", ATTRIB_CTC).home(145).range(0, 255, "2700-7500K");
    // 128 is the neutral middle between the two tints.
    f.channel("Tint", ATTRIB_CTO).home(128).range(0, 255, "Magenta > green");
    zoom(f, 14, 55);
    strobe(f);
    control(f, false);
    head_size(f, SHAPE_FRESNEL8, {320, 300, 340}, 200, 9.8f);
    return f;
}

inline FixtureList static_lights()
{
    FixtureList list = lanterns();
    int mode_number = 0;
    // The list from led_pars() lives until the loop ends, so its members can be moved out one by
    // one. They share 0x201 as modes of one lamp and are numbered from 1, so "RGB 5ch" gets 1 and
    // "CIE xy 6ch" gets 5.
    for (FixtureMaker &f : led_pars())
        list.push_back(std::move(f.rdm(0x201, ++mode_number)));
    list.push_back(led_fresnel());
    return list;
}
