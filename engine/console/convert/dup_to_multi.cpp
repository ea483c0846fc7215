/*
 * Turns a DUP personality into a multi-element one by measuring the repeated run of channels and
 * cutting the personality down to what isn't repetition. The layout is checked before anything
 * changes. If the fixture has channels of its own, a copy is cut to one cell, saved and linked as
 * the element personality, and only then is the fixture cut to its own channels. If it has none,
 * it is cut to one cell and marked as repeating. Both cuts use the same routine, which keeps
 * ranges, palettes and macros in step with the channels.
 */
#include "engine/console/convert/convert.h"

#include "engine/console/convert/cell_options.h"
#include "engine/foundation/files/paths.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/edit/references.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr char heads_are_patched[] = "Unable to convert - patched heads";

// ---- Finding the cells ----

struct CellLayout {
    int first = 0;  // channel of element 1
    int period = 0; // channels of an element
    int elements = 0;
    int own = 0; // channels outside the elements, all before or all behind them
};

// Only the attribute and these three type bits have to agree. Defaults, names and ranges may
// differ between cells; the result then takes those of element 1.
bool same_function(const PersonChannel &a, const PersonChannel &b)
{
    return a.attribute == b.attribute && !((a.type ^ b.type) & (CHAN_16BIT | CHAN_16LO | CHAN_24BIT));
}

// Why the channels aren't one cell repeated; null when they are.
const char *find_layout(std::span<const PersonChannel> channels, CellLayout &layout)
{
    const auto first = std::find_if(channels.begin(), channels.end(), [](auto &c) { return c.element != 0; });
    if (first == channels.end())
        return "Can't convert to multi head - no dup elements";
    if (first->element != 1)
        return "Can't convert to multi head - incorrect dup elements";
    layout.own = layout.first = int(first - channels.begin());
    // The period is the length of the first run of element 1. With the elements 0 0 1 1 1 2 2 2
    // this gives first 2 and period 3, and the loop below ends with own 2 and elements 2.
    layout.period = int(std::find_if(first, channels.end(), [](auto &c) { return c.element != 1; }) - first);
    for (auto channel = first; channel != channels.end(); ++channel) {
        const bool in_element = channel->element != 0;
        // own rises above first once a channel without an element is met behind the cells. A cell
        // channel after that is refused, and so is a trailing own channel when there are some in
        // front, because own channels may stand on one side only.
        if (in_element ? layout.own > layout.first : layout.first > 0)
            return "Can't convert to multi head - non dup element after main";
        if (channel->element > 1 && !same_function(*channel, first[(channel - first) % layout.period]))
            return "Can't convert to multi head - dup elements mismatch";
        layout.own += !in_element;
        layout.elements = std::max<int>(layout.elements, channel->element);
    }
    const int in_elements = int(channels.size()) - layout.own;
    // The division drops a remainder, so that is tested separately: 7 cell channels with period 3
    // and highest element 2 pass here, as 7 / 3 = 2, but leave one channel over.
    if (in_elements / layout.period != layout.elements)
        return "Can't convert to multi head - wrong number of repeated heads";
    return in_elements % layout.period ? "Can't convert to multi head - repeated head chans left over"
                                       : nullptr;
}

// ---- Cutting a personality down to a run of its channels ----

struct ChannelRun {
    int first;
    int count;

    // The unsigned subtraction tests both ends at once. For first 4 and count 3, channel 5 gives 1
    // and is held, while channel 2 wraps round to a huge number and is not.
    bool holds(uint32_t channel) const { return channel - uint32_t(first) < uint32_t(count); }
};

void drop_ranges_outside(Personality &personality, ChannelRun run)
{
    // Goes from the end, so that a deletion can't shift a range that is still to be looked at.
    for (int i = personality.range_count - 1; i >= 0; --i) {
        // A range goes with its own channel. If only the linked channel is cut away the range
        // stays, but without the link, which would point at a channel that is gone.
        PersonRange &range = personality.ranges[i];
        if (!run.holds(range.channel))
            pers_delete_range(&personality, i);
        else if (!run.holds(range.linked_channel))
            range.flags &= ~PERSON_RANGE_LINKED;
    }
}

// A palette belongs where its first entry is.
void drop_presets_outside(Personality &personality, ChannelRun run)
{
    for (Preset *preset = personality.presets, *next; preset; preset = next) {
        next = preset->next;
        // A palette without entries has no first channel to judge by, so it stays.
        if (preset->count && !run.holds(preset->entries[0].channel)) {
            pers_delete_preset(&personality, preset);
            continue;
        }
        const PresetEntry *end = std::remove_if(preset->entries, preset->entries + preset->count,
                                                [&](const PresetEntry &e) { return !run.holds(e.channel); });
        preset->count = uint16_t(end - preset->entries);
    }
}

void drop_macros_outside(Personality &personality, ChannelRun run)
{
    for (PersonMacro *macro = personality.macros, *next; macro; macro = next) {
        next = macro->next;
        // A macro is kept whole or not at all: the first channel_count bytes of its data are
        // channel numbers, and one of them outside the run drops it.
        if (!std::all_of(macro->data, macro->data + macro->channel_count,
                         [&](uint8_t c) { return run.holds(c); }))
            pers_delete_macro(&personality, macro);
    }
}

// The order matters. The tables are thinned out while they still use the old numbers, then what is
// left is renumbered, then the channels move to the front, and the count is cut last, when nothing
// behind it is needed. For a run from 6 with 2 channels, channel 7 becomes 1.
void keep_only(Personality &personality, ChannelRun run)
{
    drop_ranges_outside(personality, run);
    drop_presets_outside(personality, run);
    drop_macros_outside(personality, run);
    pers_renumber_channels(&personality, [&](uint32_t channel) { return channel - uint32_t(run.first); });
    for (int i = 0; i < run.count; ++i) {
        personality.channels[i] = personality.channels[run.first + i];
        personality.channels[i].element = 0;
    }
    pers_set_channel_count(&personality, run.count);
}

// ---- The element personality ----

// Loads a new personality for the elements. It has all channels of the fixture at first.
Personality *add_element(Personality &fixture, const char *&why)
{
    // The mode is cut first. Otherwise a long one would lose its ending, and the element would replace the
    // fixture's own file.
    const QByteArray mode = QByteArray(fixture.mode).left(PERSON_TEXT_SIZE - 4) + "-ex";
    const QByteArray stem = FixtureStem(fixture.manufacturer, fixture.short_name, mode).text();
    const PersonKeeper keeper(&fixture);
    Personality *earlier = pers_find_by_stem(stem);
    // An element personality loaded earlier under the same stem has to go first. If it can't be
    // unloaded, the conversion stops before the fixture is touched.
    if (earlier && !pers_unload(earlier, true)) {
        why = heads_are_patched;
        return nullptr;
    }
    uint16_t id = uint16_t(pers_next_free_id());
    Personality *element;
    if (!pers_add(stem, &id, fixture.channel_count, id <= PERSON_MAX_ID, &element, false)) {
        why = "Can't convert to multi head - no room for the element personality";
        return nullptr;
    }
    headidx_set_text(element->manufacturer, fixture.manufacturer);
    headidx_set_text(element->short_name, fixture.short_name);
    headidx_set_text(element->mode, mode);
    take_colour_options(*element, fixture);
    // Channels, ranges and palettes are copied with the fixture's numbers, so that they fit each
    // other until keep_only renumbers them together.
    std::copy_n(fixture.channels, fixture.channel_count, element->channels);
    for (int i = 0; i < fixture.range_count && pers_insert_range(element, i); ++i)
        element->ranges[i] = fixture.ranges[i];
    for (const Preset *preset = fixture.presets; preset; preset = preset->next)
        pers_append_preset(element, preset);
    return element;
}

bool save_element(Personality *element)
{
    char path[PATH_FIELD_SIZE];
    if (!pers_hed_path(pers_hed_file_name(element), path, sizeof path) || !pers_save_file(path, element))
        return false;
    // Tested before the flags are cleared below; the other way round the index would never be
    // refreshed.
    if (head_editor_flags & HEAD_EDITOR_OPEN)
        headidx_refresh_file(path);
    head_editor_flags = 0;
    constexpr uint16_t refresh_heads = 0x1;
    engine_refresh_flags |= refresh_heads;
    return true;
}

// The fixture stays as it is until its element is on the disk: without that file it couldn't be patched
// again.
bool split_off_element(Personality &fixture, const CellLayout &layout, const char *&why)
{
    Personality *element = add_element(fixture, why);
    if (!element)
        return false;
    keep_only(*element, {layout.first, layout.period});
    if (!save_element(element)) {
        pers_unload(element, true);
        why = "Can't convert to multi head - element personality not saved";
        return false;
    }
    // The pointer and the names are set together, and only after the file was saved, so a refused
    // fixture holds no half-made link.
    fixture.element_person = element;
    headidx_set_text(fixture.element_stem, element->file_stem);
    headidx_set_text(fixture.element_manufacturer, element->manufacturer);
    headidx_set_text(fixture.element_short_name, element->short_name);
    headidx_set_text(fixture.element_mode, element->mode);
    return true;
}

} // namespace

int pers_dup_to_multi(Personality *personality, const char **reason)
{
    const char *unused;
    // Without a place for the reason the text goes to a local pointer, so the code below can set
    // and test it in either case.
    const char *&why = reason ? *reason : unused;
    CellLayout layout;
    if (!personality || !(personality->options & HEAD_OPTIONS_DUP))
        why = "Personality not a duplicated head";
    else if (personality->use_count)
        why = heads_are_patched;
    else
        why = find_layout({personality->channels, personality->channel_count}, layout);
    if (why || (layout.own && !split_off_element(*personality, layout, why)))
        return 0;

    // No step below reports a failure, so the fixture's channels and options are changed only from
    // here on.
    personality->element_channels = uint16_t(layout.period);
    personality->element_count = uint16_t(layout.elements);
    personality->options &= ~HEAD_OPTIONS_DUP;
    if (!layout.own) {
        personality->options |= HEAD_OPTIONS_REPEAT;
        keep_only(*personality, {0, layout.period});
    } else {
        personality->options |= layout.first ? HEAD_OPTIONS_AFTER : HEAD_OPTIONS_BEFORE;
        // Own channels in front start at 0. When they stand behind, 2 of 8 for example, the run
        // starts at 8 - 2 = 6.
        keep_only(*personality, {layout.first ? 0 : personality->channel_count - layout.own, layout.own});
    }
    return 1;
}
