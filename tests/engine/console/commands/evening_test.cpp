// A random evening of patch commands. One that is refused, or answered with "No", leaves the show as it was;
// one that is done leaves every lamp lit that it doesn't name.

#include <random>

#include "engine/console/commands/addressing.h"
#include "engine/console/commands/numbering.h"
#include "engine/console/import/patch_import.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/show/cues/cue_entries.h"
#include "tests/support/keypad_rig.h"
#include "tests/support/saved_objects.h"

namespace
{

using Lamps = std::set<std::string>; // by label, which stays with a lamp

constexpr const char *TYPES[] = {DIMMER, RGB_PAR, CMY_WASH, RGB_WASH, LED_BAR, BATTEN, "Generic_Pixel_RGBW"};

// The parameter seeds both random series, the one that picks the commands and the one that answers
// their questions, so a failing seed and step can be run again.
class PatchEvening : public KeypadRig, public testing::WithParamInterface<unsigned>
{
protected:
    PatchEvening()
    {
        for (const char *type : TYPES)
            load(type);
        // Most numbers stand for several lamps, and some pars are dimmed by one.
        for (const auto &[type, text] :
             std::initializer_list<std::pair<const char *, const char *>>{{DIMMER, "8@1-1*1"},
                                                                          {RGB_PAR, "6@2-1*1"},
                                                                          {CMY_WASH, "4@2-101*1"},
                                                                          {LED_BAR, "3@3-101*5"},
                                                                          {BATTEN, "1@3-201*21"},
                                                                          {RGB_PAR, "4@3-401*9"}})
            type_in(type, text);
        // Gives the intensity records a level in cue 1, which is where lit_lamps() looks later.
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (record->attribute == ATTRIB_INTENSITY)
                set_in_cue(1, int(record->index), 200);
        name_new_lamps();
        // A number divisible by 3 answers "No", about one question in three. The lambda captures
        // nothing, which is why the series that it reads is static.
        host_confirm = [](int, const char *) { return int(answers() % 3 != 0); };
        answers.seed(GetParam());
    }

    // Gives 1 to highest, both included. The highest must be at least 1, as the remainder is taken
    // by it.
    int up_to(int highest) { return int(random() % unsigned(highest)) + 1; }
    // Half of the addresses stay within 120, where lamps get in each other's way. The others go up
    // to 520, so some lie beyond the 512 channels of a universe.
    std::string address()
    {
        return std::to_string(up_to(3)) + '-' + std::to_string(up_to(up_to(2) == 1 ? 120 : 520));
    }

    // Visits a head once, at the record where it starts, and passes over virtual dimmer records
    // that came by themselves, as those are no lamps of their own.
    template <typename Each> static void for_each_lamp(Each each)
    {
        for (HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (head_start_index(int(record->index)) == int(record->index) &&
                !((record->state & STATE_VDIM_RECORD) && vdim_came_by_itself(*record)))
                each(*record);
    }

    // A label once given is kept, so a lamp is still recognised after its number, address or type
    // has changed.
    void name_new_lamps()
    {
        for_each_lamp([this](const HeadRecord &lamp) {
            if (!lamp.label[0])
                name_lamp(int(lamp.index));
        });
    }

    // The counter only goes up, so no label is given twice in a run, even when a lamp has gone.
    // All records of the head get it, whichever of them is looked at later.
    void name_lamp(int head)
    {
        ++lamps;
        for (HeadRecord &record : head_all_records(head))
            snprintf(record.label, sizeof record.label, "lamp %i", lamps);
    }

    // One record above zero in cue 1, by its own level or its virtual dimmer's, is enough to make
    // the lamp lit. An unpatched lamp isn't counted.
    static Lamps lit_lamps()
    {
        cue_entries_apply();
        Lamps lit;
        for_each_lamp([&lit](const HeadRecord &lamp) {
            for (const HeadRecord &record : head_all_records(int(lamp.index)))
                if (!(lamp.chan_type & CHAN_UNPATCHED) &&
                    (in_cue(1, int(record.index)) > 0 || in_cue(1, int(record.vdim_channel)) > 0))
                    lit.insert(lamp.label);
        });
        return lit;
    }

    // Several lamps may share a number, so a command that goes by number can be about all of
    // these.
    Lamps lamps_numbered(uint32_t number) const
    {
        Lamps found;
        for_each_lamp([&](const HeadRecord &lamp) {
            if (lamp.head_number == number)
                found.insert(lamp.label);
        });
        return found;
    }

    // Each number gets a random address and type. Half of the imports may also morph heads.
    bool import_rows(std::initializer_list<int> numbers)
    {
        QByteArray list = "Headno,DMX,Type\n";
        for (const int number : numbers)
            list += QByteArray::number(number) + ',' + address().c_str() + ',' +
                    TYPES[up_to(std::size(TYPES)) - 1] + '\n';
        data().write("show/list.csv", list);
        return patch_import(data().path("show/list.csv").toUtf8(),
                            up_to(2) == 1 ? IMPORT_UPDATE : IMPORT_UPDATE | IMPORT_MORPH, 0);
    }

    // True when it was done. `named` are the lamps that it is about.
    bool edit(Lamps &named)
    {
        const int number = up_to(12);
        // A number without a head counts as refused. Nothing has been touched by then, so the
        // caller's comparison with the earlier show holds here too.
        const int head = head_start_index(head_index_of(uint32_t(number)));
        if (!head)
            return false;
        named = {head_table[head].label};
        switch (up_to(10)) {
        case 1:
            cmd_set_text(std::to_string(up_to(15)).c_str());
            return head_number_command(&head_table[head_main_index(head)], 1);
        case 2: {
            const int place = up_to(1500);
            // The copy is named at once: name_new_lamps() would pass over it if it came with the
            // label of its source.
            const bool done = patch_clone_head(head, place);
            if (done)
                name_lamp(place);
            return done;
        }
        case 3:
        case 4:
            chosen_personality = load(TYPES[up_to(std::size(TYPES)) - 1]);
            // Only a result of 1 counts as done. After any other the caller expects an untouched
            // show.
            return patch_morph_heads(head, MOVE_ASK) == 1;
        case 5:
            // Collected before the import, as afterwards other lamps may have these numbers.
            named = lamps_numbered(uint32_t(number));
            named.merge(lamps_numbered(uint32_t(number + 1)));
            return import_rows({number, number + 1});
        case 6:
            cmd_set_text((std::to_string(number) + '@' + address() + '+' + address()).c_str());
            return repatch_command();
        case 7:
            cmd_set_text(address().c_str());
            return patch_place_extra_address(&head_table[head], up_to(5) - 1, 1) == 1;
        default: {
            std::vector<uint32_t> numbers;
            // The limit is drawn anew on each pass. Offsets 0 and 1 always get in, offset 2 in
            // three cases of four, then 3 in two and 4 in one, so two to five numbers are moved.
            for (int n = number; n <= number + up_to(4); ++n) {
                numbers.push_back(uint32_t(n));
                if (const int other = head_start_index(head_index_of(uint32_t(n))))
                    named.insert(head_table[other].label);
            }
            // One line in five starts with the plus that asks for free space, and one in four sets
            // a step of 30.
            cmd_set_text(((up_to(5) == 1 ? "+" : "") + address() + (up_to(4) == 1 ? "/30" : "")).c_str());
            return patch_move_heads(numbers, MOVE_ASK) == 1;
        }
        }
    }

    static inline std::minstd_rand answers;
    std::mt19937 random{GetParam()};
    int lamps = 0;
};

} // namespace

TEST_P(PatchEvening, LeavesWhatItDoesNotNameLitAndWhatItRefusesAsItWas)
{
    int done = 0;
    for (int step = 1; step <= 120; ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        const QByteArrayList before = saved_objects();
        const Lamps lit = lit_lamps();
        Lamps named;
        if (edit(named)) {
            ++done;
            const Lamps still_lit = lit_lamps();
            // Only lamps that the command named may go dark. New lamps don't matter here, as the
            // loop goes through those lit before.
            for (const std::string &lamp : lit)
                ASSERT_TRUE(named.count(lamp) || still_lit.count(lamp))
                    << lamp << " went dark after " << cmd_line;
            ASSERT_TRUE(checkPatch());
            // Lamps that the step added need a label before the next one, or they couldn't be told
            // apart there.
            name_new_lamps();
        } else {
            ASSERT_TRUE(show_is(before)) << cmd_line;
        }
    }
    // Guards the test itself: if nearly all commands were refused, the checks above would pass
    // without having tried much.
    EXPECT_GT(done, 20);
}

INSTANTIATE_TEST_SUITE_P(Seeds, PatchEvening, testing::Values(1u, 2u, 3u));
