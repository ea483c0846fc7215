/*
 * Gives lamps that mix colours a head of intensities and keeps the two tied while heads move, go
 * or are replaced. A tie has two ends: vdim_channel in the colour's record holds the dimmer's
 * channel, and mirror_of in the dimmer's record holds the colour's. addVirtualDimmer checks a
 * lamp, places the dimmer and links it. Lamps that wait for a dimmer of the user's are collected
 * in expecting_lamps; vdims_complete empties that list after a rebuild and serves those that were
 * left without one.
 */
#include <cstdio>
#include <cstring>
#include <utility>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/links.h"
#include "engine/patch/part_intensities.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"

// A virtual dimmer is a head of intensities without DMX output. It carries the number of the fixture whose
// colours it drives; rebuildDmxMap keeps the links.

int patch_end_hint;

namespace
{

// The main channels of lamps that count on a dimmer of the user's. The next rebuild ties the two, unless
// other heads have come to share their number.
std::vector<int> expecting_lamps;

Personality *load_by_stem(const char *stem)
{
    char path[160];
    return pers_locate_hed_file(stem, path, sizeof path) ? pers_load_file(path) : nullptr;
}

// Why the head can't take a virtual dimmer; null when it can.
const char *refusal(std::span<const HeadRecord> head, const PartIntensities &parts, bool inner_elements)
{
    // This covers all channels of the head, so one link left over is enough to refuse it. Code
    // that wants a new dimmer for a lamp has to clear the old links first.
    if (std::any_of(head.begin(), head.end(),
                    [](const HeadRecord &record) { return record.vdim_channel != 0; }))
        return "Head already has a virtual dimmer!";
    if (!parts.any_intensity())
        return nullptr;
    if (!inner_elements)
        return "Head already has intensity channel";
    if (!parts.element_colours())
        return "Head has intensity channel and no RGB elements";
    return parts.dimmable_elements() ? nullptr : "Head has intensity and RGB elements inside";
}

// The head that had a number at the last rebuild, unless it has left it.
const HeadRecord *head_of_number(uint32_t number)
{
    // The index may be older than the latest edits, so the head found must still carry the number.
    // The same test turns down a number that was cut to HEAD_NUMBER_MAX.
    const HeadRecord *head =
        head_patched_record(head_number_index[std::min<uint32_t>(number, HEAD_NUMBER_MAX)]);
    return head && head->head_offset == 0 && head->head_number == number ? head : nullptr;
}

// A dimmer that waits under the number of a fixture. The next rebuild links the two.
bool dimmer_waits(const HeadRecord &fixture)
{
    const HeadRecord *head = head_of_number(fixture.head_number);
    return !(fixture.chan_type & CHAN_MULTI_HEAD) && head && !(head->state & STATE_SHARED_NUMBER) &&
           person_is_dimmer(*head->personality);
}

// Places the dimmer in free slots from `from` on. Gives its first channel.
int place_dimmer(Personality *dimmer, int from, int head_number, const char *name, bool independent)
{
    // The run is searched for the whole dimmer, as its channels have to be adjacent.
    const int start = patch_find_free_run(dimmer->channel_count, from);
    if (!start) {
        cmd_report("No free chans for vdim", 1);
        return 0;
    }
    // The last argument keeps the dimmer off the stage.
    if (!patch_special_head(start, head_number, dimmer, 1))
        return 0;
    const auto records = head_records(start);
    for (HeadRecord &record : records) {
        record.chan_type |= CHAN_UNPATCHED;
        if (independent)
            record.chan_type |= CHAN_INDEPENDENT;
        // Without a name the dimmer keeps the one that placing gave it.
        if (name)
            snprintf(record.name, sizeof record.name, "%s", name);
    }
    // This comes after the loop, when all the records carry their flags.
    if (independent)
        head_link_channels(start);
    host_heads_changed(start, int(records.size()));
    return start;
}

// Only the main attribute of a part passes, and no fine channel, so a part gets one dimmer channel
// rather than one for each of its colours.
bool is_dimmed_colour(const HeadRecord &record, const PartIntensities &parts)
{
    return record.personality && !chan_is_fine(record.chan_type) &&
           record.attribute == head_part_main_attribute(&record) && parts.takes_dimmer(record);
}

// Both ends are set together, as later edits find the lamp from the dimmer and the dimmer from the
// lamp. When several colours share a dimmer channel, mirror_of names the one linked last.
void link_colour(HeadRecord &colour, int dimmer)
{
    colour.vdim_channel = uint32_t(dimmer);
    head_table[dimmer].mirror_of = int(colour.index);
}

// Adds a single dimmer head, whose channels drive the elements in turn.
int add_element_dimmer(std::span<HeadRecord> head, const PartIntensities &parts, Personality *dimmer,
                       bool independent)
{
    // With patch_end_hint at 200 and the head at 101 the search begins at 200, so the dimmer
    // doesn't land in the range that is still being patched.
    const int from = std::max(patch_end_hint, int(head[0].index));
    const int start = place_dimmer(dimmer, from, int(head[0].head_number), nullptr, independent);
    if (!start)
        return 0;
    int next = 0;
    // The first colour gets the dimmer's first channel, the second the next. Colours beyond the
    // dimmer's last channel stay without a link.
    for (HeadRecord &record : head)
        if (next < dimmer->channel_count && is_dimmed_colour(record, parts)) {
            head_table[start + next].part_type = uint16_t(head_channel_part_type(int(record.index)));
            link_colour(record, start + next++);
        }
    return 1;
}

// A generic dimmer for each part of the head that mixes colours.
int add_plain_dimmers(std::span<HeadRecord> head, const PartIntensities &parts, bool only_one,
                      bool independent)
{
    Personality *dimmer = load_by_stem("Generic_Dimmer");
    if (!dimmer)
        return 0;
    int from = std::max(patch_end_hint, int(head[0].index));
    int added = 0;
    for (HeadRecord &record : head) {
        if (!is_dimmed_colour(record, parts))
            continue;
        // The next search starts from the dimmer just placed, so the dimmers follow in the order
        // of the parts.
        from = place_dimmer(dimmer, from, int(record.head_number), "VDIM", independent);
        if (!from)
            return 0;
        link_colour(record, from);
        ++added;
        if (only_one)
            break;
    }
    return added;
}

} // namespace

Personality *vdim_personality_name(int elements)
{
    // Takes the smallest dimmer that is large enough: for 5 elements, with files for 4 and 8, the
    // stems for 5, 6 and 7 are passed over and the one for 8 is loaded. A file that doesn't load
    // makes the search go on to larger ones.
    for (int n = std::max(elements, 1); n <= 512; ++n) {
        char stem[40];
        snprintf(stem, sizeof stem, "generic_vdim_%iele", n);
        if (!headidx_find_by_file(stem))
            continue;
        if (Personality *personality = load_by_stem(stem))
            return personality;
    }
    return nullptr;
}

// Takes only the main channel of a head. A result of 1 doesn't prove that a dimmer was placed: the
// lamp may just have been put down to wait for one.
int addVirtualDimmer(int index)
{
    HeadRecord *main = head_patched_record(index);
    if (!main || head_main_index(index) != index)
        return 0;
    Personality &personality = *main->personality;
    const auto head = head_all_records(index);
    const PartIntensities parts(head);
    const bool inner_elements = personality.options & HEAD_OPTIONS_DUP;
    if (const char *reason = refusal(head, parts, inner_elements)) {
        cmd_report(reason, 1);
        return 0;
    }
    // A dimmer that waits under this number is meant for this head. Not so during a morph: the new heads
    // count up from the old number, and a dimmer that they meet on the way is another lamp.
    if (!morph_in_progress && dimmer_waits(*main)) {
        expecting_lamps.push_back(index);
        vdim_links_changed = true;
        return 1;
    }

    // When the channels of a later element are independent, the dimmer's channels become so too.
    const bool independent = std::any_of(head.begin(), head.end(), [](const HeadRecord &record) {
        return record.element >= 2 && (record.chan_type & CHAN_INDEPENDENT);
    });
    Personality *element_dimmer = inner_elements ? vdim_personality_name(parts.highest_element()) : nullptr;
    // A head with inner elements for which no element dimmer is found gets a single plain dimmer.
    const int added = element_dimmer ? add_element_dimmer(head, parts, element_dimmer, independent)
                                     : add_plain_dimmers(head, parts, inner_elements, independent);
    if (!added)
        return 0;
    vdim_links_changed = true;
    head_mark_virtual_intensity(main);
    // The personality is shared, so from now on person_wants_vdim sees this option for its other
    // heads as well.
    if (element_dimmer)
        personality.options2 |= HEAD_OPTIONS2_VIRTUAL_DIM;
    return 1;
}

int patch_add_vdim(int index, int rebuild)
{
    if (!sync_may_edit())
        return comms_forward_command(1, 0, PATCH_COMMAND_ADD_VDIM, index, rebuild, 0, 0, 0, 0, cmd_line,
                                     nullptr, 0);
    const int added = addVirtualDimmer(index);
    // Without rebuild the caller has to see to it, as when patch_special_head adds dimmers.
    if (added && rebuild) {
        rebuildDmxMap();
        host_refresh_all();
        head_update_megapixel(0);
        head_notify_changes();
    }
    return added;
}

bool vdim_came_by_itself(const HeadRecord &dimmer)
{
    // The name counts for plain dimmers: one that is renamed from "VDIM" is from then on treated
    // as the user's own. Element dimmers are known by their file and may be renamed.
    return (dimmer.chan_type & CHAN_UNPATCHED) &&
           (!strcmp(dimmer.name, "VDIM") || !strncmp(dimmer.personality->file_stem, "generic_vdim_", 13));
}

void vdim_mark(std::span<HeadRecord> dimmer)
{
    // The first record decides for the whole head, so the span must not be empty.
    const uint32_t marks =
        vdim_came_by_itself(dimmer[0]) ? STATE_VDIM_RECORD | STATE_VIRTUAL : STATE_VDIM_RECORD;
    for (HeadRecord &record : dimmer)
        record.state |= marks;
}

void vdims_follow_move(int first, int new_first, int count)
{
    // The distance wraps for a move down: from 201 to 101 it is 4294967196, and adding that to
    // channel 205 gives 105 again.
    const auto distance = uint32_t(new_first - first);
    for (int &lamp : expecting_lamps)
        if (lamp >= first && lamp < first + count)
            lamp += new_first - first;
    for (const HeadRecord &moving : std::span(head_table + first, size_t(count))) {
        // A dimmer points back at one colour only. When it names another one, it is left alone
        // here.
        if (HeadRecord *dimmer = head_patched_record(moving.vdim_channel);
            dimmer && dimmer->mirror_of == int(moving.index)) {
            dimmer->mirror_of += int(distance);
            sync_mark_head_changed(int(dimmer->index));
        }
        if (!(moving.state & STATE_VDIM_RECORD))
            continue;
        // Here the dimmer itself moves, so the colours that name this channel are sent to its new
        // place.
        for (HeadRecord &colour : head_all_records(moving.mirror_of))
            if (colour.vdim_channel == moving.index)
                colour.vdim_channel += distance;
        vdim_links_changed = true;
    }
}

static void unlink_dimmer(HeadRecord &dimmer)
{
    dimmer.mirror_of = 0;
    sync_mark_head_changed(int(dimmer.index));
}

// The lamp loses the dimmer. When that was one of the user's own, nothing dims the lamp until the next
// rebuild.
static void release_lamp(const HeadRecord &dimmer)
{
    for (HeadRecord &colour : head_all_records(dimmer.mirror_of)) {
        if (colour.vdim_channel != dimmer.index)
            continue;
        colour.vdim_channel = 0;
        // A dimmer that came by itself is not replaced when it goes. The lamp may be listed once
        // for each colour; vdims_complete copes with that.
        if (!vdim_came_by_itself(dimmer))
            expecting_lamps.push_back(head_main_index(int(colour.index)));
    }
}

void vdims_let_go(std::span<HeadRecord> head)
{
    std::vector<int> own;
    for (HeadRecord &record : head) {
        // The link is cleared as it is read, so the head holds no ties by the time its dimmers are
        // unpatched.
        HeadRecord *dimmer = head_patched_record(std::exchange(record.vdim_channel, 0));
        // During a morph the dimmer stays for the head that takes over.
        if (dimmer && !morph_in_progress && vdim_came_by_itself(*dimmer))
            own.push_back(int(dimmer->index));
        if (dimmer)
            unlink_dimmer(*dimmer);
        if (record.state & STATE_VDIM_RECORD)
            release_lamp(record);
    }
    // Unpatching waits until the loop is done with the records of the head.
    for (int dimmer : own)
        patch_unpatch_head(dimmer, 1);
}

int patch_remove_vdims(int index)
{
    if (!sync_may_edit())
        return comms_forward_command(1, 0, PATCH_COMMAND_REMOVE_VDIMS, index, 0, 0, 0, 0, 0, cmd_line,
                                     nullptr, 0);
    if (!head_patched_record(index) || head_main_index(index) != index)
        return 0;
    for (HeadRecord &record : head_all_records(index)) {
        // The link goes first. A dimmer that isn't marked as one loses nothing but this link.
        HeadRecord *vdim = head_patched_record(std::exchange(record.vdim_channel, 0));
        if (!vdim || !(vdim->state & STATE_VDIM_RECORD))
            continue;
        if (vdim_came_by_itself(*vdim))
            patch_unpatch_head(int(vdim->index), 1);
        else // the user's own lamp
            unlink_dimmer(*vdim);
    }
    patch_mark_ignored(index);
    return 1;
}

// The heir gets what the show and the programmer hold for a dimmer that is about to go.
static void take_over(int dimmer, int heir)
{
    channel_copy_everywhere(dimmer, heir, 0, 0);
    undo_follow_move(dimmer, heir, 1);
    prog_hand_over_channel(dimmer, heir);
}

void vdim_make_way(int new_dimmer)
{
    // The fixture is found by the number that the new dimmer was given.
    const HeadRecord *fixture = head_of_number(head_table[new_dimmer].head_number);
    // The new dimmer is another lamp when other heads share the number, or when the fixture has an intensity.
    const bool alone = fixture && !(fixture->state & STATE_SHARED_NUMBER) &&
                       !PartIntensities(head_all_records(int(fixture->index))).any_intensity();
    const HeadRecord *dimmer = alone ? head_vdim_source(int(fixture->index)).vdim : nullptr;
    if (!dimmer || !vdim_came_by_itself(*dimmer))
        return;
    // The source may be any channel of the old dimmer, so its head is taken from head_start on.
    const auto old = head_records(int(dimmer->head_start)), heirs = head_records(new_dimmer);
    // One channel in use is enough to leave the old dimmer where it is.
    if (std::ranges::any_of(
            old, [](const HeadRecord &record) { return patch_used_in_programming(int(record.index)); }))
        return;
    vdim_mark(heirs);
    // The channels are paired in order. When a dimmer of 4 channels gives way to one of 1, only
    // the first is handed over.
    for (size_t i = 0; i < std::min(old.size(), heirs.size()); ++i)
        take_over(int(old[i].index), int(heirs[i].index));
    // The fixture is now without a dimmer and waits for the rebuild to tie it to the new one.
    if (patch_unpatch_head(int(dimmer->index), 0))
        expecting_lamps.push_back(int(fixture->index));
}

bool vdims_complete()
{
    const auto is_dimmed = [](int lamp) {
        return std::ranges::any_of(head_all_records(lamp),
                                   [](const HeadRecord &record) { return record.vdim_channel != 0; });
    };
    bool added = false;
    // The list is emptied before the loop because addVirtualDimmer may put a lamp back on it. Such
    // a lamp waits for the rebuild after this one.
    for (const int lamp : std::exchange(expecting_lamps, {})) {
        // The head may have gone since it was listed. One that is listed twice is dimmed by the
        // second time and is passed over.
        const bool is_lamp = head_patched_record(lamp) && head_main_index(lamp) == lamp;
        if (!is_lamp || is_dimmed(lamp) || !person_wants_vdim(*head_table[lamp].personality) ||
            !sync_may_edit())
            continue;
        addVirtualDimmer(lamp);
        // The lamp is looked at again, since addVirtualDimmer also gives 1 for one that merely
        // waits. Counting that would ask for another rebuild with nothing new to link.
        added |= is_dimmed(lamp);
    }
    return added;
}

// ---- When a head is replaced ----

void vdim_keep_tied(int old_head, int new_head)
{
    const auto old_records = head_all_records(old_head), head = head_all_records(new_head);
    // The first dimmer of the user's that turns up is the one that is kept.
    const auto tied = std::ranges::find_if(old_records, [](const HeadRecord &record) {
        const HeadRecord *dimmer = head_patched_record(record.vdim_channel);
        return dimmer && !vdim_came_by_itself(*dimmer);
    });
    const PartIntensities parts(head);
    const bool has_elements = head[0].chan_type & CHAN_MULTI_HEAD; // one dimmer can't serve several elements
    if (tied == old_records.end() || has_elements || parts.any_intensity())
        return;
    // The new head may have got dimmers of its own when it was placed. They go before the links
    // are set anew.
    patch_remove_vdims(new_head);
    for (HeadRecord &record : head)
        if (is_dimmed_colour(record, parts))
            link_colour(record, int(tied->vdim_channel));
    // The dimmer now points at the new head. With these links left in place, vdims_let_go would
    // untie it again when the old head goes.
    for (HeadRecord &record : old_records)
        record.vdim_channel = 0;
}

void vdim_hand_over_lamp(int old_dimmer, int new_head)
{
    // A copy, as linking and placing further down write to head_table.
    const HeadRecord dimmer = head_table[old_dimmer];
    const HeadRecord *lamp = head_patched_record(dimmer.mirror_of);
    if (!(dimmer.state & STATE_VDIM_RECORD) || !lamp || (!new_head && !person_wants_vdim(*lamp->personality)))
        return;
    std::vector<std::pair<HeadRecord *, int>> links; // colours of the lamp, and the channels that dimmed them
    // The old links are noted and cleared at once, since addVirtualDimmer refuses a lamp that
    // still has one.
    for (HeadRecord &colour : head_all_records(dimmer.mirror_of))
        if (colour.vdim_channel)
            links.emplace_back(&colour, int(std::exchange(colour.vdim_channel, 0)));
    const auto successor = head_records(new_head);
    const bool is_dimmer = !successor.empty() && person_is_dimmer(*successor[0].personality);
    if (!is_dimmer && !addVirtualDimmer(head_main_index(dimmer.mirror_of)))
        return;
    for (const auto &[colour, channel] : links) {
        if (is_dimmer) {
            // A shorter successor dims the remaining colours with its last channel. When 301 to
            // 303 give way to two channels at 401, the colours go to 401, 402 and 402.
            link_colour(*colour, new_head + std::min(channel - old_dimmer, int(successor.size()) - 1));
        } else if (const int heir = int(colour->vdim_channel)) {
            // A colour without a new link, as when the lamp only waits for a dimmer, has no heir
            // and is passed over.
            vdim_mark(head_records(int(head_table[heir].head_start)));
            take_over(channel, heir);
        }
    }
}
