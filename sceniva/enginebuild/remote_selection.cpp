// The console owns the selection: what somebody selects here is sent to it, and its answer selects the heads.
// Until the two are in step they are selected here.
#include "engine/comms/comms.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "sceniva/scene/engine/console_requests.h"

namespace
{

// HEAD_SELECT and HEAD_SELECT_ONLY both empty the selection before the head is added, while
// HEAD_SELECT_ADD leaves the other heads selected.
void select_here(int head, HeadSelectOperation operation)
{
    {
        // The inner block destroys the edit before the host hears of the change, so clearing and
        // adding belong to one edit.
        SelectionEdit edit;
        if (operation == HEAD_SELECT || operation == HEAD_SELECT_ONLY)
            sel_clear_all();
        if (operation == HEAD_SELECT_TOGGLE)
            sel_toggle_head(head);
        else if (operation == HEAD_SELECT_REMOVE)
            sel_remove_head(head);
        else
            sel_add_head(head);
    }
    host_selection_changed();
}

void request(int head, HeadSelectOperation operation)
{
    if (vis_console_synced())
        comms_send_head_select_all(head, operation);
    else
        select_here(head, operation);
}

void send(int head, bool add)
{
    // Even a plain selection adds while sel_keeps_selection() holds.
    request(head, add || sel_keeps_selection() ? HEAD_SELECT_ADD : HEAD_SELECT);
}

} // namespace

int sel_toggle_head_from_remote(int head)
{
    request(head, HEAD_SELECT_TOGGLE);
    return 1;
}

int sel_head_from_remote(int head, int add)
{
    send(head, add);
    return 1;
}

int sel_heads_from_remote(const uint32_t *heads, int count, int add)
{
    // Offline, heads 4, 7 and 9 with `add` 0 become one HEAD_SELECT for 4, which clears, then
    // HEAD_SELECT_ADD for 7 and 9; otherwise each head would replace the one before it.
    for (int i = 0; i < count; ++i)
        send(int(heads[i]),
             add || (i && !vis_console_synced())); // a console keeps a list together itself
    prog_changed_since_selection = 0;
    return 1;
}

int sel_deselect_head_from_remote(int head)
{
    // Going through the list version also resets prog_changed_since_selection.
    const auto channel = uint32_t(head);
    return sel_deselect_heads_from_remote(&channel, 1);
}

int sel_deselect_heads_from_remote(const uint32_t *heads, int count)
{
    for (int i = 0; i < count; ++i)
        request(int(heads[i]), HEAD_SELECT_REMOVE);
    prog_changed_since_selection = 0;
    return 1;
}

int sel_only_head_from_remote(int head)
{
    request(head, HEAD_SELECT_ONLY);
    prog_changed_since_selection = 0;
    return 1;
}

int sel_reselect_heads_from_remote(const uint32_t *heads, int count)
{
    // The 1 adds the heads again without clearing, so other selected heads stay.
    sel_deselect_heads_from_remote(heads, count);
    return sel_heads_from_remote(heads, count, 1);
}

void sel_deselect_all()
{
    // Unlike the requests above, this clears here at once, even when the console is in step.
    sel_clear_all();
    host_selection_changed();
    if (vis_console_synced())
        comms_send_head_select_all(0, HEAD_SELECT_CLEAR);
}
