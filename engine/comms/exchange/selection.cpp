// Clicks on heads go to the console, and its whole selection comes back.

#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/selection.h"

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/host.h"

int comms_send_head_select_all(int head, int operation)
{
    return CommsDraft(COMMS_HEAD_SELECT)
        .u32(12, uint32_t(head))
        .u32(16, uint32_t(operation))
        .send_to_others();
}

int comms_on_head_select(int, const CommsMessage &message)
{
    const uint32_t operation = message.u32(16);
    // Clearing concerns no single head, so it comes before the channel test and works whatever the
    // head field holds.
    if (operation == HEAD_SELECT_CLEAR) {
        sel_deselect_all();
        return 1;
    }
    if (!chan_valid(message.u32(12)))
        return 0;
    const int head = int(message.u32(12));
    switch (operation) {
    case HEAD_SELECT_TOGGLE:
        return sel_toggle_head_from_remote(head);
    case HEAD_SELECT:
    case HEAD_SELECT_ADD:
        return sel_head_from_remote(head, operation == HEAD_SELECT_ADD);
    case HEAD_SELECT_REMOVE:
        return sel_deselect_head_from_remote(head);
    case HEAD_SELECT_ONLY:
        return sel_only_head_from_remote(head);
    default:
        return 0;
    }
}

std::vector<uint32_t> comms_selected_heads()
{
    std::vector<uint32_t> heads;
    // Virtual dimmers aren't listed, as they come along with their head. Each cell of a fixture is a head of
    // its own.
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (!record->head_offset && !sel_comes_along(*record))
            heads.push_back(record->index);
    return heads;
}

int comms_send_selection_list(int link, std::span<const uint32_t> heads)
{
    // The count travels in 16 bits, so the list is cut to 65535 heads and count and list always
    // agree. An empty selection is sent too, and clears the receiver's.
    heads = heads.first(std::min<size_t>(heads.size(), UINT16_MAX));
    CommsDraft draft(COMMS_SELECTION);
    draft.u16(10, int(heads.size()));
    for (uint32_t head : heads)
        draft.u32(draft.length(), head);
    return draft.send(link);
}

// Replaces the whole selection rather than adding to it, and keeps the sender's order. A malformed
// list is refused before anything is cleared.
int comms_on_selection_list(int, const CommsMessage &message)
{
    const int count = message.list_count(12, 4);
    if (count < 0)
        return 0;
    {
        // The edit spans the clearing and all the additions. Its block ends before
        // host_selection_changed, so the host is told once, after the edit is over.
        SelectionEdit edit;
        sel_clear_all();
        // Heads that aren't patched here are left out, and the others are still selected.
        for (int i = 0; i < count; ++i)
            if (const HeadRecord *head = head_patched_record(message.u32(12 + 4 * i)))
                sel_add_head(int(head->index));
    }
    host_selection_changed();
    return 1;
}
