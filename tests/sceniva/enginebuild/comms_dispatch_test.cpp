// Sceniva's dispatcher, with messages made by hand.

#include <QVector3D>
#include <cmath>
#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/sync/applying.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/remote_items.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "tests/support/console.h"
#include "tests/support/link_peer.h"
#include "tests/support/show_dump.h"

namespace
{

// The hook's lambda captures nothing, so its counter can't be a member of the fixture.
int configured;

// Gives each test two linked peers: console, whose address is the one followed, and stranger,
// whose orders must not count. tell() sends the engine a message from that peer, and take()
// returns what the peer was sent.
class Dispatcher : public testing::Test
{
protected:
    Dispatcher()
    {
        truss = item_find(item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Front"));
        show_data_sync_ip = console.ip;
        comms_state_flags = COMMS_STATE_SYNCED;
        net_iface_table[NET_IFACE_PRIMARY].address = inet_addr("10.77.0.1");
        host_show_configured = [] { return ++configured; };
    }

    static CommsDraft routed(const char *to, CommsDraft inner)
    {
        const CommsMessage message = inner.message();
        return CommsDraft(COMMS_ROUTED)
            .u32(12, inet_addr("10.9.9.9"))
            .u32(16, inet_addr(to))
            .raw(COMMS_ROUTED_AT, {reinterpret_cast<const char *>(message.bytes), size_t(message.length)});
    }
    static CommsDraft removal(int kind, uint32_t id)
    {
        return CommsDraft(COMMS_SYNC_REMOVE, 40).u16(10, SYNC_TO_SLAVES).u16(12, kind).u32(24, id);
    }
    // The index is written twice in hexadecimal, so head(10) has an a in both places.
    static CommsDraft head(uint32_t index)
    {
        return sync_data_message(
            index, 2, QString::asprintf("L,%x,\"New\",1,2,0,0,ffff,0,0,%x,0,;", index, index).toStdString());
    }
    CommsDraft move(float x) const { return CommsDraft(COMMS_ITEM_MOVE, 28).u32(12, truss->id).real(16, x); }

    Console desk{3, {{ATTRIB_INTENSITY}}};
    LinkPeer console{0, "10.77.0.2"}, stranger{1, "10.77.0.3", COMMS_PEER_VISUALISER};
    StageItem *truss;
};

} // namespace

TEST_F(Dispatcher, OnlyTheFollowedConsoleIsObeyed)
{
    // A level and a selection that the stranger's messages could destroy.
    prog_set_channel(2, 200, nullptr, 0);
    prog_changed();
    sel_add_head(1);
    const std::string before = show_dump();
    // The routed messages are here because an envelope must not make the engine obey a sender that
    // it would otherwise refuse.
    for (const CommsDraft &message :
         {head(9), removal(SYNC_KIND_ITEM, truss->id), routed("10.77.0.1", head(9)),
          routed("10.77.0.2", move(1)), move(1),
          CommsDraft(COMMS_HEAD_SELECT).u32(12, 1).u32(16, HEAD_SELECT_ADD),
          CommsDraft(COMMS_BULK).u16(10, COMMS_BULK_BEGIN), CommsDraft(COMMS_UNIVERSES).u16(10, 1).u32(12, 4),
          CommsDraft(COMMS_SAVE_SHOW).text(16, "show/a.shw"),
          CommsDraft(COMMS_CHANGE_COUNTS, 24).u16(10, SYNC_PATCH_CHANGED),
          CommsDraft(COMMS_VIEW_STATE, 44).u16(40, VIS_VIEW_SECOND_BUFFER), CommsDraft(COMMS_SELECTION, 12),
          CommsDraft(COMMS_HEAD_LIST).u16(10, 1).u32(12, 2 | 77 << 24),
          CommsDraft(COMMS_FOCUS_LINE, 40).u32(12, 1), CommsDraft(COMMS_PROGRAMMER),
          CommsDraft(COMMS_REMOTE_COMMAND, 46).u16(12, 6).u32(16, 1)})
        stranger.tell(message);
    EXPECT_EQ(show_dump(), before);
    EXPECT_TRUE(console.take().empty() && stranger.take().empty());
    // Each of these would have been changed by one of the messages above: the bulk, the universes,
    // the view state, the focus line and the saved show.
    EXPECT_FALSE(sync_bulk_in_progress || universe_flags[0] || vis_view_flags & VIS_VIEW_SECOND_BUFFER ||
                 vis_focus_line_data()->isActive() || desk.patch.data.has("show/a.shw"));
    EXPECT_EQ(comms_state_flags, COMMS_STATE_SYNCED);
    EXPECT_EQ(channel_output[2] >> 8 & 0xff, 200u);

    // The same command that the stranger sent now works, which shows that the sender was refused
    // and not the message.
    console.tell(CommsDraft(COMMS_REMOTE_COMMAND, 46).u16(12, 6).u32(16, 1));
    EXPECT_EQ(head_patched_record(1), nullptr);
    console.tell(CommsDraft(COMMS_UNIVERSES).u16(10, 1).u16(12, 4).u16(14, 0x123));
    EXPECT_EQ(universe_flags[0] & (UF_ENABLED | UF_ALL_INPUTS), UF_ENABLED | UF_SACN_IN);
    EXPECT_EQ(universe_in_address(0), 0x123);
    console.tell(CommsDraft(COMMS_CHANGE_COUNTS, 24).u16(10, SYNC_PATCH_CHANGED));
    EXPECT_EQ(comms_state_flags, COMMS_STATE_RESYNC);
}

TEST_F(Dispatcher, AnEditIsNeverSentBackToWhereItCameFrom)
{
    console.tell(move(2));
    EXPECT_TRUE(console.take().empty());
    // The other peer gets the edit, but x stays 0 here: the move is passed on and not applied.
    const auto passed_on = stranger.take();
    ASSERT_EQ(passed_on.size(), 1u);
    EXPECT_EQ(passed_on[0].real(16), 2);
    EXPECT_EQ(truss->x, 0);
}

TEST_F(Dispatcher, BadInputLeavesTheShowWhole)
{
    const std::string before = show_dump(), item = show_dump("items");
    const std::string good = item.substr(item.find(QString::asprintf("H,%08x", truss->id).toStdString()));
    // Dumping a NaN yields a record with just that value wrong. The text before the record keeps
    // its length, so it starts at item.size() - good.size(): with 300 characters and a tail of 80
    // that is 220. x must be 0 again before the messages, as it was when before was taken.
    truss->x = NAN;
    const std::string all_with_nan = show_dump("items");
    truss->x = 0;
    const std::string not_a_number = all_with_nan.substr(item.size() - good.size());
    // Has records that are cut off, an id that differs from the record's, head indices just
    // outside at 0 and channel_count, numbers that aren't finite or are far too large, a routed
    // message within a routed one, and lengths or counts beyond the data, such as two channels
    // starting at the last.
    for (const CommsDraft &message :
         {sync_data_message(truss->id, 9, good.substr(0, 60)),
          sync_data_message(truss->id, 9, good.substr(0, 40) + ";"),
          sync_data_message(truss->id, 9, not_a_number),
          sync_data_message(truss->id + 1, 9, good),
          sync_data_message(~0u, 9, "H,ffffffff" + good.substr(10)),
          sync_data_message(1, 9, "L,1,\"x\",1,77,0,0,0,0,0,1,0,;"),
          sync_data_message(1, 9, "L,1,\"x\",1,2,0;"),
          head(0),
          head(uint32_t(channel_count)),
          sync_data_message(1, 9, ""),
          CommsDraft(COMMS_SYNC_DATA, 38),
          removal(SYNC_KIND_HEAD, ~0u),
          removal(SYNC_KIND_PERSONALITY, 2),
          removal(99, 1),
          removal(SYNC_KIND_PALETTE, 0x7fffffff),
          move(NAN),
          move(3e38f),
          CommsDraft(COMMS_SELECTION).u16(10, 2).u32(12, 1),
          routed("10.77.0.1", routed("10.77.0.1", head(9))),
          routed("10.77.0.1", head(9)).u16(COMMS_ROUTED_AT + 6, 9999),
          CommsDraft(COMMS_CHANNEL_DATA, 24).u16(10, 2).u16(12, channel_count - 1),
          CommsDraft(64, 40)}) {
        console.tell(message);
        // Compared after each message, so a failure names the type that caused it and later
        // messages don't build on a damaged show.
        ASSERT_EQ(show_dump(), before) << CommsDraft(message).message().type();
    }
    EXPECT_TRUE(stranger.take().empty());
    EXPECT_TRUE(comms_link_is_open(console.link));
}

TEST_F(Dispatcher, ABulkIsConfiguredOnceAtItsEnd)
{
    console.tell(CommsDraft(COMMS_BULK).u16(10, COMMS_BULK_BEGIN));
    console.tell(head(9));
    console.tell(removal(SYNC_KIND_HEAD, 1));
    // Edits inside a bulk are applied at once, as the index of head 1 shows, but the host hears of
    // them once, at the end.
    EXPECT_EQ(configured, 0);
    EXPECT_EQ(head_number_index[1], 0u);
    console.tell(CommsDraft(COMMS_BULK).u16(10, COMMS_BULK_END));
    EXPECT_EQ(configured, 1);
    EXPECT_EQ(head_number_index[9], 9u);
    console.tell(head(10));
    EXPECT_EQ(configured, 2);
}

TEST_F(Dispatcher, RoutedMessagesArePassedOnOrAnsweredTheSameWay)
{
    // One is for the stranger and one for an address that no peer here has, so exactly one
    // arrives.
    console.tell(routed("10.77.0.3", move(1)));
    console.tell(routed("10.77.0.4", move(1)));
    EXPECT_EQ(stranger.take().size(), 1u);

    prog_set_channel(2, 200, nullptr, 0);
    prog_changed();
    console.tell(routed("10.77.0.1", CommsDraft(COMMS_PROGRAMMER)));
    const auto answers = console.take();
    ASSERT_EQ(answers.size(), 1u);
    EXPECT_EQ(answers[0].u32(16), inet_addr("10.9.9.9"));
    // Takes the answer out of its envelope. The programmer is cleared before it is played back, so
    // the 200 can only come from the answer.
    const CommsDraft values({answers[0].bytes + COMMS_ROUTED_AT, answers[0].length - COMMS_ROUTED_AT});
    prog_clear();
    console.tell(values);
    EXPECT_EQ(channel_output[2] >> 8 & 0xff, 200u);
}

TEST_F(Dispatcher, ShowsAreSavedOnlyInTheDataDirectory)
{
    const QString outside = desk.patch.data.path("../escaped.shw");
    // Only the file's name counts: the directories in front are dropped and the ending becomes
    // .shw, so show/../../climbed.sbk ends up as show/climbed.shw.
    for (const QString &name : {outside, QString("show/../../climbed.sbk"), QString("show/tour.shw")})
        console.tell(CommsDraft(COMMS_SAVE_SHOW).text(16, name.toStdString()));
    for (const char *name : {"show/escaped.shw", "show/climbed.shw", "show/tour.shw"})
        EXPECT_TRUE(desk.patch.data.has(name)) << name;
    EXPECT_FALSE(desk.patch.data.has("../escaped.shw") || desk.patch.data.has("../climbed.shw"));
}

TEST_F(Dispatcher, TheUsersOwnShowOfThatNameGoesToTheBackups)
{
    own_product = PRODUCT_SCENIVA;
    option_backup_archive = 0;
    const DataDirectory &data = desk.patch.data;
    const auto kept = [&data] { return QDir(data.path("backuparchive")).entryList({"tour *.shw"}); };
    // Saves twice under one name: the first may set the user's file aside, the second finds the
    // console's own and must not add a backup.
    const auto save = [this](const char *loaded) {
        strcpy(show_file_name, loaded);
        console.tell(CommsDraft(COMMS_SAVE_SHOW).text(16, "show/tour.shw"));
        console.tell(CommsDraft(COMMS_SAVE_SHOW).text(16, "show/tour.shw"));
    };
    data.write("show/tour.shw", "my own");
    data.write("show/tour.xhw", "its pictures");
    data.write("show/tour.console/models/stage.vmo", "its model");
    data.write("show/splash.png", "a picture of the console's");
    strcpy(show_splash_image, "show/splash.png");
    save("show/synced/tour.shw");
    ASSERT_EQ(kept().size(), 1);
    EXPECT_EQ(data.read("backuparchive/" + kept()[0]), "my own");
    // The files that belong to the show are kept under the backup's name, each with its own
    // ending.
    EXPECT_EQ(data.read("backuparchive/" + kept()[0].replace(".shw", ".xhw")), "its pictures");
    EXPECT_EQ(data.read("backuparchive/" + kept()[0].replace(".shw", ".console/models/stage.vmo")),
              "its model");
    EXPECT_FALSE(data.has("show/tour.console")); // it isn't the console's
    // Three more rounds of two saves may add just one backup in all.
    for (int day = 2; day < 5; ++day)
        save("show/synced/tour.shw");
    EXPECT_EQ(kept().size(), 2); // and the console's own of the day before
    EXPECT_EQ(kept().filter("before").size(), 1);

    // A plain file now takes the directory's name, so no backup can be made, and the save must
    // leave the user's show as it is.
    fs_remove_dir_recursive(data.path("backuparchive")); // no room to keep it
    data.write("backuparchive", "");
    data.write("show/tour.shw", "my next one");
    save("show/synced/tour.shw");
    EXPECT_EQ(data.read("show/tour.shw"), "my next one");
}

TEST_F(Dispatcher, ASaveRequestAlsoPacksTheShowsFiles)
{
    desk.patch.data.write("show/splash.png", "a picture");
    strcpy(show_splash_image, "show/splash.png");
    console.tell(CommsDraft(COMMS_SAVE_SHOW).text(16, "show/tour.shw"));
    // The picture's bytes are looked for as they are, so the .xhw has to hold them uncompressed.
    EXPECT_TRUE(desk.patch.data.read("show/tour.xhw").contains("a picture"));
}

TEST_F(Dispatcher, TheViewStateChoosesTheBuffers)
{
    uint8_t first, second;
    dmx_input_buffer = &first;
    dmx_second_buffer = &second;
    console.tell(CommsDraft(COMMS_VIEW_STATE).u32(12, 2).u16(40, VIS_VIEW_SECOND_BUFFER).u16(42, 3));
    // With the flag the second buffer is shown and the first becomes the preview; without it the
    // first is shown and there is no preview.
    EXPECT_TRUE(vis_dmx_buffer() == &second && vis_preview_dmx_buffer() == &first);
    EXPECT_TRUE(vis_projection == 2 && vis_source == 3);
    console.tell(CommsDraft(COMMS_VIEW_STATE, 44));
    EXPECT_TRUE(vis_dmx_buffer() == &first && !vis_preview_dmx_buffer());
}

TEST_F(Dispatcher, ALevelItemDoesNotTurnAboutWhereItPoints)
{
    // The two refused calls must send nothing: the one message taken below carries the 30 degrees
    // of the third.
    EXPECT_FALSE(item_drag_to_console(truss->id, {0, 0.5f, 1}, 0, 1, 30));
    EXPECT_FALSE(item_drag_to_console(truss->id, {0, 1, 0}, 0, 1, 0));
    EXPECT_TRUE(item_drag_to_console(truss->id, {0, 1, 0}, 1, 1, 30));
    const auto sent = console.take();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].u16(10), ITEM_MOVE_TURN | ITEM_MOVE_CHILDREN);
    EXPECT_NEAR(sent[0].real(20), 30, 0.01);
}
