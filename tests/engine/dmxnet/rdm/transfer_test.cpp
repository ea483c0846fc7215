// Our controller and our responders, with a line between them that can lose and damage packets.
#include <QDir>
#include <gmock/gmock.h>
#include <random>

#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/responder/file_transfer.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/console.h"

using testing::Contains;
using testing::HasSubstr;

namespace
{
// The responders of the same program act as the devices. Requests of the controller reach them
// through pass_to_responders(), and tests interfere by replacing lost, damage or the line's
// script. The responders have to be rebuilt after the universe's mode is set and before they are
// entered in the controller's device table.
class RdmTransfer : public testing::Test
{
protected:
    RdmTransfer()
    {
        reports();
        univ_set_mode(0, US_MODE_RDM_RESPONDER);
        rdmresp_rebuild();
        line.script = [this](const Asked &asked) { return pass_to_responders(asked); };
        for (const RdmResponderDevice &device : rdmresp_devices)
            rdm_add_device(RDM_ROUTE_DIRECT, 0, 0, device.uid, 0, 1, 0, 1);
        rdm_start_get_info(0);
        line.runUntilIdle();
    }

    Bytes pass_to_responders(const Asked &asked)
    {
        // reply_packet() is used the other way round here: the controller is the sender and the
        // device the receiver, which gives the request as bytes for the responder's own reader.
        const Bytes packet = reply_packet(asked.controller, asked.command_class, asked.pid, {asked.data},
                                          asked.uid, asked.transaction);
        RdmMessage request;
        if (!rdm_read_message(packet.data(), int(packet.size()), &request) || lost())
            return {};
        for (RdmResponderDevice &device : rdmresp_devices) {
            if (!rdm_addresses(asked.uid, device.uid))
                continue;
            const RdmAnswer answer = rdmresp_answer(&device, request);
            Reply reply = {Bytes(answer.data.begin(), answer.data.end()), answer.type};
            // The device has already acted by now, so this changes what the controller hears and
            // not what the device did.
            if (damage)
                damage(asked, reply.data);
            // A broadcast is carried out by each device it addresses, but a reply goes out just
            // when the request names the device's own UID. Asking lost() last counts no packet
            // that wouldn't have been sent.
            if (asked.uid == device.uid && !answer.silent && !lost())
                return reply_packet(device.uid, asked.command_class + 1, answer.pid ? answer.pid : asked.pid,
                                    reply, asked.controller, asked.transaction);
        }
        return {};
    }

    QByteArray make_file(int size)
    {
        QByteArray file(size, 0);
        for (char &byte : file)
            byte = char(random());
        console.patch.data.write("firmware.hex", file);
        return file;
    }
    bool upload(const RdmDevice *device, uint32_t mode = 0)
    {
        return rdm_ftc_start_upload(device, qPrintable(console.patch.data.path("firmware.hex")), mode) &&
               line.runUntilIdle(20000);
    }
    QByteArray download(const char *name = "back.hex")
    {
        QFile::remove(console.patch.data.path("rdm/back.hex"));
        EXPECT_TRUE(rdm_ftc_start_download(rdm_device_table, name, 0) && line.runUntilIdle(20000));
        return console.patch.data.has("rdm/back.hex") ? console.patch.data.read("rdm/back.hex")
                                                      : QByteArray();
    }

    Console console{3, {{0}, {4}}};
    Line line;
    std::mt19937 random{1};
    // It is called without a check, so it must hold a function at all times; damage may be empty.
    std::function<bool()> lost = [] { return false; };
    std::function<void(const Asked &, Bytes &)> damage;
};
} // namespace

TEST_F(RdmTransfer, AFileGoesUpAndComesBackOnTheConsolesOwnRoute)
{
    const QByteArray file = make_file(100000);
    rdm_clear_port_handlers();
    rdm_start_discovery(RDM_ALL_UNIVERSES);
    ASSERT_TRUE(line.runUntilIdle() && upload(rdm_device_table));
    EXPECT_EQ(rdm_route(rdm_device_table[0]), RDM_ROUTE_RESPONDER);
    EXPECT_TRUE(download() == file);
    EXPECT_THAT(reports(), testing::ElementsAre("Upload completed for 0001-00000001",
                                                "Device restarted - version number unchanged 0.0.0.1",
                                                "Saved download back.hex"));
}

TEST_F(RdmTransfer, OnePacketInTwentyMayBeLost)
{
    // Requests and replies are drawn separately, so about one exchange in ten fails.
    lost = [this] { return random() % 20 == 0; };
    const QByteArray file = make_file(100000);
    ASSERT_TRUE(upload(rdm_device_table));
    EXPECT_TRUE(download() == file) << testing::PrintToString(reports());
}

TEST_F(RdmTransfer, AnySinglePacketMayBeLost)
{
    // Each turn counts the packets of an upload and its download and loses the one numbered
    // victim. The loop ends when victim reaches the count of the last turn; packets starts at 1
    // just to let the first turn begin. Odd turns use the other upload mode.
    for (int victim = 0, packets = 1; victim < packets; ++victim) {
        packets = 0;
        lost = [&] { return packets++ == victim; };
        const QByteArray file = make_file(500);
        upload(rdm_device_table, victim % 2 ? FTC_MODE_END_AT_COMMIT : FtcMode());
        EXPECT_TRUE(download() == file) << victim << testing::PrintToString(reports());
        EXPECT_THAT(std::exchange(reports(), {}), Contains(HasSubstr("Device restarted"))) << victim;
    }
}

TEST_F(RdmTransfer, ALateReplyIsNotTakenForTheNextBlock)
{
    rdmresp_devices[0].ftc_flags &= ~FTC_DOWNLOAD_FILE_CRC; // which would show the damage
    const QByteArray file = make_file(500);
    ASSERT_TRUE(upload(rdm_device_table));
    Bytes late;
    int requests = 0;
    line.script = [&](const Asked &asked) {
        // Reply 1 is swapped for the empty late, so nothing arrives. Request 2 repeats the first
        // and gets its answer. Request 3 asks for the next block but gets reply 1, which the
        // controller must not store as that block.
        Bytes reply = pass_to_responders(asked);
        // The first reply is held back until its request was repeated and the next one has gone out.
        if (asked.pid == PID_FTC_TRANSFER_DOWNLOAD && (++requests == 1 || requests == 3))
            reply.swap(late);
        return reply;
    };
    EXPECT_TRUE(download() == file) << testing::PrintToString(reports());
}

TEST_F(RdmTransfer, FailuresAreReportedAndKeepNothing)
{
    make_file(500);
    const struct {
        uint32_t mode;
        int block_size;
        const char *report;
    } cases[] = {{FTC_MODE_BAD_BLOCK_CRC, 224, "transfer failed Packet CRC error"},
                 {FTC_MODE_BAD_FILE_CRC, 255, "commit failed File CRC error"},
                 {0, 0, "Transfer Blocksize is zero"}};
    for (const auto &test : cases) {
        rdmresp_devices[0].ftc_block_size = uint8_t(test.block_size);
        ASSERT_TRUE(upload(rdm_device_table, test.mode));
        EXPECT_THAT(std::exchange(reports(), {}), testing::ElementsAre(HasSubstr(test.report)));
        EXPECT_TRUE(rdmresp_devices[0].ftc_data.isEmpty() && rdmresp_devices[0].ftc_state == FTC_IDLE);
    }
    // The last case left the size at 0, which would end the next upload before its first block.
    rdmresp_devices[0].ftc_block_size = 224;
    // Each block is answered as if the device were still waiting for data, so the upload must give
    // up in the end and not repeat for ever.
    damage = [](const Asked &asked, Bytes &data) {
        if (asked.pid == PID_FTC_TRANSFER_UPLOAD)
            data = Bytes{FTC_IN_PROGRESS} + Bytes(8);
    };
    ASSERT_TRUE(upload(rdm_device_table));
    EXPECT_THAT(reports().back(), HasSubstr("aborting after retries"));
}

TEST_F(RdmTransfer, AConsoleThatDiedInMidUploadLeavesTheDeviceFree)
{
    const uint16_t &state = rdmresp_devices[0].ftc_state;
    const QByteArray file = make_file(5000);
    // Stops the controller in the middle of a transfer. The line is dead during the abort, so the
    // Cancel doesn't reach the device, which stays in its uploading state.
    const auto die_in_mid_upload = [&] {
        rdm_ftc_start_upload(rdm_device_table, qPrintable(console.patch.data.path("firmware.hex")), 0);
        while (state != FTC_UPLOADING)
            line.tick();
        lost = [] { return true; };
        rdm_proc_abort();
        lost = [] { return false; };
        ASSERT_EQ(state, FTC_UPLOADING);
    };
    // It is refused once, and its Cancel heard.
    die_in_mid_upload();
    upload(rdm_device_table);
    EXPECT_EQ(state, FTC_IDLE);
    upload(rdm_device_table, FTC_MODE_END_AT_COMMIT);
    EXPECT_TRUE(rdmresp_devices[0].ftc_data == file);

    die_in_mid_upload();
    // At 33 ticks a second 1000 ticks are about 30 seconds. The checks lie on both sides of the
    // limit: still busy after 950 ticks, free after 1050.
    constexpr int HALF_A_MINUTE = 1000;
    line.tick(HALF_A_MINUTE - 50);
    EXPECT_EQ(state, FTC_UPLOADING);
    line.tick(100);
    EXPECT_EQ(state, FTC_IDLE);

    make_file(15);
    EXPECT_FALSE(upload(rdm_device_table));
    EXPECT_EQ(reports().back(), "Upload file is shorter than 16 bytes");
}

TEST_F(RdmTransfer, DamagedBlocksAreFetchedAgain)
{
    const QByteArray file = make_file(500);
    upload(rdm_device_table);
    int blocks = 0, every = 2;
    // The size check leaves out replies without a block. With every at 2, blocks 0, 2 and 4 are
    // damaged and their repeats 1, 3 and 5 are good, so a file of three blocks takes 6 replies.
    // With every at 1 the repeats are bad too, and nothing may be saved.
    damage = [&](const Asked &asked, Bytes &data) {
        if (asked.pid == PID_FTC_TRANSFER_DOWNLOAD && data.size() > 8 && blocks++ % every == 0)
            data[7] ^= 1;
    };
    EXPECT_TRUE(download() == file);
    EXPECT_EQ(blocks, 6);
    every = 1;
    EXPECT_TRUE(download().isEmpty());
    EXPECT_EQ(reports().back(), "Bad packet CRC, retry failed, exiting download");
}

TEST_F(RdmTransfer, ADeviceCannotChooseWhereItsFileIsSaved)
{
    const QByteArray file = make_file(100);
    upload(rdm_device_table);
    // As part of a path this label would lead out of the rdm folder. The download gets no name,
    // and its one file must still turn up inside that folder.
    strcpy(rdm_device_table[0].manufacturer_label, "../show/x");
    download(nullptr);
    EXPECT_EQ(QDir(console.patch.data.path("rdm")).entryList({"*.hex"}, QDir::Files | QDir::Hidden).size(),
              1);
}

TEST_F(RdmTransfer, BootloaderFileListAndKey)
{
    RdmResponderDevice &device = rdmresp_devices[0];
    device.ftc_flags |= FTC_NEEDS_BOOTLOADER | FTC_UPLOADABLE | FTC_DOWNLOADABLE;
    device.ftc_file_count = 2;
    strcpy(device.ftc_file_identity, "AB");
    // These hooks answer at once in place of a user. The key 41 42 is the hexadecimal form of
    // "AB", the identity given to the device above.
    host_rdm_discovery_started = host_rdm_file_download_started = [] { return rdm_ftc_choose_file(2, ""); };
    host_rdm_firmware_download_started = [] {
        cmd_set_text("41 42");
        return rdm_ftc_key_from_command_line("41 42");
    };
    const QByteArray file = make_file(500);
    ASSERT_TRUE(upload(rdm_device_table));
    EXPECT_THAT(reports(), Contains(HasSubstr("switch to bootloader")));
    EXPECT_TRUE(download() == file) << testing::PrintToString(reports());
}

TEST_F(RdmTransfer, ChosenDevicesGetItAtOnceOrInTurn)
{
    for (bool broadcasts : {true, false}) {
        const QByteArray file = make_file(1000);
        // One device that can't take broadcasts makes the upload go to the devices in turn. The
        // flag isn't set again, so the turn with broadcasts has to come first.
        if (!broadcasts)
            rdmresp_devices[1].ftc_flags &= ~FTC_TAKES_BROADCASTS;
        for (RdmDevice &device : rdm_devices())
            device.transfer_flags = RDM_TRANSFER_CHOSEN;
        line.asked.clear();
        reports().clear();
        ASSERT_TRUE(upload(nullptr, FTC_MODE_BROADCAST));
        for (const RdmResponderDevice &device : rdmresp_devices)
            EXPECT_TRUE(device.ftc_data == file);
        // The 1000 bytes take five blocks: sent once for all by broadcast, or 5 * 3 = 15 when
        // three devices get them singly.
        EXPECT_EQ(std::ranges::count(line.pids(), PID_FTC_TRANSFER_UPLOAD), broadcasts ? 5 : 15);
        EXPECT_THAT(reports(), Contains(HasSubstr("version number unchanged")).Times(3));
    }
}

TEST_F(RdmTransfer, ADeviceMayComeBackUnderAnotherUid)
{
    make_file(100);
    damage = [](const Asked &asked, Bytes &data) {
        if (asked.pid != PID_FTC_COMMIT)
            return;
        // The commit reply now names a UID that ends in 0x99, under which the controller has to
        // look for the device after the restart.
        data[14] = 0x99;
        rdmresp_devices[0].software_version = 0x01020003;
    };
    rdm_ftc_start_upload(rdm_device_table, qPrintable(console.patch.data.path("firmware.hex")), 0);
    // The upload has to get past its commit under the old UID, so the run is split and the UID
    // changes in between.
    line.tick(100);
    rdmresp_devices[0].uid = 0x100000099;
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_EQ(reports().back(), "Device upgraded ok to version 1.2.0.3");
}
