/*
 * Keeps track of which lamp is which while head records are rewritten, so that the programmer and
 * the RDM devices can follow lamps to other channels. lamp_noted copies the records before they
 * change, and lamps_came_back works out where each lamp stands now and passes that on as a
 * LampsBack. A lamp is known by a number kept for its first channel, apart from the records
 * themselves. lamps_step_aside, called in between, says that these numbers are up to date; without
 * it the lamps are recognised by their looks. `notes` spans one such change and is closed at its
 * end.
 */
#include "engine/showfile/names/lamps_back.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/patch/head_records.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"
#include "engine/showfile/safe/undo.h"
#include "engine/showfile/safe/undo/snapshot.h"
#include "engine/showfile/safe/undo_record.h"

namespace
{

constexpr uint32_t IN_PROGRAMMER = STATE_SELECTED | STATE_IN_PROGRAMMER | STATE_PROG_FX;

// Open from the first record that is noted until all have come. The programmer's groups aren't worked out
// meanwhile: they would find heads and dimmers of which only a part is there.
struct LampNotes {
    std::vector<NotedLamp> noted;
    std::vector<bool> is_noted = std::vector<bool>(size_t(channel_count));                 // by channel
    std::unique_ptr<UndoRecord, void (*)(UndoRecord *)> programmer = {nullptr, free_undo}; // null: untouched
    uint16_t changed_since_selection = 0;
    // Set when the numbers have been kept up with the change, so that nothing must be guessed from
    // the records.
    bool lamps_are_known = false;
    const ProgrammerEdit programmer_edit;
    // Exists only when the programmer was captured. lamps_came_back takes this as the sign to
    // restore changed_since_selection.
    std::optional<SelectionEdit> selection_edit;
};

std::optional<LampNotes> notes;

// The RDM devices of lamps that went, by lamp: undo may bring those back.
std::unordered_map<uint32_t, uint64_t> waiting_devices;

std::vector<uint32_t> numbers; // by first channel; 0 = nobody has asked yet

// ---- Which lamp is which ----

bool is_first(const HeadRecord &record)
{
    return record.personality && record.head_offset == 0;
}

// Number and names aren't compared, because a lamp that was only renumbered or renamed still
// stands in its place.
bool stands_still(const NotedLamp &before)
{
    const HeadRecord &now = head_table[before.index];
    return now.personality == before.personality && now.head_offset == 0;
}

bool looks_like(const HeadRecord &a, const HeadRecord &b)
{
    return a.personality == b.personality && a.head_number == b.head_number && !strcmp(a.name, b.name) &&
           !strcmp(a.label, b.label);
}

// A master's records don't say which lamp is which. Where the same places are taken as before, lamps have got
// other numbers at most. Else one goes by its number, type and names.
void recognise_lamps(const std::vector<NotedLamp> &noted)
{
    // A noted channel that began no lamp must not begin one now either; otherwise a lamp has
    // arrived and the places differ.
    const bool same_places = std::ranges::all_of(noted, [](const NotedLamp &before) {
        return is_first(before) ? stands_still(before) : !is_first(head_table[before.index]);
    });
    if (same_places)
        return;
    std::vector<const NotedLamp *> missing;
    std::vector<const HeadRecord *> arrived;
    for (const NotedLamp &before : noted) {
        const HeadRecord &now = head_table[before.index];
        if (is_first(before) && is_first(now) && looks_like(before, now)) {
            lamp_is(now.index, before.lamp);
            continue;
        }
        if (is_first(before))
            missing.push_back(&before);
        if (is_first(now))
            arrived.push_back(&now);
    }
    std::set<uint32_t> found;
    std::vector<const HeadRecord *> unknown;
    for (const HeadRecord *now : arrived) {
        // The first match wins and is struck off the list, so lamps that look alike are paired one
        // to one, in the order of their channels.
        const auto lamp =
            std::ranges::find_if(missing, [&](const NotedLamp *before) { return looks_like(*before, *now); });
        if (lamp == missing.end()) {
            unknown.push_back(now);
            continue;
        }
        found.insert((*lamp)->lamp);
        lamp_is(now->index, (*lamp)->lamp);
        missing.erase(lamp);
    }
    // Say lamp 7 went from channel 10 to 40 and a new one was put at 10. Channel 40 has got number
    // 7 above, and 10 is set to 0 here, so lamp_at gives the newcomer a fresh number. This needs a
    // loop of its own, as `found` is complete only after all arrivals were compared.
    for (const HeadRecord *now : unknown) // it has taken the place of one that stands elsewhere now
        if (found.contains(lamp_at(now->index)))
            lamp_is(now->index, 0);
}

LampsBack find_lamps(std::vector<NotedLamp> noted)
{
    // Where each lamp begins now, looked up among the noted channels only.
    std::unordered_map<uint32_t, uint32_t> first_of;
    for (const NotedLamp &before : noted)
        if (is_first(head_table[before.index]))
            first_of[lamp_at(before.index)] = before.index;
    std::vector<uint32_t> places;
    for (const NotedLamp &before : noted) {
        // A channel keeps its offset within the lamp: if a lamp went from 10 to 40, its channel 12
        // is at 42 now. 0 stands for a channel that is gone, was free before, or now has another
        // personality.
        const auto first = before.personality ? first_of.find(before.lamp) : first_of.end();
        const uint32_t place = first == first_of.end() ? 0 : first->second + before.head_offset;
        const HeadRecord *now = head_patched_record(place);
        places.push_back(now && now->personality == before.personality ? place : 0);
    }
    return {std::move(noted), std::move(places)};
}

void empty_programmer()
{
    sel_select_records({});
    prog_clear_fx();
    // The list is copied before anything is cleared, so that the walk doesn't depend on links that
    // the clearing may change.
    std::vector<HeadRecord *> channels;
    for (HeadRecord *record = prog_channels; record; record = record->next_prog)
        channels.push_back(record);
    prog_clear_channels(channels);
}

} // namespace

// Both lists run in parallel, and `noted` has to be sorted by channel, because now() searches it
// by halves.
LampsBack::LampsBack(std::vector<NotedLamp> noted, std::vector<uint32_t> places)
    : noted(std::move(noted)), places(std::move(places))
{
}

uint32_t LampsBack::now(uint32_t channel) const
{
    // A channel that wasn't noted hasn't moved and comes back as it is. A noted one gives its new
    // place, or 0 when it has none.
    const auto found = std::ranges::lower_bound(noted, channel, {}, &HeadRecord::index);
    return found == noted.end() || found->index != channel ? channel : places[size_t(found - noted.begin())];
}

uint32_t lamp_at(uint32_t first_channel)
{
    static uint32_t last_number;
    numbers.resize(size_t(channel_count));
    uint32_t &number = numbers[first_channel];
    // Numbers are given out when first asked for. The counter goes up before use, so the first is
    // 1 and 0 keeps its meaning.
    return number ? number : number = ++last_number;
}

void lamp_is(uint32_t first_channel, uint32_t lamp)
{
    numbers.resize(size_t(channel_count));
    numbers[first_channel] = lamp;
}

void lamp_numbers_move(int first, int new_first, int count)
{
    if (numbers.empty())
        return;
    const auto begin = numbers.begin() + first;
    // The old and new places may overlap, so the numbers are copied out and the old places cleared
    // before they are written. Moving 4 channels from 10 to 12 leaves 0 at 10 and 11 and the four
    // numbers at 12 to 15.
    const std::vector<uint32_t> moving(begin, begin + count);
    std::fill_n(begin, count, 0);
    std::ranges::copy(moving, numbers.begin() + new_first);
}

void lamp_numbers_go(int first, int count)
{
    if (!numbers.empty())
        std::fill_n(numbers.begin() + first, count, 0);
}

// Has to be called before the record changes, as it keeps a copy. Further calls for the same
// channel do nothing, so the copy shows the state before the first change.
void lamp_noted(int index)
{
    if (!notes)
        notes.emplace();
    if (notes->is_noted[size_t(index)])
        return;
    // The whole head at once: its channels go one by one.
    const int first = index - head_table[index].head_offset;
    auto records = head_records(first);
    // When the records found don't reach as far as this channel, it is noted alone.
    if (size_t(index - first) >= records.size())
        records = {&head_table[index], 1};
    const uint32_t lamp = head_table[index].personality ? lamp_at(uint32_t(first)) : 0;
    bool in_programmer = false;
    for (const HeadRecord &record : records) {
        if (!notes->is_noted[record.index])
            notes->noted.push_back({record, lamp});
        notes->is_noted[record.index] = true;
        in_programmer |= (record.state & IN_PROGRAMMER) != 0;
    }
    // The programmer is captured once, with the first noted head that is in it. When none is, it
    // stays untouched throughout.
    if (!in_programmer || notes->programmer)
        return;
    notes->programmer.reset(alloc_undo());
    if (!notes->programmer)
        return;
    undo_capture(*notes->programmer);
    // Kept because emptying and restoring the programmer isn't a selection by the user;
    // lamps_came_back puts it back.
    notes->changed_since_selection = prog_changed_since_selection;
    notes->selection_edit.emplace();
}

void lamps_step_aside()
{
    if (!notes)
        return;
    // From here on lamps_came_back relies on the numbers that lamp_is, lamp_numbers_move and
    // lamp_numbers_go have kept.
    notes->lamps_are_known = true;
    if (notes->programmer)
        empty_programmer();
}

void lamps_came_back()
{
    if (!notes)
        return;
    std::vector<NotedLamp> noted = std::move(notes->noted);
    // The sorting is needed by LampsBack::now, and it sets the order in which lamps that look
    // alike are paired.
    if (!std::ranges::is_sorted(noted, {}, &HeadRecord::index))
        std::ranges::sort(noted, {}, &HeadRecord::index);
    if (!notes->lamps_are_known)
        recognise_lamps(noted);
    // The notes are still open here, since programmer_came_back needs the captured programmer.
    // What is used after the reset is read from them before it.
    lamps_tell_back(find_lamps(std::move(noted)));
    const bool selection_followed = notes->selection_edit.has_value();
    const uint16_t changed = notes->changed_since_selection;
    notes.reset();
    if (selection_followed) // the user hasn't selected anything
        prog_changed_since_selection = changed;
}

void lamps_forget_notes()
{
    notes.reset();
    waiting_devices.clear();
    numbers.clear();
}

// ---- Those that follow ----

void programmer_came_back(const LampsBack &lamps)
{
    if (!notes->programmer)
        return;
    // Concerns a channel that was in the programmer and has moved or gone, or whose programmer
    // bits differ from those noted. When there is none, the programmer is left as it is.
    const auto is_concerned = [&](const NotedLamp &before) {
        return (before.state & IN_PROGRAMMER) &&
               (lamps.now(before.index) != before.index ||
                (before.state ^ head_table[before.index].state) & IN_PROGRAMMER);
    };
    if (std::ranges::none_of(lamps.noted, is_concerned))
        return;
    empty_programmer();
    // The captured programmer still names the old channels. They are changed to the new ones
    // before it is restored into the emptied programmer.
    undo_follow_lamps(*notes->programmer, lamps);
    undo_restore_lamps(*notes->programmer);
    prog_changed();
}

// Has to run while the records are still there. The device is kept under the lamp's number, so it
// can be found again wherever the lamp comes back.
void devices_wait_for_lamps(int first, int count)
{
    for (const HeadRecord &record : std::span(head_table + first, size_t(count)))
        if (is_first(record) && record.rdm_uid)
            waiting_devices[lamp_at(record.index)] = record.rdm_uid;
}

void devices_came_back(const LampsBack &lamps)
{
    for (const NotedLamp &before : lamps.noted)
        if (is_first(before) && before.rdm_uid)
            waiting_devices[before.lamp] = before.rdm_uid;
    if (waiting_devices.empty())
        return;
    // All noted channels lose their devices first. Otherwise a device left at an old place would
    // count as taken below and couldn't return to its own lamp.
    for (const NotedLamp &before : lamps.noted)
        head_table[before.index].rdm_uid = 0;
    std::unordered_set<uint64_t> taken; // by a lamp that was patched for them meanwhile
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->rdm_uid)
            taken.insert(record->rdm_uid);
    for (const NotedLamp &before : lamps.noted) {
        HeadRecord &now = head_table[before.index];
        // The entry leaves the waiting list even when its device is taken, so it is offered once.
        // Devices of lamps that are still missing go on waiting.
        const auto device = is_first(now) ? waiting_devices.extract(lamp_at(now.index))
                                          : decltype(waiting_devices)::node_type();
        if (device && !taken.contains(device.mapped()))
            now.rdm_uid = device.mapped();
    }
}
