// File transfer with a device of another make, made from the layouts of its messages with nothing of the
// engine's. It answers nothing at once: it asks for time, and is asked for its answer later.
#include <gmock/gmock.h>
#include <random>
#include <set>

#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/time/engine_tick.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/patch.h"

namespace
{
// A CRC-16 that starts at 0xFFFF and shifts right with 0xA001, returned low byte first. The text
// "123456789" gives 0x4B37, so the bytes 37 4B; empty input gives FF FF.
Bytes crc_of(const Bytes &bytes)
{
    uint16_t crc = 0xFFFF;
    for (uint8_t byte : bytes) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = uint16_t(crc >> 1 ^ (crc & 1 ? 0xA001 : 0));
    }
    return {uint8_t(crc), uint8_t(crc >> 8)};
}

// Requests come in through answer(), carry_out() does the work, and its result is kept in
// last_answer in case the request is repeated. With tenths above 0 the result goes to waiting as
// well, where the controller has to fetch it with a request for PID 0x0020.
class SlowDevice
{
public:
    static constexpr uint64_t UID = 0x123400000001;
    static constexpr size_t BLOCK = 200;

    Bytes answer(const Asked &asked)
    {
        // The fetch comes before the check for repeats and leaves last_request alone, so the
        // original request is still recognised as a repeat afterwards.
        if (asked.pid == 0x0020)
            return next_message(asked);
        // Repeated, a request isn't carried out again.
        if (const Bytes request = be(asked.transaction, 1) + be(asked.pid, 2) + asked.data;
            request != last_request || !knows_repeats) {
            last_request = request;
            last_answer = {asked.command_class + 1, asked.pid, carry_out(asked)};
        }
        if (!tenths)
            return reply_packet(UID, last_answer.command_class, asked.pid, {last_answer.data},
                                asked.controller, asked.transaction);
        // A repeated request fills this again even if the answer was already fetched. So an answer
        // lost on its way back can still be had by repeating the request, without doing the work
        // twice.
        waiting = last_answer;
        return reply_packet(UID, asked.command_class + 1, asked.pid, {be(uint64_t(tenths), 2), 1},
                            asked.controller, asked.transaction);
    }

    Bytes file;
    uint32_t version = 1;
    int tenths = 1; // that it asks for; 0 = it answers at once
    int commits = 0;
    uint32_t restart_ms = 0;
    bool checks_block_alone = false;
    bool knows_repeats = true;
    uint32_t flags = 0x3C; // it checks all

private:
    struct Answer {
        int command_class, pid;
        Bytes data;
    };

    Bytes next_message(const Asked &asked)
    {
        if (!waiting)
            return reply_packet(UID, 0x21, 0x0030, {}, asked.controller, asked.transaction);
        const Answer answer = *std::exchange(waiting, {});
        return reply_packet(UID, answer.command_class, answer.pid, {answer.data}, asked.controller,
                            asked.transaction);
    }

    // The first byte of a transfer reply is its status, and 5 refuses. Mind the brackets: Bytes{5}
    // is one byte with the value 5, Bytes(5) is five zero bytes.
    Bytes carry_out(const Asked &asked)
    {
        switch (asked.pid) {
        case 0x0060:
            return device_info(7, 4, 1, 1, 1, engine_tick < restarted ? version - 1 : version);
        case 0x1200:
            if (std::exchange(running, true))
                return Bytes{5} + Bytes(37);
            if (asked.data[5] & 2)
                sent = 0;
            else
                file.clear();
            announced = number_at(asked.data, 6, 4);
            return Bytes{uint8_t(asked.data[5] & 2 ? 2 : 1)} + Bytes(5) + be(1, 1) + Bytes(2) +
                   be(file.size(), 4) + be(flags, 4) + Bytes(4) + be(BLOCK, 1) + Bytes(16);
        case 0x1201:
            if (file.size() == announced)
                return Bytes{5} + Bytes(4) + be(file.size(), 4);
            // A block is taken only if its offset is the size reached so far, so one that comes
            // twice adds nothing. The file's bytes lie between a header of 5 and a CRC of 2, and
            // the reply tells the new size.
            if (number_at(asked.data, 1, 4) == file.size())
                file.insert(file.end(), asked.data.begin() + 5, asked.data.end() - 2);
            return Bytes(5) + be(file.size(), 4);
        case 0x1202:
            if (!std::exchange(running, false))
                return Bytes{5} + Bytes(14);
            version += 1;
            ++commits;
            // There are 33 ticks to a second: 5000 ms make 165 ticks, during which the device info
            // still shows the old version.
            restarted = engine_tick + restart_ms * 33 / 1000;
            return Bytes(1) + be(restart_ms, 4) + Bytes(10);
        case 0x1203:
            running = false;
            break;
        case 0x1205:
            return asked.data[1] == 3 ? Bytes{25} + Bytes(2) + crc_of(file) : block(asked);
        }
        return Bytes(5);
    }

    // Carrying this out moves sent on, so a request carried out twice skips a block. Of a file of
    // 300 bytes the first reply holds 200 and the second 100, with 4 in its first byte to mark the
    // end.
    Bytes block(const Asked &asked)
    {
        const size_t end = std::min(file.size(), sent + BLOCK);
        const Bytes plain(file.begin() + long(sent), file.begin() + long(end));
        sent = end;
        const Bytes reply =
            Bytes{uint8_t(end == file.size() ? 4 : 0)} + Bytes(4) + be(asked.data[0], 1) + plain;
        return reply + crc_of(checks_block_alone ? plain : reply);
    }

    bool running = false;
    size_t announced = 0;
    uint64_t restarted = 0; // the tick from which on it runs what it was sent
    size_t sent = 0;
    Bytes last_request;
    Answer last_answer;
    std::optional<Answer> waiting;
};

class RdmSlowTransfer : public testing::Test
{
protected:
    RdmSlowTransfer()
    {
        reports().clear();
        line.add(SlowDevice::UID);
        line.script = [this](const Asked &asked) { return pass_on(asked); };
        for (uint8_t &byte : file)
            byte = uint8_t(random() % 4);
        patch.data.write("new.bin",
                         QByteArray(reinterpret_cast<const char *>(file.data()), int(file.size())));
    }

    // A packet can be lost at two points. Lost on the way there, the device knows nothing of the
    // request; lost on the way back, the request has been carried out and its repeat must do no
    // harm.
    std::optional<Bytes> pass_on(const Asked &asked)
    {
        LineDevice &way = line.devices[asked.uid];
        way.late = noisy && random() % 5 == 0 ? 7 : 0;
        way.twice = noisy && random() % 10 < 3;
        const auto lost = [this] { return noisy && random() % 20 == 0; };
        if (lost())
            return Bytes();
        const Bytes reply = device.answer(asked);
        return lost() ? Bytes() : reply;
    }

    bool upload()
    {
        // True means that the upload began and the line came to rest, not that it succeeded; the
        // tests look at the device's file or the reports for that.
        return rdm_ftc_start_upload(rdm_device_table, qPrintable(patch.data.path("new.bin")), 0) &&
               line.runUntilIdle(50000);
    }
    Bytes download()
    {
        EXPECT_TRUE(rdm_ftc_start_download(rdm_device_table, "back.bin", 0) && line.runUntilIdle(50000));
        const QByteArray saved = patch.data.read("rdm/back.bin");
        return {saved.begin(), saved.end()};
    }

    EmptyPatch patch;
    Line line;
    SlowDevice device;
    std::mt19937 random{3};
    bool noisy = false;
    Bytes file = Bytes(20000);
};
} // namespace

TEST_F(RdmSlowTransfer, FilesArriveEqualOverALineThatLosesDoublesAndDelaysPackets)
{
    noisy = true;
    for (int round = 0; round < 6; ++round) {
        device.checks_block_alone = round % 2;
        // Rounds 0 to 5 give 0, 0, 1, 1, 2, 2, so each delay meets both kinds of block CRC.
        device.tenths = round / 2;
        ASSERT_TRUE(upload());
        EXPECT_TRUE(device.file == file) << round << testing::PrintToString(reports());
        EXPECT_TRUE(download() == file) << round << testing::PrintToString(reports());
        // Left in place, the file would let the next round pass even if its download saved
        // nothing.
        QFile::remove(patch.data.path("rdm/back.bin"));
    }
}

TEST_F(RdmSlowTransfer, FilesPassANodeThatNumbersRequestsItself)
{
    file.resize(2000);
    patch.data.write("new.bin", QByteArray(reinterpret_cast<const char *>(file.data()), int(file.size())));
    device.tenths = 0;
    uint8_t number = 0;
    line.script = [&](const Asked &asked) {
        Bytes reply = device.answer(asked);
        // Byte 15 of an RDM packet is the transaction number. The node puts its own count there,
        // so the controller can't rely on getting back the number it sent.
        reply.at(15) = ++number;
        return reply;
    };
    for (int round = 0; round < 16; ++round) {
        number = uint8_t(random());
        ASSERT_TRUE(upload());
        EXPECT_TRUE(device.file == file) << round << testing::PrintToString(reports());
        EXPECT_TRUE(download() == file) << round << testing::PrintToString(reports());
        QFile::remove(patch.data.path("rdm/back.bin"));
    }
}

TEST_F(RdmSlowTransfer, ADownloadWithoutAllItsDataIsNotSaved)
{
    ASSERT_TRUE(upload());
    device.knows_repeats = false;
    device.flags = device.tenths = 0;
    int requests = 0;
    line.script = [&](const Asked &asked) {
        const Bytes reply = device.answer(asked);
        // The tenth reply is lost after the device did the work. As the device doesn't know
        // repeats, the second try brings the following block and 200 bytes are missing. With flags
        // at 0 no check is offered that would show it.
        return ++requests == 10 ? Bytes() : reply;
    };
    EXPECT_TRUE(download().empty());
    EXPECT_EQ(reports().back(), "Data missing, exiting download");
}

TEST_F(RdmSlowTransfer, ARequestThatWasCarriedOutMayBeRefusedWhenItIsRepeated)
{
    device.knows_repeats = false;
    device.tenths = 0;
    device.restart_ms = 5000;
    std::set<int> lost;
    line.script = [&](const Asked &asked) {
        const Bytes reply = device.answer(asked);
        const bool last_block = asked.pid == 0x1201 && device.file.size() == file.size();
        const bool once = asked.pid == 0x1200 || last_block || asked.pid == 0x1202;
        // The insert succeeds once for each PID, so just the first such reply is lost. The device
        // then refuses the repeat: the transfer is already running, the file is full or the commit
        // is done. The controller has to take that for success. The lost commit reply also carried
        // the restart time, which the refusal leaves at zero.
        return once && lost.insert(asked.pid).second ? Bytes() : reply;
    };
    ASSERT_TRUE(upload());
    EXPECT_TRUE(device.file == file);
    EXPECT_EQ(reports().back(), "Device upgraded ok to version 0.0.0.2");
    lost.clear();
    EXPECT_TRUE(download() == file);
}

TEST_F(RdmSlowTransfer, ACommitThatTakesItsTimeIsWaitedFor)
{
    device.tenths = 25;
    file.resize(300);
    patch.data.write("new.bin", QByteArray(reinterpret_cast<const char *>(file.data()), int(file.size())));
    ASSERT_TRUE(upload());
    // A commit sent as a new request, not as a repeat, would be refused or counted again.
    EXPECT_EQ(device.commits, 1);
    EXPECT_THAT(reports(), testing::Contains("Device upgraded ok to version 0.0.0.2"));
}
