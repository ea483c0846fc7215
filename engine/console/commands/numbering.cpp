/*
 * Gives heads their numbers, singly from the keypad or all at once. The commands for the whole
 * patch collect the heads in channel order, fill in a number for each and leave the writing to
 * apply_numbers, which takes the virtual dimmers along. The command for one head reads its number
 * from the command line or from the cursor it shares with the address commands, and moves that
 * cursor on for the next head. Both ways end in numbers_changed, which has the patch rebuilt, the
 * host redrawn and the edit synchronised.
 */
#include "engine/console/commands/numbering.h"

#include <map>

#include "engine/console/commands/addressing.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/head_sort.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/command_line.h"

namespace
{

using HeadList = std::vector<HeadSortEntry>;

// In channel order. Each part of a multi-element head counts.
HeadList heads_to_number()
{
    HeadList heads;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0 && !(record->state & STATE_VDIM_RECORD))
            heads.push_back({record->index, record->head_number});
    return heads;
}

void number_records(int first, uint32_t number)
{
    for (HeadRecord &record : head_records(first)) {
        // Numbers beyond HEAD_NUMBER_MAX are cut to it, so several heads may end up sharing that
        // one.
        record.head_number = std::min<uint32_t>(number, HEAD_NUMBER_MAX);
        sync_mark_head_changed(int(record.index));
    }
    items_refresh_head_number(uint32_t(first));
}

void numbers_changed()
{
    grid_mark_changed();
    patch_rebuild_soon();
    host_refresh_all();
    sync_patch_edited();
}

void apply_numbers(const HeadList &heads)
{
    const PatchBatch batch;
    for (const HeadSortEntry &head : heads) {
        number_records(int(head.first), head.number);
        // Any channel of the head may have a virtual dimmer, so all its records are looked
        // through.
        for (const HeadRecord &record : head_records(int(head.first)))
            if (const HeadRecord *dimmer = head_patched_record(record.vdim_channel))
                number_records(int(dimmer->head_start), head.number);
    }
    numbers_changed();
}

// The next free number of each type, when each gets a block of its own.
std::map<const Personality *, uint32_t> first_numbers_of_blocks(const HeadList &heads)
{
    constexpr uint32_t most_in_a_small_block = 49;
    std::map<const Personality *, uint32_t> counts;
    for (const HeadSortEntry &head : heads)
        ++counts[head_table[head.first].personality];
    std::vector<const Personality *> types;
    for (const Personality *type = personalities; type; type = type->next)
        if (counts.count(type))
            types.insert(types.begin(), type);
    std::ranges::stable_sort(types, {}, [&](const Personality *type) { return counts[type]; });

    std::map<const Personality *, uint32_t> firsts;
    uint32_t next = 1;
    // How many numbers may be left empty between the blocks. Each gap is taken off, and one that
    // no longer fits is dropped, so that type follows straight on.
    auto headroom = uint32_t(channel_count - channel_order_count - 1);
    for (const Personality *type : types) {
        const uint32_t round = counts[type] > most_in_a_small_block ? 100 : 10;
        // With 13 next and blocks of 10, the gap is 10 - 12 % 10 = 8 and the block starts at 21.
        // With 21 next and a type of 60 heads, it is 100 - 20 = 80, which leads to 101. The outer
        // remainder turns a full round into 0 when the number already ends a block.
        if (const uint32_t gap = (round - (next - 1) % round) % round; gap <= headroom) {
            next += gap;
            headroom -= gap;
        }
        firsts[type] = next;
        next += counts[type];
    }
    return firsts;
}

// Gives the number, 0 = none.
int read_number_cursor(const HeadRecord &head)
{
    int number, step, has_step;
    if (!cmd_parse_number_slash(&number, &step, &patch_relative, &has_step))
        return 0;
    number = std::min(number, HEAD_NUMBER_MAX);
    // The distance is kept, not the number: 101 typed for head 5 gives 96, and head 6 then becomes
    // 102.
    if (patch_relative)
        patch_offset = number - int(head.head_number);
    else
        patch_offset =
            !has_step && multi_head_single_number(int(head.index)) ? 1 : std::min(step, HEAD_NUMBER_MAX);
    return number;
}

} // namespace

int head_number_command(HeadRecord *head, int parse)
{
    if (!head || !head->personality)
        return 0;
    const int index = int(head->index);
    // A typed number comes first; without one, a relative move adds the distance to the head's own
    // number, and otherwise the cursor is used. A relative move that would end below 1 numbers
    // nothing.
    const int wanted = parse            ? read_number_cursor(*head)
                       : patch_relative ? int(head->head_number) + patch_offset
                                        : patch_next_address;
    if (wanted < 1)
        return 0;
    const int number = std::min(wanted, HEAD_NUMBER_MAX - 1);
    head_set_number(index, number, patch_offset == 1);
    items_refresh_head_number(uint32_t(head_main_index(index)));
    for (const HeadRecord &record : head_all_records(index))
        if (const HeadRecord *dimmer = head_patched_record(record.vdim_channel))
            items_refresh_head_number(dimmer->head_start);
    // An offset of 0 means no fixed step, so the next number follows the elements: a head of 4 at
    // 101 leaves 105. With a step of 10 it leaves 111.
    patch_next_address = number + (patch_offset ? patch_offset : head_element_count(index));
    numbers_changed();
    return 1;
}

void patch_number_by_address()
{
    HeadList heads = heads_to_number();
    // The index of the first channel becomes the number, so a head that starts at 21 is number 21.
    for (HeadSortEntry &head : heads)
        head.number = head.first;
    apply_numbers(heads);
}

void patch_number_by_type()
{
    HeadList heads = heads_to_number();
    head_sort(heads, head_cmp_type);
    uint32_t number = 0;
    for (HeadSortEntry &head : heads)
        head.number = ++number;
    apply_numbers(heads);
}

void patch_renumber_heads(int per_type)
{
    HeadList heads = heads_to_number();
    std::map<const Personality *, uint32_t> next;
    if (!per_type)
        next = first_numbers_of_blocks(heads);
    for (HeadSortEntry &head : heads)
        head.number = next.try_emplace(head_table[head.first].personality, 1).first->second++;
    apply_numbers(heads);
}
