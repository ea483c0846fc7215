// What many lights have: dimmers, shutters, colours, wheels, bodies.
#pragma once

#include "engine/colour/rgb_space.h"
#include "tools/generate/engine/fixture_types/maker.h"

#include <QColor>
#include <cmath>

// ---- Intensity and position ----

inline void dimmer(FixtureMaker &f, bool with_fine = false)
{
    f.channel("Dimmer", ATTRIB_INTENSITY);
    // fine() makes the channel 16 bits wide, and home() then takes values up to 0xffff instead of
    // 255.
    with_fine ? f.fine().home(0, 0xffff) : f.home(0, 255);
}

// A mechanical shutter.
inline void shutter(FixtureMaker &f)
{
    // The ranges cover 0 to 255 without a gap. Zero is closed, so the home value of 32 lies within
    // "Open"; otherwise the light would stay dark at rest.
    f.channel("Shutter", ATTRIB_SHUT)
        .home(32)
        .range(0, 15, "Closed", RANGE_TYPE_SHUTTER_CLOSED)
        .range(16, 47, "Open", RANGE_TYPE_SHUTTER_OPEN)
        .range(48, 143, "Strobe", RANGE_TYPE_SHUTTER_STROBE_SF)
        .range(144, 159, "Open", RANGE_TYPE_SHUTTER_OPEN)
        .range(160, 207, "Pulse", RANGE_TYPE_SHUTTER_PULSE_SF)
        .range(208, 215, "Open", RANGE_TYPE_SHUTTER_OPEN)
        .range(216, 247, "Random strobe", RANGE_TYPE_SHUTTER_RND_STROBE_SF)
        .range(248, 255, "Open", RANGE_TYPE_SHUTTER_OPEN);
    // The speeds at the slow and the fast end of the ranges above. They belong to the whole type:
    // after a call of both shutter() and strobe(), the later one's hold.
    f->strobe_slow = 0.5f;
    f->strobe_fast = 12;
}

// LEDs that flash.
inline void strobe(FixtureMaker &f)
{
    // Zero is open here, unlike on a mechanical shutter.
    f.channel("Strobe", ATTRIB_SHUT)
        .range(0, 7, "Open", RANGE_TYPE_SHUTTER_OPEN)
        .range(8, 199, "Strobe", RANGE_TYPE_SHUTTER_STROBE_SF)
        .range(200, 247, "Random strobe", RANGE_TYPE_SHUTTER_RND_STROBE_SF)
        .range(248, 255, "Open", RANGE_TYPE_SHUTTER_OPEN);
    f->strobe_slow = 0.5f;
    f->strobe_fast = 20;
}

inline void pan_tilt(FixtureMaker &f, int pan, int tilt)
{
    // 0x8000 is the middle of 16 bits, which leaves as much travel one way as the other.
    f.channel("Pan", ATTRIB_PAN).fine().home(0x8000);
    f.channel("Tilt", ATTRIB_TILT).fine().home(0x8000);
    f->max_pan = uint16_t(pan);
    f->max_tilt = uint16_t(tilt);
}

inline void pan_tilt_speed(FixtureMaker &f)
{
    f.channel("P/T Speed", ATTRIB_POS6).range(0, 255, "Fast to slow");
}

// ---- Colour ----

// Red, green and blue at full give daylight white.
constexpr Led red_led = {"Red", ATTRIB_CYAN, 0.69f, 0.308f, 27.75f};
// The figures are a chromaticity, x and y, and a brightness. The three add up to 27.75 + 65.5 +
// 6.625 = 99.875, at about x 0.312 and y 0.328. A change to one of them tints that white unless
// the others follow.
constexpr Led green_led = {"Green", ATTRIB_MAGENTA, 0.17f, 0.7f, 65.5f};
constexpr Led blue_led = {"Blue", ATTRIB_YELLOW, 0.14f, 0.055f, 6.625f};
constexpr Led white_led = {"White", ATTRIB_WHITE, 0.313f, 0.329f, 90};
constexpr Led amber_led = {"Amber", ATTRIB_AMBER, 0.57f, 0.427f, 32};
constexpr Led uv_led = {"UV", ATTRIB_UVLIME, 0.17f, 0.01f, 1};

inline void red_green_blue(FixtureMaker &f)
{
    // Red, green and blue use the attributes of cyan, magenta and yellow. Only this flag tells
    // them apart, and without it colour_level() would give each channel the opposite level.
    f->options |= HEAD_OPTIONS_RGB;
    f.channel("Red", ATTRIB_CYAN).home(255);
    f.channel("Green", ATTRIB_MAGENTA).home(255);
    f.channel("Blue", ATTRIB_YELLOW).home(255);
}

// Off until it is asked for: colours that are set by red, green and blue alone stay clean.
inline void white(FixtureMaker &f)
{
    f->options |= HEAD_OPTIONS_WHITE;
    f.channel("White", ATTRIB_WHITE).home(0, 255);
}

inline void cyan_magenta_yellow(FixtureMaker &f)
{
    // These filter the light, so it is white with all three at zero. Without the RGB flag
    // colour_level() takes 1 - part: red needs cyan at 0 and the other two at full.
    f.channel("Cyan", ATTRIB_CYAN);
    f.channel("Magenta", ATTRIB_MAGENTA);
    f.channel("Yellow", ATTRIB_YELLOW);
}

struct NamedColour {
    const char *name;
    QRgb rgb;
};

inline uint32_t colour_icon(QRgb rgb)
{
    // QRgb keeps red in its highest colour byte, the id wants it in the lowest: 0xff8000 goes in
    // as 0x0080ff.
    return builtin_colour_id(uint32_t(qRed(rgb) | qGreen(rgb) << 8 | qBlue(rgb) << 16));
}

// The level of a mixing channel that helps to make a colour; negative when the channel has no part in it.
inline double colour_level(const Personality &p, uint32_t attribute, const NamedColour &colour)
{
    const QColor rgb(colour.rgb);
    const double parts[] = {rgb.redF(), rgb.greenF(), rgb.blueF()};
    // Signed, so that an attribute below cyan turns negative and fails the test instead of
    // wrapping round to a huge number.
    const int i = int(attribute) - ATTRIB_CYAN;
    if (i >= 0 && i < 3) {
        if (p.options2 & HEAD_OPTIONS2_CIE_XY) {
            const RgbColour part = {float(parts[0]), float(parts[1]), float(parts[2])};
            const XyYColour xy = colour_rgb_to_xyY(part, nullptr);
            // A share of the largest coordinate that the type can reach, so it may exceed 1.
            // colour_palettes() cuts it off there.
            return double(i ? xy.y / p.cie_max_y : xy.x / p.cie_max_x);
        }
        if (p.options & HEAD_OPTIONS_HSI)
            return i ? rgb.hsvSaturationF() : std::max(rgb.hsvHueF(), 0.0);
        // Amber, 0xff8000, gives about 1, 0.5 and 0 for red, green and blue, and 0, 0.5 and 1 for
        // cyan, magenta and yellow.
        return p.options & HEAD_OPTIONS_RGB ? parts[i] : 1 - parts[i];
    }
    switch (attribute) {
    case ATTRIB_WHITE:
        // Compared by name, so the spelling must match the table in colour_palettes(). For other
        // colours the result is 0, not -1: the palette then turns this channel off rather than
        // leaving it as it was.
        return !strcmp(colour.name, "White");
    case ATTRIB_AMBER:
        return !strcmp(colour.name, "Amber");
    case ATTRIB_UVLIME:
    case ATTRIB_COL1: // a wheel stands open
        return 0;
    }
    return -1;
}

// A palette for each colour that people ask for first.
inline void colour_palettes(FixtureMaker &f)
{
    static constexpr NamedColour colours[] = {
        {"White", 0xffffff}, {"Red", 0xff0000},  {"Amber", 0xff8000}, {"Yellow", 0xffff00},
        {"Green", 0x00ff00}, {"Cyan", 0x00ffff}, {"Blue", 0x0000ff},  {"Magenta", 0xff00ff},
    };
    for (const NamedColour &colour : colours) {
        std::vector<PresetEntry> entries;
        // Sees just the channels that exist by now, so the palettes have to be made after the
        // colour channels.
        for (int i = 0; i < f->channel_count; ++i) {
            const PersonChannel &channel = f->channels[i];
            const double level = colour_level(*f.get(), channel.attribute, colour);
            if (level < 0)
                continue;
            // Levels are worked out in 16 bits first, so that coarse, fine and single channels
            // round from the same value.
            const int value = int(std::lround(std::min(level, 1.0) * 0xffff));
            const bool wide = channel.type & (CHAN_16BIT | CHAN_16LO);
            // A single channel divides by 257, because 255 * 257 = 65535 and full stays full. The
            // channels of a 16-bit pair have an entry each: 0x7f7f is split into a high and a low
            // byte of 0x7f, and a single channel gets 127.
            const int byte = !wide                      ? int(std::lround(value / 257.0))
                             : channel.type & CHAN_16LO ? value & 0xff
                                                        : value >> 8;
            entries.push_back({uint32_t(i), uint8_t(byte)});
        }
        f.palette(colour.name, PRESET_OPTIONS_COLOUR, colour_icon(colour.rgb), entries);
    }
}

// ---- Wheels ----

constexpr uint32_t open_icon = 0x0200006D;
constexpr uint32_t turning_icon = 0x03000007;

// The low byte of a colour's flags numbers the slot: those slots become palettes.
inline void colour_wheel(FixtureMaker &f, const char *name, int attribute,
                         std::initializer_list<NamedColour> colours)
{
    // A colour of another wheel needs this one open. It looks for a place without colour, and "white" is one.
    f.channel(name, attribute)
        .range(0, 4, "Open", RANGE_TYPE_COL_FIXED | 1, colour_icon(0xffffff))
        .range(5, 9, "Open", RANGE_TYPE_COL_FIXED, open_icon);
    // The colours share 180 values from 10 on. Eight of them get 22 each, 10 to 31 up to 164 to
    // 185, and the scrolling starts at 186. The list can't be empty, as its size is the divisor.
    const int width = 180 / int(colours.size());
    // Slot 1 is the first "Open" above. The second has no number and so makes no palette.
    int low = 10, slot = 2;
    for (const NamedColour &colour : colours) {
        f.range(low, low + width - 1, colour.name, RANGE_TYPE_COL_FIXED | slot++, colour_icon(colour.rgb));
        low += width;
    }
    // Starts right after the last colour, wherever the division left it. That is 190 at the
    // latest.
    f.range(low, 221, "CW fast to slow", RANGE_TYPE_COL_CW_FS, turning_icon)
        .range(222, 255, "CCW slow > fast", RANGE_TYPE_COL_CCW_SF, turning_icon);
}

struct NamedGobo {
    const char *name;
    uint32_t icon;
};

inline void gobo_slots(FixtureMaker &f, std::initializer_list<NamedGobo> gobos, int low, int width,
                       const char *suffix, uint32_t type)
{
    // The ranges go to the channel that was added last. Since low is a copy, a caller works out
    // for itself where the next block begins.
    for (const NamedGobo &gobo : gobos) {
        f.range(low, low + width - 1, QByteArray(gobo.name) + suffix, type, gobo.icon);
        low += width;
    }
}

// Each gobo stands still, or shakes.
inline void gobo_wheel(FixtureMaker &f, const char *name, int attribute,
                       std::initializer_list<NamedGobo> gobos)
{
    // Seven gobos get 110 / 7 = 15 values each and 105 together: still from 10 to 114, shaking
    // from 115 to 219, scrolling from 220. Two full blocks end at 229, so some values before 243
    // always remain for the scrolling.
    const int width = 110 / int(gobos.size()), length = width * int(gobos.size());
    f.channel(name, attribute).range(0, 9, "Open", RANGE_TYPE_GOBO_FIXED, open_icon);
    gobo_slots(f, gobos, 10, width, "", RANGE_TYPE_GOBO_FIXED);
    gobo_slots(f, gobos, 10 + length, width, " shake", RANGE_TYPE_GOBO_SHAKE);
    f.range(10 + 2 * length, 242, "CW fast to slow", RANGE_TYPE_GOBO_SCROLL_CW_FS, turning_icon)
        .range(243, 255, "CCW slow > fast", RANGE_TYPE_GOBO_SCROLL_CCW_SF, turning_icon);
}

// What a rotation channel does with a gobo or prism that turns. With an indexed gobo the whole channel is its
// angle.
inline void rotation(FixtureMaker &f, const char *name, int attribute)
{
    // Ranges are given in values of the coarse byte, though the channel has 16 bits. The home
    // value of 0x8000 has 128 there, the middle of "Stop", so nothing turns at rest.
    f.channel(name, attribute)
        .fine()
        .home(0x8000)
        .range(0, 126, "CW fast to slow", RANGE_TYPE_ROT_CW_FS)
        .range(127, 129, "Stop", RANGE_TYPE_ROT_STOP)
        .range(130, 255, "CCW slow > fast", RANGE_TYPE_ROT_CCW_SF);
    f->rotation_slow = 0.02f;
    f->rotation_fast = 2.5f;
}

// Each gobo can be turned to an angle, rotate, or shake.
inline void rotating_gobo_wheel(FixtureMaker &f, const char *name, int attribute,
                                std::initializer_list<NamedGobo> gobos)
{
    // Three blocks this time, so 75 values for each. Six gobos get 12 values each: index from 10
    // to 81, rotation from 82 to 153, shake from 154 to 225, and scrolling from 226. At most the
    // blocks reach 234.
    const int width = 75 / int(gobos.size()), length = width * int(gobos.size());
    f.channel(name, attribute).range(0, 9, "Open", RANGE_TYPE_GOBO_FIXED, open_icon);
    gobo_slots(f, gobos, 10, width, " index", RANGE_TYPE_GOBO_INDEX);
    gobo_slots(f, gobos, 10 + length, width, "", RANGE_TYPE_GOBO_ROT);
    gobo_slots(f, gobos, 10 + 2 * length, width, " shake", RANGE_TYPE_GOBO_SHAKE);
    f.range(10 + 3 * length, 245, "CW fast to slow", RANGE_TYPE_GOBO_SCROLL_CW_FS, turning_icon)
        .range(246, 255, "CCW slow > fast", RANGE_TYPE_GOBO_SCROLL_CCW_SF, turning_icon);
}

// ---- Beam ----

// The visualiser knows these prisms by number.
constexpr uint32_t three_facets = 0x32000003, five_in_line = 0x32000004, eight_facets = 0x32000007;

inline void prism(FixtureMaker &f, std::initializer_list<NamedGobo> prisms)
{
    f.channel("Prism", ATTRIB_FX1).range(0, 15, "Off", RANGE_TYPE_PRISM_FIXED);
    // Three prisms get 80 values each, 16 to 95, 96 to 175 and 176 to 255. A count that doesn't
    // divide 240 leaves a few values at the top without a range.
    gobo_slots(f, prisms, 16, 240 / int(prisms.size()), "", RANGE_TYPE_PRISM_ROT);
    // Adds a channel of its own, so it has to come after the ranges of the prism.
    rotation(f, "Prism Rot", ATTRIB_SPEED4);
}

inline void iris(FixtureMaker &f)
{
    f.channel("Iris", ATTRIB_IRIS)
        .range(0, 191, "Open to closed", RANGE_TYPE_IRIS_OC)
        .range(192, 223, "Pulse closing")
        .range(224, 255, "Pulse opening");
}

inline void beam_angles(FixtureMaker &f, float narrow, float wide)
{
    f->zoom_min = narrow;
    f->zoom_max = wide;
}

inline void zoom(FixtureMaker &f, float narrow, float wide)
{
    // The labels, the range type and the order of the two angles all say the same: zero is narrow.
    f.channel("Zoom", ATTRIB_ZOOM).home(128).range(0, 255, "Narrow to wide", RANGE_TYPE_ZOOM_NW);
    beam_angles(f, narrow, wide);
}

inline void focus(FixtureMaker &f)
{
    f.channel("Focus", ATTRIB_FOCUS).home(128);
}

inline void frost(FixtureMaker &f)
{
    f.channel("Frost", ATTRIB_FROST1);
}

// ---- Control ----

inline void control(FixtureMaker &f, bool with_lamp)
{
    // Zero does nothing, so a channel at rest triggers no command.
    f.channel("Control", ATTRIB_CONT1).range(0, 19, "Idle");
    if (with_lamp)
        f.range(20, 39, "Lamp on", RANGE_TYPE_CONTROL_LAMP_ON)
            .range(40, 59, "Lamp off", RANGE_TYPE_CONTROL_LAMP_OFF);
    f.range(60, 79, "Reset", RANGE_TYPE_CONTROL_RESET).range(80, 255, "Idle");
    // The macros send values from the middle of their ranges: 30 from 20 to 39, 50 from 40 to 59,
    // and 70 below from 60 to 79. A range that moves must take its macro along.
    if (with_lamp)
        f.macro("Lamp on", 30, 5).macro("Lamp off", 50, 5);
    f.macro("Reset", 70, 5);
}

// ---- Bodies, in millimetres and kilograms ----

struct BodySize {
    int width, depth, height; // height along the beam
};

inline uint32_t body_icon(uint32_t shape)
{
    static constexpr struct {
        uint32_t shape, icon;
    } icons[] = {
        {SHAPE_YOKE_SPOT, 0x21000001},   {SHAPE_YOKE_WASH, 0x21000008},  {SHAPE_YOKE_BEAM, 0x21000009},
        {SHAPE_LED_RINGS, 0x21000026},   {SHAPE_MULTI_TILT, 0x21000009}, {SHAPE_SCANNER, 0x21000001},
        {SHAPE_FRESNEL8, 0x21000002},    {SHAPE_PROFILE, 0x21000001},    {SHAPE_PAR64LN, 0x21000024},
        {SHAPE_PAR16, 0x21000014},       {SHAPE_DWE4LITESQ, 0x21000004}, {SHAPE_STRING, 0x21000014},
        {SHAPE_PARLEDROUND, 0x21000028}, {SHAPE_BOX_SMALL, 0x21000028},  {SHAPE_STROBELED, 0x2100000B},
        {SHAPE_LEDBAR8X1, 0x2100001D},   {SHAPE_LEDBAR10X1, 0x2100001D}, {SHAPE_LEDPANEL6X6, 0x2100001E},
    };
    for (const auto &row : icons)
        if (row.shape == shape)
            return row.icon;
    // A shape without a row gets no icon, so a new shape needs one above.
    return 0;
}

inline void head_size(FixtureMaker &f, uint32_t shape, const BodySize &size, int lens, float weight)
{
    PersonBody &body = f->body;
    body.shape = shape;
    f->icon = body_icon(shape);
    body.head_width = uint16_t(size.width);
    body.head_depth = uint16_t(size.depth);
    body.head_height = uint16_t(size.height);
    // Right for a light without a yoke. yoke_body() replaces it afterwards with the height of the
    // whole.
    body.overall_height = uint16_t(size.height);
    body.lens_size = uint16_t(lens);
    body.weight = weight;
    body.sockets[PERSON_SOCKET_POWER_PLACE] = body.sockets[PERSON_SOCKET_CONTROLS_PLACE] = POS_SURFACE_BACK;
}

inline void base_size(FixtureMaker &f, const BodySize &size)
{
    f->body.base_width = uint16_t(size.width);
    f->body.base_depth = uint16_t(size.depth);
    f->body.base_height = uint16_t(size.height);
}

// A head in a yoke below a base. The arms are as long as the head needs to swing through.
inline void yoke_body(FixtureMaker &f, uint32_t shape, const BodySize &base, const BodySize &head, int lens,
                      float weight)
{
    constexpr int cross_bar = 50;
    f->options |= HEAD_OPTIONS_YOKE;
    head_size(f, shape, head, lens, weight);
    base_size(f, base);
    // Half the diagonal of the head seen from the side: the farthest that a corner gets from the
    // tilt axis. A head 300 deep and 400 high needs hypot(150, 200) = 250.
    const double arm = std::hypot(head.depth / 2.0, head.height / 2.0);
    // From the top of the base to the end of a head that hangs straight down. With a base of 100,
    // the head above gives 100 + 50 + 250 + 200 = 600. It must follow head_size(), which sets the
    // same field.
    f->body.overall_height = uint16_t(base.height + cross_bar + std::lround(arm) + head.height / 2);
}
