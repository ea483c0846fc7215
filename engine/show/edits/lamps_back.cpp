// Which lamp is which, when undo or a master has brought records.

#include "engine/show/edits/lamps_back.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>

#include "engine/show/heads/head_records.h"

namespace
{

// The lamps as they were before undo or a master changed their records. Kept from the first lamp_noted until
// lamps_came_back.
struct LampNotes {
    std::vector<NotedLamp> noted;
    std::vector<bool> is_noted = std::vector<bool>(size_t(channel_count)); // by channel
    bool lamps_are_known = false;
};

std::optional<LampNotes> notes;

std::vector<uint32_t> numbers; // the lamps' numbers, by first channel; 0 = not given yet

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

// A master's records don't say which lamp is which. When all lamps stand at the same channels as before, at
// most their head numbers have changed. Otherwise a lamp is recognised by its head number, type and names.
void recognise_lamps(const std::vector<NotedLamp> &noted)
{
    const bool same_places = std::ranges::all_of(noted, [](const NotedLamp &before) {
        return is_first_of_lamp(before) ? stands_still(before) : !is_first_of_lamp(head_table[before.index]);
    });
    if (same_places)
        return;
    std::vector<const NotedLamp *> missing;
    std::vector<const HeadRecord *> arrived;
    for (const NotedLamp &before : noted) {
        const HeadRecord &now = head_table[before.index];
        if (is_first_of_lamp(before) && is_first_of_lamp(now) && looks_like(before, now)) {
            lamp_is(now.index, before.lamp);
            continue;
        }
        if (is_first_of_lamp(before))
            missing.push_back(&before);
        if (is_first_of_lamp(now))
            arrived.push_back(&now);
    }
    std::set<uint32_t> found;
    std::vector<const HeadRecord *> unknown;
    for (const HeadRecord *now : arrived) {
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
    // A new lamp must not keep the number of the lamp that stood here before and was found elsewhere.
    for (const HeadRecord *now : unknown)
        if (found.contains(lamp_at(now->index)))
            lamp_is(now->index, 0);
}

LampsBack find_lamps(std::vector<NotedLamp> noted)
{
    std::unordered_map<uint32_t, uint32_t> first_of;
    for (const NotedLamp &before : noted)
        if (is_first_of_lamp(head_table[before.index]))
            first_of[lamp_at(before.index)] = before.index;
    std::vector<uint32_t> places;
    for (const NotedLamp &before : noted) {
        const auto first = before.personality ? first_of.find(before.lamp) : first_of.end();
        const uint32_t place = first == first_of.end() ? 0 : first->second + before.head_offset;
        const HeadRecord *now = head_patched_record(place);
        places.push_back(now && now->personality == before.personality ? place : 0);
    }
    return {std::move(noted), std::move(places)};
}

} // namespace

LampsBack::LampsBack(std::vector<NotedLamp> noted, std::vector<uint32_t> places)
    : noted(std::move(noted)), places(std::move(places))
{
}

uint32_t LampsBack::now(uint32_t channel) const
{
    const auto found = std::ranges::lower_bound(noted, channel, {}, &HeadRecord::index);
    return found == noted.end() || found->index != channel ? channel : places[size_t(found - noted.begin())];
}

uint32_t lamp_at(uint32_t first_channel)
{
    static uint32_t last_number;
    numbers.resize(size_t(channel_count));
    uint32_t &number = numbers[first_channel];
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
    const std::vector<uint32_t> moving(begin, begin + count);
    std::fill_n(begin, count, 0);
    std::ranges::copy(moving, numbers.begin() + new_first);
}

void lamp_numbers_go(int first, int count)
{
    if (!numbers.empty())
        std::fill_n(numbers.begin() + first, count, 0);
}

void lamp_noted(int index)
{
    if (!notes)
        notes.emplace();
    if (notes->is_noted[size_t(index)])
        return;
    // All channels of the head are noted with the first one: their records change one by one.
    const int first = index - head_table[index].head_offset;
    auto records = head_records(first);
    if (size_t(index - first) >= records.size())
        records = {&head_table[index], 1};
    const uint32_t lamp = head_table[index].personality ? lamp_at(uint32_t(first)) : 0;
    for (const HeadRecord &record : records) {
        if (!notes->is_noted[record.index])
            notes->noted.push_back({record, lamp});
        notes->is_noted[record.index] = true;
    }
    programmer_notes_lamp(records);
}

void lamps_step_aside()
{
    if (!notes)
        return;
    notes->lamps_are_known = true;
    programmer_steps_aside();
}

void lamps_came_back()
{
    if (!notes)
        return;
    std::vector<NotedLamp> noted = std::move(notes->noted);
    if (!std::ranges::is_sorted(noted, {}, &HeadRecord::index))
        std::ranges::sort(noted, {}, &HeadRecord::index);
    if (!notes->lamps_are_known)
        recognise_lamps(noted);
    lamps_tell_back(find_lamps(std::move(noted)));
    notes.reset();
    programmer_waits_no_more();
}

void lamps_forget_notes()
{
    notes.reset();
    programmer_waits_no_more();
    devices_forget_lamps();
    numbers.clear();
}
