// Heads selected from another console's view of the stage. Sceniva sends such clicks on instead.
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

namespace
{

// Makes each remote change within a SelectionEdit, whose block ends before the host is told, so
// the host hears of it after the edit has closed. The change runs before the function returns;
// callers' arrays need to live no longer than the call.
template <typename Function> int change_selection(Function change)
{
    {
        SelectionEdit edit;
        change();
    }
    host_selection_changed();
    return 1;
}

} // namespace

int sel_toggle_head_from_remote(int head)
{
    return change_selection([head] { sel_toggle_head(head); });
}

int sel_head_from_remote(int head, int add)
{
    const auto channel = uint32_t(head);
    return sel_heads_from_remote(&channel, 1, add);
}

int sel_heads_from_remote(const uint32_t *heads, int count, int add)
{
    return change_selection([=] {
        // The old selection goes within the same edit as the adding, unless sel_keeps_selection()
        // holds it.
        if (!add && !sel_keeps_selection())
            sel_clear_all();
        for (int i = 0; i < count; ++i)
            sel_add_head(int(heads[i]));
    });
}

int sel_deselect_head_from_remote(int head)
{
    return change_selection([head] { sel_remove_head(head); });
}

int sel_deselect_heads_from_remote(const uint32_t *heads, int count)
{
    return change_selection([=] {
        for (int i = 0; i < count; ++i)
            sel_remove_head(int(heads[i]));
    });
}

int sel_only_head_from_remote(int head)
{
    return change_selection([head] {
        sel_clear_all();
        sel_add_head(head);
    });
}

int sel_reselect_heads_from_remote(const uint32_t *heads, int count)
{
    // The inner calls open edits of their own, and the host is told three times. Passing 1 for
    // `add` keeps the other heads selected.
    return change_selection([=] {
        sel_deselect_heads_from_remote(heads, count);
        sel_heads_from_remote(heads, count, 1);
    });
}

void sel_deselect_all()
{
    change_selection(sel_clear_all);
}
