/*
 * Keeps the selected channel records as a list, linked from selected_heads to last_selected_head,
 * in step with the STATE_SELECTED bit of each record. Adding appends at the tail; removing clears
 * bits first and then rebuilds the links round the cleared records. Each function that changes the
 * list does so under a SelectionEdit, so the work that depends on the selection runs once, when
 * the outermost edit ends.
 */
#include "engine/show/edits/links.h"
#include "engine/show/programmer/selection.h"

#include <algorithm>

#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"

HeadRecord *last_selected_head;
int head_type_filter;

uint16_t highlight_state;
uint16_t sel_by_type;
uint16_t sel_add_state;

uint16_t fan_active;
uint16_t fan_shape;
uint16_t fan_repeat;
uint16_t fan_group_size;
uint16_t fan_blocks;
uint16_t fan_spread_mode;

namespace
{

// Depth of nested SelectionEdits; the follow-up work waits until it is back at 0.
int open_edits;

void append(HeadRecord &record)
{
    // A newly added record takes part in the sub-selection. sel_select_records puts the left-out
    // bit back afterwards where it has to survive.
    record.state = (record.state | STATE_SELECTED) & ~STATE_SUBSELECT_OUT;
    // A record removed earlier still holds its old link, which would lead the list on into other
    // records.
    record.next_selected = nullptr;
    (last_selected_head ? last_selected_head->next_selected : selected_heads) = &record;
    last_selected_head = &record;
}

// Drops the records that are no longer marked as selected.
void relink_selected()
{
    // Points at the place where the next kept record is hooked in. With A, B, C and B cleared, it
    // is still A's link when C comes, so A leads to C. If no record is kept, selected_heads itself
    // becomes null.
    HeadRecord **link = &selected_heads;
    last_selected_head = nullptr;
    head_type_filter = 0;
    for (HeadRecord *record = selected_heads; record; record = record->next_selected) {
        if (!(record->state & STATE_SELECTED))
            continue;
        *link = record;
        link = &record->next_selected;
        last_selected_head = record;
        // Dimmers that come along are passed over, so the filter names the last real head.
        if (record->personality && !sel_comes_along(*record))
            head_type_filter = record->personality->id;
    }
    *link = nullptr;
}

void follow_with_rdm()
{
    const int mode = rdm_get_address_mode();
    if (mode == 1)
        rdm_readdress_to_head();
    else if (mode == 2)
        rdm_propose_repatch();
}

} // namespace

SelectionEdit::SelectionEdit()
{
    ++open_edits;
}

SelectionEdit::~SelectionEdit()
{
    if (--open_edits)
        return;
    pal_forget_last_applied();
    prog_changed_since_selection = 0;
    head_order_update();
}

std::vector<HeadRecord *> sel_records_of_head(int channel)
{
    std::vector<HeadRecord *> records;
    for (HeadRecord *record = head_first_record2(channel); record; record = head_next_record2())
        if (!(record->chan_type & CHAN_NO_SELECT))
            records.push_back(record);
    return records;
}

bool sel_comes_along(const HeadRecord &record)
{
    // A virtual record comes along, and one with neither flag doesn't. For a STATE_VDIM_RECORD the
    // head behind mirror_of decides: one selected channel there is enough.
    if (record.state & STATE_VIRTUAL || !(record.state & STATE_VDIM_RECORD))
        return record.state & STATE_VIRTUAL;
    const HeadRecord *colour = head_patched_record(record.mirror_of);
    return colour &&
           std::ranges::any_of(head_records(int(colour->head_start)),
                               [](const HeadRecord &channel) { return channel.state & STATE_SELECTED; });
}

void sel_clear_all()
{
    SelectionEdit edit;
    for (HeadRecord *record = selected_heads; record; record = record->next_selected)
        record->state &= ~(STATE_SELECTED | STATE_SUBSELECT_OUT);
    relink_selected();
    sel_order_clear();
    sel_clear_subselection();
    group_clear_selection();
    // With keep set, the settings outlive the selection. Otherwise the whole struct is zeroed,
    // since sel_subselect_all leaves fields such as step and order_mode as they are.
    if (!sub_selection.keep) {
        sel_subselect_all(1);
        sub_selection = {};
    }
}

int sel_add_head(int channel)
{
    const HeadRecord *head = head_patched_record(channel);
    if (!head)
        return 0;
    SelectionEdit edit;
    // Appending a record that is already in the list would cut off everything behind it.
    for (HeadRecord *record : sel_records_of_head(channel))
        if (!(record->state & STATE_SELECTED))
            append(*record);
    head_type_filter = head->personality->id;
    follow_with_rdm();
    return 1;
}

int sel_remove_head(int channel)
{
    if (!head_patched_record(channel))
        return 0;
    SelectionEdit edit;
    // The bits of all the head's records go first, so one relink is enough; it also finds
    // head_type_filter again from what remains.
    for (HeadRecord *record : sel_records_of_head(channel))
        record->state &= ~(STATE_SELECTED | STATE_SUBSELECT_OUT);
    relink_selected();
    return 1;
}

void sel_remove_record(HeadRecord &record)
{
    SelectionEdit edit;
    record.state &= ~(STATE_SELECTED | STATE_SUBSELECT_OUT);
    relink_selected();
}

void sel_select_records(const std::vector<HeadRecord *> &records)
{
    SelectionEdit edit;
    // Remembered because relinking empties the list, and the records that don't return still need
    // their left-out bit cleared below.
    std::vector<HeadRecord *> before;
    for (HeadRecord *record = selected_heads; record; record = record->next_selected) {
        record->state &= ~STATE_SELECTED;
        before.push_back(record);
    }
    relink_selected();
    for (HeadRecord *record : records) {
        // Duplicates are allowed and the first place counts. sel_subselect_set_mode relies on
        // this: it passes the ordered heads and then all heads again to catch the rest.
        if (record->state & STATE_SELECTED)
            continue;
        const uint32_t left_out = record->state & STATE_SUBSELECT_OUT;
        append(*record);
        record->state |= left_out;
        // This sees only the bits set so far, so a STATE_VDIM_RECORD counts as coming along only
        // if its colour head stands before it in records.
        if (!sel_comes_along(*record))
            head_type_filter = record->personality->id;
    }
    for (HeadRecord *record : before)
        if (!(record->state & STATE_SELECTED))
            record->state &= ~STATE_SUBSELECT_OUT;
}

int sel_toggle_head(int channel)
{
    const auto records = sel_records_of_head(channel);
    // The first record speaks for the whole head, even if single records were removed from it.
    const bool selected = !records.empty() && (records[0]->state & STATE_SELECTED);
    return selected ? sel_remove_head(channel) : sel_add_head(channel);
}

int sel_add_head_number(uint32_t number)
{
    return sel_add_head(head_index_of(number));
}

int sel_remove_head_number(uint32_t number)
{
    return sel_remove_head(head_index_of(number));
}

int sel_first_head()
{
    // Gives the head's first channel even if another one leads the list: index 105 with offset 5
    // gives 100. An empty selection also gives 0.
    return selected_heads ? int(selected_heads->index) - selected_heads->head_offset : 0;
}
