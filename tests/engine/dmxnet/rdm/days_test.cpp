// Random days of a rig: lamps are switched off and on, come new from their boxes, are swapped for spares or
// patched by hand, with discoveries and "fix all" in between. In the evening every programmed head must be at
// its own lamp, or the user have been told of it.
//
// RDM_DAYS=300 runs that many days in place of a few.
#include <QtGlobal>
#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>

#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/patch/patching.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/patch.h"

namespace
{
constexpr int LINES = 2, FOOTPRINT = 4;

class Rig
{
public:
    explicit Rig(unsigned seed) : random(seed)
    {
        reports();
        rdm_clear_table();
        save_type_of_line_devices();
        for (int lamp = 0; lamp < 12; ++lamp)
            add_lamp(1 + lamp / LINES * FOOTPRINT, lamp % LINES);
        end_day();
    }

    void spend_day()
    {
        reports().clear();
        const std::function<void()> events[] = {
            [this] { discover(); },     [this] { discover(); },
            [this] { fix_all(); },      [this] { switch_truss(); },
            [this] { switch_truss(); }, [this] { add_lamp(1, line_of_a_lamp()); },
            [this] { swap_lamp(); },    [this] { patch_by_hand(); },
            [this] { unpatch(); }};
        for (int event = 0; event < 8; ++event)
            events[random() % std::size(events)]();
    }

    // Switches all on and puts the rig right.
    void end_day()
    {
        for (auto &[uid, lamp] : line.devices)
            lamp.absent = false;
        discover();
        fix_all();
    }

    // The numbers of programmed heads that aren't at their lamps, without a word to the user. New heads are
    // programmed from now on.
    std::vector<int> stray_heads()
    {
        std::vector<int> stray;
        for (auto &[number, lamp] : lamps) {
            const int channel = int(head_number_index[number]);
            const bool lit = channel && rdm_head_sending_on(channel);
            if (channel == channel_of(lamp) && lit != bool(dark.count(number)))
                continue;
            if (told_of(number))
                ++told;
            else
                stray.push_back(number);
        }
        lamps.clear();
        for (const auto &[uid, lamp] : line.devices)
            if (const HeadRecord *head = rdm_head_starting_at(channel_of(uid)))
                lamps[int(head->head_number)] = uid;
        return stray;
    }

    int told = 0;

private:
    int channel_of(uint64_t uid) const
    {
        const auto lamp = line.devices.find(uid);
        return lamp == line.devices.end() ? 0 : lamp->second.port * UNIVERSE_SLOTS + lamp->second.address;
    }
    static bool told_of(int number)
    {
        const std::string name = "Hd " + std::to_string(number);
        return std::ranges::any_of(reports(), [&name](const std::string &text) {
            const size_t at = text.find(name);
            return at != std::string::npos && !isdigit(text[at + name.size()]);
        });
    }

    void discover()
    {
        rdm_start_discovery(RDM_ALL_UNIVERSES);
        ASSERT_TRUE(line.runUntilIdle(100000));
    }
    void fix_all()
    {
        rdm_fix_all(1, 1);
        ASSERT_TRUE(line.runUntilIdle(100000));
    }

    uint64_t some_lamp()
    {
        return std::next(line.devices.begin(), int(random() % line.devices.size()))->first;
    }
    int line_of_a_lamp() { return line.devices[some_lamp()].port; }
    uint64_t new_uid(int maker) { return uint64_t(maker) << 32 | (random() % 1000 << 16 | ++last_uid); }
    uint64_t add_lamp(int address, int port)
    {
        const uint64_t uid = new_uid(0x1234);
        line.devices[uid] = {.port = port, .address = address};
        return uid;
    }

    void switch_truss()
    {
        const int port = line_of_a_lamp();
        const int first = int(random() % 30), last = first + int(random() % 30);
        const bool off = random() % 2;
        for (auto &[uid, lamp] : line.devices)
            if (lamp.port == port && lamp.address >= first && lamp.address <= last)
                lamp.absent = off;
    }
    // The spare gets the address of the broken lamp, which never comes back.
    void swap_lamp()
    {
        const uint64_t broken = some_lamp(), spare = new_uid(int(broken >> 32));
        line.devices[spare] = line.devices[broken];
        line.devices[spare].found_reply.clear();
        line.devices.erase(broken);
        for (auto &[number, lamp] : lamps)
            if (lamp == broken)
                lamp = spare;
    }
    // A fixture type without RDM ids, for a lamp that the library knows better, or not at all.
    void patch_by_hand()
    {
        const int maker = random() % 2 ? 0x1234 : 0x5555;
        const int port = line_of_a_lamp(), address = free_address(port);
        const int channel = port * UNIVERSE_SLOTS + address, number = patch_next_head_number(1);
        patch_place_head(channel, make_personality("Generic", "Par", {{0}, {16}, {17}, {18}}), number);
        rebuildDmxMap();
        lamps[number] = new_uid(maker);
        LineDevice &lamp = line.devices[lamps[number]] = {.port = port, .address = address};
        if (maker == 0x5555)
            lamp.values = {{0x0080, chars("Nothing known")}, {0x0081, chars("Noname")}};
    }
    int free_address(int port) const
    {
        for (int address = 101;; address += FOOTPRINT) {
            const int channel = port * UNIVERSE_SLOTS + address;
            const bool lamp_there = std::ranges::any_of(line.devices, [&](const auto &lamp) {
                return lamp.second.port == port && abs(lamp.second.address - address) < FOOTPRINT;
            });
            if (!lamp_there && std::all_of(head_table + channel, head_table + channel + FOOTPRINT,
                                           [](const HeadRecord &slot) { return !slot.personality; }))
                return address;
        }
    }
    // Of a lamp that misbehaves.
    void unpatch()
    {
        const int number = std::next(lamps.begin(), int(random() % lamps.size()))->first;
        if (head_mark_unpatched(int(head_number_index[number])))
            dark.insert(number);
    }

    EmptyPatch patch{LINES};
    Line line{LINES};
    std::mt19937 random;
    uint32_t last_uid = 0;
    std::map<int, uint64_t> lamps; // by the number of their programmed head
    std::set<int> dark;            // heads that the user has unpatched
};
} // namespace

TEST(RdmDays, EndWithEveryProgrammedHeadAtItsLamp)
{
    constexpr int DAYS_OF_A_SHOW = 6;
    const int days = qEnvironmentVariableIsSet("RDM_DAYS") ? qEnvironmentVariableIntValue("RDM_DAYS") : 18;
    int told = 0;
    for (int show = 0; show * DAYS_OF_A_SHOW < days; ++show) {
        Rig rig{unsigned(show)};
        rig.stray_heads();
        for (int day = 0; day < DAYS_OF_A_SHOW; ++day) {
            rig.spend_day();
            rig.end_day();
            EXPECT_EQ(rig.stray_heads(), std::vector<int>()) << "show " << show << ", day " << day;
        }
        told += rig.told;
    }
    printf("%d heads went to another lamp, and the user was told\n", told);
}
