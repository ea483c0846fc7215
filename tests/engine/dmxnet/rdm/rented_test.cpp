// Random days of a programmed rig whose lamps are rented, replaced and swapped. Each lamp hangs somewhere,
// and the programming for that place is one head. The user knows the plan: he sends each lamp to the address
// of its place, or selects its head, now and then after a wrong one. In the evening each head must drive the
// lamp at its place, or the user have been told of it.
//
// RDM_DAYS=300 runs that many in place of a few, and RDM_DAY=17 that one alone, with all that happens.
#include <QFile>
#include <QtGlobal>
#include <algorithm>
#include <gtest/gtest.h>
#include <random>

#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/patching/address_modes.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/files/paths.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/patch.h"

namespace
{
// The places lie end to end at 1, 5, 9 and so on up to 45, so the plan fills channels 1 to 48.
constexpr int HEADS_OF_PLAN = 12, LAMP_CHANNELS = 4;

// All chance comes from one generator seeded with the number of the day, so a day can be repeated
// exactly. One draw more or less anywhere shifts all that follow it, and a day that once failed is
// then another day.
class RentedRig
{
public:
    explicit RentedRig(unsigned seed)
        : random(seed), verbose(qEnvironmentVariableIsSet("RDM_DAY")), plug_all_first(happens(2))
    {
        // The reports don't belong to the rig, so they are cleared here. Otherwise told_of() could
        // find a report of the day before, since the head numbers are the same each day.
        show_new(0);
        reports().clear();
        save_type_of_line_devices();
        Personality *plain = make_personality("Generic", "Par", {{0}, {16}, {17}, {18}});
        for (int i = 0; i < HEADS_OF_PLAN; ++i) {
            places.push_back({.number = 101 + i, .address = 1 + i * LAMP_CHANNELS});
            // Heads 101, 104, 107 and 110 get the plain type and the others the type of the lamps,
            // so that a lamp also comes to heads of a type that isn't its own.
            patch_place_head(places[size_t(i)].address, i % 3 ? type_of_lamps() : plain, 101 + i);
        }
        rebuildDmxMap();
        undo_write_backups();
    }

    // Pulls to the table happen only now and then between events, so that several changes can pile
    // up. The closing discovery, fix and discovery give the controller its last chance before
    // astray() judges.
    void spend_day()
    {
        hang_lamps();
        for (int event = 0; event < 6; ++event) {
            // Replacing and swapping stand here twice: each has a chance of 2 in 8, the other four
            // 1 in 8.
            const std::function<void()> events[] = {
                [this] { replace_lamp(); }, [this] { replace_lamp(); },     [this] { swap_lamps(); },
                [this] { swap_lamps(); },   [this] { load_show(); },        [this] { edit_and_undo(); },
                [this] { slip(); },         [this] { switch_off_and_on(); }};
            events[random() % std::size(events)]();
            if (happens(3))
                discover();
            if (happens(6))
                fix_all();
        }
        discover();
        fix_all();
        discover();
    }

    // Of the plan's heads.
    std::vector<int> astray()
    {
        std::vector<int> numbers;
        for (const Place &place : places) {
            // The index gives the channel at which the head of this number now stands, or 0-like
            // values if it has gone; it is read afresh because an event may have moved the head.
            const int channel = int(head_number_index[place.number]);
            // This is the address in the lamp itself, not what the controller believes it to be.
            const int address = line.devices[place.lamp].address;
            // Three things must agree: where the head stands, where the lamp listens, and which
            // head the device table links to the lamp. The head must also be sending, as a right
            // address without output leaves the lamp dark.
            if (channel == address && rdm_head_sending_on(channel) &&
                rdm_device_head(rdm_find_device(place.lamp)) == channel)
                continue;
            say("head %i stands at %i, its lamp %llX at %i", place.number, channel, place.lamp, address);
            if (told_of(place.number))
                ++told;
            else
                numbers.push_back(place.number);
        }
        return numbers;
    }

    // Counted by astray(), so it is read after that call. These heads don't fail the test.
    int told = 0;

private:
    struct Place {
        int number, address;
        uint64_t lamp = 0;
    };

    // Reports that came since the last message are printed first, so that the output shows them
    // between the steps that caused them. reports_said remembers how far that has got.
    template <typename... Values> void say(const char *format, Values... values)
    {
        if (!verbose)
            return;
        for (; reports_said < reports().size(); ++reports_said)
            printf("    \"%s\"\n", reports()[reports_said].c_str());
        printf(format, values...);
        puts("");
    }
    // True once in one_in calls on average, which must not be 0. Each call uses up a draw.
    bool happens(unsigned one_in) { return random() % one_in == 0; }
    Place &some_place() { return places[random() % places.size()]; }
    static Personality *type_of_lamps()
    {
        char path[PATH_FIELD_SIZE];
        return pers_hed_path("Acme_Par_4ch", path, sizeof path) ? pers_load_file(path) : nullptr;
    }
    // The last word on a head must be where it stands, or that it has no output.
    static bool told_of(int number)
    {
        // All numbers of the plan have three digits, so "Hd 101" can't match within the name of
        // another of its heads.
        const std::string name = "Hd " + std::to_string(number);
        const int channel = int(head_number_index[number]);
        char place[30];
        // Channel 5 is looked for as "to 1-005 with". The word after the number keeps a longer
        // number from matching.
        snprintf(place, sizeof place, "to 1-%03i with", channel);
        // The search runs from the newest report back, since an older one may tell of a place the
        // head has left.
        const auto last = std::find_if(reports().rbegin(), reports().rend(), [&name](const auto &text) {
            return text.find(name) != std::string::npos;
        });
        return last != reports().rend() &&
               last->find(rdm_head_sending_on(channel) ? place : "has no output") != std::string::npos;
    }

    void settle()
    {
        EXPECT_TRUE(line.runUntilIdle(100000));
        line.tick(20); // late and double answers
    }
    void discover()
    {
        say("discovery");
        rdm_start_discovery(RDM_ALL_UNIVERSES);
        settle();
        // This loop only prints. A lamp that isn't found fails the day later, if its head is
        // astray by then.
        for (const auto &[uid, lamp] : line.devices)
            if (!lamp.absent && !(rdm_find_device(uid) && rdm_is_heard(*rdm_find_device(uid))))
                say("%llX (late %i, twice %i) isn't found", uid, lamp.late, lamp.twice);
    }
    void fix_all()
    {
        say("fix all");
        rdm_fix_all(1, 1);
        settle();
    }

    // Rented: it has an address from its last job, or from its maker.
    uint64_t new_lamp()
    {
        const bool other_make = happens(3);
        // The maker is in the upper 32 bits, a random number from bit 16 on and a running count
        // below. With 0x1234, 5 and the third lamp that gives 0x123400050003. The count keeps
        // lamps apart, while the random part makes their order by UID differ from the order of
        // their coming.
        const uint64_t uid =
            uint64_t(other_make ? 0x5555 : 0x1234) << 32 | (random() % 1000 << 16 | ++last_uid);
        // One lamp in eight may answer up to 7 late, one in eight answers twice, and one in three
        // stands at address 1.
        line.devices[uid] = {.late = happens(8) ? int(random() % 8) : 0,
                             .twice = happens(8),
                             .model = other_make ? 50 : 7,
                             .address = happens(3) ? 1 : some_address()};
        return uid;
    }
    // A quarter of the draws lie past the plan, from 101 to 497. A quarter are any channel of 1 to
    // 48, so 6 would overlap the places at 5 and 9. The other half are the exact address of a
    // place.
    int some_address()
    {
        switch (random() % 4) {
        case 0:
            return 101 + int(random() % 100) * LAMP_CHANNELS;
        case 1:
            return 1 + int(random() % (HEADS_OF_PLAN * LAMP_CHANNELS));
        }
        return some_place().address;
    }

    // Either all lamps are hung before the first is addressed, so that many may share an address,
    // or each is found and sent to its place before the next one comes.
    void hang_lamps()
    {
        for (Place &place : places) {
            place.lamp = new_lamp();
            say("a new lamp %llX at %i for head %i", place.lamp, line.devices[place.lamp].address,
                place.number);
            if (plug_all_first)
                continue;
            discover();
            send_to_place(place);
        }
        if (!plug_all_first)
            return;
        discover();
        // The copy is shuffled, not the places, and is taken after the loop because it needs the
        // lamps filled in there.
        std::vector<Place> order = places;
        std::ranges::shuffle(order, random);
        for (const Place &place : order)
            send_to_place(place);
    }

    // The lamp must have been discovered before, since it is looked up in the device table. One
    // time in four the line runs for 9 ticks at most, so that the next step meets requests still
    // under way.
    void send(uint64_t lamp, int address)
    {
        say("%llX is sent to %i", lamp, address);
        rdm_set_dmx_address(rdm_find_device(lamp), address);
        if (happens(4))
            line.tick(int(random() % 10));
        else
            settle();
    }
    void send_to_place(const Place &place)
    {
        // Each round is a wrong try with a chance of 1 in 4, so there may be several in a row. The
        // right address or head always comes last.
        while (happens(4)) {
            send(place.lamp, some_address());
            if (happens(2))
                discover();
        }
        if (happens(3))
            select_head(place);
        else
            send(place.lamp, place.address);
        // Needed because send() may have returned in the middle of its requests.
        settle();
    }
    void select_head(const Place &place)
    {
        say("head %i is selected for %llX", place.number, place.lamp);
        rdm_set_address_mode(RDM_ADDRESS_DEVICE);
        // The cursor is a row of the table, got from the pointer. It is worked out just before
        // use, as rows can move when devices come or go.
        rdm_set_cursor(int(rdm_find_device(place.lamp) - rdm_device_table));
        const int head = int(head_number_index[place.number]);
        sel_add_head(head);
        // The requests have to end before the selection is cleared and the mode left.
        settle();
        sel_clear_all();
        rdm_set_address_mode(RDM_ADDRESS_OFF);
        settle();
    }

    void replace_lamp()
    {
        Place &place = some_place();
        const uint64_t broken = place.lamp;
        say("%llX of head %i breaks", broken, place.number);
        // If the old lamp stays on for now, the first discovery further down may see both lamps at
        // once.
        if (happens(2))
            line.devices[broken].absent = true;
        place.lamp = new_lamp();
        // In this case nobody sends the new lamp anywhere: it has the address of the old one, and
        // the head has to find it by discovery and fixing alone.
        if (happens(2)) {
            line.devices[place.lamp].address = line.devices[broken].address;
            say("%llX comes with its address", place.lamp);
            line.devices[broken].absent = true;
            discover();
            return;
        }
        discover();
        line.devices[broken].absent = true;
        discover();
        send_to_place(place);
    }
    // The crew has hung them the wrong way round.
    void swap_lamps()
    {
        // Both may be the same place; then nothing is swapped and its lamp is sent there twice.
        // Otherwise, with lamps at 1 and 5, the first send puts both at 1 until the second one
        // moves the other to 5.
        Place &a = some_place(), &b = some_place();
        say("heads %i and %i: their lamps hang the other way round", a.number, b.number);
        std::swap(a.lamp, b.lamp);
        send_to_place(a);
        send_to_place(b);
    }
    void slip() { send_to_place(some_place()); }
    void switch_off_and_on()
    {
        LineDevice &lamp = line.devices[some_place().lamp];
        say("one at %i is off for a while", lamp.address);
        // Only the answers stop. The lamp keeps its address and comes back with it.
        lamp.absent = true;
        discover();
        lamp.absent = false;
        discover();
    }
    void load_show()
    {
        say("the show is saved and loaded");
        const QByteArray file = QFile::encodeName(patch.data.path("show/test.shw"));
        EXPECT_TRUE(show_save_file(file, 0));
        // The show is emptied in between, so that what is there afterwards comes from the file.
        // The lamps keep their addresses, as those are in the line.
        show_new(0);
        EXPECT_TRUE(show_load_file(file, 0));
        undo_write_backups();
        discover();
    }
    void edit_and_undo()
    {
        const int number = some_place().number;
        say("head %i is unpatched, and that undone", number);
        // Steps are closed before and after the unpatching, so that the undo takes back this edit
        // and nothing else.
        undo_finish_open_step();
        patch_unpatch_head(int(head_number_index[number]), 1);
        undo_finish_open_step();
        if (happens(2))
            discover();
        EXPECT_TRUE(undo_action());
    }

    EmptyPatch patch{2};
    Line line;
    // Must stay declared above plug_all_first, which takes the first draw: members are initialised
    // in the order of declaration.
    std::mt19937 random;
    const bool verbose;
    const bool plug_all_first;
    size_t reports_said = 0;
    uint32_t last_uid = 0;
    std::vector<Place> places;
};
} // namespace

TEST(RdmRentedRig, EndsTheDayWithEachHeadAtTheLampOfItsPlace)
{
    const bool one = qEnvironmentVariableIsSet("RDM_DAY");
    const int first = one ? qEnvironmentVariableIntValue("RDM_DAY") : 0;
    const int days = qEnvironmentVariableIsSet("RDM_DAYS") ? qEnvironmentVariableIntValue("RDM_DAYS") : 12;
    int told = 0, wrong = 0;
    // RDM_DAY wins over RDM_DAYS: 17 runs from 17 to before 18. Without either, days 0 to 11 run.
    for (int day = first; day < (one ? first + 1 : days); ++day) {
        RentedRig rig{unsigned(day)};
        rig.spend_day();
        const std::vector<int> astray = rig.astray();
        // The day in the message is the value to give to RDM_DAY to see that day in full.
        EXPECT_EQ(astray, std::vector<int>()) << "day " << day;
        wrong += !astray.empty();
        told += rig.told;
    }
    printf("%i days went wrong; of %i heads the user was told\n", wrong, told);
}
