// The selection head by head: in the orders of a fan, and divided by the sub-selection.

#include <QRandomGenerator>
#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/derived_heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/selection.h"

SubSelection sub_selection;

namespace
{

enum FanOrder { FAN_REVERSED = 1, FAN_OUTSIDE_IN = 2, FAN_INSIDE_OUT = 3, FAN_RANDOM = 4 };

// The records of one head, with its virtual dimmers behind them.
using SelectedHead = std::vector<HeadRecord *>;

std::vector<SelectedHead> selected_by_head()
{
    std::vector<SelectedHead> heads;
    uint32_t current = 0;
    for (HeadRecord *record = selected_heads; record; record = record->next_selected) {
        const bool joins = !heads.empty() && (record->head_start == current || sel_comes_along(*record));
        if (!joins) {
            heads.emplace_back();
            current = record->head_start;
        }
        heads.back().push_back(record);
    }
    return heads;
}

// New place of a head in a fan order. With an odd count, the heads beside the middle share theirs in order 3.
int place_in_order(int order, int position, int count)
{
    const int half = (count - 1) / 2;
    const bool first_half = position <= half;
    switch (order) {
    case FAN_REVERSED:
        return count - 1 - position;
    case FAN_OUTSIDE_IN:
        return first_half ? 2 * position : 2 * (count - 1 - position) + 1;
    case FAN_INSIDE_OUT:
        return first_half ? 2 * (half - position) : 2 * (position - half) - 1 + count % 2;
    default:
        return position;
    }
}

std::vector<HeadRecord *> iterated;
size_t iterated_next;

} // namespace

HeadRecord *sel_iter_first(int fan_order)
{
    const auto heads = selected_by_head();
    std::vector<int> order(heads.size());
    std::iota(order.begin(), order.end(), 0);
    if (fan_order == FAN_RANDOM) {
        std::shuffle(order.begin(), order.end(), *QRandomGenerator::global());
    } else {
        const int count = int(heads.size());
        std::stable_sort(order.begin(), order.end(), [fan_order, count](int a, int b) {
            return place_in_order(fan_order, a, count) < place_in_order(fan_order, b, count);
        });
    }
    iterated.clear();
    iterated_next = 0;
    for (int i : order)
        iterated.insert(iterated.end(), heads[size_t(i)].begin(), heads[size_t(i)].end());
    return sel_iter_next();
}

HeadRecord *sel_iter_next()
{
    return iterated_next < iterated.size() ? iterated[iterated_next++] : nullptr;
}

void sel_subselect_all(int)
{
    SelectionEdit edit;
    for (HeadRecord *record = selected_heads; record; record = record->next_selected)
        record->state &= ~STATE_SUBSELECT_OUT;
    sub_selection.active = 0;
    sub_selection.part = 0;
    sub_selection.segment_size = 0;
    sub_selection.spread_count = 0;
}

// ---- Picking some of the selected heads ----

namespace
{

std::vector<uint32_t> first_channels(const std::vector<SelectedHead> &heads)
{
    std::vector<uint32_t> channels;
    for (const SelectedHead &head : heads)
        channels.push_back(head[0]->head_start);
    return channels;
}

// The heads that a group with these settings would take from the selection.
std::vector<uint32_t> pick(std::vector<uint32_t> heads, const SubSelection &settings)
{
    Group selection = {};
    selection.id = first_selected_group; // derived_heads finds the group's grid by this id
    selection.heads = heads.data();
    selection.head_count = uint32_t(heads.size());

    Group picked = {};
    picked.part = settings.part;
    picked.step = settings.step;
    picked.pair_position = settings.pair_position;
    picked.segment_size = settings.segment_size;
    picked.spread_count = settings.spread_count;
    picked.order_mode = settings.order_mode;
    picked.colour_tag = settings.colour_tag;
    picked.grid_mode = settings.grid_mode;
    return derived_heads(picked, selection);
}

} // namespace

void sel_subselect_set_mode(int mode)
{
    sub_selection.order_mode = uint16_t(mode);
    const auto heads = selected_by_head();
    std::unordered_map<uint32_t, const SelectedHead *> by_channel;
    for (const SelectedHead &head : heads)
        by_channel[head[0]->head_start] = &head;

    SubSelection order = {};
    order.order_mode = uint16_t(mode);
    std::vector<HeadRecord *> records;
    for (uint32_t channel : pick(first_channels(heads), order))
        records.insert(records.end(), by_channel[channel]->begin(), by_channel[channel]->end());
    // Dimmers that were selected without their heads have no place in an order.
    for (const SelectedHead &head : heads)
        records.insert(records.end(), head.begin(), head.end());
    sel_select_records(records);
}

void sel_subselect_step()
{
    SelectionEdit edit;
    SubSelection settings = sub_selection;
    settings.order_mode = 0; // the heads stand in that order already
    const auto heads = selected_by_head();
    const auto kept = pick(first_channels(heads), settings);
    const std::unordered_set<uint32_t> stays(kept.begin(), kept.end());
    for (const SelectedHead &head : heads)
        for (HeadRecord *record : head)
            record->state = stays.count(head[0]->head_start) ? record->state & ~STATE_SUBSELECT_OUT
                                                             : record->state | STATE_SUBSELECT_OUT;
    sub_selection.active = 1;
}
