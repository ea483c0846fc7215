// Giving the selected heads the values of a palette. Typed times can spread over the heads.

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/palettes/fan_places.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/cue_times.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/palettes/focus_target.h"
#include "engine/palettes/groups/group_programmer.h"

namespace
{

constexpr uint32_t any_time = CTF_FADE | CTF_DELAY;

// Each element of a head has a place of its own in a fan, unless the selection gave several the same number.
using Element = std::pair<uint32_t, uint32_t>;
// The first half is the channel index minus the offset within the head, so the channels of one
// head agree on it. With a selection order, two elements that were given the same number compare
// equal and share a place. Element numbers beyond the selection_order array fall back to
// themselves.
Element element_of(const HeadRecord &record)
{
    const bool ordered = selection_order_on && record.element < SELECTION_ELEMENTS;
    return {record.index - record.head_offset, ordered ? selection_order[record.element] : record.element};
}

// A spread flag alone is no fan: there must be a fade or a delay to spread.
bool is_fan(const CueTimes &times)
{
    return (times.flags & any_time) && (times.flags & CTF_SPREAD);
}

// The place of a head in the first selected group that holds it, and that group's place in the selection.
struct PlaceInGroups {
    int head;
    int heads;
    int group;
};

// Groups are visited by rising number, and emplace keeps what is there. A head in groups 2 and 5
// gets its place from group 2, yet the counter in group 5 still moves past it.
std::unordered_map<uint32_t, PlaceInGroups> places_in_selected_groups()
{
    std::unordered_map<uint32_t, PlaceInGroups> places;
    for (int id = 1; id <= GROUP_MAX; ++id) {
        if (!group_is_selected(id))
            continue;
        const std::vector<uint32_t> lamps = group_lamps(group_table[id]);
        PlaceInGroups place = {0, int(lamps.size()), group_selected_position(id)};
        for (uint32_t head : lamps)
            if (head) {
                places.emplace(head, place);
                ++place.head;
            }
    }
    return places;
}

// Hands out the times, channel by channel in the order of the fan.
class TimeFan
{
public:
    // The number of heads must be known before the first channel is served, because a backwards
    // fan starts at its last place. Without a fan the places are not used, so the rest is skipped.
    TimeFan(const CueTimes &times, int heads)
        : times(times), order(cue_times_field(times, CTF_ORDER)), count(heads)
    {
        if (!is_fan(times))
            return;
        group_fan = cue_times_field(times, CTF_GROUP_FAN);
        if (group_fan)
            in_groups = places_in_selected_groups();
        if (fan_order_is_grid(order)) {
            // Holds one cell per channel index, negative for a channel without a cell. An empty
            // result leaves the fan to the order of the selection.
            cells = group_grid_positions(first_selected_group);
            if (!cells.empty())
                count = place_in_grid(0).count;
        }
        if (group_fan == by_group && group_count_selected() > 1)
            count = group_count_selected();
        // With 5 places a backwards fan starts at 4 and counts down to 0, otherwise it starts at
        // 0. Fade and delay have their own direction. The max keeps an empty selection at 0.
        fade_place = times.flags & CTF_FADE_BACKWARDS ? std::max(count - 1, 0) : 0;
        delay_place = times.flags & CTF_DELAY_BACKWARDS ? std::max(count - 1, 0) : 0;
    }

    // Call this once for each channel that took a value, in the same order as the count was made.
    // The places advance from call to call, so a skipped or shuffled call shifts the heads that
    // follow.
    void give(HeadRecord &record)
    {
        if (!is_fan(times)) {
            // A typed fade also resets the delay, so that none is left over from before. A delay
            // typed with it is set right after and wins, which is why the fade comes first.
            if (times.flags & CTF_FADE) {
                set_fade(record, times.fade);
                set_delay(record, 0);
            }
            if (times.flags & CTF_DELAY)
                set_delay(record, times.delay);
            return;
        }
        step_to(record);
        // A copy, so that the wrapping below does not disturb the running places that the next
        // head counts on from.
        Places places = places_of(record);
        // A repeat of 3 makes runs of four places: 0 to 7 become 0, 1, 2, 3, 0, 1, 2, 3. A
        // mirrored fan first measures the distance from the centre, so both halves wrap alike.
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
    // In this mode all heads of a group share one place. Any other value but zero fans the heads
    // inside their own group.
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

    // Moves on only when the element differs from that of the previous channel, so that the
    // channels of one element get the same times. The first call finds an empty last element and
    // stays at the starting place.
    void step_to(const HeadRecord &record)
    {
        const Element before = std::exchange(last, element_of(record));
        if (before != Element() && before != last) {
            constexpr int inside_out = 3;
            // With 5 heads in pairs the running places become 0, 2, 3, 4, 5. Halved in places_of
            // they give 0, 1, 1, 2, 2, so the middle head is alone and the heads around it pair
            // up. Without the extra step it would pair with one neighbour.
            if (order == inside_out && count % 2 && times.fan_grouping == 1 && fade_place == 0) {
                fade_place = 1; // the middle head of an odd number stands alone
                ++delay_place;
            }
            fade_place += times.flags & CTF_FADE_BACKWARDS ? -1 : 1;
            delay_place += times.flags & CTF_DELAY_BACKWARDS ? -1 : 1;
        }
        // A cell in the grid overrides the counted place, for fade and delay alike. A channel
        // without a cell keeps the counted one.
        if (!cells.empty() && cells[record.index] >= 0)
            fade_place = delay_place = place_in_grid(cells[record.index]).position;
    }

    // Turns the running places into those that the times are worked out from, with the number of
    // places that belongs to them. The cases are tried in order: groups, grouped neighbours, then
    // single heads.
    Places places_of(const HeadRecord &record) const
    {
        const auto found = in_groups.find(record.head_start);
        // A head in none of the selected groups gets zeros, so its heads count is 0. The fan
        // inside groups tests that below and falls back to the place in the whole selection.
        const PlaceInGroups place = found == in_groups.end() ? PlaceInGroups() : found->second;
        if (group_fan == by_group)
            return {place.group, place.group, count};
        if (group_fan)
            return place.heads ? Places{place.head, place.head, place.heads}
                               : Places{fade_place, delay_place, count};
        const int grouping = times.fan_grouping;
        if (grouping && (times.flags & CTF_STEPS))
            return {spread_position(fade_place, count, grouping + 1),
                    spread_position(delay_place, count, grouping + 1), grouping + 1};
        // A grouping of 1 puts two neighbours on one place: 5 heads get 0, 0, 1, 1, 2. The count
        // rounds up, (5 + 1) / 2 = 3, so that the last, incomplete pair has a place too.
        if (grouping)
            return {fade_place / (grouping + 1), delay_place / (grouping + 1),
                    (count + grouping) / (grouping + 1)};
        // The count is that of one run, to match the wrapping in give: with a repeat of 3 over 10
        // heads it is 4. A repeat that is not below the count wraps nothing, so the full count
        // stays.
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

    // Only a reference: the times must outlive the fan.
    const CueTimes &times;
    const int order;
    // Starts as the number of heads and elements. The constructor may replace it with the number
    // of places in the grid or of selected groups.
    int count;
    int group_fan = 0;
    std::unordered_map<uint32_t, PlaceInGroups> in_groups;
    std::vector<int> cells;
    int fade_place = 0;
    int delay_place = 0;
    Element last = {};
};

struct Application {
    const Palette *palette;
    AttribMask attributes;
    bool from_table; // the heads can refer to it
    // Stores the level without a link to this palette. A link that the entry itself has to another
    // palette is kept.
    bool by_value;
    bool mark;

    // Null covers two cases: the attribute was not asked for, or the palette has nothing for this
    // channel. Callers treat both as no value.
    const ChannelEntry *value_for(const HeadRecord &record) const
    {
        return bit_test(uint16_t(record.attribute), attributes)
                   ? pal_serving_entry(palette, int(record.index))
                   : nullptr;
    }

    // A record from outside the tables has no id that could be looked up later, so it leaves no
    // reference. By value, the entry's own reference is passed on if it has the PALETTE_REF bit,
    // otherwise 0.
    uint16_t reference_for(const ChannelEntry &entry) const
    {
        if (!from_table)
            return 0;
        return !by_value ? palette->id : entry.palette & PALETTE_REF ? entry.palette : 0;
    }
};

// The heads and elements that get a value: the places of the fan.
int count_places(const Application &application, int order)
{
    int places = 0;
    Element last = {};
    // The walk matches that of apply_to_heads, in the same order. Only neighbours are compared:
    // channels of one element that follow each other count as one place.
    for (const HeadRecord *record = sel_iter_first(order); record; record = sel_iter_next())
        if (sel_takes_part(record) && application.value_for(*record) && element_of(*record) != last) {
            last = element_of(*record);
            ++places;
        }
    return places;
}

// Times that were typed a moment ago stay: the same key pressed without them changes nothing.
bool remember_times(const CueTimes &times)
{
    // Static, so it lasts from one key press to the next.
    static uint64_t last_timed_tick;
    constexpr double just_pressed = 8.333325;
    // Without times the press is refused only while a timed fade still runs and the last timed
    // press is less than 8.333325 ticks old.
    if (!(times.flags & any_time))
        return engine_tick >= prog_fade_end || double(engine_tick - last_timed_tick) >= just_pressed;
    // Fade and delay are in milliseconds: 2000 and 500 make 2.5 seconds. The max below keeps a
    // longer fade that is already running from being cut short.
    const double seconds = (double(times.fade) + times.delay) / 1000;
    prog_fade_end = std::max(prog_fade_end, engine_tick + uint64_t(seconds * TICKS_PER_SECOND));
    last_timed_tick = engine_tick;
    prog_times_pending = 1;
    return true;
}

// A start of 0 goes with a cleared STATE_TIMED, and the two must change together. STATE_PROG_WORK
// is cleared in both cases.
void set_start(HeadRecord &record, bool timed)
{
    record.prog_change_tick = timed ? engine_tick : 0;
    record.state = (timed ? record.state | STATE_TIMED : record.state & ~STATE_TIMED) & ~STATE_PROG_WORK;
}

// "Activate chans/head": the channels of a head that get no value join the programmer as they are.
void activate_with_head(HeadRecord &record)
{
    constexpr uint16_t whole_heads = 1;
    if (option_activate == whole_heads && prog_add_channel(int(record.index)))
        set_start(record, false);
}

// False for a channel that the user may not control.
bool put_level(HeadRecord &record, uint8_t level, uint16_t reference, bool mark)
{
    // The channel has to join first. When it is refused, nothing below is written, and the callers
    // leave its times alone as well.
    if (!prog_add_channel(int(record.index)))
        return false;
    record.prog_level = level;
    record.prog_palette = reference;
    // Without the mark the flag is cleared, so a mark from an earlier palette does not stay on the
    // new value.
    record.sync_flags = mark ? record.sync_flags | SYNC_PROG_MARK : record.sync_flags & ~SYNC_PROG_MARK;
    sync_head_programmer_changed(int(record.index));
    return true;
}

void apply_to(HeadRecord &record, const Application &application, TimeFan &fan, bool timed)
{
    const ChannelEntry *value = application.value_for(record);
    if (!value)
        return activate_with_head(record);
    if (!put_level(record, value->value, application.reference_for(*value), application.mark))
        return;
    if (timed)
        fan.give(record);
    set_start(record, timed);
}

void apply_to_heads(const Application &application, const CueTimes &times)
{
    const int order = cue_times_field(times, CTF_ORDER);
    // The selection walk keeps its position outside the caller, as sel_iter_next takes no
    // argument. The count therefore has to be finished here, before the loop below starts its own
    // walk.
    TimeFan fan(times, is_fan(times) ? count_places(application, order) : 0);
    // Elements that repeat the first one would keep values of their own.
    const bool release_others = !selection_order_on && !element_subselect_on;
    std::vector<HeadRecord *> released;
    for (HeadRecord *record = sel_iter_first(order); record; record = sel_iter_next()) {
        if (record->state & STATE_SUBSELECT_OUT)
            continue;
        if (sel_element_included(record))
            apply_to(*record, application, fan, times.flags & any_time);
        else if (release_others && application.value_for(*record))
            released.push_back(record);
    }
    // Cleared together after the walk, not one by one during it.
    prog_clear_channels(released);
}

// ---- Groups ----

// An attribute that none of its lamps has waits for those that join the group later.
AttribMask attributes_for_group(const Application &application, const Group *group, AttribMask waiting)
{
    // The waiting set is passed by value, so each group starts from the full one. An attribute
    // leaves it as soon as a channel of the group has it, even if the palette does not serve that
    // channel. What remains is added at the end.
    AttribMask attributes = {};
    for (const HeadRecord *channel : group_channels(group)) {
        const auto attribute = uint16_t(channel->attribute);
        bit_clear(attribute, waiting);
        // The cheap bit tests come first, so pal_serves is not asked again for an attribute that
        // is already settled.
        if (!bit_test(attribute, attributes) && bit_test(attribute, application.attributes) &&
            sel_takes_part(channel) && pal_serves(application.palette, *channel))
            bit_set(attribute, attributes);
    }
    mask64_or(attributes, waiting);
    return attributes;
}

void apply_to_groups(const Application &application, const CueTimes &times)
{
    const uint16_t id = application.palette->id;
    // The palette of a press shortly before, or 0. It must be read before pal_apply_to_selection
    // overwrites it at its end.
    const uint16_t before = pal_last_applied.id;
    const PaletteLookups lookups; // what serves other heads is the same for all groups
    AttribMask for_all = pal_served_attributes(application.palette), left_out = ALL_ATTRIBUTES;
    // These two steps leave in for_all what is both served and asked for. If A and B are wanted
    // and the palette serves B and C, left_out holds all but A and B, and only B remains.
    mask64_and_not(left_out, application.attributes);
    mask64_and_not(for_all, left_out);
    for (int group = 1; group <= GROUP_MAX; ++group)
        if (group_is_selected(group))
            gcue_prog_set_palette(group, attributes_for_group(application, group_table[group], for_all),
                                  before ? before : id, before ? id : 0, &times);
}

// The earlier palette survives only while the fan is active, for a palette of the same type,
// within 166.6665 ticks. It has to be called before the earlier palette's id or times are used.
void forget_unless_second_press(int id)
{
    constexpr double double_press_ticks = 166.6665;
    if (!fan_active || pal_type(pal_last_applied.id) != pal_type(id) ||
        double(engine_tick - pal_last_applied.tick) > double_press_ticks)
        pal_forget_last_applied();
}

void announce_programmer()
{
    prog_changed();
    sync_programmer_changed();
}

} // namespace

// Returns 0 only when there is no palette. A press that remember_times refuses still returns 1, as
// the key was handled. With a record, that palette is used in place of the table, goes to single
// heads and leaves no references to itself.
int pal_apply_to_selection(int id, const AttribMask &attributes, int by_value, const Palette *record,
                           int mark)
{
    const Palette *palette = record ? record : pal_by_id(id);
    if (!palette)
        return 0;
    forget_unless_second_press(id);
    const bool to_groups = !record && sel_use_group_programming(); // asked before the command line is cleared
    // The times have to be read out before cmd_clear_message.
    CueTimes times = {};
    cmd_parse_fade_times_into(cmd_line, &times);
    cmd_clear_message();
    if (!remember_times(times))
        return 1;

    if (!record)
        prog_keep_before_value(); // for undo, also when no new channel joins the programmer
    const Application application = {palette, attributes, !record, by_value != 0, mark != 0};
    ProgrammerEdit edit;
    // The second palette of a pair takes the times of the first press, so both belong to one fan.
    if (to_groups && pal_last_applied.id)
        times = pal_last_applied.times;
    if (to_groups)
        apply_to_groups(application, times);
    else
        apply_to_heads(application, times);
    announce_programmer();
    if (pal_type(palette->id) == PALETTE_POSITION && (palette->flags & PALETTE_TARGETS))
        pal_show_xyz_target(palette);
    // Written last, since the group code above still needs the earlier press. A record stores 0
    // and so cannot become the first of a pair.
    pal_last_applied = {record ? uint16_t(0) : palette->id, engine_tick, times};
    return 1;
}

// The entries are put in channel order before any is looked up. The sort is stable, so entries
// that compare equal keep their order. Only position attributes are applied, as plain values.
int pal_apply_record(Palette *palette)
{
    std::ranges::stable_sort(pal_entries(palette), pal_cmp_entry);
    pal_entries_moved(palette);
    return pal_apply_to_selection(0, attrib_mask_position, 1, palette, 0);
}

// ---- What goes out now ----

static void start_one_fade_for_all(int time)
{
    // Channels that are already in the programmer lose their own start, so they do not fade again
    // with the new time.
    for (HeadRecord *record = prog_channels; record; record = record->next_prog)
        set_start(*record, false);
    // The end is exclusive: the word at TIME_LONGEST_DELAY itself is not filled here.
    std::fill(prog_scene->time_words + TIME_FADE_HTP_IN, prog_scene->time_words + TIME_LONGEST_DELAY,
              uint16_t(time));
    cue_times_summarise(prog_scene->time_words);
    prog_fade_end = engine_tick + uint64_t(time);
    prog_times_pending = 1;
}

// True when the programmer's level changed.
static bool take_output_level(HeadRecord &record, bool timed)
{
    // Kept before put_level overwrites it, to tell at the end whether the level moved.
    const uint8_t before = record.prog_level;
    // The output has 16 bits and the programmer takes the upper 8: 0x7FFF becomes 0x7F, or 127.
    // The reference 0 makes it a plain value.
    if (!put_level(record, uint8_t(channel_output[record.index] >> 8), 0, false))
        return false;
    set_start(record, timed);
    return record.prog_level != before;
}

// Takes what the channels put out at this moment into the programmer. Without selected heads this
// goes for all patched channels. The result tells whether a level changed, not whether a channel
// joined.
int prog_set_from_output(const AttribMask &attributes, int time)
{
    // The time words are 16 bits wide, so a larger time would wrap to a short one.
    time = std::min<int>(time, UINT16_MAX);
    ProgrammerEdit edit;
    // Has to come before the loop: it marks the channels already in the programmer as untimed, and
    // the loop then times those it takes.
    if (time > 0)
        start_one_fade_for_all(time);
    bool changed = false;
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        if (selected_heads && !((record->state & STATE_SELECTED) && sel_takes_part(record)))
            continue;
        if (bit_test(uint16_t(record->attribute), attributes))
            changed |= take_output_level(*record, time > 0);
        else if (selected_heads)
            activate_with_head(*record);
    }
    announce_programmer();
    return changed;
}
