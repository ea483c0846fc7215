/*
 * Checks what the remote selection calls do with and without a linked console. Unlinked, they
 * change the selection here; linked, they send orders once the show is synced and leave the
 * selection to the console's answer. Heads are named by channel in both cases.
 */
#include <gmock/gmock.h>

#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"
#include "tests/support/link_peer.h"

TEST(RemoteSelection, IsThisProgramsOwnWhileNoConsoleIsLinked)
{
    // Four heads of two channels start at channels 1, 3, 5 and 7, so channel 7 is head 4 and
    // channel 5 is head 3.
    const Console console(4, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    const auto selected = [] {
        std::vector<uint32_t> heads;
        // Records at offset 0 are the heads' first channels, so each head is listed once.
        for (const HeadRecord *record = sel_iter_first(0); record; record = sel_iter_next())
            if (record->head_offset == 0)
                heads.push_back(record->head_number);
        return heads;
    };
    const uint32_t heads[] = {7, 1, 5};
    sel_heads_from_remote(heads, 3, 0);
    EXPECT_THAT(selected(), testing::ElementsAre(4, 1, 3));
    sel_toggle_head_from_remote(1);
    EXPECT_THAT(selected(), testing::ElementsAre(4, 3));
    sel_only_head_from_remote(3);
    EXPECT_THAT(selected(), testing::ElementsAre(2));
}

TEST(RemoteSelection, TellsALinkedConsoleWhatEachHeadIsTo)
{
    const Console desk(4, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    LinkPeer console(0, "10.77.0.2");
    const auto sent = [&console] {
        std::vector<std::pair<int, int>> orders;
        // take() empties what has come, so each check sees the orders since the last one.
        for (const CommsMessage &message : console.take())
            orders.emplace_back(message.u32(12), message.u32(16));
        return orders;
    };
    using testing::ElementsAre, testing::Pair;
    const uint32_t heads[] = {5, 1};
    show_data_sync_ip = console.ip;
    sel_heads_from_remote(heads, 2, 0);
    sel_deselect_all();
    EXPECT_THAT(sent(), ElementsAre()); // channel 5 may be another head there
    comms_state_flags = COMMS_STATE_SYNCED;
    option_select_multiple_groups = 1; // in one go, that is until the programmer changes
    // The first call starts a new selection and uses up this flag, so the second one adds.
    prog_changed_since_selection = 1;
    sel_heads_from_remote(heads, 2, 0);
    EXPECT_THAT(sent(), ElementsAre(Pair(5, HEAD_SELECT), Pair(1, HEAD_SELECT)));
    sel_heads_from_remote(heads, 2, 0);
    EXPECT_THAT(sent(), ElementsAre(Pair(5, HEAD_SELECT_ADD), Pair(1, HEAD_SELECT_ADD)));
    option_select_multiple_groups = 0;
    // Both heads are removed before the first is added again.
    sel_reselect_heads_from_remote(heads, 2);
    EXPECT_THAT(sent(), ElementsAre(Pair(5, HEAD_SELECT_REMOVE), Pair(1, HEAD_SELECT_REMOVE),
                                    Pair(5, HEAD_SELECT_ADD), Pair(1, HEAD_SELECT_ADD)));
    sel_head_from_remote(3, 0);
    sel_toggle_head_from_remote(3);
    sel_only_head_from_remote(3);
    sel_deselect_all();
    EXPECT_THAT(sent(), ElementsAre(Pair(3, HEAD_SELECT), Pair(3, HEAD_SELECT_TOGGLE),
                                    Pair(3, HEAD_SELECT_ONLY), Pair(0, HEAD_SELECT_CLEAR)));
    EXPECT_EQ(selected_heads, nullptr); // only the console's answer selects them
}
