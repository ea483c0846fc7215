// The selection head by head: in the orders of a fan, and divided by the sub-selection.

#include <QRandomGenerator>
#include <algorithm>
#include <numeric>

#include "engine/patch/heads.h"
#include "engine/programmer/selection.h"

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
        const bool joins =
            !heads.empty() && (record->head_start == current || (record->state & STATE_VDIM_RECORD));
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
    for (HeadRecord *record = selected_heads; record; record = record->next_selected)
        record->state &= ~STATE_SUBSELECT_OUT;
    sub_selection.active = 0;
    sub_selection.part = 0;
    sub_selection.segment_size = 0;
    sub_selection.spread_count = 0;
}
