// A large rig in which some devices misbehave, each in its own way.
#include <gmock/gmock.h>
#include <random>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/patch/patching.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/patch.h"

namespace
{
constexpr int PORTS = 10, DEVICES_OF_A_PORT = 120;
constexpr int TICKS = 100000;

// The factor 1000 keeps ports apart as long as none has more than 1000 devices. Port 5, device 5
// gives 5000 + 5 + 1 = 5006 = 0x138E, the tail of the UID in the report that is looked for below.
uint64_t rig_uid(int port, int device)
{
    return 0x123400000000 + uint64_t(port) * 1000 + uint64_t(device) + 1;
}

class RdmRig : public testing::Test
{
protected:
    RdmRig()
    {
        reports();
        setup_universe_count = PORTS;
        save_type_of_line_devices();
        for (int port = 0; port < PORTS; ++port)
            for (int device = 0; device < DEVICES_OF_A_PORT; ++device)
                line.devices[rig_uid(port, device)] = {.port = port, .address = 1 + device * 2};
        line.script = [this](const Asked &asked) { return misbehave(asked); };
    }

    // Speaks for the four devices that misbehave. An empty optional at the end leaves the request
    // to the line's own device, which then answers as its settings say.
    std::optional<Bytes> misbehave(const Asked &asked)
    {
        const auto reply = [&asked](const Reply &reply) {
            return reply_packet(asked.uid, asked.command_class + 1, asked.pid, reply);
        };
        // Response type 1 asks for more time, in tenths of a second: 20 is two seconds. It says so
        // whatever it is asked, so a real answer doesn't come.
        if (asked.uid == only_timers)
            return reply({be(20, 2), 1});
        // 0xFFFF tenths are 6553.5 seconds, nearly two hours, so a controller that waited as told
        // would hold up the run.
        if (asked.uid == long_timers)
            return reply({be(0xFFFF, 2), 1});
        // Type 3 means that more of the list follows. The same entry comes on each request, so
        // reading until the list ends would go on for ever.
        if (asked.uid == endless_list && asked.pid == 0x0050)
            return reply({be(0x0342, 2), 3});
        if (asked.uid == endless_messages) {
            // The answer itself is the device's normal one, but a count of 255 claims that
            // messages are still waiting, however many were fetched.
            Reply own = line.devices.at(asked.uid).answer(asked);
            own.message_count = 255;
            return reply(own);
        }
        return {};
    }

    void expect_heads_at_their_devices()
    {
        int heads = 0;
        for (const auto &[uid, own] : line.devices) {
            const RdmDevice *device = rdm_find_device(uid);
            // Such a device may be unknown to the engine or known to it, but it must not count as
            // responding.
            if (own.absent || uid == only_timers || uid == long_timers) {
                EXPECT_FALSE(device && device->flags & RDM_RESPONDING) << std::hex << uid;
                continue;
            }
            const int channel = own.port * UNIVERSE_SLOTS + own.address;
            ASSERT_TRUE(device) << std::hex << uid;
            EXPECT_EQ(rdm_device_head(device), channel) << std::hex << uid;
            EXPECT_TRUE(rdm_head_sending_on(channel)) << std::hex << uid;
            ++heads;
        }
        // The three left out are the two devices with timers and the one that the test marks as
        // absent. A test with another number of absent devices needs another count here.
        EXPECT_EQ(heads, PORTS * DEVICES_OF_A_PORT - 3);
    }

    EmptyPatch patch{PORTS};
    Line line{PORTS};
    const uint64_t only_timers = rig_uid(1, 5), long_timers = rig_uid(2, 5), endless_list = rig_uid(3, 5),
                   endless_messages = rig_uid(4, 5);
};
} // namespace

TEST_F(RdmRig, EndsWithEveryHeadAtItsDevice)
{
    const uint64_t stubborn = rig_uid(5, 5);
    line.devices[stubborn].keeps_address = true;
    line.devices[stubborn].address = 505;
    line.devices[rig_uid(6, 5)].late = 5;
    line.devices[rig_uid(7, 5)].twice = true;
    line.devices[rig_uid(8, 5)].absent = true;

    rdm_start_discovery(RDM_ALL_UNIVERSES);
    ASSERT_TRUE(line.runUntilIdle(TICKS));
    // Asking these four is the point: the run below has to come to rest in spite of a list and a
    // queue without end and two devices that keep asking for time.
    for (uint64_t uid : {only_timers, long_timers, endless_list, endless_messages})
        rdm_request_parameters(rdm_find_device(uid));
    ASSERT_TRUE(line.runUntilIdle(TICKS));

    rdm_fix_all(1, 1);
    line.tick(100);
    rdm_start_discovery(RDM_ALL_UNIVERSES);
    ASSERT_TRUE(line.runUntilIdle(TICKS));
    expect_heads_at_their_devices();

    // Each gets the address of another.
    for (int port = 0; port < PORTS; ++port)
        for (int device = 0; device < DEVICES_OF_A_PORT; ++device)
            rdm_set_dmx_address(rdm_find_device(rig_uid(port, device)),
                                1 + 4 * (DEVICES_OF_A_PORT - 1 - device));
    line.tick(100);
    rdm_start_discovery(RDM_ALL_UNIVERSES);
    ASSERT_TRUE(line.runUntilIdle(TICKS));
    expect_heads_at_their_devices();
    // This is port 5, device 5. It passed the check of the heads as well, because its head is
    // expected at the 505 it holds, not at the address it was sent.
    EXPECT_THAT(reports(), testing::Contains("RDM fixture 1234-0000138E stays at address 505"));
}

// Edits cut short by others, lost packets and late answers leave a mess, which "fix all" clears up.
TEST(RdmLossyRig, IsPutInOrderAfterwards)
{
    constexpr int DEVICES = 60, ROUNDS = 15;
    EmptyPatch patch(2);
    Line line(2);
    reports();
    save_type_of_line_devices();
    std::mt19937 random(1);
    for (int round = 0; round < ROUNDS; ++round) {
        // The UIDs stay from round to round while addresses and faults are dealt anew, so what the
        // engine learned in the round before is out of date. Addresses are drawn independently and
        // may clash.
        for (int i = 0; i < DEVICES; ++i)
            line.devices[rig_uid(0, i)] = {.port = i % 2,
                                           .late = random() % 10 ? 0 : int(random() % 12),
                                           .twice = random() % 10 == 0,
                                           .address = int(1 + random() % 500)};
        line.script = [&random](const Asked &) {
            return random() % 30 ? std::nullopt : std::optional(Bytes());
        };
        const std::function<void()> edits[] = {[] { rdm_start_discovery(RDM_ALL_UNIVERSES); },
                                               [] { rdm_fix_all(1, 1); },
                                               [&random] { rdm_readdress_all(random() % 2, random() % 2); },
                                               [&random] {
                                                   for (RdmDevice &device : rdm_devices())
                                                       rdm_set_dmx_address(&device, int(1 + random() % 500));
                                               }};
        for (int i = 0; i < 5; ++i) {
            edits[random() % std::size(edits)]();
            line.tick(int(random() % 300));
        }
        // From here no packet is lost, though some devices stay late or answer twice. The
        // leftovers of the edits run out first, then a discovery looks at the rig again before the
        // fix. Just the last run has to reach idle.
        line.script = nullptr;
        line.runUntilIdle(TICKS);
        rdm_start_discovery(RDM_ALL_UNIVERSES);
        line.runUntilIdle(TICKS);
        rdm_fix_all(1, 1);
        ASSERT_TRUE(line.runUntilIdle(TICKS));
        for (const auto &[uid, own] : line.devices) {
            const int channel = own.port * UNIVERSE_SLOTS + own.address;
            ASSERT_EQ(rdm_device_head(rdm_find_device(uid)), channel) << round << std::hex << " " << uid;
            ASSERT_TRUE(rdm_head_sending_on(channel)) << round << std::hex << " " << uid;
        }
    }
}

// Replies that come late, twice or never don't part a head from its device, nor tell the user of a refusal.
TEST(RdmSlowRig, EachHeadFollowsItsDevice)
{
    // 64 places of 8 slots fill the 512 slots of a universe; place p begins at address 1 + 8 * p.
    constexpr int DEVICES = 12, ROUNDS = 100, PLACES = 64, FOOTPRINT = 8;
    const struct {
        int late, twice_in, lost_in; // ticks, and one in so many
    } rigs[] = {{5, 0, 0}, {0, 2, 0}, {5, 2, 8}};
    EmptyPatch patch(1);
    save_type_of_line_devices();
    std::mt19937 random(7);
    const auto happens = [&random](int one_in) { return one_in && int(random()) % one_in == 0; };
    for (const auto &rig : rigs) {
        SCOPED_TRACE(&rig - rigs);
        Line line;
        for (int i = 0; i < DEVICES; ++i)
            line.add(rig_uid(0, i), {.address = 1 + FOOTPRINT * i});
        rdm_fix_all(1, 1);
        ASSERT_TRUE(line.runUntilIdle());
        // The faults come after the rig was fixed on a good line, so each rig starts from a known
        // state. Where replies are late, about two devices in three are.
        for (auto &[uid, device] : line.devices) {
            device.late = int(random() % 3) ? rig.late : 0;
            device.twice = happens(rig.twice_in);
        }
        line.script = [&](const Asked &) {
            return happens(rig.lost_in) ? std::optional(Bytes()) : std::nullopt;
        };
        reports().clear();
        for (int round = 0; round < ROUNDS; ++round) {
            std::vector<bool> used(PLACES);
            for (const auto &[uid, device] : line.devices)
                used[size_t(device.address / FOOTPRINT)] = true;
            // Each edit takes the lowest free place and marks it, so no two edits of a round want
            // the same one. Twelve devices and two earlier edits take at most 14 of the 64 places,
            // so the search finds one.
            for (int edit = 0; edit < 3; ++edit) {
                const auto place = size_t(std::ranges::find(used, false) - used.begin());
                used[place] = true;
                const RdmDevice *device = rdm_find_device(rig_uid(0, int(random() % DEVICES)));
                rdm_get_device_info(device);
                rdm_set_dmx_address(rdm_find_device(device->uid), 1 + FOOTPRINT * int(place));
                // With at most 5 ticks in between, a reply that is 5 ticks late can come in after
                // the next edit has begun.
                line.tick(int(random() % 6));
            }
            ASSERT_TRUE(line.runUntilIdle());
            line.tick(20);
            // The measure is the address that the device really has. If a change of address got
            // lost on the way, the head has to stay with the device.
            for (const auto &[uid, device] : line.devices)
                ASSERT_EQ(rdm_device_head(rdm_find_device(uid)), device.address)
                    << round << std::hex << " " << uid;
        }
        if (!rig.lost_in) {
            EXPECT_THAT(reports(), testing::Each(testing::HasSubstr("with its RDM fixture")));
        }
    }
}
