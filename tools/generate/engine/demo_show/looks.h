// The palettes of the demo show and the cues made of them.
#pragma once

#include <algorithm>
#include <string_view>

#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "tools/generate/engine/demo_show/rig.h"

// ---- Values ----------------------------------------------------------------------------------------------

using Values = std::map<uint32_t, uint8_t>; // by channel

// All channels of an attribute, in every cell of the head. The value has 16 bits.
inline void set_attribute(Values &values, uint32_t head, int attribute, int value)
{
    // `head` is the first channel of the head, and its other channels follow directly.
    const int count = head_channel_count(int(head));
    for (int i = 0; i < count; ++i) {
        const HeadRecord &record = head_table[head + uint32_t(i)];
        // A fine channel gets the low byte, any other the high byte. 0xbfff gives 191 on the
        // coarse channel and 255 on the fine one. A head without the attribute adds nothing to
        // `values`, so callers needn't ask first.
        if (record.attribute == attribute)
            values[record.index] = uint8_t(record.chan_type & CHAN_16LO ? value : value >> 8);
    }
}

inline bool has_attribute(uint32_t head, int attribute)
{
    return head_table[head].personality->attribute_channels[attribute] != PERSON_NO_CHANNEL;
}

// Sets a wheel to the slot of one of these names. 0 when the head has none.
inline uint32_t set_slot(Values &values, uint32_t head, const std::vector<std::string_view> &names)
{
    const Personality &type = *head_table[head].personality;
    // The order of the fixture's ranges decides, not that of the names: with "Pink" and "Magenta"
    // asked for, the one that comes first in the fixture is taken. Names must match exactly.
    for (int i = 0; i < type.range_count; ++i) {
        const PersonRange &range = type.ranges[i];
        if (std::find(names.begin(), names.end(), range.name) == names.end())
            continue;
        // The middle of the slot, away from its neighbours: 10 to 19 gives 14. The range counts
        // its channel from the head's first one, starting at 0.
        values[head + range.channel] = uint8_t((range.low + range.high) / 2);
        return range.icon;
    }
    return 0;
}

// ---- Palettes --------------------------------------------------------------------------------------------

inline void add_palette(PaletteType type, const char *name, const Values &values, uint32_t icon = 0)
{
    // Goes in holding the type; what it holds after the call becomes the palette's id, together
    // with the PALETTE_REF flag.
    uint16_t id = type;
    Palette **slot = pal_free_slot(&id);
    // Has room for exactly the entries written below, one for each channel in `values`.
    Palette *palette = slot ? alloc_palette(uint32_t(values.size())) : nullptr;
    if (!palette)
        fail("no room for the palette", name);
    palette->id = uint16_t(id | PALETTE_REF);
    palette->icon = icon;
    snprintf(palette->name, sizeof palette->name, "%s", name);
    // The map runs by rising channel and has each channel once, and so do the entries.
    ChannelEntry *entry = palette->entries;
    for (const auto &[channel, value] : values)
        *entry++ = {channel, value, 0, 0};
    // Worked out from the entries, so they must be filled in before. The slot gets the palette
    // only when it is complete.
    pal_update_attr_mask(palette);
    *slot = palette;
}

inline void add_intensities(const Heads &heads)
{
    // In 16 bits, so "Glow" is an eighth of full: 0x2000 gives 32 on a coarse channel.
    constexpr std::pair<const char *, int> levels[] = {
        {"Full", 0xffff}, {"Three quarters", 0xbfff}, {"Half", 0x7fff}, {"Glow", 0x2000}, {"Out", 0}};
    for (const auto &[name, level] : levels) {
        Values values;
        for (const uint32_t head : heads)
            set_attribute(values, head, ATTRIB_INTENSITY, level);
        add_palette(PALETTE_INTENSITY, name, values);
    }
}

// Never pans further than a quarter turn from the middle, so that no head turns round between two looks.
inline void point_at(Values &values, uint32_t head, const QVector3D &target)
{
    // The head must have an item on the stage already, since its place and rotation are used
    // unasked.
    const StageItem *item = item_find_for_head(head);
    const Personality &type = *head_table[head].personality;
    const QMatrix4x4 turned = item_rotation({item->pitch, item->yaw, item->roll});
    // How far the middle of the moving head is from the item's origin, from thousandths to the
    // stage's unit. A body of 600 with a head of 300 gives 0.45.
    const float drop = float(type.body.overall_height - type.body.head_height / 2) / 1000;
    // The drop follows the item's own rotation, so for a head that stands upside down the pivot is
    // above the origin.
    const QVector3D pivot = QVector3D(item->x, item->y, item->z) + turned.map(QVector3D(0, -drop, 0));
    // Seen from the item itself, as if it hung straight. Pan and tilt can then be worked out
    // without regard to how it is mounted.
    const QVector3D way = turned.inverted().map(target - pivot);

    constexpr double degrees = 57.29577951308232;
    // Pan 0 looks along z and tilt 0 straight down. A target at (0, -3, 3) from the pivot gives
    // pan 0 and tilt -45.
    double pan = std::atan2(way.x(), way.z()) * degrees;
    double tilt = -std::atan2(std::hypot(way.x(), way.z()), -way.y()) * degrees;
    // The same direction reached the other way round: pan 150 with tilt -40 becomes pan -30 with
    // tilt 40.
    if (std::fabs(pan) > 90) {
        pan -= std::copysign(180, pan);
        tilt = -tilt;
    }
    // Angle 0 is the middle of the range. With a range of 540, 90 degrees give 0.667 of 0xffff,
    // which is 43690. Angles out of reach stop at the end of the range.
    const auto value = [](double angle, int range) {
        return int(std::lround(std::clamp(angle / range + 0.5, 0.0, 1.0) * 0xffff));
    };
    set_attribute(values, head, ATTRIB_PAN, value(pan, type.max_pan));
    set_attribute(values, head, ATTRIB_TILT, value(tilt, type.max_tilt));
}

inline void add_positions(const Heads &heads)
{
    struct Position {
        const char *name;
        // Gets the place of the head's item, so a look can spread or cross the beams. A plain
        // function pointer takes only lambdas that capture nothing.
        QVector3D (*target)(const QVector3D &from);
    };
    // Being constexpr, it can be used in the lambdas without a capture.
    constexpr float deck = stage_height;
    // The first three aim all heads at one point, the others depend on where the head hangs. For
    // "Cross" a head at x = 5 aims at -4, on the other side. "Down" aims slightly off the
    // vertical, because straight below there is no direction to work out a pan from.
    const Position positions[] = {
        {"Centre", [](const QVector3D &) { return QVector3D(0, deck, 0.5f); }},
        {"Singer", [](const QVector3D &) { return QVector3D(0, deck + 1.4f, 2); }},
        {"Drums", [](const QVector3D &) { return QVector3D(0, deck + 1.2f, -2); }},
        {"Band", [](const QVector3D &from) { return QVector3D(0.75f * from.x(), deck, 0.3f); }},
        {"Cross", [](const QVector3D &from) { return QVector3D(-0.8f * from.x(), deck, 1.5f); }},
        // From the front the heads in the middle are the lowest of the one fan and the highest of the other.
        {"Fan out",
         [](const QVector3D &from) {
             // Relative to the head: at x = 0 it aims 3 lower, at x = 4 only 0.2 lower and 2.4
             // further out.
             return from + QVector3D(0.6f * from.x(), 0.7f * std::fabs(from.x()) - 3, 3);
         }},
        {"Fan up",
         [](const QVector3D &from) {
             // At x = 0 it aims 2.4 higher, at x = 4 level with itself.
             return from + QVector3D(0.6f * from.x(), 2.4f - 0.6f * std::fabs(from.x()), 2.6f);
         }},
        {"Audience", [](const QVector3D &from) { return QVector3D(1.3f * from.x(), 1.2f, 11); }},
        {"Backdrop", [](const QVector3D &from) { return QVector3D(0.9f * from.x(), 3.4f, -4.5f); }},
        {"Down", [](const QVector3D &from) { return QVector3D(from.x(), 0, from.z() + 0.01f); }},
    };
    for (const Position &position : positions) {
        Values values;
        for (const uint32_t head : heads) {
            const StageItem *item = item_find_for_head(head);
            // Heads that can't pan stay out of the palette, so applying it leaves them as they
            // are.
            if (has_attribute(head, ATTRIB_PAN))
                point_at(values, head, position.target({item->x, item->y, item->z}));
        }
        add_palette(PALETTE_POSITION, position.name, values);
    }
}

struct Colour {
    const char *name;
    uint32_t rgb;
    std::vector<std::string_view> wheel_slots; // the first that a wheel has
};

// Heads that mix their colours leave their wheels open.
inline void set_colour(Values &values, uint32_t head, const Colour &colour)
{
    // Has to come first: set_slot then replaces the 0 on the wheel that has the colour. For
    // "White", which names no slot, all wheels stay at 0.
    for (const int wheel : {ATTRIB_COL1, ATTRIB_COL2, ATTRIB_CTO, ATTRIB_AMBER, ATTRIB_UVLIME})
        set_attribute(values, head, wheel, 0);
    if (!has_attribute(head, ATTRIB_CYAN)) {
        set_slot(values, head, colour.wheel_slots);
        return;
    }
    // Heads that add light take the parts of the colour as they are, the others take what is
    // missing from 255.
    const bool adds = head_table[head].personality->options & HEAD_OPTIONS_RGB;
    for (int i = 0; i < 3; ++i) {
        // Red, green and blue in turn, for the three attributes that follow one another from
        // ATTRIB_CYAN. Amber 0xff8000 is 255, 128, 0 when adding and 0, 127, 255 otherwise. Times
        // 0x101 the byte fills both halves, so 255 becomes the full 0xffff.
        const int part = int(colour.rgb >> (16 - 8 * i) & 0xff);
        set_attribute(values, head, ATTRIB_CYAN + i, (adds ? part : 255 - part) * 0x101);
    }
    // Only pure white uses the white emitter; every other colour sets it to 0, so that none is
    // left from the look before.
    set_attribute(values, head, ATTRIB_WHITE, colour.rgb == 0xffffff ? 0xffff : 0);
}

inline void add_colours(const Heads &heads)
{
    const Colour colours[] = {
        {"White", 0xffffff, {}},
        {"Warm white", 0xffb46b, {"CTO 3200"}},
        {"Amber", 0xff8000, {"Orange"}},
        {"Red", 0xff0000, {"Red"}},
        {"Pink", 0xff4090, {"Pink", "Magenta"}},
        {"Magenta", 0xff00ff, {"Magenta"}},
        {"Lavender", 0x8060ff, {"Lavender", "Violet"}},
        {"Blue", 0x0000ff, {"Blue"}},
        {"Cyan", 0x00ffff, {"Cyan"}},
        {"Green", 0x00ff00, {"Green"}},
    };
    for (const Colour &colour : colours) {
        Values values;
        for (const uint32_t head : heads)
            set_colour(values, head, colour);
        // Red and blue change places for the icon: 0xff8000 becomes 0x0080ff.
        const uint32_t bgr = colour.rgb >> 16 | (colour.rgb & 0xff00) | (colour.rgb & 0xff) << 16;
        add_palette(PALETTE_COLOUR, colour.name, values, builtin_colour_id(bgr));
    }
}

// Each says all about the wheels and the prism, so that nothing of the look before stays in the light.
inline void add_beams(const Heads &heads)
{
    struct Beam {
        const char *name;
        std::vector<std::string_view> wheel_slots;
        int zoom; // 16 bits
    };
    const Beam beams[] = {
        {"Open", {}, 0x6000},
        {"Narrow", {}, 0x1800},
        {"Wide", {}, 0xffff},
        {"Breakup", {"Breakup", "Foliage", "Triangles"}, 0x8000},
        {"Leaves", {"Leaves", "Forest", "Spokes"}, 0xa000},
        {"Stars", {"Stars", "Sun", "Star ring"}, 0x8000},
        {"Dots", {"Dots", "Clouds", "Dot ring"}, 0x8000},
        {"Prism", {"3 facets", "8 facets"}, 0x2000},
        {"Strobe", {"Strobe"}, 0x6000},
    };
    for (const Beam &beam : beams) {
        Values values;
        uint32_t icon = 0;
        for (const uint32_t head : heads) {
            if (!has_attribute(head, ATTRIB_PAN))
                continue;
            // Cleared before set_slot below, which may give one of them a slot again.
            for (const int wheel : {ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_FX1})
                set_attribute(values, head, wheel, 0);
            set_attribute(values, head, ATTRIB_ZOOM, beam.zoom);
            // Each head that pans needs a shutter channel too, as the result is used as an index
            // unasked. Its default value takes back a strobe from the look before.
            const int shutter = head_attribute_channel(int(head), ATTRIB_SHUT);
            values[uint32_t(shutter)] = uint8_t(head_table[shutter].default_value);
            // Comes last, so that a slot it finds on one of the channels set above wins.
            const uint32_t shown = set_slot(values, head, beam.wheel_slots);
            // The first head with an icon for its slot gives the palette its icon. Without one it
            // stays 0.
            icon = icon ? icon : shown;
        }
        add_palette(PALETTE_BEAM, beam.name, values, icon);
    }
}

// ---- Groups ----------------------------------------------------------------------------------------------

inline int add_group(const std::string &name, const Heads &heads)
{
    // One counter for all callers, so the groups are numbered from 1 in the order they are added.
    static int id;
    ++id;
    Group *group = group_table[id] = alloc_group(id, uint32_t(heads.size()));
    std::copy(heads.begin(), heads.end(), group->heads);
    snprintf(group->name, sizeof group->name, "%s", name.c_str());
    return group_update_attr_mask(id);
}

// ---- Cues ------------------------------------------------------------------------------------------------

struct Layer {
    const char *group;
    int percent;
    // Null leaves that part alone: the layer then puts nothing of that kind into the programmer.
    const char *position = nullptr, *colour = nullptr, *beam = nullptr;
};

struct Look {
    const char *name;
    float seconds; // to fade in
    std::vector<Layer> layers;
};

inline void apply_palette(PaletteType type, const char *name, const Heads &heads)
{
    if (!name)
        return;
    // Looks only among palettes of this type, so a name needs to be unique just within its type.
    Palette **slot = pal_find_by_name(name, 0, type);
    if (!slot)
        fail("no such palette", name);
    // A palette holds values for many heads; only those in the channels of the given heads are
    // taken. The palette's id goes along with each value.
    for (const uint32_t head : heads) {
        const uint32_t end = head + uint32_t(head_channel_count(int(head)));
        for (const ChannelEntry &entry : pal_entries(*slot))
            if (entry.channel >= head && entry.channel < end)
                prog_put_value(int(entry.channel), entry.value, (*slot)->id, 0, 0, 0);
    }
}

inline void program_layer(const Layer &layer, const Heads &heads)
{
    Values levels;
    // 16 percent is 10485 of 65535, which gives 40 on a coarse channel and 245 on a fine one.
    for (const uint32_t head : heads)
        set_attribute(levels, head, ATTRIB_INTENSITY, layer.percent * 0xffff / 100);
    // Intensities go in as plain values, with 0 in the place of a palette's id.
    for (const auto &[channel, level] : levels)
        prog_put_value(int(channel), level, 0, 0, 0, 0);
    apply_palette(PALETTE_POSITION, layer.position, heads);
    apply_palette(PALETTE_COLOUR, layer.colour, heads);
    apply_palette(PALETTE_BEAM, layer.beam, heads);
}

inline void add_cue(int id, const Look &look, std::map<std::string, Heads> &heads)
{
    // Otherwise values of the cue before would be recorded in this one too.
    prog_clear();
    // Puts every head of "All" in the cue at zero, so that heads which no layer names go dark. The
    // layers then write over it. "Blackout", which has no layers, consists of this alone.
    program_layer({"All", 0}, heads["All"]);
    for (const Layer &layer : look.layers) {
        if (!heads.count(layer.group))
            fail("no such group", layer.group);
        program_layer(layer, heads[layer.group]);
    }
    if (!cue_record(id, RECORD_NEW))
        fail("can't be recorded", look.name);
    Scene *cue = cue_table[id];
    snprintf(cue->name, sizeof cue->name, "%s", look.name);
    // Sets all fade times from the first to the last named here; the + 1 is there because fill
    // stops before its end. It relies on these words lying side by side.
    std::fill(cue->time_words + TIME_FADE_HTP_IN, cue->time_words + TIME_FADE_POSITION + 1,
              uint16_t(seconds_to_time_units(look.seconds)));
    cue_update_times(cue);
    stack_add_cue(1, id, 0);
    // The cues come in with ids 1, 2, 3 and so on, and each adds one step, so cue 3 is step 2.
    // Another order, or a stack that isn't empty at the start, would put the name on the wrong
    // step.
    snprintf(stack_table[1]->steps[id - 1].name, sizeof StackStep::name, "%s", look.name);
}

inline void add_cues(std::map<std::string, Heads> &heads)
{
    // The palettes and groups named here must exist before this runs. Layers are applied in order,
    // so for a head in two groups the later one wins.
    const Look looks[] = {
        {"Doors",
         4,
         {{"Fresnels", 20},
          {"Bars", 60, nullptr, "Blue"},
          {"LED washes", 40, "Band", "Blue", "Wide"},
          {"Spots", 45, "Backdrop", "Cyan", "Leaves"}}},
        {"Blue fan",
         1.5f,
         {{"Profiles", 16, "Singer", "Warm white", "Open"},
          {"Bars", 100, nullptr, "Blue"},
          {"LED washes", 70, "Band", "Blue", "Open"},
          {"Washes", 25, "Band", "Lavender", "Wide"},
          {"Beams", 100, "Fan out", "Cyan", "Open"}}},
        {"Crossing",
         1,
         {{"Profiles", 11, "Singer", "White", "Open"},
          {"Bars", 80, nullptr, "Red"},
          {"Spots", 60, "Cross", "Amber", "Breakup"},
          {"Washes", 50, "Band", "Red", "Wide"},
          {"Beams", 80, "Cross", "White", "Open"}}},
        {"Ballad",
         5,
         {{"Profiles", 16, "Singer", "Warm white", "Open"},
          {"PARs", 15},
          {"Bars", 50, nullptr, "Lavender"},
          {"LED washes", 35, "Down", "Lavender", "Narrow"},
          {"Spots", 60, "Backdrop", "Lavender", "Stars"}}},
        {"Drum solo",
         0.5f,
         {{"Bars", 40, nullptr, "Amber"},
          {"Spots", 30, "Drums", "White", "Narrow"},
          {"Beams", 100, "Fan up", "Amber", "Open"},
          {"LED washes", 40, "Down", "Red", "Narrow"}}},
        {"Two colours",
         2,
         {{"Profiles", 6, "Singer", "White", "Narrow"},
          {"Bars", 100, nullptr, "Magenta"},
          {"LED washes", 60, "Fan out", "Cyan", "Narrow"},
          {"Washes", 40, "Band", "Magenta", "Wide"},
          {"Spots", 50, "Band", "Magenta", "Dots"},
          {"Beams", 90, "Fan up", "Cyan", "Open"}}},
        {"Finale",
         0.5f,
         {{"Fresnels", 15},
          {"Profiles", 11, "Singer", "White", "Open"},
          {"Bars", 100, nullptr, "Amber"},
          {"LED washes", 50, "Fan out", "Amber", "Narrow"},
          {"Washes", 30, "Band", "Amber", "Wide"},
          {"Spots", 40, "Cross", "Warm white", "Narrow"},
          {"Beams", 100, "Fan up", "White", "Open"},
          {"Blinders", 10}}},
        {"Blackout", 0, {}},
    };
    int id = 0;
    for (const Look &look : looks)
        add_cue(++id, look, heads);
    // The programmer still holds the last look; it is emptied so that nothing stays on top of the
    // cues.
    prog_clear();
    snprintf(stack_table[1]->name, sizeof stack_table[1]->name, "Demo");
    stack_table[1]->current_step = 0;
    stack_set_chase(stack_table[1], 0, 0); // each look waits for the operator
    // Playback 0 gets stack 1, on the page of the wing it belongs to.
    pb_assign_stack(wing_pages[pb_wing_of(0)], 0, 1);
}
