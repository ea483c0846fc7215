// Which channels of the selected heads take part: single ones, chosen elements, or a type of part.

#include <algorithm>
#include <iterator>

#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/selection.h"

uint32_t selection_order[SELECTION_ELEMENTS];
uint16_t selection_order_on;
uint16_t element_subselect_on;
std::vector<uint32_t> sel_element_channels;
AttrTypeFilter sel_attr_type_filter;

namespace
{

// Whether a channel is in the list. Calls mostly come in the list's order, so the entry after the last hit is
// compared first.
bool is_listed(uint32_t channel)
{
    static size_t last_hit;
    const auto &list = sel_element_channels;
    if (last_hit + 1 < list.size() && list[last_hit + 1] == channel) {
        ++last_hit;
        return true;
    }
    const auto found = std::find(list.begin(), list.end(), channel);
    if (found == list.end())
        return false;
    last_hit = size_t(found - list.begin());
    return true;
}

} // namespace

void sel_order_clear()
{
    std::fill(std::begin(selection_order), std::end(selection_order), 0);
    selection_order_on = 0;
}

void sel_clear_subselection()
{
    element_subselect_on = 0;
    sel_element_channels.clear();
    sel_attr_type_filter = {};
}

int sel_element_included(const HeadRecord *record)
{
    if (!record || !record->personality || !(record->personality->options & HEAD_OPTIONS_DUP))
        return 1;
    if (!sel_element_channels.empty())
        return is_listed(record->index);
    if (selection_order_on || element_subselect_on)
        return record->element < SELECTION_ELEMENTS && selection_order[record->element];
    if (sel_attr_type_filter.active)
        return record->part_type == sel_attr_type_filter.type;
    // The other elements repeat the first.
    return record->element <= 1 || (record->chan_type & CHAN_INDEPENDENT);
}

int sel_element_included(int channel)
{
    return sel_element_included(head_patched_record(channel));
}

bool sel_takes_part(const HeadRecord *record)
{
    return !(record->state & STATE_SUBSELECT_OUT) && sel_element_included(record);
}
