/*
 * Runs firmware upgrades against simulated nodes, from a file on disk to the restarted device. The
 * fixture builds an image and wraps it as a firmware file, load puts it where the engine looks for
 * it, and tnet_firmware_step starts the upgrade. Afterwards flashed puts the image together again
 * from the chunks a node has stored. An upgrade has two stages: tnet_firmware_busy ends with the
 * transfer, while success or failure of the restart is known only later.
 */
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_progress.h"
#include "tests/engine/dmxnet/devices/node_test.h"

class FirmwareTest : public NodeTest
{
protected:
    static constexpr uint32_t STATE = 0xBEEF0203;

    FirmwareTest()
    {
        tnet_set_error_handler([this](const uint8_t *, int code) { failures.push_back(code); });
        // i * 7 alone would repeat after 256 bytes and make all chunks of 512 alike; i / 512 makes
        // each differ, so that a chunk at the wrong address shows.
        for (size_t i = 0; i < image.size(); ++i)
            image[i] = uint8_t(i * 7 + i / 512);
        uint32_t sum = 0; // of the scrambled part, which has to come to 0
        for (size_t at = 4; at < 1024; at += 4)
            sum += number(image, at, 4);
        // With the first word set to minus the others, the 256 words add up to 0 in 32 bits.
        setNumber(image, 0, 4, -sum);
    }

    // The header of 32 bytes names the product, the version, the state to be reported after the
    // restart, the length of the scrambled part and the offset of the image. Only the first 1024
    // bytes are scrambled, word by word with a value that depends on the version and the position;
    // the rest stays plain.
    Bytes fileFor(uint32_t product) const
    {
        Bytes file(32);
        setNumber(file, 0, 2, product);
        setNumber(file, 2, 2, 0x0203);
        setNumber(file, 4, 4, STATE);
        setNumber(file, 8, 4, 1024);
        setNumber(file, 12, 4, 32);
        file.insert(file.end(), image.begin(), image.end());
        for (uint32_t at = 0; at < 1024; at += 4)
            setNumber(file, 32 + at, 4, number(image, at, 4) ^ ((0x0203 + at) * 0x9E3779B1 + 0x7F4A7C15));
        return file;
    }

    // The version 203 appears in two ways in the file names: as the digits 0203 for the 0x5100
    // file and as hexadecimal 00CB, 12 * 16 + 11 = 203, for the 0x342A.
    bool load(const Bytes &file, const char *name = "firmware_5100_0203", int product = 0x5103)
    {
        patch.data.write(QString("firmware/") + name,
                         QByteArray(reinterpret_cast<const char *>(file.data()), int(file.size())));
        return tnet_firmware_load_for(product, 203);
    }

    // The map hands the chunks out by address, and what was sent beyond the image's end is cut
    // off. A gap between addresses doesn't show here, so tests look at the count or the addresses
    // as well.
    Bytes flashed(const SimulatedNode &node) const
    {
        Bytes all;
        for (const auto &[at, chunk] : node.flash)
            all.insert(all.end(), chunk.begin(), chunk.end());
        all.resize(image.size());
        return all;
    }

    // An odd length, so the last chunk is not full: 39 * 512 = 19968 leaves 33 bytes for the
    // fortieth.
    Bytes image = Bytes(20'001);
    std::vector<int> failures;
};

TEST_F(FirmwareTest, ArrivesToTheByteAlthoughPacketsAreLost)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5103, 4);
    node.flashedFirmware = STATE;
    const TolvNetDevice *device = found(node);
    int count = 0;
    // Both directions count, so now an order and now its reply is lost. The restart order 0x1003
    // is spared; the node sends no reply to it.
    node.loses = [&](int opcode) { return opcode > 0x1000 && opcode != 0x1003 && ++count % 7 == 0; };
    ASSERT_TRUE(load(fileFor(0x5100)));
    ASSERT_TRUE(tnet_firmware_step(device));
    EXPECT_FALSE(load(fileFor(0x5100))); // not under a running upgrade
    ASSERT_TRUE(runUntilStatus(node, "Device restarted successfully")) << net_status_text;
    EXPECT_EQ(flashed(node), image);
    EXPECT_EQ(node.flash.size(), 40u);
    EXPECT_TRUE(failures.empty());
}

// Each reply comes again when the next one is awaited; then the boot loader takes its time.
TEST_F(FirmwareTest, ANodeThatAnswersTwiceAndStartsSlowlyIsUpgraded)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5103, 4);
    const TolvNetDevice *device = found(node);
    // At this moment last still holds the chunk before, so its confirmation goes out again just
    // ahead of the right one. It must neither pass for the new chunk's nor cause a repetition,
    // hence exactly 40 chunks below.
    node.loses = [&](int opcode) {
        if (opcode == 0x1002 && node.last.contains(opcode))
            node.send(0x1005, Bytes(node.last[opcode]));
        return false;
    };
    ASSERT_TRUE(load(fileFor(0x5100)));
    ASSERT_TRUE(tnet_firmware_step(device));
    ASSERT_TRUE(runUntil(node, [] { return !tnet_firmware_busy(); }));
    EXPECT_EQ(flashed(node), image);
    EXPECT_EQ(node.heard[0x1002], 40);
    // Held in the boot loader by hand: its reports must count neither as success nor as failure.
    node.product = 0x5100;
    run(node, 600);
    EXPECT_TRUE(failures.empty());
    node.product = 0x5103;
    node.firmware = STATE;
    EXPECT_TRUE(runUntilStatus(node, "Device restarted successfully", 300)) << net_status_text;
}

// Both orders of the table; the second node's image is loaded while the first restarts.
TEST_F(FirmwareTest, TheNextNodeIsUpgradedFromTheReportOfTheOneBefore)
{
    for (const auto &[firstId, secondId] : {std::pair(1, 2), std::pair(4, 3)}) {
        SimulatedNode first(hosts, "10.77.0.2", firstId, 0x5103, 4);
        SimulatedNode second(hosts, "10.77.0.3", secondId, 0x5101, 5);
        first.flashedFirmware = second.flashedFirmware = STATE;
        found(first);
        found(second);
        std::vector<int> done;
        // The second upgrade starts from within the report of the first one's success, so the
        // engine must be ready for a new load at that point.
        tnet_set_progress_handler([&](const uint8_t *mac, float progress, const QString &, bool) {
            if (progress != TNET_DONE)
                return;
            done.push_back(mac[5]);
            if (done.size() == 1) {
                EXPECT_TRUE(load(fileFor(0x5100)));
                EXPECT_TRUE(tnet_firmware_step(tnet_device_at_address(second.ip)));
            }
        });
        ASSERT_TRUE(load(fileFor(0x5100)));
        ASSERT_TRUE(tnet_firmware_step(tnet_device_at_address(first.ip)));
        ASSERT_TRUE(runUntil(first, [&] { return second.pump(), !tnet_firmware_busy(); }));
        first.firmware = 0x0100; // a last report from its boot loader
        first.report();
        // Loaded while the first node restarts, with another state in its header. The engine has
        // to go on waiting for the state of the image it sent, not for that of the file loaded
        // last.
        Bytes other = fileFor(0x5000);
        setNumber(other, 4, 4, 0x12340203);
        EXPECT_TRUE(load(other));
        run(first, 20);
        first.firmware = STATE;
        EXPECT_TRUE(runUntil(first, [&] { return second.pump(), done.size() == 2; }));
        EXPECT_EQ(done, (std::vector<int>{2, 3}));
        EXPECT_EQ(flashed(second), image);
        EXPECT_FALSE(second.inBootLoader());
        run(first, 400); // both age out
        first.silent = second.silent = true;
        run(first, 500);
    }
    EXPECT_TRUE(failures.empty());
}

TEST_F(FirmwareTest, ANodeThatNeverReturnsIsReportedAndKeepsNobodyWaiting)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5103, 4), other(hosts, "10.77.0.3", 2, 0x5103, 4);
    found(other);
    found(node);
    ASSERT_TRUE(load(fileFor(0x5100)));
    ASSERT_TRUE(tnet_firmware_step(tnet_device_at_address(node.ip)));
    ASSERT_TRUE(runUntil(node, [&] { return other.pump(), !tnet_firmware_busy(); }));
    // It falls silent after the transfer. The other node must get its ports within 100 all the
    // same.
    node.silent = true;
    ASSERT_TRUE(
        tnet_configure_ports(tnet_device_at_address(other.ip), TNET_START_ABSOLUTE | 70, TNET_ARTNET_OUT, 0));
    EXPECT_TRUE(runUntil(
        other, [&] { return number(other.ports[1], 20, 2) == 71; }, 100));
    EXPECT_TRUE(runUntil(other, [&] { return !failures.empty(); }));
    EXPECT_EQ(failures, std::vector<int>{TNET_NO_REPLY});
}

TEST_F(FirmwareTest, APagedProductGetsItsFlashPages)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x342A, 4);
    node.flashedFirmware = STATE;
    const TolvNetDevice *device = found(node);
    ASSERT_TRUE(load(fileFor(0x342A), "firmware_342A_00CB", 0x342A));
    ASSERT_TRUE(tnet_firmware_step(device));
    ASSERT_TRUE(runUntilStatus(node, "Device restarted successfully")) << net_status_text;
    EXPECT_EQ(flashed(node), image);
    EXPECT_EQ(node.flash.begin()->first, 0x1D042000u);
    // The whole area is written, however short the image: 58 pages of 4096 bytes from 0x1D042000
    // end at 0x1D07C000, and the last chunk starts 512 bytes before that.
    EXPECT_EQ(node.flash.rbegin()->first, 0x1D07BE00u);
}

TEST_F(FirmwareTest, AnotherNodeCannotPassTheCheck)
{
    SimulatedNode other(hosts, "10.77.0.3", 2, 0x5103, 4);
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5103, 4);
    node.checkResult = 0xBAD;
    const TolvNetDevice *device = found(node);
    // The other node's good result is sent before the node's own bad one, as loses is asked before
    // the frame is answered.
    node.loses = [&](int opcode) {
        if (opcode == 0x1001)
            other.send(0x1004, Bytes(10));
        return false;
    };
    ASSERT_TRUE(load(fileFor(0x5100)));
    ASSERT_TRUE(tnet_firmware_step(device));
    ASSERT_TRUE(runUntil(node, [] { return !tnet_firmware_busy(); }));
    EXPECT_EQ(failures, std::vector<int>{TNET_CHECK_FAILED});
    // The image goes out seven times before the engine gives up.
    EXPECT_EQ(node.heard[0x1002], 7 * 40);
}

TEST_F(FirmwareTest, CutOrForeignFilesAreRefusedBeforeAnythingIsSent)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5103, 4);
    const TolvNetDevice *device = found(node);
    const Bytes good = fileFor(0x5100);
    // The four bad files end within the header, end within the scrambled part, break the sum, or
    // have an offset that wraps: 0xFFFFFFF0 + 1024 is only 0x3F0 in 32 bits.
    Bytes changed = good, far = good;
    ++changed[500];
    setNumber(far, 12, 4, 0xFFFFFFF0);
    for (const Bytes &file :
         {Bytes(good.begin(), good.begin() + 9), Bytes(good.begin(), good.begin() + 900), changed, far}) {
        EXPECT_FALSE(load(file));
        EXPECT_FALSE(tnet_firmware_step(device));
    }
    Bytes large = fileFor(0x342A);
    // One byte more than the 58 pages hold.
    large.resize(32 + 58 * 4096 + 1);
    EXPECT_FALSE(load(large, "firmware_342A_00CB", 0x342A));
    EXPECT_TRUE(load(fileFor(0x5000)));
    EXPECT_FALSE(tnet_firmware_step(device));
    EXPECT_TRUE(load(good));
    run(node, 1); // wipes it
    EXPECT_FALSE(tnet_firmware_step(device));
    // Four from the loop, one for the foreign product and one after the wipe; a refused load adds
    // none by itself.
    EXPECT_EQ(failures, std::vector<int>(6, TNET_OTHER_PRODUCT));
    run(node, 300);
    EXPECT_EQ(node.heard.lower_bound(0x1000), node.heard.end());
}
