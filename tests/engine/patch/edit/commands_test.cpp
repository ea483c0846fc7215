/*
 * Exercises patching, moving, renumbering, cloning, highlighting and copying of heads, through
 * keypad texts and direct calls, and compares the head list, table records, cues and groups that
 * result. The tests share the KeypadRig fixture: type_in patches heads, cmd_set_text fills the
 * command line that the next command reads, and host_confirm answers when a command asks. Loops
 * that need a blank show call start_anew first. Several refusals are proved by recording the show
 * before the call and comparing it afterwards. Table addresses are absolute, with 512 to a
 * universe, so 2-1 is 513.
 */
#include "engine/show/cues/fx.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/group_records.h"
#include "engine/patch/links.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/show/palettes/grids.h"
#include "engine/console/commands/addressing.h"
#include "engine/console/commands/copy_command.h"
#include "engine/console/commands/numbering.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/console/generate/generator_steps.h"
#include "engine/show/items/items.h"
#include "engine/patch/links.h"
#include "engine/services/media_servers.h"
#include "engine/undo/journal.h"
#include "engine/undo/actions.h"
#include "engine/show/edits/undo.h"
#include "tests/support/keypad_rig.h"
#include "tests/support/saved_objects.h"

using PatchCommands = KeypadRig;

TEST_F(PatchCommands, KeypadTextsGiveAddressesAndNumbers)
{
    // Before the @ stands a count or a range of numbers, after it the place; / sets the spacing
    // and * the first number. So 1>4@2-1/20 puts heads 1 to 4 at 513, 533, 553 and 573. In the
    // expected list, u marks an unpatched head, which still keeps a slot in the table.
    const struct {
        const char *type, *text, *heads;
        bool theatre = false;
    } cases[] = {
        {CMY_WASH, "3@1-11", "7@2 8@11 9@28 10@45"},
        {CMY_WASH, "1>4@2-1/20", "7@2 1@513 2@533 3@553 4@573"},
        {CMY_WASH, "*100", "7@2 100@3"},
        {CMY_WASH, "2@+1*50", "7@2 50@3 51@20"},
        {CMY_WASH, "2@0", "7@2 8@3u 9@20u"},
        {DIMMER, ">12@3.5", "7@2 12@1029"},
        {DIMMER, "9>4@600", "7@2 9@600"},
        {DIMMER, "3", "8@1 7@2 9@3 10@4"},
        {DIMMER, "40@10", "7@2 40@10", true},
        {RGB_PAR, "3@10", "7@2 8@10 9@13 10@16"},
        {BATTEN, "2@101", "7@2 8@101 19@143"},
        {CMY_WASH, "3@3-479", "7@2 8@1503 9@1520"},
        {CMY_WASH, " 2 @ 2 - 1 / 20 ", "7@2 8@513 9@533"},
        {CMY_WASH, "3@1-478", "7@2 8@478 9@495 10@513"},
        {CMY_WASH, "1@+500", "7@2 8@513"},
    };
    // A wash is 17 channels wide and may not cross a universe border. For 3@1-478 the second one
    // covers 495 to 511, so the third skips 512 and starts at 513.
    for (const auto &c : cases) {
        start_anew();
        // Head 7 at address 2 is an obstacle in each case. Numbers go on from 8 unless the text
        // names others, and three dimmers without an address must fill 1, 3 and 4 around it.
        type_in(DIMMER, "@2*7");
        // With this option on, 40@10 means head 40 at address 10 instead of forty heads from
        // there.
        option_theatre_patch = c.theatre;
        type_in(c.type, c.text);
        EXPECT_EQ(heads(), c.heads) << c.text;
        EXPECT_TRUE(checkPatch());
    }
    // Just one case runs out of space: 3@3-479 places washes at 1503 and 1520, but a third from
    // 1537 would lie behind the last address, 1536.
    EXPECT_THAT(take_messages(), ElementsAre("No room to patch heads"));
}

TEST_F(PatchCommands, WhatIsRefusedLeavesTheShowAsItWas)
{
    type_in(CMY_WASH, "3@1");
    type_in(DIMMER, "2@100+200");
    // Taken once and compared only at the end, so a partial change left by any of the refused
    // calls below makes the test fail.
    const std::string before = show_dump();
    for (const char *text :
         {"99999999999@1-200", "1@9-1", "1@1-513", "1@5", "1@3-512", "4@@3-1", "4@A5", "2@3:1", "2@+", "1@3-",
          "1@3-1x", "1@3-1+x", "1@3-1/20+5", "2 3-1", "2-3-1", "1>x@3-1"})
        EXPECT_FALSE(type_in(CMY_WASH, text)) << text;
    // These texts address heads that exist, apart from 77. Wash 1 at 30 would cover 30 to 46,
    // where washes 2 and 3 stand, and at 3-510 it would run over the end of its universe.
    for (const char *text : {"77@300", "1@", "1@99999", "1@3-510", "4@20", "1@30", "1@3:1", "1@3-1+x"}) {
        cmd_set_text(text);
        EXPECT_FALSE(repatch_command()) << text;
    }
    // The first head in the way may go, but the second one may not.
    host_confirm = [](int, const char *question) { return int(strstr(question, "no 2 ") != nullptr); };
    // At 30 the wash meets head 2 (18 to 34) as well as head 3 (35 to 51). The yes for head 2 must
    // therefore have no effect until head 3 is settled too.
    for (const char *text : {"30", "3-510", "4-1", "+3-500", "3:1", "A5"}) {
        cmd_set_text(text);
        EXPECT_FALSE(moveHead(&head_table[1], 1, MOVE_ASK)) << text;
    }
    // One argument at a time gets the extreme value while the others stay plausible, so that each
    // check is reached by itself.
    for (int bad : {-1, INT32_MAX, INT32_MIN}) {
        EXPECT_FALSE(patch_from_file(DIMMER, bad, 300, 0, 0, 0, ""));
        EXPECT_FALSE(patch_from_file(DIMMER, 2, bad, 0, 0, 1, ""));
        EXPECT_FALSE(patch_from_file(DIMMER, 2, 300, bad, 0, 0, ""));
        EXPECT_FALSE(patch_move_head(1, bad, MOVE_ASIDE));
    }
    EXPECT_EQ(show_dump(), before);
}

TEST_F(PatchCommands, NoHeadMovesAsideUnlessAllInTheWayFindRoom)
{
    // A universe holds 30 washes of 17 channels, so 89 fill two universes and 29 places of the
    // third. The next place starts at 1024 + 29 * 17 + 1 = 1518.
    type_in(CMY_WASH, "89@1");
    const std::string before = show_dump(); // room for one more wash is left
    // From 40 the wash would cover 40 to 56 and so meet two others, those at 35 and 52.
    EXPECT_FALSE(patch_move_head(1, 40, MOVE_ASIDE));
    EXPECT_THAT(take_messages(), ElementsAre("Destination contains patched channels"));
    EXPECT_EQ(show_dump(), before);
    // At 35 it covers exactly the place of head 3, which can take the one at 1518.
    EXPECT_TRUE(patch_move_head(1, 35, MOVE_ASIDE));
    EXPECT_EQ(head_index_of(3), 1518);
}

TEST_F(PatchCommands, AHeadWithElementsMovesOnceForAllItsNumbers)
{
    type_in(BATTEN, "2@1");
    cmd_set_text("11");
    // Numbers 1 to 3 lie in the first batten, which takes 11 numbers and 42 channels, and 13 and
    // 14 lie in the second; 99 belongs to no head. Each batten must move once, not once per number
    // given.
    EXPECT_EQ(patch_move_heads({1, 2, 3, 99, 13, 14}, MOVE_ASK), 1);
    EXPECT_EQ(heads(), "1@11 12@53");
}

TEST_F(PatchCommands, MovesHeadsInTurnAndTheHighlightGoesAlong)
{
    type_in(CMY_WASH, "3@1");
    // The argument is a table index: 18 is where wash 2 starts.
    head_highlight_head(18);
    const std::pair<const char *, const char *> steps[] = {
        {"201/", "1@201 2@218 3@235"},   {"206/", "1@206 2@223 3@240"}, // each pushes the next one aside
        {"2-1/20", "1@513 2@533 3@553"}, {"U", "1@513u 2@533u 3@553u"}, {"101", "1@101 2@118 3@135"},
    };
    // Each step starts from where the last one left the heads, so the order of the table matters.
    // Unpatching with U keeps the heads in their slots, from which the next step patches them
    // again.
    for (const auto &[text, expected] : steps) {
        cmd_set_text(text);
        EXPECT_EQ(patch_move_heads({1, 2, 3}, MOVE_ASK), 1);
        EXPECT_EQ(heads(), expected);
    }
    // Head 1 would cover 110 to 126, which is partly its own old place and partly that of head 2.
    // Heads that move together don't count as obstacles.
    cmd_set_text("110");
    EXPECT_EQ(patch_move_heads({1, 2, 3}, MOVE_ASK), 1) << "they make way for one another unasked";
    EXPECT_EQ(heads(), "1@110 2@127 3@144");
    cmd_set_text("3-1/5"); // they would stand on one another
    EXPECT_FALSE(patch_move_heads({1, 2, 3}, MOVE_ASIDE));
    EXPECT_EQ(heads(), "1@110 2@127 3@144");
    // The highlight was set while head 2 stood at 18. Its level must now be found at the head's
    // new intensity channel, and switching it off must leave nothing behind at the old ones.
    EXPECT_EQ(head_table[channel(2, ATTRIB_INTENSITY)].prog_level, 255);
    head_highlight_off();
    EXPECT_TRUE(prog_is_empty());
}

TEST_F(PatchCommands, SeveralHeadsMoveTogetherOrNotAtAll)
{
    type_in(CMY_WASH, "3@1");
    // The spots are 29 channels wide and must stay at 1425, 1454 and 1483 throughout, although the
    // numbers to move fit them as well.
    type_in(CMY_SPOT, "3@3-401*1"); // they share the washes' numbers
    for (const char *text : {"1@401*11", "1@418*12", "1@435*13"})
        type_in(DIMMER, text);
    // These are static so that the lambda can use them without a capture. The first yes_answers
    // questions get a yes and the next one a no.
    static int yes_answers, questions;
    host_confirm = [](int, const char *) { return int(++questions <= yes_answers); };
    const struct {
        std::vector<uint32_t> numbers;
        const char *text;
        int questions;
        const char *washes;
    } cases[] = {
        {{1, 2, 3}, "401", 3, "1@401 2@418 3@435"},
        {{1, 2}, "8", 0, "1@8 2@25 "},
        {{2, 1}, "8", 0, "2@8 1@25 "}, // each takes the other's place
        {{1, 2, 3}, "1", 0, "1@1 2@18 3@35"},
        {{1, 2, 3}, "+2-490", 0, "1@1002 2@1025 3@1042"},
        {{1, 2, 3}, "3-480", 0, nullptr}, // the last ones would stand behind the end
        {{1, 2, 3}, "3-1/5", 0, nullptr},
    };
    // The cases build on one another. With +2-490 head 1 covers 1002 to 1018; head 2 would cross
    // the border at 1024 from 1019, so it starts at 1025 and head 3 at 1042.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        const QByteArrayList before = saved_objects();
        // Says no to each question in turn: for 401, first to the dimmer met first, then to the
        // second after one yes, then to the third after two. After a no, nothing further may be
        // asked and nothing may have moved.
        for (yes_answers = 0; yes_answers < c.questions; ++yes_answers) {
            questions = 0;
            cmd_set_text(c.text);
            EXPECT_FALSE(patch_move_heads(c.numbers, MOVE_ASK));
            EXPECT_EQ(questions, yes_answers + 1);
            EXPECT_TRUE(show_is(before));
        }
        // The loop has left yes_answers equal to the expected number of questions, so all of those
        // get a yes. One question more would get a no and make the move fail.
        questions = 0;
        cmd_set_text(c.text);
        EXPECT_EQ(patch_move_heads(c.numbers, MOVE_ASK), c.washes != nullptr);
        // The blank that ends some of the expected texts closes the address, so that 2@25 can't
        // match 2@250.
        if (c.washes)
            EXPECT_THAT(heads(), testing::AllOf(HasSubstr("1@1425 2@1454 3@1483"), HasSubstr(c.washes)));
        else
            EXPECT_TRUE(show_is(before));
    }
}

TEST_F(PatchCommands, HighlightsFreeSlotsByFlagAndHeadsInTheProgrammer)
{
    type_in(DIMMER, "1@1");
    grand_master_level = 128;
    // The highlight level depends on the grand master: at 128 it gives 127, not 255.
    channel_highlight(1);
    EXPECT_EQ(head_table[1].prog_level, 127);
    // Slot 9 holds no head, so moving there takes the highlight out of the programmer. Free slots
    // are marked by STATE_HIGHLIGHT instead.
    highlight_move_to(9);
    EXPECT_TRUE(prog_is_empty());
    head_set_highlight(9, 200);
    // A level of 0 lights nothing and so doesn't add to the count.
    head_set_highlight(10, 0);
    EXPECT_EQ(highlight_count, 1);
    option_test_mode = 1;
    EXPECT_FALSE(head_toggle_highlight(10, 200));
    head_highlight_off();
    EXPECT_FALSE(head_table[9].state & STATE_HIGHLIGHT);
}

TEST_F(PatchCommands, FurtherAddresses)
{
    type_in(DIMMER, "2@1");
    // A head has its own address and up to five more. The impossible 99999 is skipped without
    // using up a place, 2.1 becomes 513, and 16 is one too many. The call reports failure but
    // keeps the five that fit.
    EXPECT_FALSE(patch_multi_address(1, "11+1-12+2.1+99999+14+15+16"));
    EXPECT_THAT(head_table[1].extra_address, ElementsAre(11, 12, 513, 14, 15));
    EXPECT_THAT(take_messages(), ElementsAre("Max 6 DMX addresses"));
    for (const char *text : {"12", "2@2+12"}) { // head 1 is there, too
        cmd_set_text(text);
        // A text with an @ goes through the whole repatch command, a bare address straight to the
        // function for one further address. Both must respect the owner of slot 12.
        EXPECT_FALSE(*text == '2' ? repatch_command() : patch_place_extra_address(&head_table[2], 0, 1));
        EXPECT_EQ(head_table[12].mirror_of, 1);
    }
    EXPECT_FALSE(patch_multi_address(2, "12"));
    take_messages();
    host_confirm = [](int, const char *) { return 1; };
    cmd_set_text("12");
    EXPECT_EQ(patch_place_extra_address(&head_table[2], 0, 1), 1);
    EXPECT_EQ(head_table[12].mirror_of, 2);
    // Once confirmed, the address changes owner. Its place in head 1's list becomes 0 and the
    // later entries don't move up.
    EXPECT_EQ(head_table[1].extra_address[1], 0u);

    // No other head fits there.
    EXPECT_FALSE(patch_place_head(12, head_table[1].personality, 50));
    EXPECT_THAT(take_messages(), ElementsAre("Channel 12 already in use by Dimmer"));

    cmd_set_text("1@2-9+30");
    EXPECT_TRUE(repatch_command());
    // mirror_of holds the table index of the owner, so it has to follow the head to 512 + 9 = 521.
    // The old further address 11 is given up in the same step.
    EXPECT_EQ(head_table[30].mirror_of, 521);
    EXPECT_FALSE(head_table[11].chan_type & CHAN_EXTRA_CHAN);

    type_in(DIMMER, "1@40");
    EXPECT_FALSE(patch_multi_address(521, "40"));
    EXPECT_FALSE(head_table[40].chan_type & CHAN_EXTRA_CHAN);

    // An unpatched head gives its further addresses to the next one.
    head_mark_unpatched(521);
    type_in(DIMMER, "1@30");
    patch_refresh_links();
    EXPECT_TRUE(head_table[30].personality);
    EXPECT_FALSE(head_table[30].chan_type & CHAN_EXTRA_CHAN);
}

TEST_F(PatchCommands, RepatchingGivesAHeadAllItsAddressesOrNone)
{
    type_in(DIMMER, "1@1+11");
    type_in(RGB_PAR, "1@101*1");
    type_in(CMY_WASH, "1@1025");
    const QByteArrayList before = saved_objects();
    // Address 3-1 is 1025, where the wash stands. The other texts repeat an address, name a
    // universe that doesn't exist or give seven addresses in all. Mostly the first address is
    // free, so a command that placed the head before checking the rest would be caught.
    for (const char *text : {"1@3-100+3-1", "1@3-100+3-101+3-1", "1@3-100+3-100", "1@3-100+9-1",
                             "1@3-100+21+22+23+24+25+26", "1@3-1+3-100"}) {
        cmd_set_text(text);
        EXPECT_FALSE(repatch_command()) << text;
        EXPECT_TRUE(show_is(before)) << text;
    }
    // The index is fetched before the move, since the number leads to another slot afterwards.
    const int head = head_index_of(1);
    cmd_set_text("1@2-1+2-100");
    EXPECT_TRUE(repatch_command());
    EXPECT_THAT(heads(), Not(HasSubstr('@' + std::to_string(head) + ' ')));
    EXPECT_THAT(head_table[513].extra_address, ElementsAre(612, 0, 0, 0, 0));
}

TEST_F(PatchCommands, ACloneTakesNoOtherHeadsAddressNorItsDevice)
{
    type_in(DIMMER, "1@1+100");
    // An RDM UID identifies a single device, so a copy of the head must start without one.
    head_table[1].rdm_uid = 7;
    EXPECT_FALSE(patch_clone_head(1, 100));
    ASSERT_TRUE(patch_clone_head(1, 101));
    EXPECT_EQ(head_table[101].rdm_uid, 0u);
}

TEST_F(PatchCommands, AClonedHeadStandsBesideTheOther)
{
    for (const char *type : {CMY_WASH, LED_BAR, BATTEN, "Generic_Multi Tilt Bar_5 heads 23ch"}) {
        start_anew();
        type_in(type, "1@1");
        // The copy goes to 1025, so each of its channels lies exactly 1024 above its source. The
        // search below relies on this distance.
        ASSERT_TRUE(patch_clone_head(1, 1025)) << type;
        int found = 0;
        for (const StageItem *item = stage_items; item; item = item->next) {
            if (item->head_index < 1025)
                continue;
            ++found;
            const StageItem *source = item_find_for_head(item->head_index - 1024);
            ASSERT_TRUE(source) << type;
            EXPECT_EQ(item->x, source->x + 0.5f);
            EXPECT_EQ(item->head_number, head_table[item->head_index].head_number);
        }
        // A fixture with several cells still gets one stage item, not one per cell.
        EXPECT_EQ(found, 1) << type;
    }
}

TEST_F(PatchCommands, AWholeMediaServerGivesItsLayersTheirNames)
{
    type_in("Media Server_Vendrel_8 Layers", "1@2-1*20");
    // Each row gives folder, image, file and name. A folder is labelled with the name of its first
    // image, so folders 1 and 7 become Dawn and Night.
    data().write("thumbs/local/index.csv", "1 0 a.jpg Dawn\n1 1 b.jpg Rain\n7 0 c.jpg Night\n");
    const int layer = head_index_of(20);
    int count = 0;
    const PersonRange *folders =
        media_value_label(layer + media_bank_chan_offset(layer), &count, 0, 1); // at folder 0, which has none
    ASSERT_EQ(count, 2);
    EXPECT_STREQ(folders[0].name, "Dawn");
    EXPECT_STREQ(folders[1].name, "Night");
    // The layer still points at folder 0, for which the index has no rows, so all the images get
    // numbered names.
    const PersonRange *images = media_value_label(layer + media_image_chan_offset(layer), &count, 0, 1);
    ASSERT_EQ(count, 255);
    EXPECT_STREQ(images[3].name, "Img 3");
    EXPECT_TRUE(head_table[head_index_of(27)].state & STATE_MEDIA_HEAD);
    EXPECT_FALSE(head_table[head_index_of(28)].state & STATE_MEDIA_HEAD) << "the output";
}

TEST_F(PatchCommands, InADebugModeAllHeadsDoWhatTheFirstSelectedOneDoes)
{
    type_in(CMY_WASH, "2@1*1");
    type_in(RGB_WASH, "1@101*3");
    engine_debug_flags = 2;
    sel_add_head(head_index_of(2));
    // Only head 2 is set; prog_changed then passes the value on to the others. Head 3 mixes red,
    // the opposite of cyan, so 55 arrives there as 255 - 55 = 200.
    ASSERT_TRUE(prog_set_channel(channel(2, ATTRIB_CYAN), 55, nullptr, 0));
    prog_changed();
    EXPECT_EQ(head_table[channel(1, ATTRIB_CYAN)].prog_level, 55);
    EXPECT_EQ(head_table[channel(3, ATTRIB_CYAN)].prog_level, 200) << "it mixes red";
    EXPECT_EQ(prog_channel_count, 3u);
    EXPECT_EQ(prog_scene->channel_count, 3u);
    prog_clear();
    EXPECT_EQ(prog_channel_count, 0u);
}

// Older shows have heads that stand where another one is repeated.
TEST_F(PatchCommands, AFurtherAddressStaysWhenAHeadLeavesIt)
{
    type_in(DIMMER, "3@1");
    // Written straight into the record, because commands refuse a further address where a head
    // stands. patch_refresh_links then brings the links in line with the list.
    head_table[1].extra_address[0] = 2;
    head_table[1].extra_address[1] = 3;
    patch_refresh_links();
    // The mark of a repeated address belongs to the slot, not to the head in it: it must not
    // travel to 30, and slot 2 must still lead to head 1.
    EXPECT_EQ(patch_move_head_records(2, 30), 1);
    EXPECT_FALSE(head_table[30].chan_type & CHAN_EXTRA_CHAN);
    EXPECT_EQ(patch_extra_owner(2), &head_table[1]);
    EXPECT_TRUE(patch_unpatch_head(3, 1));
    EXPECT_EQ(patch_extra_owner(3), &head_table[1]);
}

TEST_F(PatchCommands, AVirtualDimmerAtAFurtherAddressKeepsItsLamp)
{
    type_in(RGB_PAR, "1@1");
    type_in(DIMMER, "3@101");
    const int dimmer = head_vdim_channel(1);
    head_table[101].extra_address[0] = uint32_t(dimmer);
    patch_refresh_links();
    EXPECT_EQ(patch_extra_owner(dimmer), &head_table[101]);
    EXPECT_FALSE(patch_place_head(dimmer, head_table[101].personality, 50)) << "a head is repeated there";
    // A dimmer with the same number as a lamp can serve as its intensity. Two such candidates must
    // not displace the virtual dimmer the lamp already has.
    head_table[102].head_number = head_table[103].head_number = 1;
    rebuildDmxMap();
    EXPECT_EQ(head_vdim_channel(1), dimmer);
}

TEST_F(PatchCommands, AGridFollowsALampThatTakesTheNumberOfALoneDimmer)
{
    type_in(RGB_PAR, "1@1");
    // Without its virtual dimmer the lamp has no intensity until it shares a number with a real
    // one. The dimmer at 101 gets number 2, which the lamp takes over below.
    patch_remove_vdims(1);
    type_in(DIMMER, "1@101");
    grid_resize(1, 2, 1);
    grid_set_cell(grid_table[1], 0, 1, 1, 0, 0, 0);
    cmd_set_text("2");
    head_number_command(&head_table[1], 1);
    rebuildDmxMap();
    EXPECT_EQ(grid_table[1]->cells[0].intensity, 101u);
}

TEST_F(PatchCommands, ALampThatDimsAnotherStaysInItsGroupsWhenAnEditIsUndone)
{
    type_in(RGB_PAR, "1@1");
    patch_remove_vdims(1);
    type_in(DIMMER, "1@101");
    group_store(group_with_heads(1, std::vector{1u, 101u}));
    // Number 2 is that of the dimmer at 101, which now dims the lamp. Both are members of the
    // group in their own right, and undoing the move must not drop the dimmer as if it were a mere
    // part of the lamp.
    head_table[1].head_number = 2;
    rebuildDmxMap();
    ASSERT_EQ(head_vdim_channel(1), 101);
    option_undo_mode = UNDO_MODE_ACTIONS;
    undo_write_backups();
    patch_move_head(1, 201, MOVE_ASK);
    undo_finish_open_step();
    ASSERT_TRUE(undo_action());
    EXPECT_THAT(group_heads(group_table[1]), ElementsAre(1, 101));
}

TEST_F(PatchCommands, ALampOfTheUsersStaysWhenTheFixtureThatItDimsGoes)
{
    const std::pair<const char *, std::function<void()>> edits[] = {
        {"unpatched", [] { patch_unpatch_head(513, 1); }},
        {"morphed into a type with a dimmer",
         [] {
             chosen_personality = load("Generic_LED Par_RGBWAUV 8ch");
             patch_morph_heads(513, MOVE_ASK);
         }},
        {"morphed into one without",
         [] {
             chosen_personality = load("Generic_Pixel_RGBW");
             patch_morph_heads(513, MOVE_ASK);
             EXPECT_EQ(head_vdim_channel(513), 100);
         }},
        {"morphed into one with cells, which need a dimmer each",
         [] {
             chosen_personality = load(PIXEL_STRING);
             patch_morph_heads(513, MOVE_ASK);
             // The string has 20 cells of three channels each, from 513 to 570, and one shared
             // dimmer can't serve them all.
             for (int cell = 513; cell < 573; cell += 3)
                 EXPECT_TRUE(head_vdim_channel(cell)) << cell;
         }},
        {"without virtual dimmers", [] { patch_remove_vdims(513); }},
        {"renumbered",
         [] {
             cmd_set_text("5");
             head_number_command(&head_table[513], 1);
             // The dimmer takes the new number along with the fixture, as the shared number is
             // what ties them together.
             EXPECT_EQ(item_find_for_head(100)->head_number, 5u);
         }},
    };
    for (const auto &[name, edit] : edits) {
        SCOPED_TRACE(name);
        start_anew();
        type_in(DIMMER, "1@100");
        // The *1 gives the lamp the number of the dimmer at 100, so no virtual dimmer is needed
        // and 100 becomes its intensity.
        type_in(RGB_PAR, "1@513*1");
        ASSERT_EQ(head_vdim_channel(513), 100);
        set_in_cue(1, 100, 200);
        edit();
        rebuildDmxMap();
        ASSERT_TRUE(head_patched_record(100));
        EXPECT_TRUE(item_find_for_head(100));
        // A slot that was merely cleared and filled again would have lost its cue level, so this
        // shows that the dimmer itself was kept.
        EXPECT_EQ(in_cue(1, 100), 200);
    }
}

TEST_F(PatchCommands, AFixtureWhoseDimmerGoesIsLitAsBefore)
{
    for (const char *type : {CMY_WASH, "Generic_Fresnel", ""}) {
        SCOPED_TRACE(type);
        start_anew();
        type_in(DIMMER, "1@100");
        type_in(RGB_PAR, "1@513*1");
        set_in_cue(1, 100, 200);
        // Without a type name there is no personality to morph into, and the dimmer is unpatched
        // instead.
        chosen_personality = *type ? load(type) : nullptr;
        if (chosen_personality)
            patch_morph_heads(100, MOVE_ASK);
        else
            patch_unpatch_head(100, 1);
        rebuildDmxMap();
        ASSERT_TRUE(head_vdim_channel(513));
        // The replacement dimmer may stand in any slot, so it is looked up again. It must have
        // inherited the 200 stored for the one that went.
        EXPECT_EQ(in_cue(1, head_vdim_channel(513)), 200);
    }
}

TEST_F(PatchCommands, RenumberingKeepsVirtualDimmers)
{
    type_in(DIMMER, "60@101");
    type_in(RGB_PAR, "3@1");
    patch_renumber_heads(0);
    EXPECT_THAT(heads(), testing::StartsWith("1@1 2@4 3@7 101@101 102@102"));
    patch_number_by_type();
    EXPECT_THAT(heads(), testing::StartsWith("61@1 62@4 63@7 1@101"));
    patch_number_by_address();
    cmd_set_text("500/10");
    // A last argument of 1 starts the series at 500 and the 0 on the next call continues it by the
    // step, giving 510. Head 7 isn't part of it and keeps its number.
    head_number_command(&head_table[1], 1);
    head_number_command(&head_table[4], 0);
    EXPECT_THAT(heads(), testing::StartsWith("500@1 510@4 7@7 101@101"));
    for (int head : {1, 4, 7})
        EXPECT_TRUE(head_vdim_channel(head));
}

TEST_F(PatchCommands, CopiesTheProgrammerInTurnAndBetweenTypes)
{
    type_in(RGB_PAR, "2@1");
    type_in(CMY_WASH, "3@101");
    for (uint32_t number : {1, 2}) {
        prog_set_channel(channel(number, ATTRIB_CYAN), int(number) * 100, nullptr, 0);
        prog_set_channel(channel(number, ATTRIB_INTENSITY), int(number) * 10, nullptr, 0);
        sel_add_head_number(number);
    }
    ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0));
    cmd_set_text("3>5,99");
    copy_head_data_command();
    const auto level = [](uint32_t number, int attribute) {
        return head_table[channel(number, attribute)].prog_level;
    };
    // Sources are used in turn: head 3 takes from 1, 4 from 2 and 5 from 1 again, while 99 is
    // passed over. The pars mix red, so 100 and 200 turn into 155 and 55 of cyan. Intensity is
    // copied unchanged.
    EXPECT_THAT((std::vector{level(3, ATTRIB_CYAN), level(4, ATTRIB_CYAN), level(5, ATTRIB_CYAN)}),
                ElementsAre(155, 55, 155));
    EXPECT_EQ(level(4, ATTRIB_INTENSITY), 20);
    // Two parts come from the selected heads and three from the copies, all within one effect.
    EXPECT_EQ(prog_scene->fx->part_count, 5u);
    for (uint32_t number = 1; number <= 5; ++number)
        EXPECT_EQ(head_table[channel(number, ATTRIB_INTENSITY)].prog_fx, prog_scene->fx);

    sel_clear_all();
    copy_head_data_command();
    EXPECT_THAT(take_messages(), ElementsAre("No source heads selected"));
}

TEST_F(PatchCommands, CopiesFromGroupToGroupByHeadsOrAsGroupValues)
{
    type_in(CMY_WASH, "6@1");
    for (uint32_t id : {1, 2, 3})
        group_store(group_with_heads(int(id), std::vector{id * 34 - 33, id * 34 - 16}));
    const auto copy_by_keypad = [] {
        sel_clear_all();
        sel_select_group(1);
        cmd_set_text("G2");
        // The tag marks the G as the group key, not as a typed letter.
        cmd_tags[0] = KEY_GROUP;
        copy_head_data_command();
    };

    option_group_cues = GROUP_CUES_OFF;
    for (uint32_t number : {1, 2})
        prog_set_channel(channel(number, ATTRIB_CYAN), int(number) * 100, nullptr, 0);
    copy_by_keypad();
    EXPECT_TRUE(copy_group_to_group(1, 3));
    for (uint32_t number : {3, 4, 5, 6})
        EXPECT_EQ(head_table[channel(number, ATTRIB_CYAN)].prog_level, number % 2 ? 100 : 200) << number;

    prog_clear();
    // In this mode values belong to the group itself, not to its heads, and an effect part holds
    // the group's number in its channel field.
    option_group_cues = GROUP_CUES_ONLY;
    sel_clear_all();
    sel_select_group(1);
    ASSERT_TRUE(gcue_prog_set_simple(1, ATTRIB_CYAN, 77, 0, nullptr, 0));
    ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0));
    copy_by_keypad();
    EXPECT_TRUE(copy_group_to_group(1, 3));
    for (int group : {1, 2, 3}) {
        EXPECT_TRUE(gcue_prog_find_attr(group, ATTRIB_CYAN)) << group;
        const std::span parts(prog_scene->fx->parts, prog_scene->fx->part_count);
        EXPECT_EQ(std::ranges::count(parts, uint32_t(group), &WavePart::channel), 1) << group;
    }
    // Copying into other groups must leave the user's selection as it was.
    EXPECT_EQ(first_selected_group, 1);
    EXPECT_FALSE(copy_head_data_to_group(9));
    EXPECT_THAT(take_messages(), ElementsAre("Invalid group"));
}
