// What ENTER does with the command line.

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "engine/show/edits/sync.h"
#include "engine/foundation/host/host.h"
#include "engine/display/typed_levels.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/fan.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/show/edits/undo.h"

namespace
{

// Whether a new selection adds to the old one. SELECT_IN_ONE_GO adds until the programmer changes,
// after which the next list starts afresh.
enum SelectMultiple { SELECT_ONE = 0, SELECT_IN_ONE_GO = 1, SELECT_ALWAYS_ADDS = 2 };

void select_groups(const std::vector<uint32_t> &groups)
{
    for (uint32_t group : groups)
        if (group <= GROUP_MAX && group_table[group])
            sel_group_heads(int(group), 1);
}

// Selects what the list in front of "@" names.
void select_list(bool by_group)
{
    std::vector<uint32_t> numbers(HEAD_NUMBER_MAX);
    numbers.resize(size_t(cmd_scan_selection(numbers.data(), HEAD_NUMBER_MAX, 1)));
    // An empty list leaves the selection as it is. That lets a line such as "@50" set the level of
    // heads already selected.
    if (numbers.empty())
        return;
    // Shared numbers go by the type that is selected now. Most numbers of a wide range have no head.
    const auto head_of = [](uint32_t number) {
        return head_number_index[number] ? uint32_t(head_index_of(number)) : 0;
    };
    // Has to happen before sel_clear_all, because shared numbers are looked up by the type that is
    // still selected.
    if (!by_group)
        std::transform(numbers.begin(), numbers.end(), numbers.begin(), head_of);

    SelectionEdit edit;
    if (!sel_keeps_selection())
        sel_clear_all();
    if (by_group)
        select_groups(numbers);
    else
        for (uint32_t head : numbers)
            sel_add_head(int(head));
}

struct Intensity {
    int channel;
    FanKey head; // the head that the channel dims
};

// The coarse intensities of the selected heads. A virtual dimmer follows its head.
std::vector<Intensity> selected_intensities()
{
    std::vector<Intensity> intensities;
    int head = 0;
    for (const HeadRecord *record = sel_iter_first(0); record; record = sel_iter_next()) {
        // A record that comes along keeps the start of the head before it, so a virtual dimmer
        // shares its head's place in the fan. If the first record is of that kind, it has to stand
        // for itself.
        if (!head || !sel_comes_along(*record))
            head = int(record->head_start);
        if (record->attribute == ATTRIB_INTENSITY && !chan_is_fine(record->chan_type) &&
            !(record->chan_type & CHAN_IGNORE) && sel_takes_part(record))
            intensities.push_back({int(record->index), {head, record->element}});
    }
    return intensities;
}

// The level has 16 bits: 0x80C0 puts 128 on the coarse channel and 192 on the fine one. If the
// coarse value is refused, the fine one isn't written either.
void set_level(int channel, int level)
{
    if (!prog_put_value(channel, level >> 8, 0, 0, 0, 0))
        return;
    if (const uint32_t fine = head_table[channel].fine_channel)
        prog_put_value(int(fine), level & 0xff, 0, 0, 0, 0);
}

// A head's level between the two of "20>80".
int fanned_level(int first, int last, const FanPosition &place)
{
    // A centred fan is shifted from -1...1 to 0...1, so its middle, 0, becomes 0.5. From 20 to 80
    // that gives 50, and a share of 0.25 gives 35.
    const double share = place.fan->shape == FAN_CENTRED ? (place.share() + 1) / 2 : place.share();
    return first + int(std::lround((last - first) * share));
}

void set_channel_levels(const char *text)
{
    const char *second = strchr(text, '>');
    const auto intensities = selected_intensities();
    FanRange fan;
    // The fan is laid out by the head and element of each entry, not by channel.
    head_states_pass(fan, uint32_t(intensities.size()), [&](uint32_t i) { return intensities[i].head; });
    FanPosition place;
    for (head_state_iter_init(place, fan, false); place.item < fan.count; head_state_iter_next(place)) {
        const int channel = intensities[place.item].channel;
        const int now = head_real_channel(channel);
        // Parsed anew for each channel, because the result may depend on the channel and on the
        // value it has now.
        const auto typed = [=](const char *part) {
            return parse_attribute_value(channel, ATTRIB_INTENSITY, part, now);
        };
        set_level(channel, second ? fanned_level(typed(text), typed(second + 1), place) : typed(text));
    }
}

} // namespace

int sel_keeps_selection()
{
    return sel_add_state || option_select_multiple_groups == SELECT_ALWAYS_ADDS ||
           (option_select_multiple_groups == SELECT_IN_ONE_GO && !prog_changed_since_selection);
}

// 0 just for an empty line. The host is asked first, and a line it takes is neither run nor
// cleared here.
int cmd_enter_selection()
{
    if (!cmd_line[0])
        return 0;
    if (host_command_line_check(cmd_line))
        return 1;
    // Comes before the selection and the levels change, so that undo has the state from before the
    // line.
    prog_keep_for_undo();
    const bool by_group = cmd_tag_at(0, KEY_GROUP);
    if (by_group) {
        cmd_strip_tagged();
        cmd_tags[0] = KEY_GROUP; // a level in this line still goes to the groups
    }
    // Selecting comes first, since cmd_set_levels works on whatever is selected. The line is
    // cleared last because both steps read it.
    select_list(by_group);
    if (strchr(cmd_line, '@'))
        cmd_set_levels();
    cmd_clear();
    host_selection_changed();
    return 1;
}

void cmd_set_levels()
{
    const char *at = strchr(cmd_line, '@');
    if (!at)
        return;
    undo_push_programmer_if_changed();
    ProgrammerEdit edit;
    // Groups keep the typed text itself, while for heads it is turned into a level for each
    // channel.
    if (sel_use_group_programming()) {
        for (int group = 1; group <= GROUP_MAX; ++group)
            if (group_is_selected(group))
                gcue_prog_set_text(group, ATTRIB_INTENSITY, at + 1);
    } else {
        set_channel_levels(at + 1);
    }
    prog_changed();
    sync_programmer_changed();
}

void cmd_reselect()
{
    if (undo_restore_last_selection())
        head_order_update();
    // The message goes by what is selected now, not by whether something was restored.
    if (selected_heads)
        cmd_report("Reselected last selected heads", 0);
    else
        cmd_report("No heads to reselect", 1);
}
