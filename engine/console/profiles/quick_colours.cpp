/*
 * Carries out the colour and palette keys on the selected heads. Depending on the colour functions
 * in use, a colour key goes to the programmer or writes to head states through
 * write_selected_colours. Saving to palette 0 and the test for a default colour go by channels
 * instead, which selected_emitters collects.
 */
#include "engine/console/profiles/quick_colours.h"

#include <algorithm>

#include "engine/console/profiles/mode_profiles.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/colour/colour_writing.h"
#include "engine/palettes/colour/head_states.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"

namespace
{

template <typename Write> void write_selected_colours(Write write)
{
    HeadStates *states = head_states_instance();
    if (!states)
        return;
    // One writing and one cache serve the whole selection, so both are made before the loop and
    // outlive it.
    const ColourWriting writing;
    ColourWriteCache cache;
    states->forEachSelected(
        [&](HeadState &state, int element, uint32_t) { write(state, element, states->space(), cache); });
}

// The channels of the selected elements that mix emitters.
std::vector<uint32_t> selected_emitters()
{
    std::vector<uint32_t> channels;
    if (HeadStates *states = head_states_instance())
        states->forEachSelected([&](HeadState &state, int element, uint32_t) {
            // Offsets count from the head's own index: a head at 101 with offset 3 gives channel
            // 104.
            if (state.controllerKind(element) == COLOUR_SETUP_EMITTERS)
                for (uint16_t offset : controllers_element_entry(*state.entry, element))
                    channels.push_back(state.headIndex + offset);
        });
    return channels;
}

} // namespace

void quick_default_colour()
{
    if (colour_functions() != COLOUR_FUNCTIONS_HEAD_STATES) {
        prog_set_default_colour();
        return;
    }
    write_selected_colours(
        [](HeadState &state, int element, const RgbSpacePtr &space, ColourWriteCache &cache) {
            state.setElementColourParameter(element, PICKER_SATURATION, space, cache, 0);
        });
}

void quick_colour_complement()
{
    if (playback_mode != PLAYBACK_MODE_FILM && colour_functions() == COLOUR_FUNCTIONS_CHANNELS) {
        prog_colour_complement();
        return;
    }
    if (!head_states_instance())
        return;
    // The colour is copied before the first write, so writing to the first element can't change
    // what the others receive.
    const auto [first, first_element] = head_states_instance()->firstSelectedState();
    const PickerColour colour = first ? first->elementColour(first_element) : PickerColour();
    if (colour.kind == PICKER_NONE)
        return;
    write_selected_colours(
        [&](HeadState &state, int element, const RgbSpacePtr &space, ColourWriteCache &cache) {
            state.setElementColourConverted(element, colour, space, cache);
        });
}

Palette *quick_colour_to_palette()
{
    for (uint32_t channel : selected_emitters())
        pal_set_entry(int(channel), 0, PALETTE_COLOUR, pal_slot_by_id(PALETTE_COLOUR), 1);
    Palette *palette = pal_by_id(PALETTE_COLOUR);
    if (palette) {
        palette->name[0] = 0;
        pal_announce_change(palette->id);
    }
    return palette;
}

void quick_palette_apply(int id)
{
    const int row = pal_type_row(id);
    if (id & PALETTE_INDEX_MASK) {
        pal_apply_to_selection(id | PALETTE_REF, ALL_ATTRIBUTES, 0, nullptr, 0);
    } else if (row >= 0 && row < PALETTE_TYPES) {
        // All keys are released first, so that just the key of this type is held while prog_locate
        // runs. Keys that were held before stay released afterwards.
        std::ranges::fill(key_held, 0);
        key_held[KEY_INTENSITY + row] = 1; // the keys stand in the order of the types
        prog_locate(1);
        key_held[KEY_INTENSITY + row] = 0;
    }
    host_selection_changed();
}

int selection_has_colour_default(const ColourParameter &parameter)
{
    static constexpr int colour_attributes[] = {6, 7, 16, 17, 18, 19, 24, 25, 27, 60};
    // A control that is linked to another is judged by the attribute of the first partner found.
    // Without a partner its own attribute counts.
    const auto other =
        std::ranges::find_if(parameter.linked, [&](auto *linked) { return linked != &parameter; });
    const int attribute = other == parameter.linked.end() ? parameter.attribute : (*other)->attribute;
    if (parameter.kind != COLOUR_SETUP_EMITTERS || !std::ranges::count(colour_attributes, attribute))
        return 0;
    // One selected channel with a non-zero default is enough; with no emitters selected the answer
    // is 0.
    return std::ranges::any_of(selected_emitters(), [attribute](uint32_t channel) {
        const HeadRecord *record = head_patched_record(channel);
        return record && record->attribute == attribute && record->default_value;
    });
}
