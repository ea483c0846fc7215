/*
 * Answers questions about the patch without changing it: where a head fits, whether a range is
 * free, which head number comes next and how much is in use. Slots are indices into head_table
 * from 1 to channel_count - 1, which leaves 0 free to mean that nothing was found. Questions about
 * slots read the table, while those about heads walk the patched list and look at first channels
 * only.
 */
#include "engine/patch/free_run.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/heads/addresses.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"

// Where there is room for a head, and how much is patched.

namespace
{

bool slot_is_taken(const HeadRecord &record)
{
    // A record marked CHAN_UNPATCHED still has its type but leaves the slot free.
    return record.personality && !(record.chan_type & CHAN_UNPATCHED);
}

int find_free_run(int from, int to, int count)
{
    return free_run_find(from, to, count, [](int) { return false; });
}

template <typename Each> void for_each_head(Each each)
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0)
            each(*record);
}

bool is_bitmap_head(const HeadRecord &head)
{
    return head.chan_type & (CHAN_WAVE_GRID | CHAN_WAVE_GRID2);
}

} // namespace

bool patch_start_allowed(const Personality &personality, int start)
{
    // Limits apply within the universe, so slot 517 is tested as channel 5. A step of 0 sets no
    // condition.
    const int channel = (start - 1) % 512 + 1;
    return channel >= personality.start_min && channel <= personality.start_max &&
           (!personality.start_step || channel % personality.start_step == 0);
}

// Grows a run of free slots from a permitted start until the whole head fits. A start of 0 means
// 1, and the search doesn't wrap round to lower slots.
int patch_find_space(int start, Personality *personality)
{
    const int wanted = pers_channel_count(personality);
    int run = start ? start : 1;
    int free = 0;
    while (chan_valid(run) && chan_valid(run + free)) {
        if (!patch_start_allowed(*personality, run) || address_splits_head(run, wanted)) {
            ++run;
            free = 0;
            continue;
        }
        const HeadRecord &slot = head_table[run + free];
        // Slots that repeat a head through a further address are occupied as well.
        if (slot_is_taken(slot) || (slot.chan_type & CHAN_EXTRA_CHAN)) {
            // No run across the taken slot can work, so the search resumes behind it: with run 1
            // and 3 free slots, slot 4 is taken and 5 is next.
            run += free + 1;
            free = 0;
        } else {
            ++free;
        }
        if (free == wanted)
            return chan_valid(run) ? run : 0;
    }
    return 0;
}

int patch_find_space_checked(int start, Personality *personality)
{
    return personality ? patch_find_space(start, personality) : 0;
}

int patch_find_free_channels(int start, int count)
{
    if (count < 1)
        return 0;
    start = std::max(start, 1);
    const int found = find_free_run(start, channel_count - 1, count);
    // The second pass covers only the slots before the start. The limit keeps it inside the table
    // when the start lies beyond the end.
    return found ? found : find_free_run(1, std::min(start, channel_count) - 1, count);
}

int patch_find_free_run(int count, int start)
{
    return patch_find_free_channels(start, count);
}

int patch_check_range(Personality *personality, int start, int count)
{
    if (!personality)
        return PATCH_RANGE_NO_PERSONALITY;
    if (count < 1)
        return PATCH_RANGE_NO_HEADS;
    if (!chan_valid(start))
        return PATCH_RANGE_BAD_START;
    // The end is exclusive: 3 heads of 16 channels from 101 give 149. It is 64-bit and tested
    // before the table is read, so a huge count is refused.
    const int64_t end = int64_t(start) + int64_t(count) * pers_channel_count(personality);
    if (end > channel_count)
        return PATCH_RANGE_PAST_END;
    const bool taken = std::any_of(&head_table[start], &head_table[end], slot_is_taken);
    return taken ? PATCH_RANGE_TAKEN : PATCH_RANGE_FREE;
}

// Goes one above the highest number and doesn't fill gaps. With fixtures up to 12 and a bitmap
// head 9000, a search from 1 gives 13 and one from 2 gives 9001. The result is capped at
// channel_count.
int patch_next_head_number(int from)
{
    // Bitmap heads have high numbers of their own; a search from 1 stays below them.
    int after_all = from;
    int after_fixtures = from;
    for_each_head([&](const HeadRecord &head) {
        const int next = int(head.head_number) + 1;
        after_all = std::max(after_all, next);
        if (!is_bitmap_head(head))
            after_fixtures = std::max(after_fixtures, next);
    });
    return std::min(from == 1 ? after_fixtures : after_all, channel_count);
}

int patch_find_external_head(const Personality *personality, int head_number, int external_id)
{
    // Number, type and external id must all agree, and virtual heads are passed over.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0 && int(record->head_number) == head_number &&
            record->personality == personality && record->external_id == external_id &&
            !(record->state & STATE_VIRTUAL))
            return int(record->index);
    return 0;
}

int patch_last_channel()
{
    int last = channel_count - 1;
    // Stops at 1 even if that slot is empty, so an empty patch also gives 1. Unpatched records
    // count here, unlike in slot_is_taken.
    while (last > 1 && !head_table[last].personality)
        --last;
    return last;
}

int patch_count_universe(int universe)
{
    if (universe < 0 || universe >= universe_count)
        return 0;
    // Universes count from 0 and slots from 1, so universe 1 covers slots 513 to 1024.
    const HeadRecord *first = &head_table[universe * 512 + 1];
    return int(std::count_if(first, first + 512, slot_is_taken));
}

int patch_count_bitmap_heads()
{
    int count = 0;
    for_each_head([&](const HeadRecord &head) { count += is_bitmap_head(head); });
    return count;
}
