/*
 * Checks how heads in the patch and RDM devices on the line stay together through linking, moving,
 * morphing, fixing overlaps and loading shows. The tests share RdmPatching, which gives them an
 * empty patch, a Line and a saved type for its devices. After an edit, line.runUntilIdle lets the
 * simulated device take the request and answer, and a head that follows its device does so on that
 * answer. Results are therefore mostly compared after the ticks, often by expect_at, which looks
 * at device, link and output together.
 */
#include <QFile>
#include <gmock/gmock.h>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/external_heads.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/settings.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"

namespace
{
class RdmPatching : public testing::Test
{
protected:
    RdmPatching()
    {
        // Called for its side effect: it puts the message hooks in place before a test does
        // anything that reports.
        reports();
        save_type_of_line_devices();
    }
    RdmDevice *device_at(int address)
    {
        // Ids count up from 0x123400000001 by the number of devices on the line. Maker 0x1234 with
        // the default model 7 leads to the type saved in the constructor.
        return line.add(0x123400000001 + line.devices.size(), {.address = address});
    }
    static void save_par_mode(const char *mode, int channels, int rdm_personality)
    {
        Fixture par("Acme", "Par", mode);
        for (int i = 0; i < channels; ++i)
            par.channel("Level", i ? ATTRIB_CYAN + i - 1 : ATTRIB_INTENSITY);
        // With 0 the ids stay unset, and the type can be found by its names alone.
        if (rdm_personality) {
            par->esta_id = 0x1234;
            par->rdm_model = 7;
            par->rdm_personality = uint16_t(rdm_personality);
        }
        par.save();
        headidx_generate(1);
    }
    // Its first mode has four channels, its second five.
    RdmDevice *patched_device_of_two_modes()
    {
        save_par_mode("5ch", 5, 2);
        RdmDevice *device = device_at(1);
        line.script = [this](const Asked &asked) {
            // The script runs before the device acts: the request that sets mode 2 still leaves 4
            // here, and the next one makes it 5. As nullopt is returned, the device then answers
            // for itself.
            line.devices[asked.uid].footprint = 3 + line.devices[asked.uid].mode;
            return std::nullopt;
        };
        rdm_request_personalities(device, 0);
        line.runUntilIdle();
        EXPECT_TRUE(rdm_patch_device(device));
        return device;
    }
    void plain_head_at(int channel, int number)
    {
        // Four channels, so a head at 100 is in the way of a four-channel device that starts
        // anywhere from 97 to 103.
        patch_place_head(channel, make_personality("Other", "Wash", {{0}, {4}, {5}, {6}}), number);
        rebuildDmxMap();
    }
    QByteArray data_path(const char *name) const { return QFile::encodeName(patch.data.path(name)); }
    // Where the device really is, and its head with output.
    void expect_at(const RdmDevice *device, int address)
    {
        EXPECT_EQ(line.devices[device->uid].address, address);
        EXPECT_EQ(rdm_device_head(device), address);
        EXPECT_TRUE(rdm_head_sending_on(address));
    }

    EmptyPatch patch;
    Line line;
};
} // namespace

TEST_F(RdmPatching, AHeadFollowsItsDeviceOnceThatConfirms)
{
    plain_head_at(100, 50);
    RdmDevice *device = device_at(1);
    ASSERT_TRUE(rdm_patch_device(device));
    rdm_set_dmx_address(device, 3); // onto its own channels
    // The request is only on its way; a head that moved now would be in the wrong place if the
    // device refused.
    EXPECT_EQ(rdm_device_head(device), 1);
    line.runUntilIdle();
    expect_at(device, 3);

    // 98 to 101 overlaps the head at 100. The device has taken the address all the same, so the
    // clash is marked and its head goes dark.
    rdm_set_dmx_address(device, 98);
    line.runUntilIdle();
    EXPECT_TRUE(device->flags & RDM_CONFLICT);
    EXPECT_FALSE(rdm_head_sending_on(3));
    rdm_set_dmx_address(device, 20);
    line.runUntilIdle();
    expect_at(device, 20);

    // The device now refuses a new address with a NACK, and the head has to stay with it at 20.
    line.devices[device->uid].keeps_address = true;
    EXPECT_TRUE(rdm_move_device_with_head(device, 40));
    line.runUntilIdle();
    expect_at(device, 20);
    EXPECT_THAT(reports(), testing::Contains("RDM fixture 1234-00000001 stays at address 20"));
    line.devices[device->uid].keeps_address = false;

    // Unlike rdm_set_dmx_address above, this call refuses at once when there is no room: 99 to 102
    // would meet the head at 100.
    EXPECT_FALSE(rdm_move_device_with_head(device, 99));
    EXPECT_TRUE(rdm_move_device_with_head(device, 30));
    line.runUntilIdle();
    expect_at(device, 30);
    // The uid kept in the head must survive a reset of the links.
    rdm_reset_head_links();
    EXPECT_EQ(head_table[30].rdm_uid, device->uid);

    uint32_t &marks = head_table[30].personality->marks;
    EXPECT_TRUE(marks & PERSON_MARK_GROUPS);
    // The mark is set by now, so it is cleared to see whether a check without moves sets it again.
    marks = 0;
    rdm_fix_all(1, 1);
    EXPECT_FALSE(marks) << "a check that moves nothing leaves the user's groups alone";
}

TEST_F(RdmPatching, AHeadIsMorphedToItsDevicesNewMode)
{
    RdmDevice *device = patched_device_of_two_modes();
    const uint32_t number = head_table[1].head_number;
    // This head takes 9 to 12. Mode 2 at address 1 ends at 5 and is clear of it; at address 5 it
    // ends at 9 and hits it.
    plain_head_at(9, 50);
    rdm_set_personality(device, 2, 1);
    line.runUntilIdle();
    expect_at(device, 1);
    EXPECT_STREQ(head_table[1].personality->mode, "5ch");
    EXPECT_EQ(head_table[1].head_number, number);

    // Where the larger mode has no room, the head loses its output and its neighbour stays.
    rdm_set_dmx_address(device, 5);
    // Asked for before any tick has passed since the new address: in mode 2 the device would reach
    // 9 from there, in mode 1 it ends at 8.
    rdm_set_personality(device, 1, 1);
    line.runUntilIdle();
    expect_at(device, 5);
    rdm_set_personality(device, 2, 1);
    line.runUntilIdle();
    EXPECT_TRUE(device->flags & RDM_CONFLICT);
    EXPECT_FALSE(rdm_head_sending_on(5));
    EXPECT_EQ(head_table[9].head_number, 50u);
    rdm_set_dmx_address(device, 20);
    line.runUntilIdle();
    expect_at(device, 20);
    EXPECT_STREQ(head_table[20].personality->mode, "5ch");
}

TEST_F(RdmPatching, AModeChangesWithItsHeadOrNotAtAll)
{
    RdmDevice *device = patched_device_of_two_modes();
    plain_head_at(5, 50);
    // Five channels from 1 would reach the head at 5. rdm_set_personality lets the device change
    // and leaves its head dark in such a case; this call refuses, and neither changes.
    EXPECT_FALSE(rdm_change_device_personality(device, 2));
    line.runUntilIdle();
    EXPECT_EQ(device->personality, 1);
    EXPECT_EQ(line.devices[device->uid].mode, 1);
    EXPECT_STREQ(head_table[1].personality->mode, "4ch");

    ASSERT_TRUE(rdm_move_device_with_head(device, 20));
    line.runUntilIdle();
    EXPECT_TRUE(rdm_change_device_personality(device, 2));
    line.runUntilIdle();
    expect_at(device, 20);
    EXPECT_EQ(line.devices[device->uid].mode, 2);
    EXPECT_STREQ(head_table[20].personality->mode, "5ch");
}

TEST_F(RdmPatching, ATypeWithoutIdsIsFoundByTheNameOfTheNewMode)
{
    // These are the mode names that a LineDevice tells in its answer to 0x00E1. They have to do,
    // as no saved type carries the maker id 0x5555 used below.
    save_par_mode("Mode 1", 3, 0);
    save_par_mode("Mode 2", 3, 0);
    RdmDevice *device = line.add(0x555500000001, {.footprint = 3});
    // By its own sum the device would tell 3 + 2 - 1 = 4 channels for mode 2, so this answer is
    // made by hand with the 3 of the saved type.
    receive(reply_packet(device->uid, 0x21, 0x00E1, {be(2, 1) + be(3, 2) + chars("Mode 2")}));
    ASSERT_TRUE(rdm_patch_device(device));
    ASSERT_STREQ(head_table[1].personality->mode, "Mode 1");
    rdm_set_personality(device, 2, 1);
    line.runUntilIdle();
    expect_at(device, 1);
    EXPECT_STREQ(head_table[1].personality->mode, "Mode 2");
}

TEST_F(RdmPatching, AnAcceptedProposalMorphsTheSelectedHead)
{
    plain_head_at(100, 50);
    plain_head_at(200, 51);
    device_at(100);
    device_at(30);
    rdm_set_address_mode(RDM_ADDRESS_HEAD);
    // Head 50 stands at its device's address and is morphed in place. Head 51 at 200 has to move
    // to 30 as well, so its report names an address.
    for (const auto &[head, report] : {std::pair(100, "Morphed Hd 50 to Acme_Par_4ch"),
                                       std::pair(200, "Morphed Hd 51 to Acme_Par_4ch at 1-030")}) {
        sel_add_head(head);
        EXPECT_TRUE(rdm_apply_repatch());
        EXPECT_EQ(reports().back(), report);
        const HeadRecord *morphed = rdm_head_sending_on(rdm_find_device(rdm_cursor)->start_address);
        ASSERT_TRUE(morphed);
        EXPECT_STREQ(morphed->personality->file_stem, "Acme_Par_4ch");
        // On to the device at 30 for the second round.
        rdm_step_cursor(1);
    }
}

TEST_F(RdmPatching, OverlappingDevicesMoveIntoTheLowestGaps)
{
    // The head takes 3 to 6, which leaves 1 to 2 and 7 to 8 too small for four channels. With 9 to
    // 12 held by the first device, the lowest gaps start at 13 and 17.
    plain_head_at(3, 50);
    RdmDevice *devices[] = {
        device_at(9),  device_at(40), device_at(42), device_at(510), device_at(RDM_NO_ADDRESS),
        device_at(505)};
    const RdmFixResult result = rdm_fix_universe(0, 0, 1);
    line.runUntilIdle();
    expect_at(devices[0], 9);
    expect_at(devices[1], 13);
    expect_at(devices[2], 17);
    EXPECT_TRUE(devices[3]->flags & RDM_CONFLICT);  // it ends beyond the universe
    EXPECT_FALSE(devices[5]->flags & RDM_CONFLICT); // it ends with the universe
    // All six but the one at 510, which would end at 513.
    EXPECT_EQ(result.fixed, 5);
    EXPECT_EQ(result.bits, RDM_REPATCH_CHANGED | RDM_REPATCH_CONFLICT);
}

TEST_F(RdmPatching, AUniverseIsAddressedInARow)
{
    // In the row the first device takes 1 to 4. The second can't start at 5, as 5 to 8 meets this
    // head at 6 to 9, so it gets 10, and the third gets 14.
    plain_head_at(6, 50);
    RdmDevice *devices[] = {device_at(10), device_at(1), device_at(200)};
    ASSERT_TRUE(rdm_patch_device(devices[0]) && rdm_patch_device(devices[1])); // these two swap places
    EXPECT_TRUE(rdm_readdress_universe(0, 1, 1));
    line.runUntilIdle();
    expect_at(devices[0], 1);
    expect_at(devices[1], 10);
    expect_at(devices[2], 14);
    // 4 + 4 + 505 = 513 channels, one more than a universe has, even without the plain head.
    devices[2]->footprint = 505;
    EXPECT_FALSE(rdm_readdress_universe(0, 0, 0));
}

TEST_F(RdmPatching, SelectingAHeadAddressesTheDeviceOrMovesTheHead)
{
    plain_head_at(100, 50);
    RdmDevice *first = device_at(1),
              *second = line.add(0x123400000002, {.model = 8, .footprint = 3, .address = 9});
    rdm_set_address_mode(RDM_ADDRESS_DEVICE);
    rdm_step_cursor(1);
    line.runUntilIdle();
    // Parameter 0x1000 is identify: stepping the cursor to the second device turns it on there and
    // off at the first.
    EXPECT_EQ(line.devices[first->uid].values[0x1000], Bytes{0});
    EXPECT_EQ(line.devices[second->uid].values[0x1000], Bytes{1});
    sel_add_head(100);
    EXPECT_EQ(reports().back(), "Setting fixture to address 100 RDM mode 2");
    line.runUntilIdle();
    EXPECT_EQ(line.devices[second->uid].address, 100);

    static std::string question;
    // The lambda captures nothing, which is why question is static. The comma stores the text and
    // then returns 0.
    host_rdm_message = [](const char *text) { return question = text, 0; };
    rdm_set_address_mode(RDM_ADDRESS_OFF);
    sel_remove_head(100);
    ASSERT_TRUE(rdm_patch_device(first));
    // Changes the table alone: the device now counts as being at 60 while its head is still at 1,
    // and the questions below offer ways to bring them together.
    first->start_address = 60;
    rdm_set_address_mode(RDM_ADDRESS_HEAD);
    sel_add_head(100);
    EXPECT_EQ(question, "Morph Hd 50 Other_Wash to Acme_Par_4ch at 1-060?");
    sel_remove_head(100);
    // This is the device's own head and already of its type, so a move is offered and no morph.
    sel_add_head(1);
    EXPECT_EQ(question, "Move Hd 51 to 1-060");
    EXPECT_TRUE(rdm_apply_repatch());
    EXPECT_EQ(reports().back(), "Moved Hd 51 to 1-060");
    EXPECT_EQ(head_table[60].head_number, 51u);
}

TEST_F(RdmPatching, ADiscoveryLeavesTheUsersDeviceAndItsMarksAlone)
{
    plain_head_at(100, 50);
    // One below the shown device, so the newcomer takes index 0 in the table. A cursor that was
    // kept as a bare index would then mean the wrong device.
    const uint64_t shown = device_at(1)->uid, newcomer = shown - 1;
    rdm_set_address_mode(RDM_ADDRESS_DEVICE);
    line.runUntilIdle();
    line.devices[newcomer].address = 9;
    rdm_start_discovery(0);
    ASSERT_TRUE(line.runUntilIdle());
    ASSERT_EQ(rdm_device_table[0].uid, newcomer);
    rdm_add_device(RDM_ROUTE_LLRP, 0, 0, shown, 5, 0, 0, 0); // its network answers, too

    sel_add_head(100);
    line.runUntilIdle();
    EXPECT_EQ(line.devices[shown].address, 100);
    EXPECT_EQ(line.devices[newcomer].address, 9);
    rdm_identify_exclusive(rdm_find_device(newcomer), 1);
    line.runUntilIdle();
    EXPECT_EQ(line.devices[shown].values[0x1000], Bytes{0});
    EXPECT_EQ(line.devices[newcomer].values[0x1000], Bytes{1});
}

TEST_F(RdmPatching, ASpareTakesOverTheHeadOfTheBrokenFixture)
{
    RdmDevice *broken = device_at(20);
    ASSERT_TRUE(rdm_patch_device(broken));
    const uint32_t number = head_table[20].head_number;
    line.devices[broken->uid].absent = true;
    const uint64_t spare = broken->uid + 5;
    line.devices[spare].address = 20;
    rdm_start_discovery(0);
    ASSERT_TRUE(line.runUntilIdle());
    rdm_fix_all(1, 1);
    line.runUntilIdle();
    expect_at(rdm_find_device(spare), 20);
    EXPECT_EQ(head_table[20].head_number, number);
    // Four channels are one head: the spare got the old one, and no second was patched beside it.
    EXPECT_EQ(patch_count_universe(0), 4);

    // It was only switched off.
    line.devices[broken->uid].absent = false;
    rdm_start_discovery(0);
    ASSERT_TRUE(line.runUntilIdle());
    rdm_fix_all(1, 1);
    line.runUntilIdle();
    // Both fixtures claim 20 now and either may be moved, so the head is looked up at the address
    // where the old fixture ended up.
    EXPECT_EQ(head_table[line.devices[broken->uid].address].head_number, number);
    EXPECT_TRUE(rdm_device_head(rdm_find_device(spare)));
}

TEST_F(RdmPatching, ANewFixtureTakesNoHeadOfOneThatIsSwitchedOff)
{
    RdmDevice *off = device_at(1);
    ASSERT_TRUE(rdm_patch_device(off));
    line.devices[off->uid].absent = true;
    const uint64_t newcomer = off->uid + 5; // its address is 1, as it left the factory
    line.devices[newcomer] = {};
    for (int i = 0; i < 2; ++i) {
        rdm_start_discovery(0);
        ASSERT_TRUE(line.runUntilIdle());
    }
    // The newcomer has sat at the absent fixture's address through two searches; its move to 40
    // must leave that head at 1.
    rdm_set_dmx_address(rdm_find_device(newcomer), 40);
    line.runUntilIdle();
    expect_at(off, 1);
}

TEST_F(RdmPatching, HeadsPatchedByHandKeepTheFixturesAtTheirAddresses)
{
    RdmDevice *devices[4];
    for (int i = 0; i < 4; ++i) {
        plain_head_at(1 + 4 * i, 101 + i);
        devices[i] = device_at(1 + 4 * i);
    }
    // A fifth device shares address 5 with the second. The fix has to settle that without moving
    // the four that stand on the user's heads.
    device_at(5);
    rdm_fix_all(1, 1);
    line.runUntilIdle();
    for (int i = 0; i < 4; ++i) {
        expect_at(devices[i], 1 + 4 * i);
        EXPECT_EQ(head_table[1 + 4 * i].head_number, uint32_t(101 + i));
        // Still the user's type and not the Par that the device's ids point to: these heads are
        // linked as they are and not morphed.
        EXPECT_STREQ(head_table[1 + 4 * i].personality->short_name, "Wash");
    }
}

TEST_F(RdmPatching, TheUserIsToldOfEachFixtureThatLosesItsHeadToAnother)
{
    RdmDevice *devices[4];
    for (int i = 0; i < 4; ++i) {
        plain_head_at(1 + 4 * i, 101 + i);
        devices[i] = device_at(1 + 4 * i);
    }
    rdm_fix_all(1, 1);
    line.runUntilIdle();
    // The list is shared between tests and the fix may have added to it, so it is emptied before
    // it is compared as a whole.
    reports().clear();
    for (RdmDevice *device : devices) { // to the place of the next one
        // The first goes from 1 to 5, giving up Hd 101 for Hd 102, hence two messages. The second
        // has already lost Hd 102, so its step to 9 gives one. The fourth goes to 17, where no
        // head stands, and gives none.
        rdm_set_dmx_address(device, device->start_address + 4);
        line.runUntilIdle();
    }
    EXPECT_THAT(reports(),
                testing::ElementsAre("RDM fixture 1234-00000001 is Hd 102 now, and no longer Hd 101",
                                     "RDM fixture 1234-00000001 takes over Hd 102 of 1234-00000002",
                                     "RDM fixture 1234-00000002 takes over Hd 103 of 1234-00000003",
                                     "RDM fixture 1234-00000003 takes over Hd 104 of 1234-00000004"));

    // Only the last message stays in sight.
    rdm_set_address_mode(RDM_ADDRESS_DEVICE);
    // Counted from 0, so this is the fourth device. The head at 5 belongs to the first one by now.
    rdm_set_cursor(3);
    sel_add_head(5);
    EXPECT_EQ(reports().back(), "RDM fixture 1234-00000004 takes over Hd 102 of 1234-00000001");
}

TEST_F(RdmPatching, WhatTheUserHasUnpatchedStaysDark)
{
    RdmDevice *broken = device_at(1), *moved = device_at(20);
    ASSERT_TRUE(rdm_patch_device(broken) && rdm_patch_device(moved));
    for (int head : {1, 20})
        head_mark_unpatched(head);
    // Both fixtures get a reason to be moved: this one shares address 1, and the head at 30 takes
    // channels up to 33. Their heads have to go along, but without output.
    device_at(1);
    plain_head_at(30, 50);
    line.devices[moved->uid].address = moved->start_address = 31; // where it must make way
    rdm_fix_all(1, 1);
    line.runUntilIdle();
    for (const RdmDevice *device : {broken, moved}) {
        const int head = rdm_device_head(device);
        EXPECT_EQ(head, line.devices[device->uid].address);
        EXPECT_FALSE(rdm_head_sending_on(head));
    }
}

TEST_F(RdmPatching, FixturesThatAreSwitchedOffKeepTheirPlaceInTheRow)
{
    RdmDevice *devices[] = {device_at(1), device_at(5), device_at(9)};
    for (RdmDevice *device : devices)
        ASSERT_TRUE(rdm_patch_device(device));
    // If the absent fixture were passed over, the third would close up to 5 and collide with it
    // once it is switched on again.
    line.devices[devices[1]->uid].absent = true;
    rdm_start_discovery(0);
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_TRUE(rdm_readdress_all(1, 1));
    line.runUntilIdle();
    for (int i = 0; i < 3; ++i)
        expect_at(devices[i], 1 + 4 * i);
}

TEST_F(RdmPatching, ARowInOneUniversePartsNoFixtureOfAnotherFromItsHead)
{
    RdmDevice *moved = line.add(0x123400000009, {.port = 1});
    ASSERT_TRUE(rdm_patch_device(moved));
    // Table and head disagree from here on. Addressing universe 0 must not take that as a reason
    // to cut the link in the other universe.
    moved->start_address = 30; // by hand
    device_at(10);
    EXPECT_TRUE(rdm_readdress_universe(0, 1, 0));
    EXPECT_EQ(rdm_device_head(moved), UNIVERSE_SLOTS + 1);
}

TEST_F(RdmPatching, AConsoleThatFollowsAnotherMovesNeitherFixturesNorHeads)
{
    RdmDevice *device = device_at(1);
    ASSERT_TRUE(rdm_patch_device(device));
    // Shares address 1 with the first, so that fixing and addressing would have something to do if
    // the console were free to do it.
    device_at(1);
    is_slave = true;
    show_data_sync_ip = 1;
    EXPECT_FALSE(rdm_set_dmx_address(device, 20));
    EXPECT_EQ(reports().back(), "Not supported in Slave mode");
    EXPECT_EQ(rdm_fix_all(1, 1).fixed, 0);
    EXPECT_FALSE(rdm_readdress_all(1, 0));
    line.runUntilIdle();
    for (const auto &[uid, own] : line.devices)
        EXPECT_EQ(own.address, 1);
    expect_at(device, 1);
}

TEST_F(RdmPatching, EachDeviceGetsAHeadOfItsOwnAlsoBehindVeryHighNumbers)
{
    plain_head_at(100, 5000);
    RdmDevice *devices[] = {device_at(1), device_at(9), device_at(17)};
    // No two of these overlap; what gets fixed is the missing head of each.
    EXPECT_EQ(rdm_fix_all(1, 1).fixed, 3);
    for (const RdmDevice *device : devices)
        expect_at(device, device->start_address);
}

TEST_F(RdmPatching, OnlyFixturesOnTheConsolesLinesAreAddressedAndPatched)
{
    RdmDevice *elsewhere = device_at(1), *own = device_at(1), *here = device_at(1);
    elsewhere->route = RDM_ROUTE_ARTNET;
    own->route = RDM_ROUTE_RESPONDER;
    // All three stand at address 1, but two of them have other routes, so a single device is left
    // and there is no clash to solve.
    EXPECT_EQ(rdm_fix_all(1, 1).devices, 1);
    rdm_readdress_all(1, 0);
    line.runUntilIdle();
    expect_at(here, 1);
    EXPECT_EQ(line.devices[elsewhere->uid].address, 1);
    EXPECT_EQ(line.devices[own->uid].address, 1);
    // Four channels, which is the one head of the device on the line.
    EXPECT_EQ(patch_count_universe(0), 4);
}

TEST_F(RdmPatching, RigLockLetsTheConsolesOwnEditsThrough)
{
    RdmDevice *device = patched_device_of_two_modes();
    rdm_options = RDM_OPTION_RIG_LOCK;
    rdm_get_device_info(device); // its answer is older than the edit
    rdm_set_dmx_address(device, 30);
    rdm_set_personality(device, 2, 1);
    line.runUntilIdle();
    // The answer that still tells address 1 and mode 1 must not win over the two edits made after
    // it was asked for.
    expect_at(device, 30);
    EXPECT_EQ(line.devices[device->uid].mode, 2);
}

TEST_F(RdmPatching, DimmersWithoutIdsKeepTheirHeadsWhenTheShowIsLoadedAgain)
{
    // This type gets no ids and both heads use it, so it can't say which device a head belongs to.
    // The uid set in each head has to come back from the file.
    Fixture dimmer("Generic", "Dimmer", "");
    dimmer.channel("Dim", 0).save();
    headidx_generate(1);
    const uint64_t uids[] = {0x555500000001, 0x666600000001};
    for (int i : {0, 1}) {
        RdmDevice *device = line.add(uids[i], {.model = 50 + i, .footprint = 1, .address = 10 + i});
        ASSERT_TRUE(patch_rdm_head(10 + i, "Generic_Dimmer", 1));
        head_table[10 + i].rdm_uid = device->uid;
    }
    const QByteArray file = data_path("show/test.shw");
    ASSERT_TRUE(show_save_file(file, 0));
    show_load_file(file, 0);
    for (int i : {0, 1})
        EXPECT_EQ(rdm_device_head(rdm_find_device(uids[i])), 10 + i);
}

TEST_F(RdmPatching, ALoadedShowLeavesHeadsToTheFixturesThatHadThem)
{
    // The first was replaced, and the last came fresh from its box.
    uint64_t uids[3];
    for (uint64_t &uid : uids)
        uid = device_at(20)->uid;
    plain_head_at(20, 50);
    // All three devices stand at 20, so the address can't decide; the link to the middle one is
    // what must return.
    head_table[20].rdm_uid = uids[1];
    const QByteArray file = data_path("show/test.shw");
    ASSERT_TRUE(show_save_file(file, 0));
    show_new(0);
    ASSERT_TRUE(show_load_file(file, 0));
    EXPECT_EQ(head_table[20].rdm_uid, uids[1]);
}

TEST_F(RdmPatching, AHeadThatLostItsOutputInAConflictGetsItBackInALoadedShowToo)
{
    plain_head_at(100, 50);
    RdmDevice *device = device_at(1);
    ASSERT_TRUE(rdm_patch_device(device));
    const uint64_t uid = device->uid;
    // 98 to 101 meets the head at 100, so the device's own head loses its output.
    rdm_set_dmx_address(device, 98);
    line.runUntilIdle();
    ASSERT_FALSE(rdm_head_sending_on(1));
    const QByteArray file = data_path("show/test.shw");
    ASSERT_TRUE(show_save_file(file, 0));
    show_new(0);
    ASSERT_TRUE(show_load_file(file, 0));
    EXPECT_FALSE(rdm_head_sending_on(1));
    rdm_start_discovery(0);
    line.runUntilIdle();
    // With room at 1 again the head may send, unlike one that the user has unpatched, which stays
    // dark. The loaded show has to keep that difference.
    rdm_set_dmx_address(rdm_find_device(uid), 1);
    line.runUntilIdle();
    expect_at(rdm_find_device(uid), 1);
}

TEST_F(RdmPatching, ASavedShowsAddressesComeBackAndNothingElse)
{
    constexpr int DEVICES = 400;
    // Ids rise with i, so rdm_device_at(i) further down is the device that was saved at address i
    // + 1. Their channels overlap, which doesn't matter here.
    for (int i = 0; i < DEVICES; ++i)
        device_at(i + 1)->node_port = 3;
    const QByteArray file = data_path("show/test.shw");
    ASSERT_TRUE(show_save_file(file, 0));
    for (RdmDevice &device : rdm_devices()) {
        // Port and label are changed in the table alone, mode and address on the simulated device
        // too. The file has to bring back the latter two and leave port and label as they are now.
        device.node_port = 4;
        strcpy(device.device_label, "live");
        line.devices[device.uid].mode = device.personality = 2;
        line.devices[device.uid].address = device.start_address = 500;
    }
    ASSERT_TRUE(show_read_rdm_file(file));
    line.runUntilIdle();
    for (int i = 0; i < DEVICES; ++i) {
        const RdmDevice *device = rdm_device_at(i);
        EXPECT_EQ(line.devices[device->uid].address, i + 1);
        EXPECT_EQ(line.devices[device->uid].mode, 1);
        EXPECT_STREQ(device->device_label, "live");
        EXPECT_EQ(device->node_port, 4);
    }
}

TEST_F(RdmPatching, AnUnknownDeviceBecomesAFixtureTypeWithNamesAndDefaults)
{
    // One entry of parameter 0x0120: a slot, its type and a label. In the entry of type 1 the last
    // number names the slot that it refines, so slot 2 becomes the low byte of slot 1, the pan.
    const auto slot = [](int offset, int type, int label) {
        return be(offset, 2) + be(type, 1) + be(label, 2);
    };
    // The maker's text has path characters in it and both texts are long, a hard case for the file
    // name of the new type, since stems such as Acme_Par_4ch are made of such names.
    RdmDevice *device =
        line.add(0x555500000001, {.footprint = 300,
                                  .values = {{0x0081, chars("../A maker with a very long name")},
                                             {0x0080, chars("Zyx_9000 with a long name too")},
                                             {0x0120, slot(0, 0, 1) + slot(1, 0, 0x0101) + slot(2, 1, 1) +
                                                          slot(3, 0, 0x7777) + slot(299, 0, 0x0102)},
                                             {0x0122, be(1, 2) + be(128, 1)}}});
    EXPECT_FALSE(rdm_patch_device(device));
    EXPECT_STREQ(engine_message_text, "Personality not found");
    rdm_start_personality_info_uid(device->uid);
    ASSERT_TRUE(line.runUntilIdle());
    ASSERT_TRUE(rdm_find_personality(device));

    const Personality *saved = pers_open_file_quiet(work_personality_path);
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->esta_id, 0x5555);
    const PersonChannel *channels = saved->channels;
    EXPECT_EQ(channels[0].locate_value, PERSON_VALUE_SET | 255);
    // The name is the device's answer to 0x0121; the default below is from the entry in 0x0122
    // that gives slot 1 the value 128.
    EXPECT_STREQ(channels[1].name, "Slot 1");
    EXPECT_EQ(channels[1].default_value, PERSON_VALUE_SET | 128);
    EXPECT_TRUE(channels[2].attribute == ATTRIB_PAN && channels[2].type & CHAN_16LO);
    EXPECT_EQ(channels[3].attribute, ATTRIB_CONT3);
    EXPECT_EQ(channels[299].attribute, ATTRIB_FX8);

    // Asked again, the device leaves alone what the user has made of it.
    strcpy(chosen_personality->channels[1].name, "Mine");
    // Without ids the type can be found by its names alone, and it must still be recognised as
    // this device's.
    chosen_personality->esta_id = chosen_personality->rdm_model = 0;
    ASSERT_TRUE(pers_save_file(work_personality_path, chosen_personality));
    // Index and memory have to follow the edited file: the index entry is refreshed, and the
    // loaded types are dropped so that the next open reads the file again.
    headidx_refresh_file(work_personality_path);
    pers_unload_all();
    rdm_start_personality_info_uid(device->uid);
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_STREQ(pers_open_file_quiet(work_personality_path)->channels[1].name, "Mine");
    EXPECT_TRUE(rdm_patch_device(device));

    rdm_start_personality_info_uid(device_at(400)->uid); // it tells no slots
    line.runUntilIdle();
    EXPECT_EQ(reports().back(), "Failed to get Personality info");
}
