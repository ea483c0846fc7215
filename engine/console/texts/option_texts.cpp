/*
 * Puts the values of FX options and some related codes into words, in a buffer that the caller
 * provides and has to make large enough. The functions that take an instance accept null. Those of
 * them that write a text then leave it empty, and where they return a result, it says whether
 * there was an instance, not whether any text was written. Fixed words go through show_word and
 * coded values through show_name, and both return 1.
 */
#include "engine/console/texts/option_texts.h"

#include "engine/foundation/text/value_names.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/services/media_servers.h"
#include "engine/show/cues/fx.h"
#include "engine/show/palettes/groups.h"

#include <span>

namespace
{

// clang-format off
constexpr ValueName shot_names[] = {
    {0, "No"}, {1, "One Shot"}, {2, "Two Shot"}, {3, "Three Shot"}, {4, "Four Shot"},
};
// The number is the code and the rows aren't in numeric order, so a value can't serve as an index.
// Grid FX reuse some codes with other words: 13 is "Centre in" here, but "Front Back" for depth
// and "Invert V" for mirrors.
constexpr ValueName direction_names[] = {
    {0, "Fwd"}, {1, "Bkwd"}, {13, "Centre in"}, {14, "Centre out"},
    {17, "Fwd Bounce"}, {18, "Bkwd Bounce"}, {19, "In Bounce"}, {20, "Out Bounce"}, {16, "Rnd"},
    {2, "Odd/Even"}, {3, "Even/Odd"}, {4, "Left/Right"}, {5, "Right/Left"}, {6, "Segments"}, {7, "Invert"},
    {8, "I Odd/Even"}, {9, "I Even/Odd"}, {10, "I Left/Right"}, {11, "I Right/Left"}, {12, "I Segments"},
    {15, "Bounce"},
};
constexpr ValueName grid_direction_names[] = {{0, "Fwd"}, {1, "Bkwd"}, {13, "Centre in"}, {15, "Bounce"}};
constexpr ValueName grid_depth_names[] = {{0, "Front"}, {1, "Back"}, {13, "Front Back"}, {15, "Centre"}};
constexpr ValueName grid_mirror_names[] = {
    {0, "Normal"}, {1, "Invert H"}, {13, "Invert V"}, {15, "Invert H & V"},
};
// clang-format on

int show_word(char *buffer, const char *word)
{
    // The word goes in as an argument and not as the format, so a '%' in a name from the show is
    // printed as it is.
    value_text_printf(buffer, "%s", word);
    return 1;
}

int show_no_instance(char *buffer)
{
    *buffer = 0;
    return 0;
}

int show_name(char *buffer, std::span<const ValueName> names, int value)
{
    value_name_lookup_into(buffer, names.data(), int(names.size()), value);
    return 1;
}

bool is_grid_fx(const WaveInst &instance)
{
    // The second flags are the upper half of `type`, so this tests 0x20000.
    constexpr uint32_t grid_flag = 0x2 << 16; // of the wave's second flags
    return instance.type & grid_flag;
}

bool runs_on_groups(const WaveInst &instance)
{
    return instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
}

std::span<const ValueName> directions_of(const WaveInst &instance)
{
    // The wave is tested first because its kind is read below. An instance without one gets the
    // general directions, even if it is marked as a grid FX.
    if (!instance.wave || !is_grid_fx(instance))
        return direction_names;
    constexpr int first_with_depth = 40, last_with_depth = 41, mirrored = 257; // kinds of wave
    if (instance.wave->kind >= first_with_depth && instance.wave->kind <= last_with_depth)
        return grid_depth_names;
    return instance.wave->kind == mirrored ? grid_mirror_names : grid_direction_names;
}

} // namespace

// ---- Of an instance ----

int fx_direction_text(char *buffer, const WaveInst *instance)
{
    return instance ? show_name(buffer, directions_of(*instance), fxi_kind_code(instance))
                    : show_no_instance(buffer);
}

int fx_shots_count(const WaveInst *instance)
{
    // WAVE_SHOTS decides whether there are shots at all, since a stored 0 means one shot and not
    // none. A stored 2 gives 3.
    if (!instance || !(instance->type & WAVE_SHOTS))
        return 0;
    return int((instance->settings2 & FX_SHOTS_MASK) >> FX_SHOTS_SHIFT) + 1;
}

int fx_shots_text(char *buffer, const WaveInst *instance)
{
    return instance ? show_name(buffer, shot_names, fx_shots_count(instance)) : show_no_instance(buffer);
}

int parts_text(char *buffer, uint16_t parts)
{
    // Parts are stored less one: 2 is shown as "3's", and 0 means none. The unused argument of
    // "None" does no harm, as in printf.
    value_text_printf(buffer, parts ? "%i's" : "None", parts + 1);
    return 1;
}

int parts_chunks_text(char *buffer, const WaveInst *instance)
{
    if (!instance)
        return show_no_instance(buffer);
    const uint16_t parts = instance->segments;
    // Up to FX_PARTS_MAX the number means blocks of heads, and above FX_PARTS_CHUNKS it means
    // chunks: FX_PARTS_CHUNKS + 2 is shown as "3 Chunks". What lies between, FX_PARTS_CHUNKS
    // itself included, has no meaning and gives "None!".
    if (parts <= FX_PARTS_MAX)
        return parts_text(buffer, parts);
    value_text_printf(buffer, parts > FX_PARTS_CHUNKS ? "%i Chunks" : "None!", parts - FX_PARTS_CHUNKS + 1);
    return 1;
}

int spread_text(char *buffer, const WaveInst *instance)
{
    if (!instance)
        return show_no_instance(buffer);
    // A spread of zero is "Even" whether or not WAVE_SPREAD is set, so this comes before the test
    // of the flag.
    if (!instance->fx_spread)
        return show_word(buffer, "Even");
    if (!(instance->type & WAVE_SPREAD))
        return show_word(buffer, "N/A");
    // The spread is in tenths of a percent, so 505 is shown as "50%". From a width of 500 on, the
    // words replace the percentage.
    value_text_printf(buffer, instance->fx_width > 499 ? "Set Width" : "%d%%", instance->fx_spread / 10);
    return 1;
}

int level_change_text(char *buffer, const WaveInst *instance)
{
    *buffer = 0;
    // The value is how far the level is lowered, in tenths of a percent: 300 gives "70%". A grid
    // FX gets an empty text but still returns 1.
    if (instance && !is_grid_fx(*instance))
        value_text_printf(buffer, instance->fx_value ? "%d%%" : "Default", 100 - instance->fx_value / 10);
    return instance != nullptr;
}

int grid_text(char *buffer, const WaveInst *instance)
{
    *buffer = 0;
    // An FX that doesn't run on groups gets an empty text and still returns 1. Grid 0 stands for
    // no grid.
    if (instance && runs_on_groups(*instance))
        value_text_printf(buffer, instance->fx_grid ? "Grid %i" : "Group", instance->fx_grid);
    return instance != nullptr;
}

void fx_groups_text(char *buffer, const WaveInst *instance)
{
    constexpr int longest_list = 34;
    *buffer = 0;
    // parts[0] is read below, so an instance without parts has to leave here. The wave is read
    // without a test, so an instance that has parts and runs on groups must have one.
    if (!instance || !runs_on_groups(*instance) || !instance->part_count)
        return;
    // Each group has a part for every attribute of the wave.
    const uint32_t stride = std::max<uint32_t>(instance->wave->attribute_count, 1);
    // The stride is at least 1, as the loop below would never advance with 0. For these parts,
    // `channel` holds the number of a group.
    const int first = int(instance->parts[0].channel);
    if (instance->part_count == stride) {
        // As many parts as one stride means a single group, which leaves room for its name. A
        // group that can't be found shows only its number.
        const Group *group = group_by_id(first);
        value_text_printf(buffer, "G%i %s", first, group ? group->name : "");
        return;
    }
    QByteArray list = 'G' + QByteArray::number(first);
    // Takes the first part of each group: with three attributes and parts for 4, 4, 4, 7, 7, 7 the
    // list is "G4+7". The length is checked before a group is added, so the last one may run past
    // the limit, and the buffer needs room for that. Further groups are left out without a sign.
    for (uint32_t i = stride; i < instance->part_count && list.size() <= longest_list; i += stride)
        list += '+' + QByteArray::number(instance->parts[i].channel);
    show_word(buffer, list);
}

// ---- Of a word of flags ----

int delay_fx_text(char *buffer, uint32_t settings)
{
    // The reset bit wins if both bits are set.
    if (settings & WAVE_INST_SETTINGS2_DELAY_FX_RESET)
        return show_word(buffer, "Delay start");
    return show_word(buffer, settings & WAVE_INST_SETTINGS2_DELAY_FX ? "Delay size" : "None");
}

int group_spread_text(char *buffer, uint32_t settings)
{
    const bool across = settings & WAVE_INST_SETTINGS2_GROUP_SPREAD_H;
    if (!(settings & WAVE_INST_SETTINGS2_USE_GROUPS))
        return show_word(buffer, "");
    // The order of the tests ranks the bits: within groups hides all the others, and all channels
    // is asked before the grid, because together with H it means "Grid All".
    if (settings & WAVE_INST_SETTINGS2_GROUP_SPREAD_WITHIN_GROUPS)
        return show_word(buffer, "Within groups");
    if (settings & WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS)
        return show_word(buffer, across ? "Grid All" : "All chans");
    if (across)
        return show_word(buffer, "Grid H");
    return show_word(buffer, settings & WAVE_INST_SETTINGS2_GROUP_SPREAD_V ? "Grid V" : "Groups");
}

int elements_mode_text(char *buffer, uint32_t settings, uint32_t second_word)
{
    // The sync bit is ignored while elements are off, just as elements_mode_from_command_line
    // treats it.
    if (!(settings & WAVE_INST_SETTINGS2_ELEMENTS))
        return show_word(buffer, "Dup");
    return show_word(buffer, second_word & FX_ELEMENTS_IN_SYNC ? "Sync" : "Inc");
}

int track_out_text(char *buffer, uint32_t settings)
{
    return show_word(buffer, settings & WAVE_INST_SETTINGS2_TRACK_OUT ? "Yes" : "No");
}

int per_head_text(char *buffer, uint32_t flags)
{
    constexpr uint32_t per_head = 0x4;
    return show_word(buffer, flags & per_head ? "Per Head" : "Per Step");
}

// ---- Of a code ----

void curve_name_text(char *buffer, uint32_t curve, bool enabled)
{
    constexpr uint32_t first_user_curve = 0xC0000;
    static constexpr VocabularyName names[] = {
        {0, "Default"},      {0x10000, "Fade"},       {0x20000, "Snap at start"}, {0x30000, "Snap at end"},
        {0x40000, "Damped"}, {0x50000, "Slow start"}, {0x60000, "Slow end"},      {UINT32_MAX, "Mixed"},
    };
    // The table is asked before the range of user curves, because the code for "Mixed" is the
    // highest number and would otherwise pass as a user curve. User curves are 0x10000 apart:
    // 0xC0000 is "User 1" and 0xD0000 is "User 2". Lower codes that have no name are "Reserved".
    if (const char *name = enabled ? vocabulary_name(curve, names) : "None")
        show_word(buffer, name);
    else if (curve >= first_user_curve)
        value_text_printf(buffer, "User %i", int((curve - first_user_curve) >> 16) + 1);
    else
        show_word(buffer, "Reserved");
}

void media_source_text(char *buffer, int source)
{
    constexpr int first_server = 6;
    constexpr int input_channels = first_server + MEDIA_SERVERS;
    // This also guards the array below, since only sources from 6 up to the last server reach it.
    // The number right after the servers stands for the input channels, so it moves if
    // MEDIA_SERVERS changes.
    if (source < first_server || source >= input_channels)
        show_word(buffer, source == input_channels ? "Input Chans" : "");
    else if (const char *name = media_servers[source - first_server].name; *name)
        show_word(buffer, name);
    else
        value_text_printf(buffer, "Serv %i", source - first_server + 1);
}

int monitor_name_text(char *buffer, int monitor)
{
    // The main screen counts as the first, so monitor 1 is shown as "Monitor 2".
    value_text_printf(buffer, monitor ? "Monitor %i" : "Main", monitor + 1);
    return 1;
}
