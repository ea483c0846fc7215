// The Open Lighting Architecture as devices for our controller and as a controller for our responders, with
// Wireshark as the judge of our packets.
#include <QDeadlineTimer>
#include <QThread>
#include <gmock/gmock.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "tests/support/capture.h"
#include "tests/support/fixture.h"
#include "tests/support/ola_peer.h"
#include "tests/support/patch.h"
#include "tests/support/test_console.h"

using testing::HasSubstr;

namespace
{
// Tries the condition at once and then every 50 ms for up to a minute of real time. The condition
// may do work of its own, since it runs anew on each try. A false result means that the minute ran
// out, so most callers assert on it.
template <typename Condition> bool eventually(Condition holds)
{
    for (const QDeadlineTimer deadline(60000); !deadline.hasExpired(); QThread::msleep(50))
        if (holds())
            return true;
    return false;
}

// Our packets are picked by sender, so that what the peer sends is not judged here.
void expect_all_understood(Capture &capture, const QString &sender, int least)
{
    const QStringList packets = capture.dissect("ip.src == " + sender + " && artnet", "frame.protocols");
    // The minimum keeps an empty capture from passing for a faultless one.
    EXPECT_GE(packets.filter(":rdm").size(), least);
    // Text after the tab means that the dissector had something to remark on. The lines are joined
    // and compared with an empty string so that a failure prints the packets concerned.
    EXPECT_EQ(packets.filter(QRegularExpression("\t.")).join('\n').toStdString(), "");
}

// Saves a type with one channel for each slot. Maker, model and personality tie it to the device,
// so they must be current when this is called; the index is generated after the save to take the
// new type in.
void add_to_library(const RdmDevice &device)
{
    Fixture type("OLA", qPrintable(QString::number(device.model_id)),
                 qPrintable(QString::number(device.personality)));
    for (int slot = 0; slot < device.footprint; ++slot)
        type.channel("Level", slot);
    type->esta_id = rdm_maker(device.uid);
    type->rdm_model = device.model_id;
    type->rdm_personality = device.personality;
    type.save();
    headidx_generate(1);
}

class RdmOla : public testing::Test
{
protected:
    // Engine time stands still while a reply is due, so that a busy machine makes none late.
    void tick()
    {
        // The peer counts its delay in real time, so a tick is stretched while an ack timer runs.
        // The count lets the test prove that a timer was met at all.
        if (rdm_ack_timer_runs()) {
            ++timer_ticks;
            QThread::msleep(35);
        }
        rdm_tick();
        // Input is polled at least once even if no reply is due. A reply that never comes holds
        // the tick for five seconds at most; then engine time moves on and the pump's own deadline
        // can take effect.
        const QDeadlineTimer deadline(5000);
        do {
            QThread::msleep(1);
            artnet_poll_input(levels.data());
        } while (rdm_wait_deadline && !deadline.hasExpired());
        capture.take();
        ++engine_tick;
    }
    // Ticks at least once, so that requests just queued get started before idleness is judged.
    // Both the discovery and the pump must be at rest; there is no time limit here.
    void settle()
    {
        do
            tick();
        while (rdm_proc_state_get() || !rdm_pump_idle());
    }
    // Edits must come through whether a discovery has just begun or begins after them.
    template <typename Edit> void edit_amid_discoveries(Edit edit)
    {
        rdm_start_discovery(RDM_ALL_UNIVERSES);
        tick();
        edit();
        tick();
        rdm_start_discovery(RDM_ALL_UNIVERSES);
        settle();
    }
    // Gives the first device whose description contains the name. It throws instead of returning
    // null, so callers use the pointer unchecked.
    RdmDevice *model(const QString &name)
    {
        for (RdmDevice &device : rdm_devices())
            if (QString(device.model_description).contains(name))
                return &device;
        throw std::runtime_error("no device " + name.toStdString());
    }
    // Asks the device through OLA's own tool, so the value doesn't come from our device table. An
    // empty output is tried again; if it stays empty, the empty text is returned and the caller's
    // matcher fails.
    std::string confirm(const RdmDevice &device, const char *parameter)
    {
        std::string text;
        eventually([&] { // one of them answers only with a timer
            text = ola.run("ola_rdm_get",
                           {"-u", "1", "--uid", rdm_uid_text(device.uid).replace('-', ':'), parameter})
                       .toStdString();
            return !text.empty();
        });
        return text;
    }

    // Stands before the peer, which is given its address: members are built in this order and
    // destroyed in reverse.
    TwoHosts hosts;
    EmptyPatch patch;
    std::vector<uint8_t> levels = std::vector<uint8_t>(1025);
    Capture capture;
    OlaPeer ola{&hosts, true};
    int timer_ticks = 0;
};
} // namespace

TEST_F(RdmOla, ItsDevicesAreFoundReadAddressedAndPatched)
{
    universe_flags[0] = UF_ENABLED | UF_ARTNET_OUT;
    universe_set_out_address(0, 1);
    ASSERT_TRUE(artnet_open_socket());
    // The ports can be patched only once OLA lists its Art-Net device.
    ASSERT_TRUE(eventually([&] { return !ola.device("ArtNet").isEmpty(); }));
    ola.patch("Dummy", 0, 1, false);
    ola.patch("ArtNet", 0, 1, true);
    // The condition drives the engine itself: each try polls for nodes, runs one tick and starts
    // another discovery if none is under way, until all seven devices are known.
    ASSERT_TRUE(eventually([&] {
        artnet_broadcast_poll();
        tick();
        if (artnet_node_count(true) && !rdm_proc_state_get())
            rdm_start_discovery(RDM_ALL_UNIVERSES);
        return rdm_device_count == 7;
    }));
    settle();
    for (const RdmDevice &device : rdm_devices()) {
        EXPECT_STREQ(device.manufacturer_label, "Open Lighting Project");
        EXPECT_TRUE(device.model_id && device.model_description[0]) << std::hex << device.uid;
    }

    // These pointers are used to the end of the test, so it relies on devices keeping their place
    // in the table through later discoveries.
    RdmDevice *sensors = model("Sensor"), *light = model("Moving Light");
    rdm_request_sensors(sensors);
    settle();
    char text[500];
    rdm_device_status_text(text, sizeof text, sensors);
    EXPECT_THAT(text, HasSubstr("Fake Temperature="));
    rdm_request_parameters(light);
    settle();
    const RdmParamDesc *pan_invert = rdm_find_param_desc(0x0600);
    ASSERT_TRUE(pan_invert);
    // Values and descriptions run in parallel, so the place of the description is also that of its
    // value.
    EXPECT_TRUE(rdm_param_values[pan_invert - rdm_param_descs].received);

    // Addresses, also for the device that takes its time.
    ASSERT_TRUE(rdm_set_personality(model("Ack Timer"), 2, 0)); // its first has no channels
    settle();
    // Raised before use, so the devices with channels get 140, 180, 220 and so on; even seven of
    // them would end at 380, within the universe.
    int address = 100;
    for (RdmDevice &device : rdm_devices())
        if (device.footprint)
            rdm_set_dmx_address(&device, address += 40);
    // All labels are queued without settling between them, so an ack timer from one device meets
    // requests waiting for others.
    for (const RdmDevice &device : rdm_devices())
        rdm_set_device_label(&device, "Downstage left");
    settle();
    EXPECT_GT(timer_ticks, 0);
    EXPECT_STREQ(light->device_label, "Downstage left");
    EXPECT_STREQ(model("Dummy Model")->device_label, "Dummy RDM Device"); // its label is fixed
    for (const RdmDevice &device : rdm_devices()) {
        rdm_get_device_label(&device);
        settle();
        EXPECT_STRNE(device.device_label, "");
        EXPECT_THAT(confirm(device, "device_label"), HasSubstr(device.device_label));
    }
    // Counts through the same addresses again, which works because the table's order hasn't
    // changed.
    address = 100;
    for (const RdmDevice &device : rdm_devices()) {
        if (!device.footprint)
            continue;
        EXPECT_EQ(device.start_address, address += 40) << device.model_description;
        EXPECT_THAT(confirm(device, "dmx_start_address"), HasSubstr(std::to_string(address)));
    }

    // Fixture types of their slots, or from the library where they tell none; heads of those types; and a
    // head follows its device.
    for (const RdmDevice &device : rdm_devices()) {
        // The look-up below needs the answers, hence the settling for each device.
        ASSERT_TRUE(rdm_start_personality_info_uid(device.uid));
        settle();
        if (device.footprint && !rdm_find_personality(&device))
            add_to_library(device);
    }
    rdm_start_check_patch();
    settle();
    // A new head takes the start address as its number, so the device at 140 becomes head 140; one
    // without channels gets no head.
    for (const RdmDevice &device : rdm_devices())
        EXPECT_EQ(rdm_device_head(&device), device.footprint ? device.start_address : 0)
            << device.model_description;
    edit_amid_discoveries([&] { rdm_set_dmx_address(light, 1); });
    ASSERT_EQ(rdm_device_head(light), 1);
    EXPECT_TRUE(head_attribute_channel(1, ATTRIB_PAN) && head_attribute_channel(1, ATTRIB_TILT));
    EXPECT_STRNE(head_table[1].personality->channels[light->footprint - 1].name, "");

    RdmDevice *dimmer = model("Ack Timer");
    // Both types must be in the library before the change below. Mode 2 comes last so that going
    // to 3 is a real change.
    for (int mode : {3, 2}) {
        rdm_set_personality(dimmer, mode, 0);
        // The type is made from the device's footprint and personality, which are the new ones
        // only after settling.
        settle();
        add_to_library(*dimmer);
    }
    edit_amid_discoveries([&] { rdm_set_personality(dimmer, 3, 1); });
    EXPECT_THAT(confirm(*dimmer, "dmx_personality"), HasSubstr("3"));
    EXPECT_EQ(pers_channel_count(head_table[rdm_device_head(dimmer)].personality), dimmer->footprint);
    edit_amid_discoveries([&] { rdm_set_device_label(light, "Upstage"); });
    EXPECT_STREQ(light->device_label, "Upstage");
    // Each round lights one device and expects the other dark, so the second round also proves
    // that the first device was switched off.
    for (RdmDevice *shown : {light, sensors}) {
        edit_amid_discoveries([&] { rdm_identify_exclusive(shown, 1); });
        for (const RdmDevice *device : {light, sensors})
            EXPECT_THAT(confirm(*device, "identify_device"), HasSubstr(device == shown ? "true" : "false"));
    }

    expect_all_understood(capture, "10.77.0.1", 80);
}

TEST(RdmOlaController, SeesTheHeadsOfTheTestConsole)
{
    TwoHosts hosts;
    TestConsole console(hosts);
    // Three heads of three channels start at 1, 4 and 7 on universe 2, which the last two bytes of
    // their UIDs show: 0201, 0204 and 0207.
    console.run("type led red green blue");
    console.run("patch led 2-1 1 3");
    console.run("rdm-respond 2");
    OlaPeer ola(nullptr);
    ASSERT_TRUE(eventually([&] { return !ola.device("ArtNet").isEmpty(); }));
    ola.patch("ArtNet", 0, 1, false);
    ASSERT_TRUE(eventually([&] {
        return ola.run("ola_rdm_discover", {"-u", "1", "-f"}) ==
               "0001:00000201\n0001:00000204\n0001:00000207\n";
    }));

    // Starts after the discovery, so only the answers to the questions below are judged.
    Capture talk;
    const auto ask = [&](const char *program, const QStringList &words) {
        const QString text = ola.run(program, QStringList{"-u", "1", "--uid", "0001:00000204"} + words);
        talk.take();
        return text.toStdString();
    };
    EXPECT_THAT(ask("ola_rdm_get", {"device_info"}), HasSubstr("DMX Footprint: 3"));
    EXPECT_THAT(ask("ola_rdm_get", {"device_model_description"}), HasSubstr("led"));
    EXPECT_THAT(ask("ola_rdm_get", {"software_version_label"}), HasSubstr("Unknown PID"));
    ask("ola_rdm_set", {"device_label", "Floor"}); // which is refused: names are the show's
    ask("ola_rdm_set", {"dmx_start_address", "77"});
    ask("ola_rdm_set", {"identify_device", "true"});
    // The UID asked is still the one ending in 04, though the head now starts at 77.
    EXPECT_THAT(ask("ola_rdm_get", {"dmx_start_address"}), HasSubstr("77"));
    // One line shows the outcome of all three sets: the new address, the identifying, and the name
    // "led" left as it was.
    EXPECT_THAT(console.run("rdm-responders"), HasSubstr("0001-00000204 2-077 \"led\" identifying\n"));
    expect_all_understood(talk, "10.77.0.2", 1);
}
