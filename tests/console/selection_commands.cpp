// The selection, which followers show.

#include "engine/show/edits/sync.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/show/programmer/selection.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"

namespace
{

bool select_heads(Words &words)
{
    SelectionEdit edit;
    sel_clear_all();
    // Stops at the first head that can't be added; those before it stay selected. Without numbers
    // the selection is just cleared.
    while (has_more(words))
        if (!sel_add_head(next_head(words)))
            return false;
    return true;
}

const ConsoleCommands selection_commands({
    {"select", "[NUMBER...]", "these heads and no others", select_heads},
});

} // namespace

void console_send_selection()
{
    static std::vector<uint32_t> sent;
    static uint32_t sent_with_patch; // followers deselect a head that gets another type
    const std::vector<uint32_t> heads = comms_selected_heads();
    // Sends nothing while both the list and the patch count are as last sent. A changed patch
    // alone is enough to send the same heads again, as followers may have dropped some.
    if (heads == sent && sent_with_patch == patch_change_count)
        return;
    sent = heads;
    sent_with_patch = patch_change_count;
    // The open edit ends before the selection goes out to the links that follow.
    sync_end_edit();
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_follows(link))
            comms_send_selection_list(link, heads);
}
