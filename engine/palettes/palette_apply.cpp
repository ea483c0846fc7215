// Giving the selected heads the values of a palette. Typed times can spread over the heads.

#include <algorithm>
#include <utility>

#include "engine/comms/sync.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/palettes/groups/fan_places.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/heads.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/cue_times.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"
#include "engine/showfile/options.h"

namespace
{

constexpr uint32_t any_time = CTF_FADE | CTF_DELAY;

// Each element of a head has a place of its own in a fan, unless the selection gave several the same number.
using Element = std::pair<uint32_t, uint32_t>;
Element element_of(const HeadRecord &record)
{
    const bool ordered = selection_order_on && record.element < SELECTION_ELEMENTS;
    return {record.index - record.head_offset, ordered ? selection_order[record.element] : record.element};
}

bool is_fan(const CueTimes &times)
{
    return (times.flags & any_time) && (times.flags & CTF_SPREAD);
}

// Hands out the times, channel by channel in the order of the fan.
class TimeFan
{
public:
    TimeFan(const CueTimes &times, int heads)
        : times(times), order(cue_times_field(times, CTF_ORDER)), count(heads)
    {
        if (!is_fan(times))
            return;
        group_fan = cue_times_field(times, CTF_GROUP_FAN);
        if (fan_order_is_grid(order)) {
            cells = group_grid_positions(first_selected_group);
            if (!cells.empty())
                count = place_in_grid(0).count;
        }
        if (group_fan == by_group && group_count_selected() > 1)
            count = group_count_selected();
        fade_place = times.flags & CTF_FADE_BACKWARDS ? std::max(count - 1, 0) : 0;
        delay_place = times.flags & CTF_DELAY_BACKWARDS ? std::max(count - 1, 0) : 0;
    }

    void give(HeadRecord &record)
    {
        if (!is_fan(times)) {
            if (times.flags & CTF_FADE) {
                set_fade(record, times.fade);
                set_delay(record, 0);
            }
            if (times.flags & CTF_DELAY)
                set_delay(record, times.delay);
            return;
        }
        step_to(record);
        Places places = places_of(record);
        if (times.fan_repeat)
            for (int *place : {&places.fade, &places.delay}) {
                if (cue_times_field(times, CTF_MODE) == mirrored)
                    *place = fan_place_from_centre(*place, count);
                *place %= times.fan_repeat + 1;
            }
        const FanTimes own = fan_times(times, places.fade, places.delay, places.count);
        if (times.flags & CTF_FADE)
            set_fade(record, own.fade);
        if (times.flags & CTF_DELAY)
            set_delay(record, own.delay);
    }

private:
    static constexpr int by_group = 2;
    static constexpr int mirrored = 1;

    struct Places {
        int fade;
        int delay;
        int count;
    };

    FanPlace place_in_grid(int cell) const
    {
        const Grid *grid = grid_table[USER_GRIDS + first_selected_group];
        return fan_place_in_grid(order, grid->width, grid->height, cell);
    }

    void step_to(const HeadRecord &record)
    {
        const Element before = std::exchange(last, element_of(record));
        if (before != Element() && before != last) {
            constexpr int inside_out = 3;
            if (order == inside_out && count % 2 && times.fan_grouping == 1 && fade_place == 0) {
                fade_place = 1; // the middle one stands alone
                ++delay_place;
            }
            fade_place += times.flags & CTF_FADE_BACKWARDS ? -1 : 1;
            delay_place += times.flags & CTF_DELAY_BACKWARDS ? -1 : 1;
        }
        if (!cells.empty() && cells[record.index] >= 0)
            fade_place = delay_place = place_in_grid(cells[record.index]).position;
    }

    Places places_of(const HeadRecord &record) const
    {
        const int channel = int(record.index);
        if (group_fan == by_group) {
            const int place = group_of_head_position(channel);
            return {place, place, count};
        }
        if (group_fan) {
            int place = 0;
            int heads = 0;
            if (group_find_head_position(channel, &place, &heads))
                return {place, place, heads};
            return {fade_place, delay_place, count};
        }
        const int grouping = times.fan_grouping;
        if (grouping && (times.flags & CTF_STEPS))
            return {spread_position(fade_place, count, grouping + 1),
                    spread_position(delay_place, count, grouping + 1), grouping + 1};
        if (grouping)
            return {fade_place / (grouping + 1), delay_place / (grouping + 1),
                    (count + grouping) / (grouping + 1)};
        const bool repeats = times.fan_repeat && times.fan_repeat < count;
        return {fade_place, delay_place, repeats ? times.fan_repeat + 1 : count};
    }

    static void set_fade(HeadRecord &record, int64_t ms)
    {
        record.prog_fade_time = stored_time(ms);
        record.state |= STATE_OWN_TIMES;
    }
    static void set_delay(HeadRecord &record, int64_t ms)
    {
        record.prog_delay_time = stored_time(ms);
        record.state |= STATE_OWN_TIMES;
    }

    const CueTimes &times;
    const int order;
    int count;
    int group_fan = 0;
    std::vector<int> cells;
    int fade_place = 0;
    int delay_place = 0;
    Element last = {};
};

struct Application {
    const Palette *palette;
    AttribMask attributes;

    const ChannelEntry *value_for(const HeadRecord &record) const
    {
        if (!bit_test(uint16_t(record.attribute), attributes))
            return nullptr;
        const uint32_t position = pal_find_head_entry(int(record.index), palette);
        return position < palette->count ? &palette->entries[position] : nullptr;
    }
};

// The heads and elements that get a value: the places of the fan.
int count_places(const Application &application, int order)
{
    int places = 0;
    Element last = {};
    for (const HeadRecord *record = sel_iter_first(order); record; record = sel_iter_next())
        if (!(record->state & STATE_SUBSELECT_OUT) && sel_element_included(record) &&
            application.value_for(*record) && element_of(*record) != last) {
            last = element_of(*record);
            ++places;
        }
    return places;
}

// Times that were typed a moment ago stay: the same key pressed without them changes nothing.
bool remember_times(const CueTimes &times)
{
    static uint64_t last_timed_tick;
    constexpr double just_pressed = 8.333325;
    if (!(times.flags & any_time))
        return engine_tick >= prog_fade_end || double(engine_tick - last_timed_tick) >= just_pressed;
    const double seconds = (double(times.fade) + times.delay) / 1000;
    prog_fade_end = std::max(prog_fade_end, engine_tick + uint64_t(seconds * TICKS_PER_SECOND));
    last_timed_tick = engine_tick;
    prog_times_pending = 1;
    return true;
}

void set_start(HeadRecord &record, bool timed)
{
    record.prog_change_tick = timed ? engine_tick : 0;
    record.state = timed ? record.state | STATE_TIMED : record.state & ~STATE_TIMED;
}

void apply_to(HeadRecord &record, const Application &application, TimeFan &fan, bool timed)
{
    constexpr uint16_t whole_heads = 1;
    const ChannelEntry *value = application.value_for(record);
    if (!value && option_activate != whole_heads)
        return;
    prog_add_channel(int(record.index));
    if (!(record.state & STATE_IN_PROGRAMMER))
        return; // the user may not control it
    if (!value) {
        set_start(record, false);
        return;
    }
    record.prog_level = value->value;
    record.prog_palette = 0;
    record.sync_flags &= ~SYNC_PROG_MARK;
    if (timed)
        fan.give(record);
    set_start(record, timed);
    sync_head_programmer_changed(int(record.index));
}

// A value of the whole head would also move the elements that were left out.
void release_left_out(const HeadRecord &record, const Application &application)
{
    if (!selection_order_on && !element_subselect_on && application.value_for(record))
        prog_clear_channel(int(record.index));
}

} // namespace

int pal_apply_record(Palette *palette)
{
    const auto entries = pal_entries(palette);
    std::stable_sort(entries.begin(), entries.end(), pal_cmp_entry);
    CueTimes times = {};
    cmd_parse_fade_times_into(cmd_line, &times);
    cmd_clear_message();
    if (!remember_times(times))
        return 1;

    const Application application = {palette, attrib_mask_position};
    const int order = cue_times_field(times, CTF_ORDER);
    const bool timed = times.flags & any_time;
    TimeFan fan(times, is_fan(times) ? count_places(application, order) : 0);
    ProgrammerEdit edit;
    for (HeadRecord *record = sel_iter_first(order); record; record = sel_iter_next()) {
        if (record->state & STATE_SUBSELECT_OUT)
            continue;
        if (sel_element_included(record))
            apply_to(*record, application, fan, timed);
        else
            release_left_out(*record, application);
    }
    prog_changed();
    sync_programmer_changed();
    return 1;
}
