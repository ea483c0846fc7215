// Moving heads and a scanner.
#pragma once

#include "tools/generate/engine/fixture_types/generic.h"

// ---- Washes ----

inline FixtureMaker moving_led_wash()
{
    // The channel count in the mode text is typed by hand, not taken from the calls below. Whoever
    // adds or drops a channel here has to change the 14 as well.
    FixtureMaker f("Generic", "Moving LED Wash", "RGBW 14ch", "Moving LED wash");
    // The five heads here that call rdm use 0x101 to 0x105, so a new one needs a number that isn't
    // taken yet.
    f.rdm(0x101, 1);
    pan_tilt(f, 540, 220);
    pan_tilt_speed(f);
    dimmer(f, true);
    strobe(f);
    red_green_blue(f);
    white(f);
    zoom(f, 8, 50);
    control(f, false);
    f.leds({red_led, green_led, blue_led, white_led});
    // Palettes of colours go to the lamps here that can mix a colour. Those that have just a
    // colour wheel go without this call.
    colour_palettes(f);
    yoke_body(f, SHAPE_YOKE_WASH, {280, 280, 90}, {280, 180, 200}, 250, 9.5f);
    return f;
}

inline FixtureMaker moving_cmy_wash()
{
    FixtureMaker f("Generic", "Moving Wash", "CMY 17ch", "Moving wash 1200 W");
    f.rdm(0x102, 1);
    pan_tilt(f, 530, 280);
    pan_tilt_speed(f);
    shutter(f);
    dimmer(f, true);
    cyan_magenta_yellow(f);
    f.channel("CTO", ATTRIB_CTO);
    // Colours on a wheel are written with red in the high byte, so 0xff0000 is red and 0x000080 a
    // dark blue. The built-in icon colours keep red in the low byte, so a value can't be copied
    // from one to the other as it stands.
    colour_wheel(f, "Colour wheel", ATTRIB_COL1,
                 {{"Red", 0xff0000},
                  {"Dark blue", 0x000080},
                  {"Green", 0x008000},
                  {"Pink", 0xff80ff},
                  {"Orange", 0xff8000}});
    frost(f);
    zoom(f, 10, 60);
    // 128 is the middle of the 0 to 255 range, so the shape rests halfway and can be turned both
    // ways from there.
    f.channel("Beam shape", ATTRIB_FX2).home(128);
    control(f, true);
    colour_palettes(f);
    yoke_body(f, SHAPE_YOKE_WASH, {440, 400, 150}, {400, 300, 460}, 250, 32);
    return f;
}

// Rings of cells, each with a colour of its own.
inline FixtureMaker ring_wash()
{
    FixtureMaker f("Generic", "Ring Wash", "3 rings 20ch", "Moving LED wash with rings");
    // Set here and in the tilting bar, the two lights in this list that number their cells
    // themselves with cell().
    f->options |= HEAD_OPTIONS_DUP;
    pan_tilt(f, 540, 230);
    dimmer(f);
    strobe(f);
    zoom(f, 6, 45);
    control(f, false);
    // Cells count from 1. The call to cell() also holds for what follows, so white(f) lands in the
    // same ring as the three colours before it. That gives 3 rings x 4 colours = 12 channels, and
    // with the 8 shared ones before the loop the 20 of the mode text.
    for (int ring = 1; ring <= 3; ++ring) {
        red_green_blue(f.cell(ring));
        white(f);
    }
    f.leds({red_led, green_led, blue_led, white_led});
    // The 4 is the number of colours in one ring, red, green, blue and white. It has to follow the
    // loop above when a colour is added there.
    f.named_part(0, "Rings", HEAD_FN_TYPE_MAIN_RGB, 4);
    // Three columns in one row, one place for each ring of the loop. The body shape is what makes
    // them rings.
    f.grid(3, 1);
    colour_palettes(f);
    yoke_body(f, SHAPE_LED_RINGS, {330, 300, 100}, {350, 200, 240}, 320, 15);
    return f;
}

// ---- Spots and beams ----

inline FixtureMaker moving_spot()
{
    FixtureMaker f("Generic", "Moving Spot", "31ch", "Moving spot 700 W");
    f.rdm(0x103, 1);
    pan_tilt(f, 540, 265);
    pan_tilt_speed(f);
    shutter(f);
    dimmer(f, true);
    colour_wheel(f, "Colour wheel 1", ATTRIB_COL1,
                 {{"Red", 0xff0000},
                  {"Orange", 0xff8000},
                  {"Yellow", 0xffff00},
                  {"Green", 0x00ff00},
                  {"Blue", 0x0000ff},
                  {"Magenta", 0xff00ff}});
    // The second wheel has an attribute of its own. With the same one as the first wheel, the two
    // could not be told apart.
    colour_wheel(f, "Colour wheel 2", ATTRIB_COL2,
                 {{"CTO 3200", 0xff9c6c},
                  {"Lavender", 0x8080ff},
                  {"Cyan", 0x00ffff},
                  {"Pink", 0xff80ff},
                  {"Congo", 0x400040}});
    rotating_gobo_wheel(f, "Gobo wheel 1", ATTRIB_GOBO1,
                        {{"Breakup", 0x1C000001},
                         {"Snowflake", 0x11000004},
                         {"Spiral", 0x14000001},
                         {"Stars", 0x11000002},
                         {"Leaves", 0x16000001}});
    // The turning of the gobo is a channel apart from the one that picks it. It belongs to the
    // first wheel, the one made with rotating_gobo_wheel; the second wheel has none.
    rotation(f, "Gobo rot", ATTRIB_SPEED1);
    gobo_wheel(f, "Gobo wheel 2", ATTRIB_GOBO2,
               {{"Dots", 0x0C000001},
                {"Lines", 0x0D000001},
                {"Mesh", 0x0F000003},
                {"Water", 0x1D000002},
                {"Rings", 0x0B000002}});
    prism(f, {{"3 facets", three_facets}, {"5 in a line", five_in_line}});
    focus(f);
    zoom(f, 8, 48);
    iris(f);
    frost(f);
    // A blade has two channels, and the step of 2 keeps the pairs apart. Blade 0 takes
    // ATTRIB_FRAME1 and ATTRIB_FRAME2, blade 3 the two that lie 6 further on. This relies on the
    // frame attributes being numbered in a row, position and angle by turns.
    for (int blade = 0; blade < 4; ++blade) {
        // The names count from 1, the loop from 0.
        const QByteArray name = "Blade " + QByteArray::number(blade + 1);
        f.channel(name, ATTRIB_FRAME1 + 2 * blade);
        // The angle can go both ways, so it rests at the middle value 128. The position has no
        // home value given here.
        f.channel(name + " angle", ATTRIB_FRAME2 + 2 * blade).home(128);
    }
    f.channel("Blade rotation", ATTRIB_CONT2).home(128);
    // Tells how to read the pairs made in the loop: the first channel is a position, the second a
    // rotation. It has to change together with the loop, since the attributes are the same ones
    // that the profile uses for two positions.
    f->framing_type = FRAMING_TYPE_POS_ROT;
    f->blade_travel = 0.6f;
    f->blade_max_angle = 30;
    f->rotation_range = 60;
    control(f, true);
    yoke_body(f, SHAPE_YOKE_SPOT, {420, 350, 140}, {300, 260, 480}, 140, 28.5f);
    return f;
}

// A theatre spot: mixed colours, and blades with two ends that move on their own.
inline FixtureMaker moving_profile()
{
    FixtureMaker f("Generic", "Moving Profile", "CMY 29ch", "Moving profile 1200 W");
    f.rdm(0x104, 1);
    pan_tilt(f, 540, 270);
    shutter(f);
    dimmer(f, true);
    cyan_magenta_yellow(f);
    f.channel("CTO", ATTRIB_CTO);
    colour_wheel(f, "Colour wheel", ATTRIB_COL1,
                 {{"Red", 0xff0000}, {"Green", 0x008000}, {"Dark blue", 0x000080}, {"CTB 6000", 0xa0e0ff}});
    rotating_gobo_wheel(f, "Gobo wheel", ATTRIB_GOBO1,
                        {{"Foliage", 0x1C000002},
                         {"Window", 0x0F000005},
                         {"Clouds", 0x1D000001},
                         {"Forest", 0x16000003},
                         {"Sun", 0x12000001}});
    rotation(f, "Gobo rot", ATTRIB_SPEED1);
    focus(f);
    zoom(f, 7, 50);
    iris(f);
    frost(f);
    // The same eight attributes as in the spot, but both channels of a pair are positions here,
    // one for each end of the blade. A blade gets its slant from the difference between A and B,
    // so there is no angle channel and neither end is given a home in the middle.
    for (int blade = 0; blade < 4; ++blade) {
        const QByteArray name = "Blade " + QByteArray::number(blade + 1);
        f.channel(name + " A", ATTRIB_FRAME1 + 2 * blade);
        f.channel(name + " B", ATTRIB_FRAME2 + 2 * blade);
    }
    // Turns the four blades together, with 128 as the straight position between the two
    // directions.
    f.channel("Blade rotation", ATTRIB_CONT2).home(128);
    // Must agree with the A and B channels above. With the type that the spot uses, B would be
    // read as an angle.
    f->framing_type = FRAMING_TYPE_DUAL_POS;
    f->blade_travel = 0.6f;
    f->blade_max_angle = 35;
    f->rotation_range = 50;
    control(f, true);
    colour_palettes(f);
    yoke_body(f, SHAPE_YOKE_SPOT, {460, 400, 150}, {340, 300, 560}, 160, 37);
    return f;
}

inline FixtureMaker moving_beam()
{
    FixtureMaker f("Generic", "Moving Beam", "15ch", "Moving beam 230 W");
    f.rdm(0x105, 1);
    pan_tilt(f, 540, 270);
    pan_tilt_speed(f);
    shutter(f);
    dimmer(f);
    colour_wheel(f, "Colour wheel", ATTRIB_COL1,
                 {{"Red", 0xff0000},
                  {"Orange", 0xff8000},
                  {"Yellow", 0xffff00},
                  {"Green", 0x00ff00},
                  {"Cyan", 0x00ffff},
                  {"Blue", 0x0000ff},
                  {"Violet", 0x8000ff},
                  {"Magenta", 0xff00ff},
                  {"CTO 3200", 0xff9c6c}});
    gobo_wheel(f, "Gobo wheel", ATTRIB_GOBO1,
               {{"Pin", 0x0A000007},
                {"Plus", 0x0A000008},
                {"Ring", 0x0B000001},
                {"Dot ring", 0x0C000002},
                {"Triangles", 0x0E000001},
                {"Star ring", 0x11000003},
                {"Spokes", 0x10000002},
                {"Vortex", 0x14000002}});
    prism(f, {{"8 facets", eight_facets}});
    focus(f);
    frost(f);
    control(f, true);
    // There is no zoom channel to bring the angles along, so they are given directly.
    beam_angles(f, 2, 4);
    yoke_body(f, SHAPE_YOKE_BEAM, {320, 270, 110}, {240, 220, 380}, 150, 17.5f);
    return f;
}

// ---- Others ----

// A mirror turns, not the lamp.
inline FixtureMaker scanner()
{
    FixtureMaker f("Generic", "Scanner", "11ch", "Scanner 575 W");
    // A mirror covers much less than a yoke: 180 by 80 here, against 530 or more by 210 or more
    // for the moving heads.
    pan_tilt(f, 180, 80);
    shutter(f);
    dimmer(f);
    colour_wheel(f, "Colour wheel", ATTRIB_COL1,
                 {{"Red", 0xff0000},
                  {"Yellow", 0xffff00},
                  {"Green", 0x00ff00},
                  {"Light blue", 0x80ffff},
                  {"Blue", 0x0000ff},
                  {"Pink", 0xff80ff}});
    rotating_gobo_wheel(f, "Gobo wheel", ATTRIB_GOBO1,
                        {{"Cone", 0x0C000004},
                         {"Shards", 0x0E000003},
                         {"Cogs", 0x13000002},
                         {"Flames", 0x12000002},
                         {"Cubes", 0x17000001}});
    rotation(f, "Gobo rot", ATTRIB_SPEED1);
    control(f, true);
    // Narrow and wide are equal because the beam has a fixed angle.
    beam_angles(f, 13, 13);
    // No yoke_body for a scanner, as it has no yoke. Head and base are given one by one, and the
    // head's three sides are zero.
    head_size(f, SHAPE_SCANNER, {0, 0, 0}, 110, 21);
    base_size(f, {260, 760, 230});
    // The same 230 as the last side of the base, so the two have to change together. It comes
    // after both size calls, so this is the value that stays.
    f->body.overall_height = 230;
    return f;
}

// Five beams on one bar that pans; each tilts by itself.
inline FixtureMaker multi_tilt_bar()
{
    // Used for the loop and for the grid. The 5 and the 23 in the texts below don't follow it and
    // must be changed by hand.
    constexpr int heads = 5;
    FixtureMaker f("Generic", "Multi Tilt Bar", "5 heads 23ch", "Bar with 5 tilting beams");
    f->options |= HEAD_OPTIONS_DUP;
    // One pan for the whole bar, made before any cell is chosen. With its fine channel it has 16
    // bits, and 0x8000 is the middle of those.
    f.channel("Pan", ATTRIB_PAN).fine().home(0x8000);
    strobe(f);
    // Tilt with its fine channel, dimmer and zoom are 4 channels for a head, so 5 x 4 = 20. Two
    // for pan and one for the strobe make the 23. The dimmer and zoom calls rely on cell(head)
    // still being in force.
    for (int head = 1; head <= heads; ++head) {
        f.cell(head).channel("Tilt", ATTRIB_TILT).fine().home(0x8000);
        dimmer(f);
        f.channel("Zoom", ATTRIB_ZOOM).range(0, 255, "Narrow to wide", RANGE_TYPE_ZOOM_NW);
    }
    // pan_tilt() isn't used because pan is shared and tilt is not, so the two ranges are set by
    // hand.
    f->max_pan = 540;
    f->max_tilt = 210;
    beam_angles(f, 4, 20);
    f.named_part(0, "Heads", HEAD_FN_TYPE_UNDEFINED, 0);
    f.grid(heads, 1);
    yoke_body(f, SHAPE_MULTI_TILT, {400, 200, 110}, {170, 150, 180}, 90, 24);
    return f;
}

// Calls every maker above once, and the list keeps the order of these calls. A new light shows up
// nowhere until it is added here.
inline FixtureList moving_lights()
{
    FixtureList list;
    list.push_back(moving_led_wash());
    list.push_back(moving_cmy_wash());
    list.push_back(ring_wash());
    list.push_back(moving_spot());
    list.push_back(moving_profile());
    list.push_back(moving_beam());
    list.push_back(scanner());
    list.push_back(multi_tilt_bar());
    return list;
}
