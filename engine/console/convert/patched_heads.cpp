/*
 * Joins the patched heads of a personality whose parts were heads of their own and become one run
 * of channels. The start and the main part of each head are noted while the old form still holds,
 * and a separate test tells whether further addresses allow the joining. The change itself goes in
 * passes: the records of all heads, then the groups, then virtual dimmers and links. A map from
 * the old parts to the joined heads carries what the groups need, and is filled for a head before
 * its records are overwritten.
 */
#include "engine/console/convert/patched_heads.h"

#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/cues/programming.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/programmer.h"

#include <cstring>
#include <map>
#include <set>
#include <utility>

namespace
{

using HeadRecords = std::span<HeadRecord>;

// Turns a run of records into one head, with number, name and label from the main part. Records 40
// to 47 with parts at 40 and 43 all get the start 40, and offsets 0 to 7.
void join_parts(HeadRecords records, int main_part, Personality *personality)
{
    const HeadRecord main = head_table[main_part]; // a copy, because it is one of the records
    constexpr uint32_t marks_of_parts =
        CHAN_MULTI_HEAD | CHAN_MULTI_FIRST | CHAN_MULTI_MAIN | CHAN_INDEPENDENT | CHAN_NO_SELECT;
    for (HeadRecord &record : records) {
        record.personality = personality;
        record.head_start = records[0].index;
        record.head_offset = uint16_t(record.index - record.head_start);
        record.head_number = main.head_number;
        memcpy(record.name, main.name, sizeof record.name);
        memcpy(record.label, main.label, sizeof record.label);
        record.element = head_person_channel(record).element;
        if (record.head_offset) // further addresses of the first channel repeat the whole head
            std::fill(std::begin(record.extra_address), std::end(record.extra_address), 0);
        // The old marks go first, so that afterwards only channels of element 2 and up are
        // independent, not those of element 1 or the fixture's own.
        record.chan_type &= ~marks_of_parts;
        if (record.element > 1)
            record.chan_type |= CHAN_INDEPENDENT;
        sync_mark_head_changed(int(record.index));
    }
}

// ---- Groups ----

struct Part {
    uint32_t head; // the first channel of the joined head
    uint16_t element;
    int parts_of_head;
};
using Parts = std::map<uint32_t, Part>; // by first channel

// Reads offset 0 as the start of a part, which holds only until join_parts numbers the offsets
// through. A head at 40 with 2 own channels and two cells of 3 has parts at 40, 42 and 45, with
// the elements 0, 1 and 2.
void collect_parts(HeadRecords records, const Personality &personality, Parts &parts)
{
    const auto is_part = [](const HeadRecord &record) { return record.head_offset == 0; };
    const int count = int(std::count_if(records.begin(), records.end(), is_part));
    for (const HeadRecord &record : records)
        if (is_part(record)) {
            const uint16_t element = personality.channels[record.index - records[0].index].element;
            parts[record.index] = {records[0].index, element, count};
        }
}

// The elements that a group lists of each of its heads; none when it means whole heads.
std::set<uint16_t> listed_elements(const Group &group, const Parts &parts)
{
    std::map<uint32_t, std::set<uint16_t>> listed;
    for (const uint32_t head : group_heads(&group)) {
        const auto part = parts.find(head);
        // A head that isn't being joined, or a main part with channels of its own, means that the
        // group can't be put as a choice of elements.
        if (part == parts.end() || !part->second.element)
            return {};
        std::set<uint16_t> &elements = listed[part->second.head];
        elements.insert(part->second.element);
        // Listing all parts means the whole head: elements 1 to 4 of a repeating head with 4 parts
        // need no selection.
        if (int(elements.size()) == part->second.parts_of_head)
            return {};
    }
    const bool has_choice =
        group.element_selection_count || group.element_count || group.flags & GROUP_TYPE_FILTER;
    // A group holds one selection for all its heads, so it is made only if the same elements are
    // listed of each.
    const auto same = [&](const auto &head) { return head.second == listed.begin()->second; };
    return !listed.empty() && !has_choice && std::all_of(listed.begin(), listed.end(), same)
               ? listed.begin()->second
               : std::set<uint16_t>();
}

void join_parts_in_group(Group &group, const Parts &parts)
{
    // A joined head is named once, at the place of its first listed part. Other heads keep their
    // order.
    std::vector<uint32_t> heads;
    bool changed = false;
    for (const uint32_t head : group_heads(&group)) {
        const auto part = parts.find(head);
        changed |= part != parts.end();
        if (part == parts.end())
            heads.push_back(head);
        else if (std::find(heads.begin(), heads.end(), part->second.head) == heads.end())
            heads.push_back(part->second.head);
    }
    if (!changed)
        return;
    // Has to read the group before its heads are replaced below, because the map is keyed by the
    // old first channels.
    if (const std::set<uint16_t> elements = listed_elements(group, parts); !elements.empty()) {
        // Indexed by element number, with places counted from 1 and 0 for elements not chosen.
        // Elements 2 and 5 give six entries, with 1 at index 2 and 2 at index 5.
        std::vector<uint32_t> order(*elements.rbegin() + 1u);
        uint32_t place = 0;
        for (const uint16_t element : elements)
            order[element] = ++place;
        group_set_element_selection(group, order);
    }
    // The new list fits in the old place, as each old head adds one entry at most.
    std::copy(heads.begin(), heads.end(), group.heads);
    group.head_count = uint32_t(heads.size());
    sync_group_changed(&group);
}

// ---- Virtual dimmers ----

void hand_over_dimmer(const HeadRecord &old_dimmer, int new_dimmer)
{
    const int index = int(old_dimmer.index);
    channel_renumber_everywhere(index, new_dimmer);
    if (old_dimmer.state & STATE_IN_PROGRAMMER)
        prog_put_value(new_dimmer, old_dimmer.prog_level, old_dimmer.prog_palette, 0, 0, 0);
    // The new dimmer starts from the present output of the old one, so the level goes on without a
    // jump.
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
    // Keeps the old links by position and clears them in the records, so that a link found there
    // later is a new one.
    for (HeadRecord &record : records)
        old_dimmers.push_back(std::exchange(record.vdim_channel, 0));
    if (!patch_add_vdim(start, 0))
        return;
    for (size_t i = 0; i < records.size(); ++i) {
        const HeadRecord *old_dimmer = head_patched_record(old_dimmers[i]);
        if (old_dimmer && records[i].vdim_channel)
            hand_over_dimmer(*old_dimmer, int(records[i].vdim_channel));
    }
    // The old dimmers go only after all hand-overs, which still read their records.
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
        // Parts of one head that follow each other give one entry, and the first of them is the
        // main part. Parts with the element personality were passed over above, so main lies
        // behind start when the elements stand in front.
        if (heads.empty() || heads.back().start != start)
            heads.push_back({start, int(record->index)});
    }
    return heads;
}

bool multi_heads_repeat_whole(const std::vector<MultiHead> &heads)
{
    return std::all_of(heads.begin(), heads.end(), [](const MultiHead &head) {
        const HeadRecords records = head_all_records(head.start);
        // Works out where the whole head would start for each further address of a part. A part 3
        // channels in, with a further address 103, gives 100. Being sets, the results don't depend
        // on order or repeated addresses.
        const auto repeats = [&](const HeadRecord &part) {
            std::set<int64_t> starts;
            for (const uint32_t address : part.extra_address)
                if (address)
                    starts.insert(int64_t(address) - (part.index - records[0].index));
            return starts;
        };
        return std::all_of(records.begin(), records.end(), [&](const HeadRecord &record) {
            return record.head_offset || repeats(record) == repeats(records[0]);
        });
    });
}

void multi_heads_make_dup(Personality *personality, const std::vector<MultiHead> &heads)
{
    if (heads.empty())
        return;
    sync_personality_changed(personality);
    Parts parts;
    for (const MultiHead &head : heads) {
        // A damaged show can hold a head with parts missing.
        size_t count = 0;
        // Stops at the first gap, so that only an unbroken run of patched records is joined.
        while (count < personality->channel_count && head_patched_record(head.start + int(count)))
            ++count;
        const HeadRecords records(&head_table[head.start], count);
        collect_parts(records, *personality, parts);
        join_parts(records, head.main, personality);
        items_set_head_index(uint32_t(head.main), uint32_t(head.start));
    }
    // Waits until the map holds the parts of all heads, because one group can list parts of
    // several.
    for (Group *group : group_table)
        if (group)
            join_parts_in_group(*group, parts);
    for (const MultiHead &head : heads) {
        replace_dimmers(head_records(head.start));
        head_link_channels(head.start);
        host_heads_changed(head.start, personality->channel_count);
    }
    // These cover the whole patch, so they run once, after the last head.
    rebuildDmxMap();
    patch_refresh_links();
    pers_recount_use();
}
