/*
 * Keeps the marks on the records at which a head is repeated. A head's extra_address list is what
 * counts; CHAN_EXTRA_CHAN and mirror_of are derived from it, so patch_refresh_links can drop the
 * marks and set them anew. for_extra_records pairs each record with the channel that it repeats,
 * for marking, unmarking and the search for an owner alike. patch_set_extra_address changes one
 * entry together with its marks, while patch_extra_mark and patch_extra_unmark leave the entry
 * itself to the caller.
 */
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/patch/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"

// A head can be repeated at up to five further DMX addresses. The records there hold no head; they carry
// EXTRA_CHAN and the channel that they repeat. In older shows a virtual dimmer can stand there: it has no
// output, and goes on naming the lamp that it dims.

namespace
{

// Calls `each` with every record at the address and the head's channel that it repeats. Stops at the last
// channel of the table.
template <typename Each> void for_extra_records(const HeadRecord &head, int address, int slot, Each each)
{
    const Personality &personality = *head.personality;
    const bool one_in_turn = (personality.options & HEAD_OPTIONS_VIRTUAL_CHANS) && personality.channel_count;
    // Such a type repeats one channel at each address, in turn: with 3 channels, slots 0 to 4
    // repeat channels 0, 1, 2, 0 and 1.
    const int copied = one_in_turn ? slot % personality.channel_count : 0;
    const int count = patch_extra_size(&personality);
    // Widened to 64 bits so that a high address can't overflow before the check.
    for (int i = 0; i < count && chan_valid(int64_t(address) + i); ++i)
        each(head_table[address + i], int(head.index) + copied + i);
}

// A free slot is in no record, so only a head that stands there is worth telling of.
void note_change(const HeadRecord &record)
{
    if (record.personality)
        sync_mark_head_changed(int(record.index));
}

bool names_lamp(const HeadRecord &record)
{
    return record.state & STATE_VDIM_RECORD;
}

void unmark_record(HeadRecord &record)
{
    record.chan_type &= ~CHAN_EXTRA_CHAN;
    // A virtual dimmer uses mirror_of for its lamp, so that stays when the mark goes.
    if (!names_lamp(record))
        record.mirror_of = 0;
    note_change(record);
}

bool has_extra_address(const HeadRecord &record)
{
    return std::any_of(std::begin(record.extra_address), std::end(record.extra_address),
                       [](uint32_t address) { return address != 0; });
}

// In a virtual dimmer mirror_of names the lamp, not the head repeated there, so the owner is
// sought through the extra addresses of the patched heads, up to the first that fits.
const HeadRecord *find_extra_owner(int index)
{
    const HeadRecord *owner = nullptr;
    for (const HeadRecord *head = patched_channels; head && !owner; head = head->next_patched)
        for (int slot = 0; head->head_offset == 0 && slot < HEAD_EXTRA_ADDRESSES; ++slot)
            if (const uint32_t address = head->extra_address[slot])
                for_extra_records(*head, int(address), slot, [&](const HeadRecord &record, int copied) {
                    if (int(record.index) == index)
                        owner = &head_table[copied];
                });
    return owner;
}

} // namespace

// Number of slots that one repeat takes: 1 for the types tested here, else as many as the type has
// channels. The personality must not be null.
int patch_extra_size(const Personality *personality)
{
    const bool single =
        (personality->options & HEAD_OPTIONS_VIRTUAL_CHANS) || !strcmp(personality->short_name, "Vl5") ||
        (personality->channel_count && !strcmp(personality->channels[0].name, "Dimmer dummy"));
    return single ? 1 : personality->channel_count;
}

int patch_extra_mark(HeadRecord *head, int address, int slot)
{
    if (!head || !head->personality) {
        cmd_report("Invalid chan", 1);
        return 0;
    }
    // An address that the slot still holds loses its marks first. The new one isn't stored here.
    if (slot >= 0 && slot < HEAD_EXTRA_ADDRESSES && head->extra_address[slot])
        patch_extra_unmark(head, int(head->extra_address[slot]), slot);
    for_extra_records(*head, address, std::max(slot, 0), [](HeadRecord &record, int copied) {
        record.chan_type |= CHAN_EXTRA_CHAN;
        if (!names_lamp(record))
            record.mirror_of = copied;
        note_change(record);
    });
    return 1;
}

int patch_extra_unmark(HeadRecord *head, int address, int slot)
{
    if (!head || !head->personality) {
        cmd_report("Invalid chan", 1);
        return 0;
    }
    for_extra_records(*head, address, std::max(slot, 0), [](HeadRecord &record, int copied) {
        // A record that meanwhile repeats another channel isn't touched. For a virtual dimmer
        // mirror_of can't tell, so it is unmarked in either case.
        if (record.mirror_of == copied || names_lamp(record))
            unmark_record(record);
    });
    return 1;
}

int patch_refresh_links()
{
    for (int i = 1; i < channel_count; ++i)
        if (head_table[i].chan_type & CHAN_EXTRA_CHAN)
            unmark_record(head_table[i]);
    for (HeadRecord *head = patched_channels; head; head = head->next_patched) {
        if (head->head_offset != 0)
            continue;
        for (int slot = 0; slot < HEAD_EXTRA_ADDRESSES; ++slot)
            if (chan_valid(head->extra_address[slot]))
                patch_extra_mark(head, int(head->extra_address[slot]), slot);
    }
    host_patch_checked(1);
    return 1;
}

int patch_refresh_links_of(int index)
{
    if (!chan_valid(index) || !has_extra_address(head_table[index]))
        return 0;
    return patch_refresh_links();
}

int patch_refresh_links_of_head(int index)
{
    const auto records = head_all_records(index);
    if (std::none_of(records.begin(), records.end(), has_extra_address))
        return 0;
    return patch_refresh_links();
}

void patch_set_extra_address(HeadRecord &head, int slot, int address)
{
    if (head.extra_address[slot])
        patch_extra_unmark(&head, int(head.extra_address[slot]), slot);
    // Emptied first, so that patch_extra_mark finds nothing to unmark and the slot stays empty
    // when the marking fails.
    head.extra_address[slot] = 0;
    if (address && patch_extra_mark(&head, address, slot))
        head.extra_address[slot] = uint32_t(address);
    sync_mark_head_changed(int(head.index));
    sync_patch_edited();
}

void patch_release_extra_slot(int index)
{
    const HeadRecord *repeated = patch_extra_owner(index);
    if (!repeated)
        return;
    // The extra addresses are read from the head's first channel, which lies head_offset before
    // the repeated one.
    HeadRecord &owner = head_table[repeated->index - repeated->head_offset];
    for (int slot = 0; slot < HEAD_EXTRA_ADDRESSES; ++slot) {
        const int address = int(owner.extra_address[slot]);
        // Any index within the run releases the whole repeat: with 4 channels at 201, index 203
        // clears the entry 201.
        if (address && index >= address && index < address + patch_extra_size(owner.personality))
            patch_set_extra_address(owner, slot, 0);
    }
}

const HeadRecord *patch_extra_owner(int index)
{
    const HeadRecord &slot = head_table[index];
    if (!(slot.chan_type & CHAN_EXTRA_CHAN))
        return nullptr;
    return names_lamp(slot) ? find_extra_owner(index) : head_patched_record(slot.mirror_of);
}
