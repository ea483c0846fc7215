/*
 * Checks the controller's side of RDM: what replies may change in its tables, and what requests it
 * puts on the line. Replies are either handed over directly as packets or come from the simulated
 * devices of a Line, which answer while runUntilIdle() runs. A test therefore asks first, lets the
 * line run, and only then looks at the device table, the log, the written file or the data the
 * devices got. Tables and options are globals that the tests also set by hand.
 */
#include <QRegularExpression>
#include <gmock/gmock.h>
#include <random>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/show/settings/settings.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

namespace
{
constexpr uint64_t DEVICE = 0x123400000001;
}

TEST(RdmReplies, BrokenOnesChangeNothing)
{
    Line line;
    const RdmDevice *device = line.add(DEVICE);
    const Bytes good = reply_packet(DEVICE, 0x21, 0x0060, {device_info(9, 9, 2, 99)});
    // Takes the good packet, cuts or stretches it to the given size and overwrites one byte.
    const auto with = [&good](size_t at, uint8_t value, size_t size = 45) {
        Bytes packet = good;
        packet.resize(size);
        packet[at] = value;
        return packet;
    };
    // Byte 0 is 0xCC already, so the first two differ only in being cut to 25 and 42 bytes. Byte
    // 23 is the length of the data: 200 claims more than the packet holds, and 18 is one less than
    // device info has.
    for (const Bytes &packet : {with(0, 0xCC, 25), with(0, 0xCC, 42), with(1, 2), with(23, 200),
                                with(23, 255, 300), with(23, 18), with(16, 9), with(19, 3), with(20, 0x20)}) {
        receive(packet);
        EXPECT_EQ(device->model_id, 7) << testing::PrintToString(packet);
    }
    // A reply from UID 0 must not add a device, hence the count of 1 below.
    receive(reply_packet(0, 0x21, 0x0060, {device_info(9, 9, 2, 99)}));
    // Of the 203 characters the line break is dropped and the rest is cut to 31.
    receive(reply_packet(DEVICE, 0x21, 0x0082, {chars("a\nb" + std::string(200, 'c'))}));
    EXPECT_EQ(device->device_label, "ab" + std::string(29, 'c'));
    EXPECT_EQ(rdm_device_count, 1);
    // The unchanged packet does get through, which shows that the others were refused for their
    // changes and not for something they share.
    receive(good);
    EXPECT_EQ(device->start_address, 99);
}

TEST(RdmReplies, RigLockSendsTheStoredAddressAndModeBack)
{
    Line line;
    const RdmDevice *device = line.add(DEVICE, {.address = 30});
    rdm_options = RDM_OPTION_RIG_LOCK;
    // Changed behind the controller's back, as if at the lamp's own menu. The table still has
    // address 30, and the reply to the next request reveals the difference.
    line.devices[DEVICE] = {.mode = 2, .address = 1};
    rdm_get_device_info(device);
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_EQ(line.devices[DEVICE].mode, 1);
    EXPECT_EQ(line.devices[DEVICE].address, 30);
}

TEST(RdmReplies, SensorsAndCountersAsText)
{
    Line line;
    RdmDevice *device = line.add(DEVICE, {.values = {{0x0400, be(12, 4)}, {0x0403, {0}}}});
    rdm_request_sensors(device);
    line.runUntilIdle();
    // Set after the line has run, and high enough to cover sensors 29 and 30 in the replies below.
    device->sensor_count = 255;
    receive(reply_packet(DEVICE, 0x21, 0x0200, {Bytes{0, 0, 1, 1} + Bytes(9) + chars("Head")}));
    // Each sensor reports -215. Sensor 0 has a description, whose prefix of a tenth makes it
    // -21.50degC. Of the other two only one is in the text, as a bare number.
    for (uint8_t sensor : {0, 29, 30})
        receive(reply_packet(DEVICE, 0x21, 0x0201, {Bytes{sensor} + be(uint16_t(-215), 2) + Bytes(6)}));
    char text[100];
    rdm_device_status_text(text, sizeof text, device);
    EXPECT_STREQ(text, "Devhrs 12 LOff Head=-21.50degC S30=-215 ");
}

TEST(RdmReplies, ThePinStaysOutOfLogAndFileAndTheFileInItsFolder)
{
    DataDirectory data;
    data.write("show/keep", "");
    LogCapture log;
    Line line;
    rdm_options = RDM_OPTION_LOG | RDM_OPTION_DUMP;
    // The device lists 0x0640, its lock pin, as supported. Its label has a slash and a quote, to
    // try the file name and the quoting.
    RdmDevice *device = line.add(
        DEVICE, {.values = {{0x0050, be(0x0640, 2)}, {0x0640, be(9876, 2)}, {0x0081, chars("../\"x")}}});
    rdm_request_parameters(device);
    line.runUntilIdle();
    // Without a received pin, its absence from the file would prove nothing.
    EXPECT_TRUE(rdm_param_values[0].received);
    ASSERT_TRUE(rdm_write_device_file(device));
    // Setting the pin puts it into a request too, so the log is tried in both directions.
    rdm_set_pid_value(device, 0x0640, 9876);
    line.runUntilIdle();
    EXPECT_FALSE(log.lines().filter("Lock pin").isEmpty());
    // 9876 is 0x2694, so the pin is looked for in decimal and in hex. The line above makes sure
    // that the parameter was logged at all.
    EXPECT_TRUE(log.lines().filter(QRegularExpression("9876|2694")).isEmpty());
    // The slash of the label has become an underscore, which keeps the file in the show folder.
    const QString file = data.read("show/rdm_.._\"x_Par_1234_00000001.csv");
    EXPECT_TRUE(file.startsWith("FIXTURE,1234,00000001,7,1,2,4,1,1,\"../'x\",\"Par\",\"Mode 1\"\nMODES\n"));
    EXPECT_TRUE(file.endsWith("\"Lock pin\"," + QString("0,").repeated(20) + '\n'));
}

TEST(RdmRequests, DataAreEncodedByPidOrDescription)
{
    Line line;
    const RdmDevice *device = line.add(DEVICE);
    // The device refuses whatever it is asked. Only the data of the requests matter here.
    line.script = [](const Asked &asked) { return reply_packet(DEVICE, 0x31, asked.pid, {be(1, 2), 2}); };
    // Gives the data of the last request and empties the list, so that a request which isn't sent
    // shows as "nothing" and not as the one before.
    const auto sent = [&line] {
        line.runUntilIdle();
        return line.asked.empty() ? chars("nothing") : std::exchange(line.asked, {}).back().data;
    };
    // The value is 0x01020304 each time. A byte keeps the 4; a word keeps 3 and 4 and is filled
    // with zeros to the described size of 4. 231 bytes of data still go out, 232 don't.
    const struct {
        uint8_t type, size;
        Bytes expected;
    } described[] = {{RDM_TYPE_BYTE, 1, {4}},
                     {RDM_TYPE_SIGNED_WORD, 4, {3, 4, 0, 0}},
                     {RDM_TYPE_DWORD, 4, {1, 2, 3, 4}},
                     {RDM_TYPE_ASCII, 231, Bytes(231)},
                     {RDM_TYPE_ASCII, 232, chars("nothing")}};
    rdm_param_desc_count = 1;
    for (const auto &test : described) {
        rdm_param_descs[0] = {};
        std::tie(rdm_param_descs[0].pid, rdm_param_descs[0].data_type, rdm_param_descs[0].pdl_size) =
            std::tuple(0x8001, test.type, test.size);
        rdm_set_pid_value(device, 0x8001, 0x01020304);
        EXPECT_EQ(sent(), test.expected);
    }
    // Both numbers are in network order as they lie in a little-endian memory: 0x0403020A goes out
    // as 10, 2, 3, 4.
    rdm_set_iface_static_address(device, 0x07000000, 0x0403020A, 24);
    EXPECT_EQ(sent(), (Bytes{0, 0, 0, 7, 10, 2, 3, 4, 24}));
    rdm_get_pid(device, 0x0600); // the device hasn't listed it
    EXPECT_EQ(sent(), chars("nothing"));
    rdm_send_text_command("30,82,41-42");
    EXPECT_EQ(sent(), chars("AB"));
    EXPECT_EQ(rdm_crc16(chars("123456789").data(), 9), 0x374B);
}

TEST(RdmRequests, AParameterIsComparedAndCopiedAmongDevicesOfAModel)
{
    Line line;
    // With the number these make values of 2, 5 and 37 bytes, so a copy that carried only a number
    // would show.
    const Bytes limits = {1, 0x40, 2, 0x80, 1}, name = chars("a name of more than twenty characters");
    const RdmDevice *source =
        line.add(DEVICE, {.values = {{0x0050, be(0x0342, 2) + be(0x0341, 2) + be(0x070C, 2)},
                                     {0x0342, be(700, 2)},
                                     {0x0341, limits},
                                     {0x070C, name}}});
    const RdmDevice *same = line.add(DEVICE + 1, {.values = {{0x0342, be(5, 2)}}});
    line.add(DEVICE + 2, {.model = 8});
    rdm_request_parameters(source);
    line.runUntilIdle();
    // Browsing to the parameter also fetches it from the other device of the model, for
    // comparison.
    rdm_step_browse_pid(1);
    line.runUntilIdle();
    EXPECT_TRUE(same->param_value_valid && same->param_value[0] == 5);
    reports();
    rdm_start_param_copy(DEVICE, RDM_ALL_PIDS);
    line.runUntilIdle();
    EXPECT_EQ(line.devices[DEVICE + 1].values[0x0342], be(700, 2));
    EXPECT_EQ(line.devices[DEVICE + 1].values[0x0341], limits);
    EXPECT_EQ(line.devices[DEVICE + 1].values[0x070C], name);
    EXPECT_EQ(reports().back(), "Copied 3");
}

TEST(RdmTable, AFloodOfReportedDevicesIsBoundedAndAllStayFindable)
{
    LogCapture log;
    Input input(1, UF_ARTNET_OUT);
    // A fixed seed, so each run sends the same 500 times 200 UIDs, spread over four ports.
    std::mt19937_64 random(1);
    for (int packet = 0; packet < 500; ++packet) {
        // The length of 12 is given because the header has zeros in it, at which a plain string
        // would end.
        Bytes tod =
            chars({"Art-Net\0\0\x81\0\x0e", 12}) + Bytes{1, uint8_t(packet % 4)} + Bytes(13) + Bytes{200};
        for (int i = 0; i < 200; ++i)
            tod = std::move(tod) + be(random(), 6);
        artnet_receive_packet(tod.data(), int(tod.size()), 0x02004D0A, input.buffer());
    }
    EXPECT_EQ(rdm_device_count, RDM_DEVICES_MAX);
    EXPECT_LT(log.lines().size(), 300);
    // Kept before the removal, as row 17 may hold another device afterwards.
    const uint64_t removed = rdm_device_table[17].uid;
    rdm_remove_device(17);
    EXPECT_FALSE(rdm_find_device(removed));
    // Each remaining UID must lead to its own row, also for rows that the removal has moved.
    for (const RdmDevice &device : rdm_devices())
        ASSERT_EQ(rdm_find_device(device.uid), &device);
    EXPECT_TRUE(std::ranges::is_sorted(
        rdm_devices(), {}, [](const RdmDevice &device) { return std::pair(device.node_port, device.uid); }));
}
