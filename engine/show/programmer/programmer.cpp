/*
 * Keeps the programmer's channels as a list linked through their head records in patch order, and
 * mirrors them into prog_scene, whose entries run by channel index. A change goes into the records
 * first and sets channels_ahead or groups_ahead. follow_change then brings the scene and the
 * output up to date through catch_up, or leaves that to the end of the outermost ProgrammerEdit.
 * Functions such as prog_put_value and prog_clear_channel change records without announcing it, so
 * their callers must finish with prog_changed.
 */
#include "engine/show/programmer/programmer.h"

#include <algorithm>
#include <vector>
#include <utility>

#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/time_units.h"
#include "engine/show/cues/programming.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer_fx.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

uint16_t prog_changed_flag;
uint16_t prog_changed_since_selection;
uint64_t prog_fade_end;
uint32_t prog_times_pending;

int record_mode;
int record_channel_mode;
AttribFilter record_filter;

// ---- What follows from a change ----

namespace
{

// How many edits are open, one inside another. Work is put off while this isn't 0.
int open_edits;
// A change was announced during an edit, so the end of the edit must run follow_change.
bool change_waits;
bool channels_ahead; // channels have changes that prog_scene lacks
bool groups_ahead;   // changed group values may change the output

// Returns a copy of the list, so that a caller may relink or reset the records while it walks
// through them.
std::vector<HeadRecord *> listed_channels()
{
    std::vector<HeadRecord *> channels;
    channels.reserve(prog_channel_count);
    for (HeadRecord *record = prog_channels; record; record = record->next_prog)
        channels.push_back(record);
    return channels;
}

// Rebuilds the list, its tail and its count from the vector; an empty one leaves an empty list.
// STATE_IN_PROGRAMMER isn't touched, so a caller that drops channels must clear it through
// reset_channel.
void link_channels(const std::vector<HeadRecord *> &channels)
{
    prog_channels_last = nullptr;
    HeadRecord **link = &prog_channels;
    for (HeadRecord *record : channels) {
        *link = record;
        link = &record->next_prog;
        prog_channels_last = record;
    }
    *link = nullptr;
    prog_channel_count = uint32_t(channels.size());
}

// Sorts the channels: the patch may have changed its order since they were linked.
void restore_order(std::vector<HeadRecord *> &channels)
{
    const auto by_order = [](const HeadRecord *a, const HeadRecord *b) {
        return a->order_pos < b->order_pos;
    };
    // Spares the relinking in the usual case, when the order still holds.
    if (std::is_sorted(channels.begin(), channels.end(), by_order))
        return;
    std::stable_sort(channels.begin(), channels.end(), by_order);
    link_channels(channels);
}

// Joins CHANNEL_TIME_OWN with the fade curve bits, the form that prog_take_value reads back.
// Without times of its own a channel gives an empty entry, even if curve bits are set.
ChannelTime channel_time(const HeadRecord &record)
{
    if (!(record.state & STATE_OWN_TIMES))
        return {};
    return {record.prog_delay_time, record.prog_fade_time,
            CHANNEL_TIME_OWN | (record.state & STATE_FADE_CURVE_MASK)};
}

// Takes the vector by value because it sorts it by address, while the list keeps its patch order.
// Address order within head_table is index order, which the binary search in write_one_channel
// needs.
void write_scene(std::vector<HeadRecord *> channels)
{
    if (!std::is_sorted(channels.begin(), channels.end())) // by address, as in the head table
        std::sort(channels.begin(), channels.end());
    uint32_t count = 0;
    bool timed = false;
    for (const HeadRecord *record : channels) {
        prog_scene->channels[count] = {record->index, record->prog_level, 0, record->prog_palette};
        prog_scene->times[count] = channel_time(*record);
        timed |= (record->state & STATE_OWN_TIMES) != 0;
        ++count;
    }
    prog_scene->channel_count = count;
    // Either no entry counts as timed or all do: with three channels of which one has times,
    // time_count is 3. The times of the others are written too, as empty entries.
    prog_scene->time_count = timed ? count : 0;
}

// Updates prog_scene when only this channel has changed.
void write_one_channel(const HeadRecord &record)
{
    Scene &scene = *prog_scene;
    const std::span entries(scene.channels, scene.channel_count);
    // Finds the channel's entry or the place where it belongs. With entries for 4, 9 and 12,
    // channel 10 gets place 2; the entry for 12 moves to place 3 and channel_count becomes 4.
    const auto place =
        size_t(std::ranges::lower_bound(entries, record.index, {}, &ChannelEntry::channel) - entries.begin());
    if (place == entries.size() || entries[place].channel != record.index) {
        const size_t end = scene.channel_count++;
        std::copy_backward(scene.channels + place, scene.channels + end, scene.channels + end + 1);
        std::copy_backward(scene.times + place, scene.times + end, scene.times + end + 1);
        // Clears what the move left behind, or else was_timed below would read another channel's
        // times.
        scene.times[place] = {};
    }
    const bool was_timed = scene.times[place].flags;
    scene.channels[place] = {record.index, record.prog_level, 0, record.prog_palette};
    scene.times[place] = channel_time(record);
    // If this channel had times it may have been the last one that did, so all entries are
    // searched. Otherwise the old time_count already answers for the other channels.
    const bool timed =
        was_timed ? std::ranges::any_of(std::span(scene.times, scene.channel_count), &ChannelTime::flags)
                  : scene.time_count || scene.times[place].flags;
    scene.time_count = timed ? scene.channel_count : 0;
    output_refresh(record);
}

// Refreshes the output of listed channels only. Those that have left the list were refreshed by
// reset_channel.
void write_all_channels()
{
    auto channels = listed_channels();
    restore_order(channels);
    for (const HeadRecord *record : channels)
        output_refresh(*record);
    write_scene(std::move(channels));
}

} // namespace

// Each flag is cleared before its work starts. The host is told even when neither was set.
static void catch_up()
{
    if (std::exchange(channels_ahead, false))
        write_all_channels();
    if (std::exchange(groups_ahead, false))
        gcue_programmer_levels();
    host_programmer_updated();
}

// For debugging: copies the programming of one head to all others.
static void copy_to_all_heads(int source)
{
    ++open_edits; // the copies belong to the change
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched)
        if (head->head_offset == 0 && int(head->index) != source && !(head->state & STATE_VDIM_RECORD))
            patch_copy_head_data(source, int(head->index), 0, /*programmer=*/1, 0);
    --open_edits;
    // follow_change calls catch_up right after this, so a change announced by the copying needs no
    // second round.
    change_waits = false;
}

// The two changed flags are set at once, even during an edit; the costly part waits until no edit
// is open.
static void follow_change()
{
    constexpr uint16_t debug_all_heads = 2;
    prog_changed_flag = 1;
    prog_changed_since_selection = 1;
    if (open_edits) {
        change_waits = true;
        return;
    }
    if (engine_debug_flags == debug_all_heads && sel_first_head())
        copy_to_all_heads(sel_first_head());
    catch_up();
}

// Marks the channels and, through prog_scene_changed, the group values as well, so both are worked
// out anew.
void prog_changed(int)
{
    channels_ahead = true;
    prog_scene_changed();
}

void prog_scene_changed()
{
    groups_ahead = true;
    follow_change();
}

// Leaves the changed flags alone, since no value was edited. During an edit groups_ahead stays
// set, and the edit's end picks it up.
void prog_groups_follow_patch()
{
    if (!prog_scene || !prog_scene->groups)
        return;
    groups_ahead = true;
    if (!open_edits)
        catch_up();
}

ProgrammerEdit::ProgrammerEdit()
{
    ++open_edits;
}

// Only the outermost edit acts. An announced change gets the full follow_change; groups_ahead
// without one comes from prog_groups_follow_patch and needs just catch_up.
ProgrammerEdit::~ProgrammerEdit()
{
    if (--open_edits)
        return;
    if (std::exchange(change_waits, false))
        follow_change();
    else if (groups_ahead)
        catch_up();
}

// ---- Channels ----

namespace
{

// The state bits that describe a channel's times. They are cleared together, so that no curve
// outlives the times it came with.
constexpr uint32_t time_state = STATE_TIMED | STATE_OWN_TIMES | STATE_FADE_CURVE_MASK;

// Starts at a value that no real tick reaches, so the first value added gets its snapshot.
uint64_t last_snapshot = UINT64_MAX; // engine_tick

// Links a channel that isn't in the list yet. With positions 3 and 8 listed, a channel at 5 goes
// between them. During an edit it goes behind 8 at first, and write_all_channels sorts the list
// later.
void link_channel(HeadRecord &record)
{
    // The channel linked last. Channels mostly come in the patch's order, so the next one belongs behind it.
    static HeadRecord *last_linked;
    // A start from last_linked is valid only while that record is still listed and doesn't come
    // after the new one; otherwise the search begins at the head.
    const bool goes_on = last_linked && (last_linked->state & STATE_IN_PROGRAMMER) &&
                         last_linked->order_pos <= record.order_pos;
    HeadRecord **link = goes_on ? &last_linked->next_prog : &prog_channels;
    // The end of an edit sorts the list once, so its channels needn't search for their places.
    if (open_edits && prog_channels) {
        link = &prog_channels_last->next_prog;
        change_waits = true;
    }
    channels_ahead = true;
    while (*link && (*link)->order_pos <= record.order_pos)
        link = &(*link)->next_prog;
    record.next_prog = *link;
    *link = &record;
    if (!record.next_prog)
        prog_channels_last = &record;
    ++prog_channel_count;
    record.state |= STATE_IN_PROGRAMMER;
    last_linked = &record;
}

// Searches from the head, because the links run one way, and keeps the record before it, which
// becomes the tail if the last one leaves. A record that isn't listed changes nothing. The state
// bits stay for reset_channel to clear.
void unlink_channel(HeadRecord &record)
{
    HeadRecord *previous = nullptr;
    HeadRecord **link = &prog_channels;
    while (*link && *link != &record) {
        previous = *link;
        link = &previous->next_prog;
    }
    if (!*link)
        return;
    *link = record.next_prog;
    if (prog_channels_last == &record)
        prog_channels_last = previous;
    --prog_channel_count;
}

// Gives a channel the values that it has outside the programmer.
void reset_channel(HeadRecord &record)
{
    // Doesn't unlink the record: the callers do that, before or after this call.
    channels_ahead = true;
    record.state &= ~(STATE_IN_PROGRAMMER | STATE_PROG_FX | STATE_PROG_WORK | STATE_COPIED | time_state);
    record.prog_fx = nullptr;
    record.prog_palette = 0;
    record.prog_level = uint8_t(record.default_value);
    record.prog_fade_time = 0;
    record.prog_delay_time = 0;
    record.prog_change_tick = 0;
    // Must happen here, since write_all_channels won't visit a channel that has left the list.
    output_refresh(record);
}

// Limits the time to what 16 bits hold. Without that, 70000 units would wrap round to 4464 instead
// of stopping at 65535.
uint16_t stored_time(uint32_t ms)
{
    return uint16_t(std::min<uint32_t>(ms_to_time_units(ms), UINT16_MAX));
}

} // namespace

void prog_keep_for_undo()
{
    last_snapshot = engine_tick;
    undo_push_programmer();
}

void prog_keep_before_value()
{
    if (last_snapshot != engine_tick)
        prog_keep_for_undo();
}

// Returns 1 without any change when the channel is already in the programmer, and 0 when it is
// unpatched, ignored or outside the current user's control.
int prog_add_channel(int channel)
{
    HeadRecord *record = head_patched_record(channel);
    if (!record || (record->chan_type & CHAN_IGNORE) || !user_current_may_control(channel))
        return 0;
    if (record->state & STATE_IN_PROGRAMMER)
        return 1;
    prog_keep_before_value();
    // Takes over what the channel gives now, so adding it causes no jump. The word 0x000580FE
    // means another console, level 128 and palette 5. If nothing drives the channel, the record
    // keeps the level it has.
    const uint32_t word = chan_value(channel);
    if ((word & 0xff) != OUTPUT_UNDRIVEN) {
        record->prog_level = uint8_t(word >> 8);
        record->prog_palette = uint16_t(word >> 16);
    }
    link_channel(*record);
    return 1;
}

// Replaces level, palette and times together; an entry without CHANNEL_TIME_OWN clears the old
// times. It sets channels_ahead but announces nothing, so the caller must call prog_changed.
int prog_take_value(const ChannelEntry &entry, const ChannelTime &time)
{
    if (!prog_add_channel(int(entry.channel)))
        return 0;
    HeadRecord &record = head_table[entry.channel];
    const bool timed = time.flags & CHANNEL_TIME_OWN;
    channels_ahead = true;
    record.prog_level = entry.value;
    record.prog_palette = entry.palette;
    record.prog_delay_time = timed ? time.delay : 0;
    record.prog_fade_time = timed ? time.fade : 0;
    record.prog_change_tick = timed ? engine_tick : 0;
    record.state &= ~(STATE_PROG_WORK | time_state);
    record.state |= time.flags & STATE_FADE_CURVE_MASK;
    if (timed)
        record.state |= STATE_TIMED | STATE_OWN_TIMES;
    record.sync_flags &= ~SYNC_PROG_MARK;
    return 1;
}

// The level must fit 8 bits and the palette 16, as both are cut to size here. The channel is
// marked for sync only if it could be added.
int prog_put_value(int channel, int level, int palette, int delay, int fade, uint32_t time_flags)
{
    if (!prog_take_value({uint32_t(channel), uint8_t(level), 0, uint16_t(palette)},
                         {uint16_t(delay), uint16_t(fade), time_flags}))
        return 0;
    chan_mark_sync(channel);
    return 1;
}

// Sets a plain level, which drops the channel's palette reference. A fade or a delay alone is
// enough to give it times of its own, with the other one 0.
int prog_set_channel(int channel, int level, const CueTimes *times, int mark)
{
    const uint32_t given = times ? times->flags : 0;
    const int delay = given & CTF_DELAY ? stored_time(times->delay) : 0;
    const int fade = given & CTF_FADE ? stored_time(times->fade) : 0;
    const uint32_t time_flags = given & (CTF_FADE | CTF_DELAY) ? CHANNEL_TIME_OWN : 0;
    // Must be worked out before prog_put_value, which sets channels_ahead and may lengthen the
    // list. If the scene matches the list now, one entry can be updated in place instead of
    // rebuilding them all.
    const bool only_change =
        !open_edits && !channels_ahead && prog_scene->channel_count == prog_channel_count;
    if (!prog_put_value(channel, level, 0, delay, fade, time_flags))
        return 0;
    // Comes after prog_put_value, because prog_take_value clears this mark.
    if (mark)
        head_table[channel].sync_flags |= SYNC_PROG_MARK;
    if (only_change) {
        write_one_channel(head_table[channel]);
        channels_ahead = false;
    }
    follow_change();
    sync_programmer_changed();
    return 1;
}

// Returns 1 for any patched channel, even one that held nothing. Callers announce the change,
// which lets them clear many channels first.
int prog_clear_channel(int channel, int)
{
    HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    if (record->state & STATE_IN_PROGRAMMER)
        unlink_channel(*record);
    prog_fx_remove_channel(channel);
    reset_channel(*record);
    return 1;
}

void prog_hand_over_channel(int from, int to)
{
    // STATE_IN_PROGRAMMER is left out because link_channel sets it along with the list entry.
    constexpr uint32_t held = STATE_PROG_FX | STATE_PROG_WORK | STATE_COPIED | time_state;
    HeadRecord &old = head_table[from], &now = head_table[to];
    const bool is_listed = old.state & STATE_IN_PROGRAMMER;
    if (!is_listed && !(old.state & STATE_PROG_FX))
        return;
    now.state = (now.state & ~held) | (old.state & held);
    now.prog_level = old.prog_level;
    now.prog_palette = old.prog_palette;
    now.prog_fade_time = old.prog_fade_time;
    now.prog_delay_time = old.prog_delay_time;
    now.prog_change_tick = old.prog_change_tick;
    now.prog_fx = old.prog_fx;
    // Points the FX at the new channel. In an FX on groups the same field doesn't name a channel,
    // so an equal number there must stay.
    for (WaveInst *instance = prog_scene->fx; instance; instance = instance->next)
        for (WavePart &part : std::span(instance->parts, instance->part_count))
            if (part.channel == uint32_t(from) && !fx_inst_on_groups(instance))
                part.channel = uint32_t(to);
    if (is_listed)
        unlink_channel(old);
    // Must come before link_channel. That clears the old record's STATE_IN_PROGRAMMER, so
    // link_channel can't start from it as last_linked and hang the new channel behind an unlinked
    // record.
    reset_channel(old);
    if (is_listed)
        link_channel(now);
    prog_changed();
}

// Resets the records first and then drops all that lost STATE_IN_PROGRAMMER in a single walk,
// where unlink_channel would search the list once for each channel.
void prog_clear_channels(std::span<HeadRecord *const> channels)
{
    if (channels.empty())
        return;
    for (HeadRecord *record : channels) {
        prog_fx_remove_channel(int(record->index));
        reset_channel(*record);
    }
    auto left = listed_channels();
    std::erase_if(left, [](const HeadRecord *record) { return !(record->state & STATE_IN_PROGRAMMER); });
    link_channels(left);
    prog_changed();
}

int prog_clear_head(int channel, int)
{
    if (!head_patched_record(channel))
        return 0;
    // Holds back the rebuilding that prog_fx_remove_head and prog_changed below would each set
    // off.
    ProgrammerEdit edit;
    prog_fx_remove_head(channel);
    for (const HeadRecord *record : sel_records_of_head(channel))
        prog_clear_channel(int(record->index));
    prog_changed();
    return 1;
}

// ---- All of it ----

void prog_clear(int, int)
{
    // The snapshot must come first, while the values are still there.
    prog_keep_for_undo();
    {
        SelectionEdit selection;
        ProgrammerEdit programmer;
        prog_clear_fx();
        gcue_clear_programmer();
        chan_clear_remote_values();

        // The copy is needed because the next line empties the list. Unlinking all at once avoids
        // a search for each channel.
        const auto channels = listed_channels();
        link_channels({});
        for (HeadRecord *record : channels)
            reset_channel(*record);
        prog_fade_end = 0;
        prog_times_pending = 0;
        prog_reset_default_times();
        sel_clear_all();
        prog_changed();
    }
    // Both edits have ended by now, so the scene and the output are up to date when the others
    // hear of it.
    sync_programmer_changed();
    host_programmer_cleared();
}

// Looks at channels, FX and group values; changed times alone leave the programmer empty.
int prog_is_empty()
{
    return !prog_channels && !prog_scene->fx && !prog_scene->groups;
}
