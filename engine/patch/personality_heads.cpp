// Heads follow their personality when that has changed.
#include "engine/foundation/host/host.h"
#include "engine/patch/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/groups.h"

namespace
{

// What a placed channel takes from its personality, whoever patched it. Pan and tilt may keep their own INV.
constexpr uint32_t taken_flags = CHAN_HTP | CHAN_LTP | CHAN_16BIT | CHAN_16LO | CHAN_INSTANT | CHAN_SLOW_ENC |
                                 CHAN_INDEPENDENT | CHAN_NO_SELECT;

// Flags outside the mask stay as they are in the record, so a head marked CHAN_UNPATCHED remains
// without output when its personality changes.
void update_record(HeadRecord &record, bool keep_invert)
{
    const Personality &personality = *record.personality;
    const PersonChannel &channel = head_person_channel(record);
    const bool position = channel.attribute == ATTRIB_PAN || channel.attribute == ATTRIB_TILT;
    const uint32_t mask = position && keep_invert ? taken_flags : taken_flags | CHAN_INV;
    const uint32_t chan_type = (record.chan_type & ~mask) | (placed_chan_type(personality, channel) & mask);
    bool changed = chan_type != record.chan_type;
    record.chan_type = chan_type;

    // A curve is only handed out here: when the personality has no default curve, the record keeps
    // the one it had. Fine channels never get one.
    if (personality.default_curve && channel.attribute == ATTRIB_INTENSITY && !chan_is_fine(channel.type)) {
        changed |= record.dimmer_curve != personality.default_curve;
        record.dimmer_curve = personality.default_curve;
        record.chan_type |= CHAN_DIMMER_CURVE;
    }

    changed |= record.attribute != int32_t(channel.attribute) || record.element != channel.element;
    record.attribute = int32_t(channel.attribute);
    record.element = channel.element;
    record.part_type = uint16_t(pers_channel_part_type(&personality, record.head_offset));
    if (changed)
        sync_mark_head_changed(int(record.index));
}

} // namespace

// Walks the patched list and stops only at first records (offset 0), so each head of the
// personality is worked on once, through head_records. Nothing happens when pers_refresh_derived
// returns 0.
void pers_update_heads(Personality *personality, int keep_invert)
{
    if (!pers_refresh_derived(personality))
        return;
    for (HeadRecord *first = patched_channels; first; first = first->next_patched) {
        if (first->personality != personality || first->head_offset != 0)
            continue;
        const auto records = head_records(int(first->index));
        for (HeadRecord &record : records)
            update_record(record, keep_invert);
        // Linking comes after the loop, when each record of the head has its new attribute and
        // element. The host is told last and so finds the finished head.
        head_link_channels(int(first->index));
        host_heads_changed(int(first->index), int(records.size()));
    }
    // Runs once, after all the heads, and only for a personality that has parts.
    if (pers_part_count(personality))
        group_make_person_groups_for(personality);
}
