/*
 * Carries chosen parts of one personality over to the library files of the same fixture's other
 * modes, and opens a file for the head editor with new library flags. pers_copy_palettes_ranges
 * duplicates its source, finds the other modes in the index, then opens, changes, saves and frees
 * them one by one. Channel numbers differ between modes, so ranges and palettes are moved by
 * looking for a twin: the channel in the target that does the same job. Ranges need an exact twin,
 * palettes accept a near one.
 */
#include "engine/console/repair/mode_tools.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"

#include <algorithm>
#include <set>
#include <strings.h>

namespace
{

constexpr int most_copied_ranges = 9999;
constexpr int most_copied_palettes = 999;
constexpr int no_channel = -1;

void copy_physical(const Personality &from, Personality &to)
{
    using P = Personality;
    for (const auto field : {&P::max_pan, &P::max_tilt, &P::framing_type, &P::esta_id, &P::rdm_model})
        to.*field = from.*field;
    for (const auto field : {&P::rotation_slow, &P::rotation_fast, &P::zoom_min, &P::zoom_max,
                             &P::strobe_slow, &P::strobe_fast, &P::pan_speed, &P::tilt_speed,
                             &P::blade_travel, &P::blade_max_angle, &P::rotation_range, &P::framing_spare})
        to.*field = from.*field;
    to.blade_angle_reverse = from.blade_angle_reverse;
    to.rotation_reverse = from.rotation_reverse;
    // Only the two inversion bits are taken over; the target's other options2 bits stay as they
    // are.
    constexpr uint32_t inversions = HEAD_OPTIONS2_INV_PAN | HEAD_OPTIONS2_INV_TILT;
    to.options2 = (to.options2 & ~inversions) | (from.options2 & inversions);
    memcpy(to.uuid, from.uuid, sizeof to.uuid);
    to.body = from.body;
}

// ---- The same channel in another mode ----

uint32_t channel_width(const PersonChannel &channel)
{
    return channel.type & (CHAN_16BIT | CHAN_16LO | CHAN_24BIT);
}

// Gives the first channel of `to` with the same attribute that also passes `fits`, or no_channel.
// A channel number beyond the source's count finds nothing, so bad numbers in a file aren't used
// as an index.
template <typename Fits>
int find_twin(const Personality &from, uint32_t channel, const Personality &to, Fits fits)
{
    for (int i = 0; channel < from.channel_count && i < to.channel_count; ++i)
        if (to.channels[i].attribute == from.channels[channel].attribute &&
            fits(to.channels[i], from.channels[channel]))
            return i;
    return no_channel;
}

// The cell and the width must both agree, so a coarse channel is never matched with a fine one.
int exact_twin(const Personality &from, uint32_t channel, const Personality &to)
{
    return find_twin(from, channel, to, [](const PersonChannel &a, const PersonChannel &b) {
        return a.element == b.element && channel_width(a) == channel_width(b);
    });
}

// A value of 8 bits suits the coarse channel of 16, and a fixture without cells suits the first cell.
int near_twin(const Personality &from, uint32_t channel, const Personality &to)
{
    const bool both_numbered = from.options & to.options & HEAD_OPTIONS_DUP;
    return find_twin(from, channel, to, [=](const PersonChannel &a, const PersonChannel &b) {
        // Joining the widths gives CHAN_16BIT alone when one side has no width bit and the other
        // is coarse, so 24-bit and fine channels still need their equal. Unless both fixtures
        // number their cells, elements 0 and 1 also count as the same, because the larger of them
        // is 1.
        return (channel_width(a) == channel_width(b) ||
                (channel_width(a) | channel_width(b)) == CHAN_16BIT) &&
               (a.element == b.element || (!both_numbered && std::max(a.element, b.element) == 1));
    });
}

// ---- Ranges and palettes ----

void copy_ranges(const Personality &from, Personality &to, int first, int last)
{
    std::vector<PersonRange> copies;
    std::set<int> channels;
    // `first` and `last` are both included and are cut to the ranges that exist, so 0 and a very
    // large number mean all.
    for (int i = std::max(first, 0); i <= last && i < from.range_count; ++i) {
        PersonRange range = from.ranges[i];
        const int channel = exact_twin(from, range.channel, to);
        if (channel == no_channel)
            continue;
        range.channel = uint16_t(channel);
        if (range.flags & PERSON_RANGE_LINKED) {
            const int link = exact_twin(from, range.linked_channel, to);
            // A range whose linked channel has no twin is still copied, but loses its link; 0
            // merely fills the unused field.
            range.linked_channel = uint16_t(std::max(link, 0));
            if (link == no_channel)
                range.flags &= ~PERSON_RANGE_LINKED;
        }
        copies.push_back(range);
        channels.insert(channel);
    }
    // Counting down keeps the remaining indexes right while entries are deleted. `channels` holds
    // first twins, so each old range is looked up by the first twin of its channel within `to`;
    // comparing the channel itself would miss the ranges of a repeated channel.
    for (int i = to.range_count - 1; i >= 0; --i)
        if (channels.contains(exact_twin(to, to.ranges[i].channel, to)))
            pers_delete_range(&to, i);
    // Each copy is inserted at the end and written to the last place; the sort afterwards restores
    // the order. A copy for which no place could be made is left out.
    for (const PersonRange &range : copies)
        if (pers_insert_range(&to, to.range_count))
            to.ranges[to.range_count - 1] = range;
    pers_sort_ranges(&to);
}

// Overwrites the target's palette of the same name, ignoring case, or adds one. A palette without
// a name matches none and is always added.
void copy_palette(const Personality &from, const Preset &source, Personality &to)
{
    Preset *place = to.presets;
    while (place && (!*source.name || strcasecmp(place->name, source.name)))
        place = place->next;
    Preset *copy = pers_replace_preset(&to, &source, place ? place : pers_add_preset(&to, nullptr, 0));
    if (!copy)
        return;
    // The entries are written again from the start with the target's channel numbers. At most
    // source.count are kept: of 5 entries with 3 twins, 3 remain.
    copy->count = 0;
    for (const PresetEntry &entry : std::span(source.entries, source.count))
        if (const int channel = near_twin(from, entry.channel, to); channel != no_channel)
            copy->entries[copy->count++] = {uint32_t(channel), entry.value};
    // A palette that controls nothing in this mode isn't kept, even if it took the place of an
    // older one.
    if (!copy->count)
        pers_delete_preset(&to, copy);
}

void copy_chosen(const Personality &from, Personality &to, uint32_t what, int first, int last)
{
    if (what & MODE_COPY_PHYSICAL)
        copy_physical(from, to);
    if (what & MODE_COPY_LIBRARY_FLAGS)
        to.library_flags = from.library_flags;
    if (what & MODE_COPY_RANGES)
        copy_ranges(from, to, first, last);
    for (int i = std::max(first, 0); (what & MODE_COPY_PALETTES) && i <= last && i < from.preset_count; ++i)
        copy_palette(from, *pers_preset_at(&from, i), to);
    // The records are copied only once the target has room for them, and the matrix is then
    // derived from the new elements.
    if ((what & MODE_COPY_ELEMENTS) && pers_set_element_records(&to, from.element_record_count)) {
        std::copy_n(from.elements, from.element_record_count, to.elements);
        to.matrix_layout = from.matrix_layout;
        pers_matrix_from_elements(&to);
    }
    if (what & MODE_COPY_EMITTERS) {
        pers_emitter_resize(&to, from.emitter_count);
        // The smaller count keeps the copy within both arrays if the resize didn't give the number
        // asked for.
        std::copy_n(from.emitters, std::min(from.emitter_count, to.emitter_count), to.emitters);
    }
}

// ---- The files ----

std::vector<QByteArray> other_mode_files(const Personality &personality)
{
    std::vector<QByteArray> paths;
    char path[PATH_FIELD_SIZE];
    // The same manufacturer and name with another mode, ignoring case. The paths are gathered
    // before any file is saved, so the saving doesn't happen while the index is being walked.
    for (const HeadIndexEntry &entry : headidx_entries())
        if (!strcasecmp(entry.manufacturer, personality.manufacturer) &&
            !strcasecmp(entry.name, personality.short_name) && strcasecmp(entry.mode, personality.mode) &&
            headidx_entry_path(&entry, path, sizeof path))
            paths.push_back(path);
    return paths;
}

int copy_to_files(const Personality &from, uint32_t what, int first, int last)
{
    int saved = 0;
    for (const QByteArray &path : other_mode_files(from)) {
        // The file itself: the show may have loaded another state of it.
        const std::unique_ptr<Personality, decltype(&pers_free_fresh)> to(pers_open_file_quiet(path),
                                                                          pers_free_fresh);
        if (!to)
            continue;
        if ((what & MODE_COPY_RANGES) && std::max(from.range_count, to->range_count) > most_copied_ranges)
            return 0;
        // The larger of the two counts decides, and a mode over the limit is passed over.
        if ((what & MODE_COPY_PALETTES) &&
            std::max(from.preset_count, to->preset_count) > most_copied_palettes)
            continue;
        copy_chosen(from, *to, what, first, last);
        saved += pers_save_file(path, to.get()) != 0;
    }
    return saved;
}

} // namespace

int pers_copy_palettes_ranges(const Personality *personality, uint32_t what, int first, int last)
{
    // The duplicate is released with free_person, the opened files with pers_free_fresh; the two
    // aren't mixed. Without a duplicate nothing is copied and the result is 0.
    const std::unique_ptr<Personality, decltype(&free_person)> source(pers_duplicate(personality),
                                                                      free_person);
    return source ? copy_to_files(*source, what, first, last) : 0;
}

Personality *pers_edit_load(const char *path, uint32_t library_flags)
{
    Personality *personality = head_editor_load(path);
    if (!personality)
        return nullptr;
    // Set before the save, so that the file at head_editor_path gets the new flags.
    personality->library_flags = library_flags;
    if (!pers_save_file(head_editor_path, personality))
        return nullptr;
    headidx_refresh_file(head_editor_path);
    head_editor_flags &= ~HEAD_EDITOR_OPEN;
    // Cleared after the save, so this changes the personality in memory and not the file just
    // written.
    personality->options &= ~(HEAD_OPTIONS_ORIG | HEAD_OPTIONS_LIB);
    return personality;
}
