/*
 * Works out new start addresses for a list of heads without touching the patch. The slots that
 * these heads hold now are marked first and count as free, since the heads would leave them. The
 * heads are then placed in the order of the list, and the search goes forward from the end of the
 * one before, so a gap that was passed over isn't filled later.
 */
#include "engine/console/profiles/address_plan.h"

#include <algorithm>

#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/universes.h"

namespace
{

const HeadRecord *head_numbered(uint32_t number)
{
    return number <= HEAD_NUMBER_MAX ? head_patched_record(head_number_order_map[number]) : nullptr;
}

std::vector<bool> slots_of_heads(const std::vector<uint32_t> &numbers)
{
    std::vector<bool> marked(size_t(channel_count), false);
    for (uint32_t number : numbers) {
        const HeadRecord *head = head_numbered(number);
        for (int i = 0; head && i < pers_channel_count(head->personality); ++i)
            if (const uint32_t slot = head->index - head->head_offset + uint32_t(i); chan_valid(slot))
                marked[slot] = true;
    }
    return marked;
}

bool may_start_at(const Personality &type, int count, int index)
{
    // The channel within its universe, from 1. The head must also end there: with 512 slots, one
    // of 10 channels starts at 503 at the latest.
    const int channel = (index - 1) % UNIVERSE_SLOTS + 1;
    return channel >= type.start_min && channel <= type.start_max && channel + count - 1 <= UNIVERSE_SLOTS &&
           !(type.start_step && channel % type.start_step);
}

// The first slot of the run that is taken, 0 when all are free.
int first_taken_slot(int start, int count, const std::vector<bool> &moving)
{
    for (int slot = start; slot < start + count; ++slot) {
        const HeadRecord &record = head_table[slot];
        // A slot with CHAN_EXTRA_CHAN is taken even when it belongs to a head that moves.
        if (record.chan_type & CHAN_EXTRA_CHAN ||
            (record.personality && !moving[size_t(slot)] && !(record.chan_type & CHAN_UNPATCHED)))
            return slot;
    }
    return 0;
}

} // namespace

AddressPlan patch_plan_addresses(int start, int last_universe, const std::vector<uint32_t> &head_numbers)
{
    const std::vector<bool> moving = slots_of_heads(head_numbers);
    const int64_t last_slot = std::min<int64_t>(int64_t(last_universe) * UNIVERSE_SLOTS, channel_count - 1);
    AddressPlan plan;
    int next = std::max(start, 1);
    for (uint32_t number : head_numbers) {
        const HeadRecord *head = head_numbered(number);
        if (!head)
            continue;
        const int count = pers_channel_count(head->personality);
        for (;; ++next) {
            // One head without room discards the placements made so far, but a skip that was noted
            // stays in the flags.
            if (int64_t(next) + count - 1 > last_slot)
                return {plan.flags | ADDRESS_PLAN_NO_ROOM, {}};
            if (!may_start_at(*head->personality, count, next))
                continue;
            const int taken = first_taken_slot(next, count, moving);
            if (!taken)
                break;
            plan.flags |= ADDRESS_PLAN_SKIPPED;
            // The loop's ++next then goes on behind the taken slot: if slot 4 is taken, the search
            // resumes at 5.
            next = taken;
        }
        plan.placements.emplace_back(number, next);
        next += count;
    }
    return plan;
}
