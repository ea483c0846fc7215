// Values for the heads that are selected.

#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"

namespace
{

// Calls the function for every selected channel that takes part; the programmer follows once. Gives how many
// channels it changed.
template <typename Function> int change_selected(Function change)
{
    ProgrammerEdit edit;
    int changed = 0;
    // The functions passed in return 0 for a channel they leave alone, so the sum decides whether
    // the programmer has to be told.
    for (HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (!(record->state & STATE_SUBSELECT_OUT) && sel_element_included(record))
            changed += change(*record);
    if (changed) {
        prog_changed();
        sync_programmer_changed();
    }
    return changed;
}

int put_level(const HeadRecord &record, int level)
{
    return prog_put_value(int(record.index), level, 0, 0, 0, 0);
}

int put_home(const HeadRecord &record)
{
    // The level is in the low byte. Without PERSON_VALUE_SET the channel has no home value, keeps
    // its level and counts as unchanged.
    return record.home_value & PERSON_VALUE_SET ? put_level(record, record.home_value & 0xff) : 0;
}

bool class_wanted(uint32_t chan_type)
{
    // With no class key held every class is wanted; held keys narrow the choice and can be
    // combined. Channels outside beam, colour and position answer to the intensity key.
    const bool any_key =
        key_held[KEY_INTENSITY] || key_held[KEY_POSITION] || key_held[KEY_COLOUR] || key_held[KEY_BEAM];
    switch (chan_type & CHAN_CLASS_MASK) {
    case CHAN_BEAM:
        return !any_key || key_held[KEY_BEAM];
    case CHAN_COL:
        return !any_key || key_held[KEY_COLOUR];
    case CHAN_POS:
        return !any_key || key_held[KEY_POSITION];
    default:
        return !any_key || key_held[KEY_INTENSITY];
    }
}

bool mixes_colour(int attribute)
{
    // The first test relies on the attributes from ATTRIB_CYAN to ATTRIB_WHITE being numbered
    // without a gap.
    return (attribute >= ATTRIB_CYAN && attribute <= ATTRIB_WHITE) || attribute == ATTRIB_AMBER ||
           attribute == ATTRIB_UVLIME;
}

} // namespace

int prog_set_attr(int attribute, int value, int, int)
{
    constexpr int whole_head = 1;
    return change_selected([attribute, value](const HeadRecord &record) {
        // A fine channel gets 0, so that the coarse channel alone carries the value.
        if (record.attribute == attribute)
            return put_level(record, chan_is_fine(record.chan_type) ? 0 : value);
        // Reached by the other channels of the selection: under the whole-head option they go to
        // prog_add_channel, whose result joins the count.
        return option_activate == whole_head ? prog_add_channel(int(record.index)) : 0;
    });
}

int prog_home_head(int channel, int)
{
    if (!head_patched_record(channel))
        return 0;
    // The head needn't be selected, so this goes round change_selected and has to report the
    // change itself. It does so even if no channel has a home value.
    for (const HeadRecord *record : sel_records_of_head(channel))
        put_home(*record);
    prog_changed();
    sync_programmer_changed();
    return 1;
}

int prog_locate(int)
{
    if (!selected_heads) {
        host_error_message("No heads selected");
        return 0;
    }
    // Stands before the first change, and after the check for an empty selection, so a refused
    // locate keeps nothing for undo.
    prog_keep_for_undo();
    change_selected(
        [](const HeadRecord &record) { return class_wanted(record.chan_type) ? put_home(record) : 0; });
    host_info_message("Heads located");
    return 1;
}

void prog_set_default_colour()
{
    change_selected([](const HeadRecord &record) {
        return mixes_colour(record.attribute) ? put_level(record, record.default_value & 0xff) : 0;
    });
}

void prog_colour_complement()
{
    change_selected([](const HeadRecord &record) {
        const bool mixes = record.attribute >= ATTRIB_CYAN && record.attribute <= ATTRIB_YELLOW;
        // Dividing by 256 leaves the coarse part of the level: 51200 gives 200, so 55 is put.
        return mixes ? put_level(record, 255 - head_real_channel(int(record.index)) / 256) : 0;
    });
}

int sel_set_attr_range(int attribute, int type, int type2, int type3, int position)
{
    return change_selected([=](const HeadRecord &record) {
        if (record.attribute != attribute || chan_is_fine(record.chan_type))
            return 0;
        // The first type that the head has decides; a 0 or a type without a range passes on to the
        // next.
        for (int wanted : {type, type2, type3}) {
            const PersonRange *range =
                wanted ? head_range_of_type(int(record.index), uint32_t(wanted)) : nullptr;
            if (!range)
                continue;
            // In a range from 100 to 200, position 64 gives a distance of 25: level 125, or 175
            // for the third type, which runs downwards.
            const int distance = position * (range->high - range->low) / 256;
            return put_level(record, wanted == type3 ? range->high - distance : range->low + distance);
        }
        return 0;
    });
}
