/*
 * Builds a new show around one fixture type, and apart from that stores three FX items for the
 * type groups of the present show. For the first, patch_test_head loads the type into
 * chosen_personality and patches one head; the functions after it read that type, fill the
 * playbacks of page 1, and the show is saved under a name made from the type. The programmer is
 * carried from step to step, so each part clears it or locates head 1 before it sets its own
 * values. dim_chase_generate needs no such preparation and works with the heads and groups that
 * are there.
 */
#include "engine/console/generate/test_show.h"

#include "engine/console/generate/generator_steps.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/playback_modes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"

namespace
{

constexpr int TEST_PAGE = 1;
constexpr int FULL_SIZE = 255, MIDDLE_LEVEL = 128;

// Places on TEST_PAGE; 8 is left free.
enum TestPlayback {
    PLAYBACK_MACROS = 0,
    PLAYBACK_LOCATE = 1,
    PLAYBACK_CIRCLE = 2,
    PLAYBACK_WHEELS = 3,
    PLAYBACK_MIXING = 4,
    PLAYBACK_GOBOS = 5,
    PLAYBACK_SHUTTER = 6,
    PLAYBACK_BEAM = 7,
    PLAYBACK_DEMO = 9,
};

constexpr int wheel_attributes[] = {ATTRIB_COL1, ATTRIB_COL2, ATTRIB_UVLIME, ATTRIB_AMBER};
constexpr int gobo_attributes[] = {ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_GOBO3, ATTRIB_GOBO4};

// Attributes that the type lacks add nothing. A sum of 0 thus tells make_demo_playback that the
// type has no colour wheel to show.
int range_cues(std::span<const int> attributes, int playback, bool clear)
{
    int made = 0;
    for (int attribute : attributes)
        made += pers_range_cues(chosen_personality, attribute, TEST_PAGE, playback, clear);
    return made;
}

// Call it after something was stored on the playback: without a stack it does nothing.
void make_chase(int playback, const char *name, int step_time = 0)
{
    CueStack *stack = playback_stack_on_page(TEST_PAGE, playback);
    if (!stack)
        return;
    snprintf(stack->name, sizeof stack->name, "%s", name);
    stack_set_chase(stack, 1, step_time);
    if (playback != PLAYBACK_MACROS)
        stack_set_remove_unused(stack, 0);
}

void start_anew()
{
    prog_clear();
    test_select_head1();
}

// The present show is replaced before the file is read, so it is gone even when this gives false.
bool patch_test_head(const char *path)
{
    show_new(0);
    host_show_settings_changed(1);
    show_set_playback_mode(0);
    option_unused_to_defaults = 1;
    host_universes_changed();
    option_visualiser |= VISUALISER_AUTO_INSERT;

    chosen_personality = pers_load_file(path);
    if (!chosen_personality || !patch_place_head(1, chosen_personality, 1))
        return false;
    // The address map, the groups and the palettes are built from the patched head, so they come
    // after it is placed.
    rebuildDmxMap();
    group_make_person_groups_for(chosen_personality);
    pal_create_defaults_for_head(1, DEFAULT_PALETTES_ALL);
    pal_update_all_attr_masks();
    return true;
}

// The text of a step names the head macro that it runs.
void make_macro_cues()
{
    constexpr std::pair<const char *, const char *> macros[] = {
        {"Lamp on", "H1"}, {"Reset", "H2"}, {"Lamp off", "H3"}};
    int cue = 0;
    for (const auto &[name, text] : macros) {
        // Counts up for a missing macro too, which keeps the ids fixed: "Reset" is cue 2 even when
        // the type has no "Lamp on".
        ++cue;
        if (!pers_has_macro(chosen_personality, name) ||
            !record_cue_on_playback(cue, name, TEST_PAGE, PLAYBACK_MACROS))
            continue;
        const CueStack *stack = playback_stack_on_page(TEST_PAGE, PLAYBACK_MACROS);
        // The cue was just added, so it is the last step. The stack is read only after
        // record_cue_on_playback has succeeded.
        stack->steps[stack->step_count - 1].texts[0] = alloc_text(text);
    }
    make_chase(PLAYBACK_MACROS, "Macros");
}

void store_locate(int playback)
{
    test_select_head1();
    prog_locate();
    store_named_item(TEST_PAGE, playback, "Locate");
}

// When the wave can't be applied, nothing is stored and the playback stays as it was.
void store_mixing(int playback, int size, int period)
{
    const bool rgb = chosen_personality->options & HEAD_OPTIONS_RGB;
    if (wave_file_load_a(rgb ? "rgb" : "cmy", size, period))
        store_named_item(TEST_PAGE, playback, rgb ? "RGB" : "CMY");
}

bool load_ramp(int attribute, int period)
{
    // Gives the ramp a base in the middle of 0 to 255, and is set before the wave is loaded.
    prog_set_attr(attribute, MIDDLE_LEVEL);
    return wave_file_load_b("ramp", attribute, FULL_SIZE, period);
}

void make_attribute_playbacks()
{
    store_locate(PLAYBACK_LOCATE);
    // Takes the values of the locate out of the programmer, so that the circle is stored without
    // them.
    start_anew();
    if (wave_file_load_a("circle", 0, 0))
        store_named_item(TEST_PAGE, PLAYBACK_CIRCLE, "Circle");

    // With `clear` on, each cue holds a value for its one attribute only. The last of them is
    // still in the programmer afterwards, hence the new start before the mixing.
    range_cues(wheel_attributes, PLAYBACK_WHEELS, true);
    make_chase(PLAYBACK_WHEELS, "Col wheels");
    start_anew();
    store_mixing(PLAYBACK_MIXING, 0, 0);
    range_cues(gobo_attributes, PLAYBACK_GOBOS, true);
    make_chase(PLAYBACK_GOBOS, "Gobo wheels");
    pers_range_cues(chosen_personality, ATTRIB_SHUT, TEST_PAGE, PLAYBACK_SHUTTER, true);
    make_chase(PLAYBACK_SHUTTER, "Shutter");

    constexpr std::pair<int, const char *> ramps[] = {
        {ATTRIB_IRIS, "Iris"}, {ATTRIB_FOCUS, "Focus"}, {ATTRIB_ZOOM, "Zoom"}};
    // The three ramps go to the same playback one after the other, each from an empty programmer,
    // and make_chase then joins them as a chase.
    for (const auto &[attribute, name] : ramps) {
        start_anew();
        if (load_ramp(attribute, 4000))
            store_named_item(TEST_PAGE, PLAYBACK_BEAM, name);
    }
    prog_clear();
    make_chase(PLAYBACK_BEAM, "IrisFocusZoom");
}

// The order is fixed: the fade times must be in the programmer when the step is stored, and the
// wait can only be set once the step is there. The fade gets 66 units of time and the wait 333.
void store_slow_demo_step(const char *name)
{
    prog_set_fade_times(2);
    store_named_item(TEST_PAGE, PLAYBACK_DEMO, name);
    playback_last_step_wait(TEST_PAGE, PLAYBACK_DEMO, 10);
}

// A file of the name in the working folder leaves a part out.
void make_demo_playback()
{
    constexpr int step_time = 99, period = 2000;
    store_locate(PLAYBACK_DEMO);
    test_locate_head1();
    // The palettes are only a substitute for a type without wheel cues. As `clear` is off, the
    // values of the locate go into every one of these cues.
    if (!path_exists_or_resource("nocol") && !range_cues(wheel_attributes, PLAYBACK_DEMO, false))
        colour_palette_cues(TEST_PAGE, PLAYBACK_DEMO, false);
    if (!path_exists_or_resource("nogobo")) {
        // Starts from a fresh locate, so that the last colour doesn't go into the gobo cues.
        test_locate_head1();
        range_cues(gobo_attributes, PLAYBACK_DEMO, false);
    }
    // Stands before the last steps are stored; store_slow_demo_step then gives its steps a wait of
    // their own.
    make_chase(PLAYBACK_DEMO, "Demo", step_time);

    test_locate_head1();
    store_named_item(TEST_PAGE, PLAYBACK_DEMO, "Locate");
    test_locate_head1();
    if (!path_exists_or_resource("norgb"))
        store_mixing(PLAYBACK_DEMO, FULL_SIZE, period);
    if (!path_exists_or_resource("nozoom") && load_ramp(ATTRIB_ZOOM, period))
        store_slow_demo_step("Zoom");
    test_locate_head1();
    store_slow_demo_step("Locate");
}

// Counts heads rather than records: only a record with offset 0 adds 1, and virtual ones are left
// out.
int lamps_of_type(const Personality *type)
{
    int lamps = 0;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        lamps += record->personality == type && !record->head_offset && !(record->state & STATE_VIRTUAL);
    return lamps;
}

// Stores one item that covers all types with an automatic group. Between types only the selection
// is cleared, not the programmer, so the FX of each group add up until the item is stored. `load`
// gets the number of lamps of the type, which can be 0.
template <typename Load> void store_over_type_groups(int slot, const char *name, int locate, Load load)
{
    prog_clear();
    for (const Personality *type = personalities; type; type = type->next) {
        if (const int group = group_find_for_person(type)) {
            sel_clear_all();
            sel_select_group(group);
            prog_locate(locate);
            load(lamps_of_type(type));
        }
    }
    store_named_item(TEST_PAGE, slot, name);
    prog_clear();
}

} // namespace

bool test_show_generate(const char *path)
{
    if (!patch_test_head(path))
        return false;
    const PersonKeeper keeper(chosen_personality); // no head has the type of a composite
    make_macro_cues();
    make_attribute_playbacks();
    make_demo_playback();
    prog_clear();
    option_activate = 1;
    host_universes_changed();

    const Personality &type = *chosen_personality;
    const QString name =
        QString::asprintf("test_%s_%s_%s.shw", type.manufacturer, type.short_name, type.mode);
    // Before the save, whose status file names the show in use.
    snprintf(show_file_name, sizeof show_file_name, "%s",
             qUtf8Printable(datadir_show_file(fs_safe_name(name))));
    // A failed save gives false, but the new show stays loaded, and the host is refreshed in both
    // cases.
    const bool saved = show_save_file(QByteArray(show_file_name), 1);
    host_refresh_all();
    return saved;
}

void dim_chase_generate()
{
    constexpr int whole_cycle = 1000, half_cycle = 500;
    store_over_type_groups(0, "Dim chase", 0, [](int heads) {
        // Spreads the cycle evenly over the heads: 8 heads give 125, 3 give 333. The spread never
        // falls below 1, and a type without lamps gets 1 instead of a division by zero.
        wave_file_load_c("dim chase", FULL_SIZE, 1000, 0, 0, 0, heads ? std::max(whole_cycle / heads, 1) : 1);
    });
    store_over_type_groups(1, "left/right", 0, [](int heads) {
        // The segments follow from half the heads, rounded up, less one: 8 heads give 3, 5 give 2,
        // and 1 or none gives 0.
        wave_file_load_c("dim chase", FULL_SIZE, 500, 0, 0, std::max((heads + 1) / 2 - 1, 0), half_cycle);
    });
    store_over_type_groups(
        2, "rgb", 1, [](int) { wave_file_load_c("rgb", FULL_SIZE, 3000, whole_cycle, 0, 0, half_cycle); });
}
