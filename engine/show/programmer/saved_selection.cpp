/*
 * Copies the current selection, with its sub-selection, group order and fan settings, into one
 * reusable record and a few file-level variables, and later writes it back. There is a single
 * slot, so a second save replaces the first, while a restore leaves it filled and can be repeated.
 * Heads are kept as table indexes instead of pointers, so a restore looks each one up again and
 * passes over those it no longer finds.
 */
#include "engine/show/programmer/saved_selection.h"

#include <algorithm>
#include <iterator>

#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"

namespace
{

SaveSelect *saved;
std::vector<uint32_t> saved_left_out; // selected, but left out by the sub-selection
std::vector<uint32_t> saved_element_channels;
AttrTypeFilter saved_type_filter;
uint32_t saved_last_group;

uint16_t *const fan_settings[] = {&fan_active,     &fan_shape,  &fan_repeat,
                                  &fan_group_size, &fan_blocks, &fan_spread_mode};
static_assert(std::size(fan_settings) == std::size(decltype(SaveSelect::fan){}));

} // namespace

SaveSelect *alloc_save_select()
{
    const auto count = uint64_t(channel_count);
    // The extra bytes asked for here are what take hands out below, so both have to use the same
    // count.
    auto *record = new_record<SaveSelect>("save select", array_bytes<uint32_t>(count));
    if (record)
        record->heads = BlockArrays(record).take<uint32_t>(count);
    return record;
}

void sel_save()
{
    if (!saved)
        saved = alloc_save_select();
    // After a failed allocation saved stays null: sel_restore then does nothing, and the next
    // sel_save tries again.
    if (!saved)
        return;
    saved->head_count = 0;
    saved_left_out.clear();
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected) {
        saved->heads[saved->head_count++] = record->index;
        if (record->state & STATE_SUBSELECT_OUT)
            saved_left_out.push_back(record->index);
    }
    std::copy(std::begin(selection_order), std::end(selection_order), saved->selection_order);
    saved->selection_order_on = selection_order_on;
    saved->element_subselect_on = element_subselect_on;
    saved->sub_selection = sub_selection;
    saved->highlight_state = highlight_state;
    std::transform(std::begin(fan_settings), std::end(fan_settings), saved->fan,
                   [](const uint16_t *setting) { return *setting; });
    // Absent groups are written as 0 too, or the order from an earlier save would remain in the
    // reused record.
    for (int id = 1; id <= GROUP_MAX; ++id)
        saved->group_order[id] = group_table[id] ? group_table[id]->selection_order : 0;
    saved->first_selected_group = first_selected_group;
    saved_element_channels = sel_element_channels;
    saved_type_filter = sel_attr_type_filter;
    saved_last_group = last_selected_group;
}

void sel_restore()
{
    if (!saved)
        return;
    std::vector<HeadRecord *> records;
    for (uint32_t i = 0; i < saved->head_count; ++i)
        if (HeadRecord *record = head_patched_record(saved->heads[i])) {
            record->state &= ~STATE_SUBSELECT_OUT;
            records.push_back(record);
        }
    // These bits have to be set before sel_select_records, which keeps the left-out bit that each
    // record carries. It also works out head_type_filter anew, so that isn't saved.
    for (uint32_t channel : saved_left_out)
        if (HeadRecord *record = head_patched_record(channel))
            record->state |= STATE_SUBSELECT_OUT;
    sel_select_records(records);

    std::copy(std::begin(saved->selection_order), std::end(saved->selection_order), selection_order);
    selection_order_on = saved->selection_order_on;
    element_subselect_on = saved->element_subselect_on;
    sel_element_channels = saved_element_channels;
    sel_attr_type_filter = saved_type_filter;
    highlight_state = saved->highlight_state;
    for (size_t i = 0; i < std::size(fan_settings); ++i)
        *fan_settings[i] = saved->fan[i];
    for (int id = 1; id <= GROUP_MAX; ++id)
        if (group_table[id])
            group_table[id]->selection_order = saved->group_order[id];
    first_selected_group = saved->first_selected_group;
    last_selected_group = saved_last_group;

    // Comes last because the step works on the restored list and finds a group's grid through
    // first_selected_group. It replaces the left-out bits set above; without an active
    // sub-selection those bits stand.
    sub_selection = saved->sub_selection;
    if (sub_selection.active)
        sel_subselect_step();
}
