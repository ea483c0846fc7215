/*
 * Marks the main part and the first element of multi-element heads, and reports heads whose
 * records aren't all in place. patch_flag_multi_heads walks the patched list and picks one of
 * three ways by the type's options, depending on whether the elements follow the main part,
 * precede it or repeat the head itself. checkPatch only reads the records and prints messages.
 */
#include "engine/patch/patching.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"

// What follows a load: marks that tell the parts of multi-element heads, and a look for damaged heads.

namespace
{

void set_flags(std::span<HeadRecord> records, uint32_t set, uint32_t clear = 0)
{
    // Clears before it sets, so a flag given in both arguments ends up set.
    for (HeadRecord &record : records)
        record.chan_type = (record.chan_type & ~clear) | set;
}

void flag_main_before_elements(HeadRecord &main)
{
    Personality &personality = *main.personality;
    const int next = int(main.index) + personality.channel_count;
    set_flags(head_records(int(main.index)), CHAN_MULTI_MAIN | CHAN_MULTI_FIRST);
    // Stored in the fixture type and not in the head, so all heads that share the type see the
    // same element type.
    if (const HeadRecord *element = head_patched_record(next))
        personality.element_person = element->personality;
}

void flag_main_after_elements(HeadRecord &main)
{
    Personality &personality = *main.personality;
    set_flags(head_records(int(main.index)), CHAN_MULTI_MAIN);

    // The elements lie directly before the main part: with the main at 41 and 4 elements of 10
    // channels, they start at 1.
    const int64_t start =
        int64_t(main.index) - int64_t(personality.element_count) * personality.element_channels;
    const HeadRecord *element = head_patched_record(start);
    // The start equals the main part itself when the type gives no elements or no element
    // channels. Otherwise a head must begin exactly there and be marked as part of a multi-head.
    if (!element || element == &main || element->head_offset != 0 || !(element->chan_type & CHAN_MULTI_HEAD))
        return;
    personality.element_person = element->personality;
    const int next = int(main.index) + personality.channel_count;
    // The validity test comes first, since the main part may end at the last slot of the table.
    if (!chan_valid(next) || !(head_table[next].chan_type & CHAN_MULTI_FIRST))
        set_flags(head_records(int(start)), CHAN_MULTI_FIRST);
}

// Gives the slot behind the last element.
int flag_repeated_elements(const HeadRecord &head)
{
    const int width = head.personality->channel_count;
    const int end =
        int(std::min<int64_t>(int64_t(head.index) + pers_channel_count(head.personality), channel_count));
    constexpr uint32_t flags = CHAN_MULTI_FIRST | CHAN_MULTI_MAIN;
    set_flags(head_records(int(head.index)), flags);
    for (int element = int(head.index) + width; element < end; element += width)
        if (head_table[element].personality == head.personality)
            set_flags(head_records(element), 0, flags);
    return end;
}

} // namespace

int patch_flag_multi_heads()
{
    int covered = 0;
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        // Elements of a repeated head begin at offset 0 too. Without this test each would be
        // marked as a first one in its turn.
        if (record->head_offset != 0 || int(record->index) < covered)
            continue;
        const uint32_t options = record->personality->options;
        if (options & HEAD_OPTIONS_AFTER)
            flag_main_before_elements(*record);
        else if (options & HEAD_OPTIONS_BEFORE)
            flag_main_after_elements(*record);
        else if (options & HEAD_OPTIONS_REPEAT)
            covered = flag_repeated_elements(*record);
    }
    return 1;
}

// Gives 1 when every head is whole. It goes on after a bad head, so one call reports them all.
int checkPatch()
{
    int sound = 1;
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
        if (head->head_offset != 0)
            continue;
        const size_t in_place = head_records(int(head->index)).size();
        if (in_place == head->personality->channel_count)
            continue;
        sound = 0;
        // Looks at the slot where the good records stop: an empty one means that channels are
        // missing, an occupied one that something else lies there.
        const bool incomplete = !head_patched_record(int64_t(head->index) + int64_t(in_place));
        // The index counts from 1, so 513 is shown as 2-1.
        cmd_messagef2(1, "%s Head No %u DMX %u-%u", incomplete ? "Incomplete" : "Corrupt", head->head_number,
                      (head->index - 1) / 512 + 1, (head->index - 1) % 512 + 1);
    }
    return sound;
}
