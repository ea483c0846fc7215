/*
 * Rebuilds the links that let one channel of a head take its value from another.
 * head_link_channels goes from any channel to the head's first one, clears the old links and then
 * runs the linking steps in order, since later steps look at the sources that earlier ones set.
 * The links are indices into head_table, and 0 means none. Marks for replaced master intensities
 * and for elements programmed apart are kept here too, because they depend on the same records.
 */
#include "engine/patch/links.h"

#include <cstring>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/patch/edit/element_spreading.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"

namespace
{

using Records = std::span<HeadRecord>;

constexpr uint32_t width_flags = CHAN_16BIT | CHAN_16LO;

// Coarse matches only coarse and fine only fine, so a follower never gets the wrong half of a
// 16-bit value.
bool same_kind(const HeadRecord &a, const HeadRecord &b)
{
    return a.attribute == b.attribute && (a.chan_type & width_flags) == (b.chan_type & width_flags);
}

// ---- Coarse and fine ----

HeadRecord *find_fine_partner(Records records, size_t coarse)
{
    // The search starts behind the coarse channel and wraps round. With pairs in the order coarse,
    // fine, coarse, fine, record 0 finds 1 and record 2 finds 3, even when both pairs have the
    // same attribute and element.
    for (size_t i = 1; i < records.size(); ++i) {
        HeadRecord &candidate = records[(coarse + i) % records.size()];
        if (candidate.attribute == records[coarse].attribute &&
            candidate.element == records[coarse].element && (candidate.chan_type & CHAN_16LO))
            return &candidate;
    }
    return nullptr;
}

void link_fine_channels(Records records)
{
    for (size_t i = 0; i < records.size(); ++i) {
        if (!(records[i].chan_type & CHAN_16BIT))
            continue;
        if (HeadRecord *fine = find_fine_partner(records, i)) {
            records[i].fine_channel = fine->index;
            fine->source_channel = fine->index;
        } else {
            // Without a partner the channel counts as 8-bit from here on, and same_kind compares
            // it as such.
            records[i].chan_type &= ~CHAN_16BIT;
        }
    }
}

// ---- Swapped pan and tilt ----

struct PanTilt {
    int element;
    HeadRecord *pan[2]; // coarse, fine
    HeadRecord *tilt[2];
};

// Makes one entry for each element that has pan or tilt. The first channel found for a slot keeps
// it, and 24-bit channels take no part.
std::vector<PanTilt> find_pan_tilt(Records records)
{
    std::vector<PanTilt> found;
    for (HeadRecord &record : records) {
        if (record.attribute != ATTRIB_PAN && record.attribute != ATTRIB_TILT)
            continue;
        const uint32_t type = head_person_channel(record).type;
        if (type & CHAN_24BIT)
            continue;
        auto entry = std::find_if(found.begin(), found.end(),
                                  [&](const PanTilt &known) { return known.element == record.element; });
        if (entry == found.end())
            entry = found.insert(found.end(), PanTilt{record.element, {}, {}});
        // The reference lets one test fill any of the four slots: index 0 is coarse, 1 is fine.
        HeadRecord *&slot =
            (record.attribute == ATTRIB_PAN ? entry->pan : entry->tilt)[type & CHAN_16LO ? 1 : 0];
        if (!slot)
            slot = &record;
    }
    return found;
}

// Links coarse to coarse and fine to fine. A half that either side lacks is left as it was.
void follow(HeadRecord *const from[2], HeadRecord *const to[2])
{
    for (int i = 0; i < 2; ++i)
        if (from[i] && to[i])
            from[i]->source_channel = to[i]->index;
}

// Has to run after link_fine_channels, because follow replaces the source which that step gives to
// fine channels.
void link_pan_tilt(Records records)
{
    for (const PanTilt &entry : find_pan_tilt(records)) {
        if (entry.pan[0] && entry.pan[1])
            entry.pan[0]->fine_channel = entry.pan[1]->index;
        if (entry.tilt[0] && entry.tilt[1])
            entry.tilt[0]->fine_channel = entry.tilt[1]->index;
        // Each direction has its own flag, read from the coarse channel. With only CHAN_FLIP, pan
        // follows tilt while tilt keeps its own value; a full swap needs CHAN_FLIP_TILT on tilt as
        // well.
        if (entry.pan[0] && (entry.pan[0]->chan_type & CHAN_FLIP))
            follow(entry.pan, entry.tilt);
        if (entry.tilt[0] && (entry.tilt[0]->chan_type & CHAN_FLIP_TILT))
            follow(entry.tilt, entry.pan);
    }
}

// ---- Mirrored elements ----

// FLIP on a pan channel swaps it with tilt; on any other first channel it turns the order of the elements.
bool elements_mirrored(const HeadRecord &first)
{
    return (first.chan_type & CHAN_FLIP) && first.attribute != ATTRIB_PAN && first.attribute != ATTRIB_TILT;
}

void pair_channels(HeadRecord &a, HeadRecord &b)
{
    a.source_channel = b.index;
    b.source_channel = a.index;
}

// Elements that are heads of their own. The whole head's first part links them all, every other part itself.
void mirror_element_heads(int first)
{
    const int start = head_start_index(first);
    const Personality *main = head_main_personality(first);
    if (!(head_table[first].chan_type & CHAN_MULTI_HEAD) || !main)
        return;
    const int elements = main->element_count;
    const int width = pers_element_channels(main);
    const int base = head_elements_start(first);
    // The sum is 64-bit so that a large element count can't overflow before the test. Past this
    // point the loop may index head_table for every element.
    if (width < 1 || base + int64_t(elements) * width > channel_count)
        return;

    const bool mirrored = elements_mirrored(head_table[start]);
    // With elements of 10 channels from 21 on, a head at 41 is element 2 and handles only that
    // one. A main part that isn't the start gets an empty range, whether it lies before or behind
    // the elements.
    const int own = first >= base ? (first - base) / width : elements;
    // In patch_link_all, the reset of a later element head wipes the links that the start had set
    // on it. That is why each element also restores its own pairs.
    const int from = first == start ? 0 : own;
    const int to = first == start ? elements : std::min(own + 1, elements);
    for (int element = from; element < to; ++element) {
        HeadRecord *records = &head_table[base + element * width];
        // Of four elements, 0 pairs with 3 and 1 with 2. With an odd count the middle one is its
        // own partner and stays unpaired.
        HeadRecord *partners = &head_table[base + (elements - 1 - element) * width];
        for (int i = 0; i < width; ++i) {
            if (!records[i].personality || !partners[i].personality)
                continue;
            // A full pass meets each pair twice, which does no harm as pairing is symmetrical.
            // When the order isn't mirrored, only a source that points at the partner is removed,
            // so other links survive.
            if (mirrored && records != partners)
                pair_channels(records[i], partners[i]);
            else if (records[i].source_channel == partners[i].index && records != partners)
                records[i].source_channel = 0;
        }
    }
}

// Elements inside a head. Only those that are programmed apart have an order to mirror.
void mirror_inner_elements(Records records)
{
    // Reads the first record unasked, so the caller must not pass an empty span.
    if (!elements_mirrored(records[0]))
        return;
    // Element 1 counts as apart without the flag, since it leads the others and follows none of
    // them.
    const auto apart = [](const HeadRecord &record) {
        return record.element <= 1 || (record.chan_type & CHAN_INDEPENDENT);
    };
    for (HeadRecord &record : records) {
        if (record.element == 0 || !apart(record))
            continue;
        const Personality *personality = record.personality;
        const int part = chan_part(head_person_channel(record));
        const int first = pers_first_element_of_part(personality, part + 1);
        // Reflects the element within its part. If the part starts at element 5 and spans 4,
        // element 5 gives 10 + 4 - 1 - 5 = 8, and element 6 gives 7.
        const int mirror = 2 * first + pers_element_span(personality, part + 1) - 1 - record.element;
        // Drops the middle element and the upper half, which the lower half has already paired.
        if (mirror <= record.element)
            continue;
        for (HeadRecord &partner : records) {
            if (partner.element == mirror && chan_part(head_person_channel(partner)) == part &&
                same_kind(partner, record) && apart(partner)) {
                pair_channels(record, partner);
                break;
            }
        }
    }
}

// ---- Repeated elements ----

// The channels of later elements follow those of element 1, unless they are programmed apart.
void link_repeated_elements(Records records)
{
    for (size_t i = 0; i < records.size(); ++i) {
        HeadRecord &leader = records[i];
        if (leader.element != 1)
            continue;
        for (HeadRecord &follower : records.subspan(i + 1)) {
            // A source that is already set wins. It keeps the links of the earlier steps, and if
            // element 1 has two channels of one kind, the followers stay with the first.
            if (follower.element < 2 || (follower.chan_type & CHAN_INDEPENDENT) ||
                !same_kind(follower, leader) || follower.source_channel)
                continue;
            follower.source_channel = leader.index;
            follower.chan_type |= CHAN_DUP_REP;
            // Set only once a follower is found, so a channel that nothing repeats carries no
            // mark.
            leader.chan_type |= CHAN_DUP_FIRST;
        }
    }
}

bool is_small_media_server(const Personality &personality)
{
    const auto is = [&](const char *manufacturer, const char *name, const char *mode) {
        return !strcmp(personality.manufacturer, manufacturer) && !strcmp(personality.short_name, name) &&
               !strcmp(personality.mode, mode);
    };
    return is("Vendrel", "Vendrel", "Quick") || is("ProPresenter", "Pro5", "7ch");
}

} // namespace

// Takes any channel of the head. Gives 0 when nothing is patched there or the type has no
// channels, otherwise 1.
int head_link_channels(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record || !record->personality->channel_count)
        return 0;
    const int first = index - record->head_offset;
    const Records records = head_records(first);
    if (records.empty())
        return 1;

    // Everything is cleared first, because the steps below take a source that is set for a link
    // made in this run.
    for (HeadRecord &channel : records) {
        channel.source_channel = 0;
        channel.fine_channel = 0;
        channel.chan_type &= ~(CHAN_DUP_REP | CHAN_DUP_FIRST);
    }
    link_fine_channels(records);
    link_pan_tilt(records);
    mirror_element_heads(first);
    if (is_small_media_server(*record->personality))
        for (HeadRecord &channel : records)
            if (channel.attribute == ATTRIB_SPEED1)
                channel.special_flags |= SPECIAL_MEDIA_SPEED;
    // Repeated elements come after the pan and tilt links, which they must not replace. The ignore
    // marks are renewed here as well, so callers needn't do it after a relink.
    if (record->personality->options & HEAD_OPTIONS_DUP) {
        link_repeated_elements(records);
        mirror_inner_elements(records);
        patch_mark_ignored(first);
    }
    return 1;
}

int patch_link_all()
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0)
            head_link_channels(int(record->index));
    return 1;
}

// ---- Master intensities that elements replace ----

int patch_mark_ignored(int index)
{
    const HeadRecord *head = head_patched_record(index);
    if (!head || !(head->personality->options & HEAD_OPTIONS_DUP))
        return 0;
    const Records records = head_records(index - head->head_offset);

    bool has_master[PERSON_PARTS] = {};
    bool has_own[PERSON_PARTS] = {};
    for (const HeadRecord &record : records) {
        const int part = chan_part(head_person_channel(record));
        // A virtual dimmer on an element counts as an intensity of its own.
        if (record.element)
            has_own[part] |= record.attribute == ATTRIB_INTENSITY || record.vdim_channel;
        else
            has_master[part] |= record.attribute == ATTRIB_INTENSITY && !chan_is_fine(record.chan_type);
    }

    int changed = 0;
    for (HeadRecord &record : records) {
        const int part = chan_part(head_person_channel(record));
        // The fine half of the master is marked together with the coarse one, though only a coarse
        // one makes a part count as having a master.
        const bool ignore =
            record.attribute == ATTRIB_INTENSITY && !record.element && has_master[part] && has_own[part];
        // The mark is also taken away when it no longer applies, so the function can be repeated
        // after any change to the elements.
        const uint32_t chan_type = ignore ? record.chan_type | CHAN_IGNORE : record.chan_type & ~CHAN_IGNORE;
        changed |= chan_type != record.chan_type;
        record.chan_type = chan_type;
    }
    return changed;
}

void patch_mark_ignored_all()
{
    // The host hears only of heads whose marks changed.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0 && patch_mark_ignored(int(record->index)))
            host_heads_changed(int(record->index), record->personality->channel_count);
}

// ---- Elements programmed apart ----

int head_set_independent(int index, int flag)
{
    const HeadRecord *head = head_patched_record(index);
    if (!head)
        return 0;
    const int first = index - head->head_offset;
    const Records records = head_records(first);
    bool set = false;
    for (HeadRecord &record : records) {
        if (!record.element)
            continue;
        if (flag) {
            // Remembers whether a channel is newly set apart. Repeating the call with flag 1 then
            // doesn't spread the elements again.
            set |= !(record.chan_type & CHAN_INDEPENDENT);
            // Clearing passes over channels with CHAN_NO_SELECT, so these stay apart whatever the
            // flag says.
            record.chan_type |= CHAN_INDEPENDENT;
        } else if (!(record.chan_type & CHAN_NO_SELECT)) {
            record.chan_type &= ~CHAN_INDEPENDENT;
        }
        sync_mark_head_changed(int(record.index));
    }
    // Without the right to edit, the flags are changed and marked for sync, but links, host and
    // spreading are left alone. The result is still 1.
    if (!sync_may_edit())
        return 1;
    // Must follow the flag changes, because CHAN_INDEPENDENT decides which channels follow element
    // 1.
    head_link_channels(first);
    host_heads_changed(first, int(records.size()));
    if (set)
        head_spread_elements_all(first);
    return 1;
}

int patch_resend_head(int index, int flag)
{
    // Forwards the whole command when this side may not edit, and changes nothing here.
    if (!sync_may_edit())
        return comms_forward_command(1, 0, PATCH_COMMAND_INDEPENDENT, index, flag, 0, 0, 0, 0, nullptr,
                                     nullptr, 0);
    const HeadRecord *head = head_patched_record(index);
    if (!head)
        return 0;
    head_set_independent(index, flag);
    for (const HeadRecord &record : head_records(index - head->head_offset)) {
        // One linked channel is enough, because head_set_independent covers the whole head that
        // holds it.
        if (record.element && record.vdim_channel) {
            head_set_independent(int(record.vdim_channel), flag);
            break;
        }
    }
    return 1;
}
