// Lights with many cells, one for each way in which cells can lie on the channels.
#pragma once

#include "tools/generate/engine/fixture_types/static_lights.h"

// What the larger ones repeat.
inline FixtureMaker pixel(bool with_white)
{
    FixtureMaker f("Generic", "Pixel", with_white ? "RGBW" : "RGB", "LED pixel");
    f->options2 |= HEAD_OPTIONS2_VIRTUAL_DIM;
    red_green_blue(f);
    if (with_white) {
        white(f);
        f.leds({red_led, green_led, blue_led, white_led});
    } else {
        f.leds({red_led, green_led, blue_led});
    }
    colour_palettes(f);
    head_size(f, SHAPE_BOX_SMALL, {40, 40, 40}, 30, 0.1f);
    beam_angles(f, 40, 40);
    return f;
}

// Every channel knows its cell.
inline FixtureMaker led_bar()
{
    constexpr int cells = 8;
    FixtureMaker f("Generic", "LED Bar", "8 cells 26ch", "LED bar with 8 cells");
    f->options |= HEAD_OPTIONS_DUP;
    dimmer(f);
    strobe(f);
    for (int i = 1; i <= cells; ++i)
        red_green_blue(f.cell(i));
    f.leds({red_led, green_led, blue_led});
    f.named_part(0, "Cells", HEAD_FN_TYPE_MAIN_RGB, 3);
    f.grid(cells, 1);
    colour_palettes(f);
    head_size(f, SHAPE_LEDBAR8X1, {1000, 80, 110}, 60, 5.5f);
    beam_angles(f, 30, 30);
    return f;
}

// The cells first, then what they share.
inline FixtureMaker pixel_batten(const FixtureMaker &cell)
{
    FixtureMaker f("Generic", "Pixel Batten", "10 cells 42ch", "Pixel batten with 10 cells");
    f.cells_of(cell, HEAD_OPTIONS_BEFORE);
    f.grid(10, 1);
    dimmer(f);
    strobe(f);
    head_size(f, SHAPE_LEDBAR10X1, {1000, 80, 120}, 70, 6.5f);
    beam_angles(f, 25, 25);
    return f;
}

// The cells last.
inline FixtureMaker led_matrix(const FixtureMaker &cell)
{
    FixtureMaker f("Generic", "LED Matrix", "6x6 110ch", "LED matrix with 36 cells");
    f.cells_of(cell, HEAD_OPTIONS_AFTER);
    f.grid(6, 6);
    dimmer(f);
    strobe(f);
    head_size(f, SHAPE_LEDPANEL6X6, {600, 600, 90}, 60, 11);
    beam_angles(f, 40, 40);
    return f;
}

// Nothing but cells.
inline FixtureMaker pixel_string()
{
    FixtureMaker f("Generic", "Pixel String", "20 cells 60ch", "String of 20 pixels");
    f->options |= HEAD_OPTIONS_REPEAT;
    f->options2 |= HEAD_OPTIONS2_VIRTUAL_DIM;
    red_green_blue(f);
    f.leds({red_led, green_led, blue_led});
    f.grid(20, 1);
    colour_palettes(f);
    head_size(f, SHAPE_STRING, {50, 50, 50}, 50, 1.2f);
    f->body.overall_height = 5000; // its length
    beam_angles(f, 120, 120);
    return f;
}

// Two plates of colour with a white tube between them, each cell at its own place.
inline FixtureMaker led_strobe()
{
    FixtureMaker f("Generic", "LED Strobe", "2 plates 10ch", "LED strobe, plates and tube");
    f->options |= HEAD_OPTIONS_DUP;
    dimmer(f);
    strobe(f);
    red_green_blue(f.cell(1));
    red_green_blue(f.cell(2));
    f.cell(3, 1).channel("Tube", ATTRIB_INTENSITY).home(0, 255);
    f.channel("Tube strobe", ATTRIB_SHUT)
        .range(0, 7, "Open", RANGE_TYPE_SHUTTER_OPEN)
        .range(8, 255, "Strobe", RANGE_TYPE_SHUTTER_STROBE_SF);
    f.leds({red_led, green_led, blue_led});
    f.named_part(0, "Plates", HEAD_FN_TYPE_MAIN_RGB, 3);
    f.named_part(1, "Tube", HEAD_FN_TYPE_MAIN_STROBE, 0);
    colour_palettes(f);
    head_size(f, SHAPE_STROBELED, {480, 240, 120}, 60, 8.5f);
    beam_angles(f, 110, 110);

    // In metres, seen from the middle of the head; y points away from the light. A lens has half its sides.
    constexpr struct {
        float z, half_height;
    } cells[] = {{-0.07f, 0.04f}, {0.07f, 0.04f}, {0, 0.015f}};
    pers_set_element_records(f.get(), 3);
    for (int i = 0; i < 3; ++i) {
        PersonElement &cell = f->elements[i];
        cell.flags = 2; // a rectangular lens
        cell.position[1] = -0.0601f;
        cell.position[2] = cells[i].z;
        cell.lens_width = 0.22f;
        cell.lens_height = cells[i].half_height;
        cell.column = i;
    }
    f->matrix_layout = LED_ORDER_CUSTOM;
    f.grid(3, 1);
    return f;
}

// Four pars on a bar, each a head of its own.
inline FixtureMaker par_bar(const FixtureMaker &par)
{
    FixtureMaker f("Generic", "Par Bar", "4 x RGB 5ch", "Bar with 4 LED pars");
    f.contains(par, 4, 0);
    f->start_max = uint16_t(513 - 4 * par->channel_count);
    return f;
}

inline FixtureList pixel_lights()
{
    FixtureList list;
    list.push_back(pixel(false));
    list.push_back(pixel(true));
    list.push_back(led_matrix(list[0]));
    list.push_back(pixel_batten(list[1]));
    list.push_back(led_bar());
    list.push_back(pixel_string());
    list.push_back(led_strobe());
    list.push_back(par_bar(led_par_rgb()));
    return list;
}
