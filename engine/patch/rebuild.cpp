#include <vector>

#include "engine/dmxnet/universes.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/groups.h"
#include "engine/patch/head_records.h"
#include "engine/patch/head_sort.h"
#include "engine/patch/links.h"
#include "engine/patch/part_intensities.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/services/media_servers.h"

// Everything that is derived from the patch. Each step walks the patched channels once, or only the heads, so
// the time grows with the patch and not with its square.

bool vdim_links_changed;

namespace
{

using Heads = std::vector<HeadSortEntry>;

// What the heads of one number have in common.
struct NumberUse {
    uint32_t heads;
    uint32_t fixture; // the last one with more than intensities
};

bool vdim_links_pending; // links were there at the last rebuild

bool record_fits_head(const HeadRecord &record)
{
    const int64_t first = int64_t(record.index) - record.head_offset;
    return record.head_start == first && chan_valid(first) &&
           head_table[first].personality == record.personality && head_table[first].head_offset == 0;
}

// Marks damaged heads and collects the first channels of all, in DMX order.
Heads collect_heads()
{
    Heads heads;
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        record->state =
            record_fits_head(*record) ? record->state & ~STATE_BAD_HEAD : record->state | STATE_BAD_HEAD;
        record->max_cell_cache = 0;
        if (record->head_offset != 0)
            continue;
        record->head_number = std::min<uint32_t>(record->head_number, HEAD_NUMBER_MAX);
        heads.push_back({record->index, record->head_number});
    }
    return heads;
}

bool numbers_are_shared(const Heads &heads, std::vector<NumberUse> &numbers)
{
    bool shared = false;
    for (const HeadSortEntry &head : heads)
        shared |= ++numbers[head.number].heads > 1;
    return shared;
}

// Fills channel_order and head_start_order from the heads in their order.
void build_orders(const Heads &heads)
{
    std::fill_n(universe_in_use, universe_count, 0);
    head_start_count = 0;
    channel_order_count = 0;
    for (const HeadSortEntry &entry : heads) {
        HeadRecord *head = &head_table[entry.first];
        head_start_order[head_start_count++] = entry.first;
        if (!(head->chan_type & CHAN_UNPATCHED))
            universe_in_use[(entry.first - 1) / 512] = 1;

        const auto records = head_records(int(entry.first));
        if (records.size() != head->personality->channel_count)
            head->state |= STATE_BAD_HEAD;
        for (HeadRecord &record : records) {
            record.order_pos = uint32_t(channel_order_count);
            channel_order[channel_order_count++] = record.index;
        }
    }
}

// ---- Virtual dimmers: a head of intensities only that shares its number with one fixture ----

bool only_intensities(const Personality &personality)
{
    return std::all_of(personality.channels, personality.channels + personality.channel_count,
                       [](const PersonChannel &channel) { return channel.attribute == ATTRIB_INTENSITY; });
}

void note_fixtures(const Heads &heads, std::vector<NumberUse> &numbers)
{
    for (const HeadSortEntry &head : heads)
        if (!only_intensities(*head_table[head.first].personality))
            numbers[head.number].fixture = head.first;
}

// Takes the links and marks off, keeping the old links aside. True when there were links.
bool reset_marks(const std::vector<NumberUse> &numbers)
{
    bool had_links = false;
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        record->work_link = record->vdim_channel;
        had_links |= record->vdim_channel != 0;
        record->vdim_channel = 0;
        const bool shared = numbers[std::min<uint32_t>(record->head_number, HEAD_NUMBER_MAX)].heads > 1;
        record->state = (record->state & ~(STATE_SHARED_NUMBER | STATE_VDIM_RECORD)) |
                        (shared ? STATE_SHARED_NUMBER : 0u);
    }
    return had_links;
}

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

bool link_dimmer(std::span<HeadRecord> dimmer, std::span<HeadRecord> fixture)
{
    const PartIntensities parts(fixture);
    const bool inner_elements = !fixture.empty() && (fixture[0].personality->options & HEAD_OPTIONS_DUP);
    if (parts.any_intensity() && !(inner_elements && parts.dimmable_elements()))
        return false;

    bool linked = false;
    for (HeadRecord &record : fixture) {
        if (chan_is_fine(record.chan_type) || !colour_is_dimmed(record) || !parts.takes_dimmer(record))
            continue;
        if (HeadRecord *driver = dimmer_of_element(dimmer, record.element)) {
            linked = true;
            record.vdim_channel = driver->index;
            if (dimmer.size() > 1)
                driver->part_type = uint16_t(head_channel_part_type(int(record.index)));
        }
    }
    if (!linked)
        return false;
    for (HeadRecord &record : dimmer)
        record.state = (record.state & ~STATE_SHARED_NUMBER) | STATE_VDIM_RECORD;
    for (HeadRecord &record : fixture)
        record.state &= ~STATE_SHARED_NUMBER;
    return true;
}

bool link_dimmers(const Heads &heads, const std::vector<NumberUse> &numbers)
{
    bool linked = false;
    for (const HeadSortEntry &head : heads) {
        const NumberUse &use = numbers[head.number];
        if (use.heads == 2 && use.fixture && use.fixture != head.first &&
            only_intensities(*head_table[head.first].personality))
            linked |= link_dimmer(head_records(int(head.first)), head_records(int(use.fixture)));
    }
    return linked;
}

void fill_number_index(const Heads &heads)
{
    for (const HeadSortEntry &head : heads)
        if (!(head_table[head.first].state & STATE_VDIM_RECORD) && !head_number_index[head.number])
            head_number_index[head.number] = head.first;
}

bool links_differ()
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->work_link != record->vdim_channel)
            return true;
    return false;
}

void announce_links(bool links)
{
    if (links ? !vdim_links_changed && !links_differ() : !vdim_links_pending)
        return;
    vdim_links_changed = false;
    host_dmx_map_rebuilt(nullptr);
    patch_mark_ignored_all();
    vdim_links_pending = links;
}

} // namespace

void rebuildDmxMap()
{
    std::vector<NumberUse> numbers(HEAD_NUMBER_SLOTS);
    std::fill_n(head_number_index, HEAD_NUMBER_SLOTS, 0);

    const Heads heads = collect_heads();
    const bool shared = numbers_are_shared(heads, numbers);
    Heads sorted = heads;
    head_sort(sorted, head_comparator(head_sort_order, shared));
    build_orders(sorted);

    if (!morph_in_progress) {
        note_fixtures(heads, numbers);
        const bool had_links = reset_marks(numbers);
        const bool has_links = link_dimmers(heads, numbers);
        fill_number_index(heads);
        announce_links(had_links || has_links);
    }

    group_update_all_attr_masks();
    head_order_rebuild(1);
    patch_build_head_number_map();
    media_mark_heads();
    megapixel_layers_rebuild();
    dmx_ports_refresh();
    for (int port = 0; port < 8; ++port)
        host_output_port_query(port);
}

void patch_rebuild_if_changed()
{
    if (!patch_changed)
        return;
    patch_changed = false;
    rebuildDmxMap();
}

int patch_build_head_number_map()
{
    std::fill_n(head_number_order_map, HEAD_NUMBER_SLOTS, 0);
    for (int i = 0; i < head_start_count; ++i) {
        const HeadRecord &head = head_table[head_start_order[i]];
        uint32_t &entry = head_number_order_map[std::min<uint32_t>(head.head_number, HEAD_NUMBER_MAX)];
        if (!(head.state & STATE_VDIM_RECORD) && !(entry && (head.state & STATE_SHARED_NUMBER)))
            entry = head.index;
    }
    return 1;
}
