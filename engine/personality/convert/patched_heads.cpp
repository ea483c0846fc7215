/*
 * Finds the patched heads of a personality and turns each one that was patched in parts into a
 * single head. multi_heads_of lists the start and the main channel of each head, and
 * multi_heads_make_dup works through that list in two passes. The first pass joins the records and
 * moves stage and group references to the start. The second replaces the virtual dimmers, links
 * the channels and tells the host. The DMX map and the use counts are rebuilt once, at the end.
 */
#include "engine/personality/convert/patched_heads.h"

#include "engine/foundation/host/host.h"
#include "engine/comms/sync.h"
#include "engine/palettes/groups/groups.h"
#include "engine/patch/edit/programming.h"
#include "engine/patch/head_records.h"
#include "engine/patch/items/items.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/library/library.h"
#include "engine/programmer/programmer.h"

#include <cstring>
#include <utility>

namespace
{

using HeadRecords = std::span<HeadRecord>;

void join_parts(HeadRecords records, int main_part, Personality *personality)
{
    const HeadRecord main = head_table[main_part]; // a copy, because it is one of the records
    constexpr uint32_t marks_of_parts =
        CHAN_MULTI_HEAD | CHAN_MULTI_FIRST | CHAN_MULTI_MAIN | CHAN_INDEPENDENT | CHAN_NO_SELECT;
    for (HeadRecord &record : records) {
        record.personality = personality;
        record.head_start = records[0].index;
        // Offsets count from the first record: with a start of 101, channel 104 gets offset 3.
        record.head_offset = uint16_t(record.index - record.head_start);
        record.head_number = main.head_number;
        memcpy(record.name, main.name, sizeof record.name);
        memcpy(record.label, main.label, sizeof record.label);
        record.element = head_person_channel(record).element;
        // The old part marks go first, so afterwards only elements above 1 carry CHAN_INDEPENDENT;
        // elements 0 and 1 carry none of these marks.
        record.chan_type &= ~marks_of_parts;
        if (record.element > 1)
            record.chan_type |= CHAN_INDEPENDENT;
        sync_mark_head_changed(int(record.index));
    }
}

// The stage and the groups know a head by the first channel of its main part.
void move_references(const MultiHead &head)
{
    // With the main part in front, the references hold the right number already.
    if (head.main == head.start)
        return;
    if (StageItem *item = item_find_for_head(uint32_t(head.main)))
        item->head_index = uint32_t(head.start);
    for (Group *group : group_table)
        if (group)
            std::replace(group->heads, group->heads + group->head_count, head.main, head.start);
}

void hand_over_dimmer(const HeadRecord &old_dimmer, int new_dimmer)
{
    const int index = int(old_dimmer.index);
    channel_renumber_everywhere(index, new_dimmer);
    // A value that is still in the programmer is put again on the new dimmer, with its level and
    // palette.
    if (old_dimmer.state & STATE_IN_PROGRAMMER)
        prog_put_value(new_dimmer, old_dimmer.prog_level, old_dimmer.prog_palette, 0, 0, 0);
    channel_output[new_dimmer] = channel_output[index];
}

// One virtual dimmer with a channel for each element takes the place of the elements' own. A head that had
// none gets none: its cues hold no intensities for it, so it would go dark.
void replace_dimmers(HeadRecords records)
{
    constexpr size_t too_many_channels = 1000;
    const int start = int(records[0].index);
    if (head_count_main_attribute(start) <= 1 || records.size() >= too_many_channels ||
        std::none_of(records.begin(), records.end(), [](const HeadRecord &r) { return r.vdim_channel != 0; }))
        return;
    std::vector<uint32_t> old_dimmers;
    // The old numbers are kept here while the records are cleared, so a number found in
    // vdim_channel later is a new one.
    for (HeadRecord &record : records)
        old_dimmers.push_back(std::exchange(record.vdim_channel, 0));
    if (!patch_add_vdim(start, 0))
        return;
    // Old and new dimmers are paired by position in the head. A record that lacks either of them
    // is passed over.
    for (size_t i = 0; i < records.size(); ++i) {
        const HeadRecord *old_dimmer = head_patched_record(old_dimmers[i]);
        if (old_dimmer && records[i].vdim_channel)
            hand_over_dimmer(*old_dimmer, int(records[i].vdim_channel));
    }
    // Unpatching comes last, because hand_over_dimmer still reads the state, level and output of
    // the old channels.
    for (const uint32_t old_dimmer : old_dimmers)
        patch_unpatch_head(int(old_dimmer), 1);
}

} // namespace

std::vector<MultiHead> multi_heads_of(const Personality *personality)
{
    patch_rebuild_if_changed(); // the links to virtual dimmers have to be up to date
    std::vector<MultiHead> heads;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        if (record->personality != personality || record->head_offset != 0)
            continue;
        const int start = head_start_index(int(record->index));
        // Only the entry added last is compared, so several matching records in a row with one
        // start give one entry, and the first of them counts as the main part.
        if (heads.empty() || heads.back().start != start)
            heads.push_back({start, int(record->index)});
    }
    return heads;
}

void multi_heads_make_dup(Personality *personality, const std::vector<MultiHead> &heads)
{
    if (heads.empty())
        return;
    for (const MultiHead &head : heads) {
        // A damaged show can hold a head with parts missing.
        size_t count = 0;
        // Counting stops at the first gap: if a personality has 10 channels and the eighth is not
        // patched, 7 records are joined.
        while (count < personality->channel_count && head_patched_record(head.start + int(count)))
            ++count;
        join_parts({&head_table[head.start], count}, head.main, personality);
        move_references(head);
    }
    for (const MultiHead &head : heads) {
        replace_dimmers(head_records(head.start));
        head_link_channels(head.start);
        host_heads_changed(head.start, personality->channel_count);
    }
    rebuildDmxMap();
    pers_recount_use();
}
