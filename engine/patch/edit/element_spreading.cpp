/*
 * Repeats the programming of a head's first element on its other elements, in cues, FX, stacks and
 * palettes. One template finds the pairs of channels, while its callers supply a test for what
 * their storage holds and a function that copies one channel. The call for the whole show does the
 * palettes first, then the cues with their FX, and last the stacks that have overrides.
 */
#include "engine/patch/edit/element_spreading.h"

#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/programming.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/head_records.h"

namespace
{

// An element above 1 leaves out the first element itself and channels outside elements. The width
// flags keep coarse channels with coarse ones and fine with fine.
bool repeats_channel(const HeadRecord &other, const HeadRecord &first)
{
    constexpr uint32_t width = CHAN_16BIT | CHAN_16LO | CHAN_24BIT;
    return other.element > 1 && other.attribute == first.attribute &&
           (other.chan_type & width) == (first.chan_type & width);
}

template <typename Holds, typename Copy> int spread_elements(int channel, Holds holds, Copy copy)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const auto head = head_records(channel - record->head_offset);
    // The pairs are collected before anything is copied, so that `holds` answers for the storage
    // as it was. With red on element 1 of 4, the pairs are 1-2, 1-3 and 1-4; if element 3 has red
    // already, there are none.
    std::vector<std::pair<const HeadRecord *, const HeadRecord *>> copies;
    for (const HeadRecord &first : head) {
        if (first.element != 1 || !holds(first.index) ||
            std::ranges::any_of(head, [&](const HeadRecord &other) {
                return repeats_channel(other, first) && holds(other.index);
            }))
            continue;
        for (const HeadRecord &other : head)
            if (repeats_channel(other, first))
                copies.emplace_back(&first, &other);
    }
    // An FX lists its channels element by element.
    std::ranges::stable_sort(copies, {}, [](const auto &pair) { return pair.second->element; });
    int copied = 0;
    for (const auto &[from, to] : copies)
        copied |= copy(int(from->index), int(to->index));
    return copied;
}

} // namespace

// Both lambdas go through the slot at each call, because a copy may have put a new scene there.
int cue_spread_elements(int channel, Scene **slot)
{
    return spread_elements(
        channel,
        [slot](uint32_t index) {
            return channel_entry_find((*slot)->channels, (*slot)->channel_count, index);
        },
        [slot](int from, int to) { return cue_copy_channel_value(from, to, slot, 0); });
}

int fx_inst_spread_elements(int channel, WaveInst **slot)
{
    return spread_elements(
        channel,
        [slot](uint32_t index) {
            return std::ranges::count(std::span((*slot)->parts, (*slot)->part_count), index,
                                      &WavePart::channel);
        },
        [slot](int from, int to) { return fx_inst_copy_channel(from, to, slot, 0, 0); });
}

int stack_spread_elements(int channel, CueStack *stack)
{
    return spread_elements(
        channel, [stack](uint32_t index) { return stack_find_override(stack, int(index)); },
        [stack](int from, int to) { return stack_copy_override(from, to, stack); });
}

int head_spread_elements_all(int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record || !(record->personality->options & HEAD_OPTIONS_DUP))
        return 0;
    for (auto &table : palette_tables)
        for (Palette *&palette : table)
            if (palette)
                pal_spread_to_elements(channel, &palette);
    cue_entries_apply();
    for (Scene *&cue : cue_table) {
        if (!cue)
            continue;
        cue_spread_elements(channel, &cue);
        // `link` is the address of the pointer that holds the FX, so a replaced record stays in
        // the chain and the next step starts from the new one.
        for (WaveInst **link = &cue->fx; *link; link = &(*link)->next)
            if (fx_inst_spread_elements(channel, link))
                cue_announce(cue);
    }
    for (CueStack *stack : stack_table)
        if (stack && stack->override_count)
            stack_spread_elements(channel, stack);
    host_refresh_all();
    return 1;
}
