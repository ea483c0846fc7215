// Every kind of show object on its way between a master and who follows it.

#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/show_file.h"
#include "sceniva/enginebuild/comms_handlers.h"
#include "tests/support/link_peer.h"
#include "tests/support/messages.h"
#include "tests/support/sample_show.h"

namespace
{

// Plays both ends with link peers: console is the one whose show is followed, slave one that
// follows this engine. Tests tell() messages as if they came from a peer and take() what was sent
// to it.
class SyncedKinds : public testing::Test
{
protected:
    // The address makes console the one that is followed. Members are built before this body runs,
    // so its ip is ready.
    SyncedKinds() { show_data_sync_ip = console.ip; }

    // The object's record as a master sends it, or its removal.
    CommsDraft stateOf(const SyncKindInfo &kind, uint32_t id)
    {
        EXPECT_TRUE(sync_send_state_to(console.link, kind, id, SYNC_TO_SLAVES));
        // Made a draft again, so that the message can be compared and also told back later.
        return CommsDraft(console.take().at(0));
    }
    static std::string bytesOf(CommsDraft draft)
    {
        const CommsMessage message = draft.message();
        return {message.bytes, message.bytes + message.length};
    }

    SampleShow show;
    LinkPeer console{0, "10.77.0.2"}, slave{1, "10.77.0.3", COMMS_PEER_SLAVE};
};

} // namespace

TEST_F(SyncedKinds, EachComesAndGoesAsTheMasterSays)
{
    // A record makes what the sample show lacks. The readers fill in the rest.
    const struct {
        SyncKind kind;
        uint32_t id;
        const char *record;
    } objects[] = {
        {SYNC_KIND_CUE, 40, nullptr},
        {SYNC_KIND_STACK, 1, nullptr},
        {SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_POSITION | 3, nullptr},
        {SYNC_KIND_GROUP, 1, nullptr},
        {SYNC_KIND_TEXT, 5, nullptr},
        {SYNC_KIND_ITEM, 1, nullptr},
        {SYNC_KIND_HEAD, 3, nullptr},
        {SYNC_KIND_GRID, 2, "R,2,\"Wall\",0,1,1,;"},
        {SYNC_KIND_EXEC_GRID, 2, "M,2,\"Desk\",1,1,;"},
        {SYNC_KIND_KEY_MACRO, 2, "K,2,\"Keys\",;"},
        {SYNC_KIND_VIEW, 2, "Z,2,\"View\",1,0,;"},
        {SYNC_KIND_AUTOMATION, 2, "D,2,;"},
        {SYNC_KIND_CURVE, 2, "U,2,\"Curve\",;"},
        {SYNC_KIND_FX, 2, "X,2,\"FX\",;"},
        {SYNC_KIND_WAVE, 2, "W,2,\"Mine\",1,1,2,0,1,2,0,100,100,0,0,0,0,10,20,0,0,;"},
        {SYNC_KIND_MARKER_SET, 2, "k,1,1,2,\"Song\",ff00ff,0,0,1,2,10,0,4,100,ff,\"Verse\",0,;"},
    };
    group_table[1]->icon = 0x21000001; // one without gets an icon when it is read
    // Each object is sent out, removed, checked to be gone and made again from its own record. The
    // second record must match the first byte for byte, so a field that is written but not read
    // shows up.
    for (const auto &[number, id, record] : objects) {
        const SyncKindInfo &kind = *sync_kind_info(number);
        SCOPED_TRACE(kind.name);
        if (record)
            console.tell(sync_data_message(id, 7, record));
        EXPECT_TRUE(kind.counter(id));
        const CommsDraft before = stateOf(kind, id);
        console.tell(CommsDraft(COMMS_SYNC_REMOVE, 40).u16(10, SYNC_TO_SLAVES).u16(12, number).u32(24, id));
        EXPECT_FALSE(kind.counter(id));
        console.tell(before);
        EXPECT_TRUE(console.take().empty()) << "nothing goes back";
        EXPECT_EQ(bytesOf(stateOf(kind, id)), bytesOf(before));
    }
}

TEST_F(SyncedKinds, APageTakesTheMastersPlaybacksAndStays)
{
    const SyncKindInfo &pages = *sync_kind_info(SYNC_KIND_PAGE);
    // Stack 1 on playback 5 makes the first record differ from the one told next, which leaves
    // that playback empty.
    pb_assign_stack(2, 5, 1);
    const CommsDraft before = stateOf(pages, 2);
    console.tell(sync_data_message(2, 7, "B,2,\"Mine\",1,0,0,0,0,0,7,;"));
    EXPECT_STREQ(page_table[2].name, "Mine");
    EXPECT_EQ(page_table[2].playbacks[5].stack, 0);
    // Unlike the kinds above, a page outlives its removal and keeps its name.
    console.tell(
        CommsDraft(COMMS_SYNC_REMOVE, 40).u16(10, SYNC_TO_SLAVES).u16(12, SYNC_KIND_PAGE).u32(24, 2));
    EXPECT_STREQ(page_table[2].name, "Mine");
    console.tell(before);
    EXPECT_EQ(page_table[2].playbacks[5].stack, 1);
    EXPECT_EQ(bytesOf(stateOf(pages, 2)), bytesOf(before));
}

TEST_F(SyncedKinds, ASlaveSendsTheCountThatItEditedAndAMasterTheNewOne)
{
    // Taken before both edits. The slave sends this count, which says what state it has edited;
    // the master sends count + 2, since each of the two edits adds 1.
    const uint32_t count = cue_table[1]->change_count;
    ms_set_state(MS_STATE_SLAVE);
    EXPECT_FALSE(sync_may_edit());
    sync_cue_changed(cue_table[1]);
    sync_end_edit();
    const CommsMessage edit = console.take().at(0);
    EXPECT_EQ(edit.u16(10), SYNC_TO_MASTER);
    EXPECT_EQ(edit.u32(16), count);
    EXPECT_TRUE(slave.take().empty());

    // What it may not do itself, it asks for in the form that a master reads.
    ASSERT_TRUE(
        comms_forward_command(SYNC_TO_MASTER, 0, PATCH_COMMAND_UNPATCH, 12, 1, 0, 0, 0, 0, "", "", 0));
    // Kept until this side is the master, which then reads the request it made as a slave.
    const CommsDraft command(console.take().at(0));
    ms_set_state(MS_STATE_MASTER);
    sync_cue_changed(cue_table[1]);
    sync_end_edit();
    // back() takes the last message, as the change of state may have sent others before it.
    const CommsMessage news = slave.take().back();
    EXPECT_EQ(news.u16(10), SYNC_TO_SLAVES);
    EXPECT_EQ(news.u32(16), count + 2);
    console.tell(command);
    EXPECT_EQ(head_patched_record(12), nullptr);
}

TEST_F(SyncedKinds, WhatBuildsOnARefusedEditIsRefusedToo)
{
    ms_set_state(MS_STATE_MASTER);
    // Tells text 5 with the count of the state it builds on and returns what the table has
    // afterwards.
    const auto edit = [this](uint32_t count, const char *text) {
        console.tell(sync_data_message(5, count, "A,5,\"" + std::string(text) + "\",;"));
        return std::string(text_table[5]);
    };
    const int link = console.link;
    EXPECT_EQ(edit(1, "First"), "First"); // which is its state 2 then
    EXPECT_EQ(edit(1, "Late"), "First");
    // The count fits state 2, but the sender meant its own refused edit, so this one is refused as
    // well.
    EXPECT_EQ(edit(2, "Later"), "First");
    // Replies are fed in until the console has handled the refusal. After that a count of 2 does
    // mean "First".
    while (!comms_peer_handled_all(link))
        console.tell(CommsDraft(COMMS_HELLO).u16(10, COMMS_HELLO_REPLY));
    EXPECT_EQ(edit(2, "Second"), "Second");
}

TEST_F(SyncedKinds, ChannelsAreGivenToWhoAsks)
{
    prog_set_channel(3, 200, nullptr, 0);
    prog_changed();
    // 250 channels from 1 come in two messages, 1 to 200 and 201 to 250.
    console.tell(CommsDraft(COMMS_CHANNEL_REQUEST).u16(10, 250).u16(12, 1));
    const auto words = console.take();
    ASSERT_EQ(words.size(), 2u);
    EXPECT_TRUE(words[0].u16(10) == 200 && words[1].u16(10) == 50 && words[1].u16(12) == 201);
    console.tell(CommsDraft(words[0]));
    EXPECT_EQ(remote_channel_words[3] >> 8 & 0xff, 200u);

    // The answer has channel 3 but not 4, so its count is 1 although both have the owner.
    head_table[3].owner_number = head_table[4].owner_number = 2; // nothing drives the second
    console.tell(CommsDraft(COMMS_OWNER_REQUEST).u32(12, 2));
    const CommsMessage owned = console.take().at(0);
    EXPECT_TRUE(owned.u16(10) == 1 && owned.u32(12) == 3 && owned.u32(16) == channel_output[3]);

    // Such an answer counts where nothing here drives the channel, until the next one.
    const auto level = [](int channel) { return chan_value(channel) >> 8 & 0xff; };
    // 9 - channel is the other of the two. In the second round 4 falls back to 0 as 5 gets 99, so
    // a new answer replaces the old one. Channel 3 is driven here and keeps its 200.
    for (const uint32_t channel : {4, 5}) {
        console.tell(CommsDraft(COMMS_CHANNEL_VALUES)
                         .u16(10, 2)
                         .u32(12, channel)
                         .u32(16, 99 << 8)
                         .u32(20, ~0u)
                         .u32(24, 0));
        EXPECT_TRUE(level(3) == 200 && level(int(channel)) == 99 && level(int(9 - channel)) == 0);
    }

    // The entry ~0 is no channel and must not keep 5 from being marked.
    console.tell(CommsDraft(COMMS_CHANNEL_LIST).u16(10, 2).u32(12, ~0u).u32(16, 5));
    EXPECT_TRUE(head_table[5].sync_flags & SYNC_VALUE);
    EXPECT_EQ(slave.take().size(), 1u);
}

TEST_F(SyncedKinds, AMasterPassesOnWhatConcernsOtherUsers)
{
    for (const int state : {MS_STATE_OFF, MS_STATE_MASTER}) {
        ms_set_state(state);
        for (const int type : {COMMS_USER_SETTINGS, COMMS_USER_FLAGS})
            console.tell(CommsDraft(type, 20).u32(12, current_user + 1u));
        EXPECT_EQ(slave.take().size(), state == MS_STATE_MASTER ? 2u : 0u);
    }
}

TEST_F(SyncedKinds, AConsoleTriesTheLinkAndTakesItsChannelsBack)
{
    CommsDraft test(COMMS_TEST);
    // 5000 words of 4 bytes after the first 12 bytes make the 20012 that are reported.
    for (uint32_t word = 0; word < 5000; ++word)
        test.u32(12 + 4 * int(word), word);
    // Infos go where errors go, so take_messages() gets both.
    host_info_message = host_error_message;
    console.tell(test);
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Comms received test size 20012 bytes"});
    // A single wrong word must be named by its index and the value found.
    console.tell(test.u32(12 + 4 * 4321, 7));
    EXPECT_EQ(take_messages().back(), "Comms RX test error long32 4321 = 7");

    multi_console_mode = multi_console_table[9] = 3;
    // 1 leaves the 3 in place and 0 clears both, with one message for the two orders.
    for (const uint32_t value : {1, 0}) {
        console.tell(CommsDraft(COMMS_TAKEN_BACK).u16(10, 2).u32(12, value));
        EXPECT_TRUE(multi_console_mode == value * 3 && multi_console_table[9] == value * 3);
    }
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Channels taken back by master console"});
}

TEST_F(SyncedKinds, TheDebugFlagWritesRecordsToTheCommsLog)
{
    char text[100] = "";
    comms_log = fmemopen(text, sizeof text, "w");
    engine_tick = 9;
    console.tell(sync_data_message(5, 2, "A,5,\"unseen\",;"));
    // Set between the two records, so the first must be missing from the log.
    engine_debug_flags = 0x800;
    console.tell(sync_data_message(5, 3, "A,5,\"seen\",;"));
    // Closing flushes the stream, so text is complete only now. The exchange leaves comms_log
    // null, so that nothing writes to a closed stream.
    fclose(std::exchange(comms_log, nullptr));
    EXPECT_STREQ(text, "\nRX sync data sys tick 9\nA,5,\"seen\",;");
}
