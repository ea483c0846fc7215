#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/patch/head_sort.h"
#include "engine/patch/links.h"
#include "engine/patch/part_intensities.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"

// Everything that is derived from the patch. The records of a full patch fill 50 MB, so they are read twice,
// and written only where something changes. The rest walks the heads.

bool vdim_links_changed;

namespace
{

using Heads = std::vector<HeadSortEntry>;
using Links = std::vector<std::pair<uint32_t, uint32_t>>; // a colour channel and its virtual dimmer

// The heads that share one number.
struct NumberUse {
    uint32_t heads; // how many; virtual dimmers leave the count when they are linked
    // Dimmers, and fixtures without an intensity, that aren't linked yet: their count, and the last of them.
    uint32_t dimmers, dimmer;
    uint32_t fixtures, fixture;
};

bool vdim_links_pending; // virtual dimmers were linked at the last rebuild

template <typename T> void update(T &field, T value)
{
    if (field != value)
        field = value;
}

// Asks for the record some places on while this one is worked on. Records are too far apart for the processor
// to guess that it will be needed.
void fetch_ahead(const HeadRecord &record, int cache_lines)
{
    constexpr uintptr_t distance = 24 * sizeof(HeadRecord);
    const uintptr_t address = uintptr_t(&record) + distance;
    for (int line = 0; line < cache_lines; ++line)
        __builtin_prefetch(reinterpret_cast<const void *>(address + uintptr_t(line) * 64));
}

// The lists of a rebuild. They are kept for the next one, because getting fresh memory for them takes longer
// than filling them.
struct Work {
    Heads heads;                      // in DMX order
    Heads sorted;                     // in the order of the user's choice
    std::vector<HeadRecord *> strays; // records that have lost their head
    std::vector<NumberUse> numbers = std::vector<NumberUse>(HEAD_NUMBER_SLOTS);
};

void collect_heads(Work &work)
{
    work.heads.clear();
    work.strays.clear();
    for (HeadRecord *record = patched_channels; record;) {
        const auto records = head_records(int(record->index));
        if (records.empty()) {
            work.strays.push_back(record);
            record = record->next_patched;
            continue;
        }
        for (const HeadRecord &channel : records)
            fetch_ahead(channel, 1);
        update(record->head_number, std::min<uint32_t>(record->head_number, HEAD_NUMBER_MAX));
        work.heads.push_back({record->index, record->head_number, uint32_t(records.size())});
        record = records.back().next_patched;
    }
}

// True when some heads share a number.
bool count_numbers(const Heads &heads, std::vector<NumberUse> &numbers)
{
    for (const HeadSortEntry &head : heads)
        numbers[head.number] = {};
    bool shared = false;
    for (const HeadSortEntry &head : heads)
        shared |= ++numbers[head.number].heads > 1;
    return shared;
}

// The marks that every rebuild sets anew. While a head is replaced, links and shared numbers stay.
class Marks
{
public:
    explicit Marks(const std::vector<NumberUse> &numbers) : numbers(numbers) {}

    void reset(HeadRecord &record, uint32_t head_number, bool sound)
    {
        uint32_t state = record.state & ~STATE_BAD_HEAD;
        if (!sound)
            state |= STATE_BAD_HEAD;
        if (!morph_in_progress) {
            state &= ~(STATE_SHARED_NUMBER | STATE_VDIM_RECORD | STATE_VIRTUAL);
            if (numbers[head_number].heads > 1)
                state |= STATE_SHARED_NUMBER;
            if (record.vdim_channel) {
                old_links.emplace_back(record.index, record.vdim_channel);
                record.vdim_channel = 0;
            }
        }
        update(record.state, state);
    }

    Links old_links;

private:
    const std::vector<NumberUse> &numbers;
};

// Fills channel_order and head_start_order from the heads in their order, and resets the marks on the way.
void build_orders(const Heads &heads, Marks &marks)
{
    std::fill_n(universe_in_use, universe_count, 0);
    head_start_count = 0;
    channel_order_count = 0;
    for (const HeadSortEntry &entry : heads) {
        HeadRecord *head = &head_table[entry.first];
        head_start_order[head_start_count++] = entry.first;
        if (!(head->chan_type & CHAN_UNPATCHED))
            universe_in_use[(entry.first - 1) / 512] = 1;

        const Personality &personality = *head->personality;
        const bool complete = entry.channels == personality.channel_count;
        for (uint32_t i = 0; i < entry.channels; ++i) {
            HeadRecord &record = head[i];
            fetch_ahead(record, 2);
            marks.reset(record, entry.number, record.head_start == entry.first && (complete || i != 0));
            update(record.order_pos, uint32_t(channel_order_count));
            channel_order[channel_order_count++] = record.index;
            if (personality.options & HEAD_OPTIONS_DUP)
                record.max_cell_cache = 0;
        }
    }
}

// ---- Virtual dimmers ----

bool colour_is_dimmed(const HeadRecord &record)
{
    const Personality &personality = *record.personality;
    switch (record.attribute) {
    case ATTRIB_CYAN:
    case ATTRIB_MAGENTA:
    case ATTRIB_YELLOW:
        return true;
    case ATTRIB_WHITE:
        return personality.options & HEAD_OPTIONS_WHITE;
    case ATTRIB_AMBER:
        return personality.options & HEAD_OPTIONS_AMBER;
    case ATTRIB_UVLIME:
        return personality.options2 & HEAD_OPTIONS2_UVLIME;
    default:
        return false;
    }
}

// The dimmer's channel for an element. Its channels stand in the order of their elements as a rule.
HeadRecord *dimmer_of_element(std::span<HeadRecord> dimmer, int element)
{
    if (dimmer.size() == 1)
        return &dimmer[0];
    if (element >= 1 && size_t(element) <= dimmer.size() && dimmer[element - 1].element == element)
        return &dimmer[element - 1];
    const auto found = std::find_if(dimmer.begin(), dimmer.end(), [element](const HeadRecord &record) {
        return record.element == element;
    });
    return found == dimmer.end() ? nullptr : &*found;
}

bool wants_dimmer(const PartIntensities &parts, const Personality &personality)
{
    return !parts.any_intensity() || ((personality.options & HEAD_OPTIONS_DUP) && parts.dimmable_elements());
}

// The dimmer's record names a colour. Undo has to know when that is another one.
class DimmedColours
{
public:
    explicit DimmedColours(std::span<const HeadRecord> dimmer) : dimmer(dimmer)
    {
        for (const HeadRecord &record : dimmer)
            before.push_back(record.mirror_of);
    }
    ~DimmedColours()
    {
        for (size_t i = 0; i < dimmer.size(); ++i)
            if (dimmer[i].mirror_of != before[i])
                sync_mark_head_changed(int(dimmer[i].index));
    }

private:
    const std::span<const HeadRecord> dimmer;
    std::vector<int32_t> before;
};

void link_dimmer(std::span<HeadRecord> dimmer, std::span<HeadRecord> fixture, NumberUse &use, Links &links)
{
    const PartIntensities parts(fixture);
    if (fixture.empty() || !wants_dimmer(parts, *fixture[0].personality))
        return;

    const size_t links_before = links.size();
    const DimmedColours colours(dimmer);
    for (HeadRecord &record : dimmer)
        update(record.mirror_of, 0);
    for (HeadRecord &record : fixture) {
        if (chan_is_fine(record.chan_type) || !colour_is_dimmed(record) || !parts.takes_dimmer(record))
            continue;
        if (HeadRecord *driver = dimmer_of_element(dimmer, record.element)) {
            record.vdim_channel = driver->index;
            if (!driver->mirror_of)
                driver->mirror_of = int(record.index);
            links.emplace_back(record.index, driver->index);
            if (dimmer.size() > 1)
                driver->part_type = uint16_t(head_channel_part_type(int(record.index)));
        }
    }
    if (links.size() == links_before)
        return;
    --use.heads;
    for (HeadRecord &record : dimmer)
        record.state &= ~STATE_SHARED_NUMBER;
    vdim_mark(dimmer);
}

bool is_dimmer(const HeadSortEntry &head)
{
    return person_is_dimmer(*head_table[head.first].personality);
}

// The fixture that the dimmer's record names, while both go by the same number.
std::span<HeadRecord> fixture_of_dimmer(const HeadRecord &dimmer)
{
    // A lamp at another head's further address names the channel that is repeated there.
    const bool repeats = (dimmer.chan_type & CHAN_EXTRA_CHAN) && !vdim_came_by_itself(dimmer);
    const HeadRecord *colour = repeats ? nullptr : head_patched_record(dimmer.mirror_of);
    if (!colour || colour->head_number != dimmer.head_number || person_is_dimmer(*colour->personality))
        return {};
    return head_records(int(colour->index) - colour->head_offset);
}

void link_by_record(const Heads &heads, std::vector<NumberUse> &numbers, Links &links)
{
    for (const HeadSortEntry &head : heads) {
        if (!is_dimmer(head))
            continue;
        const auto dimmer = head_records(int(head.first));
        const auto named = std::ranges::find_if(dimmer, [](const HeadRecord &r) { return r.mirror_of != 0; });
        if (named != dimmer.end())
            link_dimmer(dimmer, fixture_of_dimmer(*named), numbers[head.number], links);
    }
}

void note_waiting_dimmer(const HeadRecord &head, NumberUse &use)
{
    // A dimmer that somebody patched is a lamp like any other when more than two heads share its number.
    if (!(head.state & STATE_VDIM_RECORD) && (use.heads == 2 || vdim_came_by_itself(head))) {
        ++use.dimmers;
        use.dimmer = head.index;
    }
}

void note_waiting_fixture(const HeadRecord &head, NumberUse &use)
{
    const auto records = head_records(int(head.index));
    const PartIntensities parts(head_all_records(int(head.index)));
    // A lamp is lit by its own intensity in cues, and another lamp of its number would replace that. Several
    // dimmers in one head are no lamp, but there for its elements.
    const bool stays_apart = parts.any_intensity() && head_records(int(use.dimmer)).size() == 1 &&
                             !vdim_came_by_itself(head_table[use.dimmer]);
    if (!stays_apart && std::ranges::any_of(records, colour_is_dimmed) &&
        std::ranges::none_of(records, [](const HeadRecord &record) { return record.vdim_channel != 0; }) &&
        wants_dimmer(parts, *head.personality)) {
        ++use.fixtures;
        use.fixture = head.index;
    }
}

// Older shows have nothing but the number. The dimmer serves the only fixture that has it and no intensity.
void link_by_number(const Heads &heads, std::vector<NumberUse> &numbers, Links &links)
{
    for (const HeadSortEntry &head : heads)
        if (numbers[head.number].heads > 1 && is_dimmer(head))
            note_waiting_dimmer(head_table[head.first], numbers[head.number]);
    for (const HeadSortEntry &head : heads)
        if (numbers[head.number].dimmers == 1 && !is_dimmer(head))
            note_waiting_fixture(head_table[head.first], numbers[head.number]);
    for (const HeadSortEntry &head : heads)
        if (NumberUse &use = numbers[head.number]; use.fixtures == 1 && use.fixture == head.first)
            link_dimmer(head_records(int(use.dimmer)), head_records(int(use.fixture)), use, links);
}

// A virtual dimmer is no further head of its fixture's number.
void unmark_lone_numbers(const Heads &heads, const std::vector<NumberUse> &numbers)
{
    for (const HeadSortEntry &head : heads)
        if (numbers[head.number].heads == 1 && (head_table[head.first].state & STATE_SHARED_NUMBER))
            for (HeadRecord &record : head_records(int(head.first)))
                record.state &= ~STATE_SHARED_NUMBER;
}

Links link_dimmers(const Heads &heads, std::vector<NumberUse> &numbers)
{
    Links links;
    link_by_record(heads, numbers, links);
    link_by_number(heads, numbers, links);
    if (!links.empty())
        unmark_lone_numbers(heads, numbers);
    return links;
}

void fill_number_index(const Heads &heads)
{
    for (const HeadSortEntry &head : heads)
        if (!(head_table[head.first].state & STATE_VDIM_RECORD) && !head_number_index[head.number])
            head_number_index[head.number] = head.first;
}

void announce_links(Links old_links, Links links)
{
    std::sort(old_links.begin(), old_links.end());
    std::sort(links.begin(), links.end());
    const bool any = !old_links.empty() || !links.empty();
    if (any ? !vdim_links_changed && old_links == links : !vdim_links_pending)
        return;
    vdim_links_changed = false;
    grids_note_dimmers();
    host_dmx_map_rebuilt(nullptr);
    patch_mark_ignored_all();
    vdim_links_pending = any;
}

} // namespace

void rebuildDmxMap()
{
    static Work work;
    patch_changed = false;
    collect_heads(work);
    const bool shared = count_numbers(work.heads, work.numbers);
    work.sorted = work.heads;
    head_sort(work.sorted, head_comparator(head_sort_order, shared));

    Marks marks(work.numbers);
    build_orders(work.sorted, marks);
    for (HeadRecord *stray : work.strays)
        marks.reset(*stray, 0, false);

    std::fill_n(head_number_index, HEAD_NUMBER_SLOTS, 0);
    if (!morph_in_progress) {
        const Links links = link_dimmers(work.heads, work.numbers);
        fill_number_index(work.heads);
        announce_links(std::move(marks.old_links), links);
    }

    group_update_all_attr_masks();
    head_order_rebuild(1);
    patch_build_head_number_map();
    if (!morph_in_progress)
        grids_follow_patch();
    media_mark_heads();
    megapixel_layers_rebuild();
    rdmresp_rebuild_checked();
    prog_groups_follow_patch();
    for (int port = 0; port < 8; ++port)
        host_output_port_query(port);
    if (vdims_complete())
        rebuildDmxMap();
}

void patch_rebuild_if_changed()
{
    if (patch_changed)
        rebuildDmxMap();
}
