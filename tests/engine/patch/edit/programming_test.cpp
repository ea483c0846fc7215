/*
 * A rig is patched through typed commands, programming is stored for it in cues, a palette, a
 * stack and groups, and heads are then moved, cloned, morphed or copied to see what the show still
 * holds. The two random tests compare snapshots keyed by head number, so a change of address alone
 * makes no difference to them; the others check exact addresses and values. A morph takes its new
 * type from the global chosen_personality, which has to be set before patch_morph_heads runs.
 * Typed-in rigs and programming are global state too, which is why tests that build several rigs
 * call start_anew in between.
 */
#include <map>
#include <numeric>
#include <random>

#include "engine/colour/gels.h"
#include "engine/console/commands/copy_command.h"
#include "engine/console/generate/generator_steps.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/element_spreading.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/live_copy.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/value_conversion.h"
#include "engine/show/items/placement.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/showfile/show_file.h"
#include "tests/support/fixture.h"

#include "engine/foundation/tables/block.h"
#include "tests/support/keypad_rig.h"

namespace
{

using HeadProgramming = KeypadRig;
constexpr int TEST_PALETTE = PALETTE_REF | PALETTE_COLOUR | 1;

// All that the show holds for each head number, by attribute and element and without any address.
std::map<uint32_t, std::multiset<std::string>> programming_by_head()
{
    cue_entries_apply();
    // A multiset keeps duplicates, so an edit that leaves the same entry twice gives a different
    // snapshot from one that leaves it once.
    std::map<uint32_t, std::multiset<std::string>> held;
    const auto note = [&](const std::string &where, uint32_t index, int value) {
        // The channel index is only used to look up the record and is left out of the text.
        // Attribute, element and offset within the head take its place, so an entry reads the same
        // after its head has moved.
        const HeadRecord &record = head_table[index];
        held[record.head_number].insert(QString::asprintf("%s %i.%i+%i=%i", where.c_str(), record.attribute,
                                                          record.element, record.head_offset, value)
                                            .toStdString());
    };
    for (const Scene *cue : cue_table) {
        // Empty slots of cue_table are null and are passed over. Value and fade share one number:
        // value 200 with fade 7 becomes 7200, and as the random values stay below 256 neither can
        // hide a change in the other. The times are read only if the cue has some.
        for (uint32_t i = 0; cue && i < cue->channel_count; ++i)
            note("cue " + std::to_string(cue->id), cue->channels[i].channel,
                 cue->channels[i].value + (cue->time_count ? cue->times[i].fade * 1000 : 0));
        for (const WaveInst *fx = cue ? cue->fx : nullptr; fx; fx = fx->next)
            for (const WavePart &part : std::span(fx->parts, fx->part_count))
                note("fx", part.channel, part.size);
    }
    for (const ChannelEntry &entry : pal_entries(pal_by_id(TEST_PALETTE)))
        note("palette", entry.channel, entry.value);
    // Stack 1 is dereferenced without a check, so a snapshot can only be taken once
    // program_at_random has created it.
    for (const ChannelEntry &entry : std::span(stack_table[1]->overrides, stack_table[1]->override_count))
        note("stack", entry.channel, entry.value);
    // A group holds heads without a level, so the 0 is a filler and only membership is compared.
    for (uint32_t head : group_heads(group_table[1]))
        note("group", head, 0);
    return held;
}

// Needs a patched rig and fills each kind of store that programming_by_head reads. The same seed
// on the same rig draws the same numbers and so gives the same programming. A failed ASSERT only
// leaves this function, and the calling test runs on.
void program_at_random(std::mt19937 &random)
{
    for (uint32_t head : std::span(head_start_order, size_t(head_start_count)))
        sel_add_head(int(head));
    ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0));
    ASSERT_TRUE(cue_record(1, 0));
    // The effect is in cue 1 by now. Programmer and selection are emptied so that the rest starts
    // without them and is written straight into the stores.
    prog_clear();
    sel_clear_all();
    cue_table[2] = alloc_scene(2, 1, 1);
    cue_table[2]->channels[0].channel = 1;
    stack_create(1);
    pb_assign_cue(1, 0, 2, 0);
    group_store(group_with_heads(1, {}));
    // The palette starts with a single entry, channel 1 at 0, and has to exist before the loop
    // below can add to its slot.
    pal_create_single(1, 0, "Test", TEST_PALETTE, pal_slot_by_id(TEST_PALETTE), 0);
    // Each patched channel gets an entry in cue 2, so no patched head is absent from the snapshot.
    // Cue 1 and the palette take about half of the channels and the stack about one in nine, which
    // leaves channels with many different mixtures of entries.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        const int index = int(record->index);
        // The drawn time lies between 1 and 99, so it is not zero and a time lost in an edit shows
        // up in the snapshot.
        const ChannelTime time = {0, uint16_t(random() % 99 + 1), CHANNEL_TIME_OWN};
        scene_set_channel(index, random() % 256, 0, &time, &cue_table[2]);
        if (random() % 2)
            scene_set_channel(index, random() % 256, 0, nullptr, &cue_table[1]);
        if (random() % 2)
            pal_set_entry(index, random() % 256, 0, pal_slot_by_id(TEST_PALETTE), 0);
        if (random() % 9 == 0)
            stack_set_override(index, random() % 256, 0, stack_table[1]);
        // A group refers to a head by its first record, so channels further in are left out, as
        // are the records of virtual dimmers. Two in three of the remaining heads join.
        if (!record->head_offset && !(record->state & STATE_VDIM_RECORD) && random() % 3)
            group_append_head(1, index);
    }
}

} // namespace

// Moves must leave the snapshot as it was, and a clone may only add a second copy of its source's
// entries under a new head number. The expected state is therefore kept up by hand beside the
// edits.
TEST_F(HeadProgramming, StaysThroughAThousandMovesAndClonesAndASave)
{
    for (const char *type : {CMY_WASH, RGB_PAR, LED_BAR, BATTEN, DIMMER})
        ASSERT_TRUE(type_in(type, "3@+1"));
    std::mt19937 random(5);
    program_at_random(random);
    auto expected = programming_by_head();

    int done = 0, clones = 0;
    std::optional<PatchBatch> batch;
    // Only moves that succeed add to done. Refused moves and clones lengthen the loop instead of
    // using up the thousand.
    for (int step = 0; done < 1000; ++step) {
        // Steps 0 to 19 run inside a batch, 20 to 39 without one, 40 to 59 inside one again. The
        // cast to void is needed because reset returns nothing and both branches of the
        // conditional must have the same type.
        if (step % 20 == 0) // half of the edits follow one another without a rebuild
            step % 40 ? batch.reset() : (void)batch.emplace();
        // Heads are picked by number, from 1 to the size of the map, which works because the
        // numbers run on without gaps. The index is looked up anew at each step, as earlier edits
        // may have moved the head.
        const int head = head_start_index(head_index_of(uint32_t(random() % expected.size() + 1)));
        // Half of the targets lie within 10 channels of the head, so that old and new place
        // overlap. The others are spread over 0 to 1499. A target can be occupied, zero or
        // negative, and the edit has to cope with that.
        const int target = random() % 2 ? head + int(random() % 21) - 10 : int(random() % 1500);
        // A clone is tried at each sixteenth step until there are 25, and not for heads with
        // several parts. All other steps are moves.
        if (step % 16 || clones == 25 || (head_table[head].chan_type & CHAN_MULTI_HEAD)) {
            done += patch_move_head(head, target, MOVE_ASIDE);
        } else if (patch_clone_head(head, target)) {
            // The clone's number is read from the table after the edit. Adding it makes the map
            // larger, so later steps can pick the clone as well.
            expected[head_table[target].head_number] = expected[head_table[head].head_number];
            ++clones;
        }
        // Steps 0, 200 and 400 come just after a batch was opened, so the snapshot also has to be
        // right while one is still pending.
        if (step % 100 == 0) {
            ASSERT_EQ(programming_by_head(), expected) << "after step " << step;
        }
    }
    batch.reset();
    // Clones can be refused, so this makes sure that enough of them took place for the comparison
    // to mean something.
    EXPECT_GT(clones, 5);
    EXPECT_TRUE(checkPatch());
    ASSERT_EQ(programming_by_head(), expected);
    // Stage items hold both the number and the index of their head, and the two must still agree
    // after all the moves.
    for (const StageItem *item = stage_items; item; item = item->next)
        EXPECT_EQ(int(item->head_index), head_index_of(item->head_number));

    const QByteArray path = data().path("show/moved.shw").toUtf8();
    ASSERT_TRUE(show_save_file(path, 0));
    // The rig is cleared before loading, so what is compared afterwards comes from the file and
    // not from memory.
    start_anew();
    ASSERT_TRUE(show_load_file(path, 0));
    EXPECT_EQ(programming_by_head(), expected);
}

// The same seeded edits are run twice, once inside a single batch and once without. The draws do
// not depend on the batch, so both runs ask for the same edits and must end with the same
// programming.
TEST_F(HeadProgramming, EditsInOneBatchGiveWhatTheyGiveOneByOne)
{
    const auto edit_a_rig = [](bool batched) {
        start_anew();
        type_in(CMY_WASH, "3@1");
        type_in(RGB_PAR, "3@101");
        type_in(LED_BAR, "3@201");
        type_in(DIMMER, "3@401");
        std::mt19937 random(7);
        program_at_random(random);
        std::optional<PatchBatch> batch;
        if (batched)
            batch.emplace();
        const char *types[] = {CMY_WASH, RGB_WASH, CMY_SPOT, RGB_PAR};
        // Four types of three heads each give the numbers 1 to 12. The lookup happens at the time
        // of each edit because a head's index may have changed since the last one.
        const auto any_head = [&] { return head_index_of(uint32_t(random() % 12 + 1)); };
        // Steps 20, 40 and 60 copy, the other multiples of 3 move, and the remaining 38 morph. A
        // type is drawn at each step, even where it is not used.
        for (int step = 1; step <= 60; ++step) {
            const int head = any_head();
            chosen_personality = load(types[random() % std::size(types)]);
            if (step % 20 == 0)
                patch_copy_heads(head, any_head(), 1);
            else if (step % 3)
                patch_morph_heads(head, MOVE_ASIDE);
            else
                patch_move_head(head, int(random() % 600 + 1), MOVE_ASIDE);
        }
        // The batch has to end before the snapshot, so that both runs are read in their finished
        // state.
        batch.reset();
        return programming_by_head();
    };
    EXPECT_EQ(edit_a_rig(true), edit_a_rig(false));
}

TEST_F(HeadProgramming, ACmySpotMorphedIntoAnRgbWashKeepsNumberNamePlaceAndColour)
{
    type_in(CMY_SPOT, "2@2-1*41");
    strcpy(head_table[513].name, "Lead singer");
    item_set_transform(item_find_for_head(513), 1, 6, -2, 0, 90, 0);
    // Colour is stored as cyan, magenta and yellow here, while the new type mixes red, green and
    // blue under the same attributes. Each value must come out as 255 minus itself: 0, 100 and 255
    // turn into 255, 155 and 0.
    const std::pair<int, int> amber[] = {{ATTRIB_CYAN, 0}, {ATTRIB_MAGENTA, 100}, {ATTRIB_YELLOW, 255}};
    for (const auto &[attribute, value] : amber)
        set_in_cue(1, channel(41, attribute), value);
    set_in_cue(1, channel(41, ATTRIB_PAN), 192);
    set_in_cue(1, channel(41, ATTRIB_INTENSITY), 77);
    group_store(group_with_heads(1, std::vector<uint32_t>{513, 542}));

    head_table[513].personality->max_pan = 540;
    chosen_personality = load(RGB_WASH);
    chosen_personality->max_pan = 360;
    // Channel 520 lies in the middle of the head that runs from 513 to 541, so any channel of a
    // head will do to name it.
    ASSERT_EQ(patch_morph_heads(520, MOVE_ASK), 1);

    EXPECT_EQ(heads(), "41@513 42@542");
    EXPECT_EQ(head_table[513].personality, chosen_personality);
    EXPECT_STREQ(head_table[513].name, "Lead singer");
    const StageItem *item = item_find_for_head(513);
    ASSERT_TRUE(item);
    EXPECT_THAT((std::vector{item->x, item->y, item->z, item->yaw}), ElementsAre(1, 6, -2, 90));
    EXPECT_EQ(item->personality_id, chosen_personality->id);
    for (const auto &[attribute, value] : amber)
        EXPECT_EQ(in_cue(1, channel(41, attribute)), 255 - value);
    EXPECT_EQ(in_cue(1, channel(41, ATTRIB_PAN)), 170);
    EXPECT_EQ(in_cue(1, channel(41, ATTRIB_INTENSITY)), 77);
    // Three colours, pan and intensity make five entries: the morph has neither dropped one nor
    // left an old one behind.
    EXPECT_EQ(cue_table[1]->channel_count, 5u);
    EXPECT_THAT(group_heads(group_table[1]), ElementsAre(513, 542));
}

// One head goes through a chain of types without a reset, so a value lost at one step is missing
// from all later ones. Intensity 90 is followed from the start, cyan 33 from the par onwards.
TEST_F(HeadProgramming, IntensityAndColourSurviveMorphsOfEveryShape)
{
    type_in(DIMMER, "1@1");
    set_in_cue(1, 1, 90);
    for (const char *type : {RGB_PAR, LED_BAR, RGB_WASH, BATTEN, PIXEL_STRING}) {
        chosen_personality = load(type);
        ASSERT_EQ(patch_morph_heads(1, MOVE_REFUSE), 1) << type;
        EXPECT_EQ(heads(), "1@1");
        EXPECT_TRUE(checkPatch());
        std::multiset<int> values;
        for (const ChannelEntry &entry : std::span(cue_table[1]->channels, cue_table[1]->channel_count)) {
            // An entry that still points to a channel of the old type, where nothing is patched
            // any more, would fail here.
            EXPECT_TRUE(head_patched_record(entry.channel));
            // Attribute and value are packed into one number: a plain 90 is attribute 0 at 90, and
            // cyan at 33 is ATTRIB_CYAN * 1000 + 33. Types with cells can hold the same pair
            // several times.
            values.insert(head_table[entry.channel].attribute * 1000 + entry.value);
        }
        EXPECT_TRUE(values.count(90)) << type;
        if (type == RGB_PAR)
            set_in_cue(1, channel(1, ATTRIB_CYAN), 33);
        else
            EXPECT_TRUE(values.count(ATTRIB_CYAN * 1000 + 33)) << type;
    }
    chosen_personality = load(RGB_PAR);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    // The pixel string covers 60 channels and a par takes 3, so one head turns into 20, the last
    // at 1 + 19 * 3 = 58. The return value is still 1, for the one head that was morphed.
    EXPECT_THAT(heads(), testing::AllOf(testing::StartsWith("1@1 2@4 "), testing::EndsWith(" 20@58")));
    EXPECT_EQ(in_cue(1, channel(20, ATTRIB_CYAN)), 33);
}

TEST_F(HeadProgramming, APixelStringAndABattenAreLitByTheSameCues)
{
    // Fine channels are skipped, as they hold the lower part of a level and would not match the
    // plain values compared below.
    const auto intensities = [](int cue) {
        std::vector<int> values;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (record->attribute == ATTRIB_INTENSITY && !chan_is_fine(record->chan_type))
                values.push_back(in_cue(cue, int(record->index)));
        return values;
    };
    type_in(PIXEL_STRING, "1@1");
    int cell = 0;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->attribute == ATTRIB_INTENSITY) {
            set_in_cue(1, int(record->index), 200);
            // The first five cells have no entry in cue 2. After the morph all intensities must
            // hold 100 there, so cells with a value have to stand in for those without.
            if (++cell > 5)
                set_in_cue(2, int(record->index), 100);
        }
    group_store(group_with_heads(1, std::vector<uint32_t>{1}));
    chosen_personality = load(BATTEN);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    EXPECT_THAT(group_heads(group_table[1]), Contains(head_main_index(1)));
    EXPECT_THAT(intensities(1), testing::Each(200));
    EXPECT_THAT(intensities(2), testing::Each(100));
    chosen_personality = load(PIXEL_STRING);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    EXPECT_THAT(intensities(1), testing::Each(200));
    EXPECT_THAT(intensities(2), testing::Each(100));
}

TEST_F(HeadProgramming, AFixtureWithAStrobeBesideItsPlatesIsLitByTheSameCues)
{
    constexpr char STROBE[] = "Generic_LED Strobe_2 plates 10ch";
    for (const char *type : {"Generic_Blinder 4", RGB_WASH, "Generic_Multi Tilt Bar_5 heads 23ch"}) {
        SCOPED_TRACE(type);
        start_anew();
        auto_vdim = false;
        type_in(type, "1@1");
        // Looked up again after each morph, because the channel that carries an attribute differs
        // from type to type.
        const auto first_of = [](int attribute) { // 0 = it has none
            for (const HeadRecord &record : head_records(1))
                if (record.attribute == attribute)
                    return int(record.index);
            return 0;
        };
        set_in_cue(1, first_of(ATTRIB_INTENSITY), 204);
        const bool strobes = first_of(ATTRIB_SHUT) != 0;
        if (strobes)
            set_in_cue(1, first_of(ATTRIB_SHUT), 0);
        // The head goes to the strobe and back to its first type, so the values have to survive
        // both directions. Of the shutter only the presence of an entry is checked, since its
        // value may be converted.
        for (const char *next : {STROBE, type}) {
            chosen_personality = load(next);
            ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
            EXPECT_EQ(in_cue(1, first_of(ATTRIB_INTENSITY)), 204) << next;
            EXPECT_TRUE(!strobes || in_cue(1, first_of(ATTRIB_SHUT)) != -1) << next;
        }
    }
}

// ---- Lamps that are dimmed by another one ----

TEST_F(HeadProgramming, AFresnelThatDimsAParStaysALampOfItsOwn)
{
    type_in("Generic_Fresnel", "4@1*1");
    group_store(group_with_heads(1, std::vector<uint32_t>{1, 2, 3, 4}));
    // The pars get the same head numbers 1 to 4 as the fresnels, and that is what makes channel 1
    // the dimmer of the par at 513.
    type_in(RGB_PAR, "4@513*1");
    ASSERT_EQ(head_table[513].vdim_channel, 1u);
    const QByteArray show = data().path("show/a.shw").toUtf8();
    ASSERT_EQ(show_save_file(show, 0), 1);
    show_new(0);
    ASSERT_EQ(show_load_file(show, 0), 1);
    EXPECT_THAT(group_heads(group_table[1]), ElementsAre(1, 2, 3, 4));

    // By its number the par is selected, and its dimmer only comes along.
    for (const int head : {1, 513}) {
        // Without clearing, the head of the first round would still be selected and would end up
        // in the second recording of group 2.
        sel_clear_all();
        sel_add_head(head);
        EXPECT_TRUE(group_record(2));
        EXPECT_THAT(group_heads(group_table[2]), ElementsAre(head));
    }
}

TEST_F(HeadProgramming, ALampWithAnIntensityIsNotDimmedByAnotherOneOfItsNumber)
{
    constexpr char STROBE[] = "Generic_LED Strobe_2 plates 10ch";
    auto_vdim = false;
    // Number 1 is patched with the strobe first, number 2 with its dimmer first, so both orders
    // are covered.
    type_in(STROBE, "1@1*1");
    type_in("Generic_Fresnel", "1@513*1");
    type_in(DIMMER, "1@514*2");
    type_in(STROBE, "1@101*2");
    for (const int strobe : {1, 101}) {
        // The channel two after the start of the strobe must have no dimmer assigned, which is
        // what 0 stands for.
        EXPECT_EQ(head_table[strobe + 2].vdim_channel, 0u);
        EXPECT_FALSE(head_table[strobe].chan_type & CHAN_IGNORE);
    }
}

TEST_F(HeadProgramming, AParThatAFresnelDimsStaysInItsGroupsWhenItsTypeChanges)
{
    type_in("Generic_Fresnel", "1@1*1");
    type_in(RGB_PAR, "1@513*1");
    group_store(group_with_heads(1, std::vector<uint32_t>{513}));
    chosen_personality = load(DIMMER);
    // The group must go on naming channel 513 and not switch to the fresnel, which has the same
    // head number.
    ASSERT_EQ(patch_morph_heads(513, MOVE_ASK), 1);
    EXPECT_THAT(group_heads(group_table[1]), ElementsAre(513));
}

// The par's dimmer changes three times: from its own virtual one to another, then to a real
// fresnel, then back to a virtual one. Programmer, palette, cue and group have to follow each
// time.
TEST_F(HeadProgramming, WhoeverDimsALampNextHasTheValuesOfTheOneBefore)
{
    type_in(RGB_PAR, "1@513*1");
    const int own = int(head_table[513].vdim_channel);
    pal_create_single(own, 99, "Half", TEST_PALETTE, pal_slot_by_id(TEST_PALETTE), 0);
    ASSERT_TRUE(prog_set_channel(own, 80, nullptr, 0));
    // The dimmer is looked up at each call because it has changed in between. Exactly one entry in
    // the programmer and one in the palette means that the values were moved and no copy stayed
    // with the old dimmer.
    const auto expect_values = [] {
        const int dimmer = int(head_table[513].vdim_channel);
        ASSERT_TRUE(dimmer);
        EXPECT_EQ(prog_channel_count, 1u);
        EXPECT_TRUE(head_table[dimmer].state & STATE_IN_PROGRAMMER);
        EXPECT_EQ(head_table[dimmer].prog_level, 80);
        ASSERT_EQ(pal_entries(pal_by_id(TEST_PALETTE)).size(), 1u);
        EXPECT_EQ(int(pal_by_id(TEST_PALETTE)->entries[0].channel), dimmer);
    };
    type_in(DIMMER, ("1@" + std::to_string(own)).c_str()); // it gives way
    EXPECT_NE(int(head_table[513].vdim_channel), own);
    expect_values();
    type_in("Generic_Fresnel", "1@1*1"); // and goes for one of the user's
    ASSERT_EQ(head_table[513].vdim_channel, 1u);
    expect_values();
    group_store(group_with_heads(1, std::vector<uint32_t>{1}));
    set_in_cue(1, 1, 70);
    ASSERT_TRUE(patch_unpatch_head(1, 1)); // which goes, too
    // The par gets its next dimmer in the rebuild, so this has to come before the check.
    patch_rebuild_if_changed();
    expect_values();
    // Cue value and group membership were given to the fresnel alone. With it gone, the value
    // belongs to the par's new dimmer and the group names the par itself.
    EXPECT_EQ(in_cue(1, int(head_table[513].vdim_channel)), 70);
    EXPECT_THAT(group_heads(group_table[1]), ElementsAre(513));
}

TEST_F(HeadProgramming, HeadsThatWereAPixelStringLeaveTheLampsNumberedAfterItAlone)
{
    elements_same_number = true;
    type_in(PIXEL_STRING, "1@1*1");
    type_in(DIMMER, "1@101*7");
    // The separate dimmer holds 0 where the cells hold 200, so if it were taken for the dimmer of
    // one of the new pars, cue 1 would show it.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->attribute == ATTRIB_INTENSITY)
            set_in_cue(1, int(record->index), record->index == 101 ? 0 : 200);
    chosen_personality = load(RGB_PAR);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    EXPECT_FALSE(head_table[101].state & STATE_VDIM_RECORD);
    EXPECT_EQ(in_cue(1, 101), 0);
    for (int par = 1; par <= 60; par += 3)
        EXPECT_EQ(in_cue(1, int(head_table[par].vdim_channel)), 200) << par;
}

TEST_F(HeadProgramming, HeadsThatWereAPixelStringKeepItsName)
{
    type_in(PIXEL_STRING, "1@1");
    for (HeadRecord &record : head_records(1))
        strcpy(record.name, "Cyc");
    type_in(PIXEL_STRING, "1@101*101"); // has no name of its own
    chosen_personality = load(RGB_PAR);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    ASSERT_EQ(patch_morph_heads(101, MOVE_ASK), 1);
    // Each string becomes 20 pars, 3 channels apart. Those from the named string inherit its name,
    // while the others get the name of their new type.
    for (int head = 1; head <= 60; head += 3) {
        EXPECT_STREQ(head_table[head].name, "Cyc") << head;
        EXPECT_STREQ(head_table[head + 100].name, "LED Par") << head;
    }
}

TEST_F(HeadProgramming, AMorphedHeadKeepsWhatBelongsToTheLamp)
{
    type_in(CMY_SPOT, "2@1");
    HeadRecord &old = head_table[1];
    strcpy(old.label, "Truss 2");
    old.gel = gel_code_parse("L201");
    head_table[channel(1, ATTRIB_PAN)].chan_type |= CHAN_INV;
    // Slots 0 and 2 are filled and slot 1 is left empty, to show that the gap stays where it is.
    patch_set_extra_address(old, 0, 513);
    patch_set_extra_address(old, 2, 101);
    type_in(DIMMER, "1@130");
    chosen_personality = load(RGB_WASH);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    EXPECT_STREQ(head_table[1].label, "Truss 2");
    EXPECT_EQ(head_table[1].gel, gel_code_parse("L201"));
    EXPECT_TRUE(head_table[channel(1, ATTRIB_PAN)].chan_type & CHAN_INV);
    EXPECT_FALSE(head_table[channel(1, ATTRIB_TILT)].chan_type & CHAN_INV);
    EXPECT_THAT(head_table[1].extra_address, ElementsAre(513, 0, 101, 0, 0));
    // The second channel of the head goes out on the second channel of the extra address, 513 + 1.
    EXPECT_EQ(patch_extra_owner(514), &head_table[2]);

    // From extra address 101, 31 channels would reach 131 and run over the dimmer at 130. The
    // morph itself still succeeds and the clash is reported.
    chosen_personality = load("Generic_Moving Spot_31ch"); // no longer fits in front of the dimmer
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    EXPECT_THAT(take_messages(), Contains("Channel 130 already in use by Dimmer"));
}

TEST_F(HeadProgramming, ALampThatHasCellsInColourNeedsNoGel)
{
    type_in(DIMMER, "1@1");
    head_table[1].gel = gel_code_parse("L201");
    chosen_personality = load(BATTEN);
    ASSERT_EQ(patch_morph_heads(1, MOVE_ASK), 1);
    // The old gel must be gone from all records of the head, not just from the first one.
    for (const HeadRecord &record : head_all_records(1))
        EXPECT_NE(record.gel, gel_code_parse("L201"));
}

TEST_F(HeadProgramming, ACopyBetweenTwoHeadsWithCellsTakesAllOfThem)
{
    for (const char *type : {PIXEL_STRING, BATTEN, LED_BAR}) {
        start_anew();
        type_in(type, "2@1/100");
        std::vector<int> channels;
        // Virtual dimmers have indexes outside the head's own channels, so they are recognised by
        // the channel they mirror. The list is finished before any cue is written.
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (record->index <= 100 || (record->state & STATE_VDIM_RECORD && record->mirror_of <= 100))
                channels.push_back(int(record->index));
        for (int channel : channels)
            set_in_cue(1, channel, 1 + channel % 250);
        const size_t count = cue_table[1]->channel_count;
        ASSERT_EQ(patch_copy_heads(head_main_index(1), head_main_index(101), 1), 1) << type;
        EXPECT_EQ(cue_table[1]->channel_count, 2 * count) << type;
        for (int i = 1; i <= head_channel_count(1); ++i)
            EXPECT_EQ(in_cue(1, 100 + i), in_cue(1, i)) << type << i;
    }
}

// The second wash starts at 15 and so leaves 14 channels for a spot that needs 29. With
// MOVE_REFUSE nothing may change. With MOVE_ASK the head is morphed but ends up unpatched, marked
// by the u, and keeps its cue value.
TEST_F(HeadProgramming, AMorphThatDoesNotFitIsRefusedOrLosesOnlyItsOutput)
{
    type_in(RGB_WASH, "2@1");
    set_in_cue(1, channel(1, ATTRIB_INTENSITY), 50);
    chosen_personality = load(CMY_SPOT);
    const std::string before = show_dump();
    EXPECT_FALSE(patch_morph_heads(1, MOVE_REFUSE));
    EXPECT_EQ(show_dump(), before);
    EXPECT_TRUE(patch_morph_heads(1, MOVE_ASK));
    EXPECT_EQ(heads(), "2@15 1@30u");
    EXPECT_EQ(in_cue(1, channel(1, ATTRIB_INTENSITY)), 50);
    EXPECT_THAT(take_messages(),
                ElementsAre("Destination channels in use", "No room for new Head at address - unpatching"));
}

TEST_F(HeadProgramming, AMorphWithoutRoomForAllItsHeadsLeavesNoneBehind)
{
    type_in(PIXEL_STRING, "1@1");
    const int room_for_heads_without_dimmers = 60;
    // The dimmers start at 61 and leave the last 60 channels free. With a channel_count of 1000
    // there would be 879 of them, up to 939. Twenty pars of 3 channels fill the rest exactly, with
    // nothing left for their virtual dimmers.
    const int dimmers = channel_count - 61 - room_for_heads_without_dimmers;
    type_in(DIMMER, (std::to_string(dimmers) + "@61").c_str());
    const std::string before = show_dump("heads");
    chosen_personality = load(RGB_PAR);
    EXPECT_FALSE(patch_morph_heads(1, MOVE_ASK));
    // Comparing inside EXPECT_TRUE keeps two very long dumps out of the output if this fails.
    EXPECT_TRUE(show_dump("heads") == before);
}

TEST_F(HeadProgramming, CopyingConvertsOnlyWhatItCopies)
{
    type_in(CMY_WASH, "1@1");
    type_in(RGB_PAR, "2@101");
    set_in_cue(1, channel(1, ATTRIB_CYAN), 200);
    set_in_cue(1, channel(1, ATTRIB_INTENSITY), 60);
    pal_create_single(channel(2, ATTRIB_CYAN), 255, "Red", TEST_PALETTE, pal_slot_by_id(TEST_PALETTE), 0);
    ASSERT_TRUE(patch_copy_heads(1, 101, 0));
    set_in_cue(2, channel(3, ATTRIB_INTENSITY), 9); // only the source's cues are overwritten
    set_in_cue(1, channel(3, ATTRIB_INTENSITY), 9);
    // The palette entry belonged to the target before the copy. Had the conversion of colours run
    // over it as well, it would be 0 now.
    EXPECT_EQ(pal_by_id(TEST_PALETTE)->entries[0].value, 255);
    EXPECT_FALSE(patch_copy_heads(1, 101, 0));
    EXPECT_THAT(take_messages(), ElementsAre("Target head used in programming already"));

    strcpy(patch_copy_source_text, "2");
    EXPECT_FALSE(patch_copy_head_programming()) << "nothing is selected";
    sel_add_head_number(3);
    // Source is the head number in the text, target is the selection. Unlike the refused call
    // above, this one overwrites a head that is already used.
    EXPECT_TRUE(patch_copy_head_programming());
    // Cyan 200 was turned into 255 - 200 = 55 when it went from wash to par. From par to par it is
    // copied unchanged.
    EXPECT_EQ(in_cue(1, channel(3, ATTRIB_CYAN)), 55);
    EXPECT_EQ(in_cue(1, channel(3, ATTRIB_INTENSITY)), 60);
    EXPECT_EQ(in_cue(2, channel(3, ATTRIB_INTENSITY)), 9);
}

TEST_F(HeadProgramming, RangesMapOntoThoseThatDoTheSame)
{
    // The strobe range runs the opposite way in the second fixture, so its ends are swapped: 64
    // becomes 131 and 95 becomes 100. Value 5 lies in no range and stays 5.
    Fixture from("Acme"), to("Other");
    from.channel("Shutter", ATTRIB_SHUT).range("Strobe", 64, 95, RANGE_TYPE_SHUTTER_STROBE_SF);
    to.channel("Shutter", ATTRIB_SHUT).range("Strobe", 100, 131, RANGE_TYPE_SHUTTER_STROBE_FS);
    const uint32_t fixed = RANGE_TYPE_GOBO_FIXED;
    from.channel("Gobo", ATTRIB_GOBO1)
        .range("Open", 1, 1, fixed)
        .range("Star", 10, 19, fixed)
        .range("Dots", 20, 20, fixed);
    to.channel("Gobo", ATTRIB_GOBO1)
        .range("dots", 30, 40, fixed)
        .range("Bars", 50, 59, fixed)
        .range("Open", 70, 70, fixed);
    // The two control channels do different things, so nothing is carried over and 200 becomes 0.
    from.channel("Reset", ATTRIB_CONT1);
    to.channel("Lamp", ATTRIB_CONT1);
    const int cases[][3] = {{0, 64, 131}, {0, 95, 100}, {0, 5, 5},  {1, 1, 70},
                            {1, 12, 52},  {1, 20, 35},  {2, 200, 0}};
    for (const auto &[offset, value, expected] : cases) {
        ValueMap map;
        attrib_map_between_types(to, offset, from, offset, map.data());
        EXPECT_EQ(map[size_t(value)], expected) << offset << ' ' << value;
    }
}

// Cyan is held by element 1 alone and reaches element 8. Yellow is also held by element 3, which
// stops the spreading, and element 8 stays without an entry, read as -1.
TEST_F(HeadProgramming, TheFirstElementSpreadsOnlyWhereTheOthersHoldNothing)
{
    type_in(LED_BAR, "1@1");
    const auto cell = [](int attribute, int element) {
        return head_find_channel_of_attribute(1, attribute, element);
    };
    set_in_cue(1, cell(ATTRIB_CYAN, 1), 10);
    set_in_cue(1, cell(ATTRIB_YELLOW, 1), 20);
    set_in_cue(1, cell(ATTRIB_YELLOW, 3), 30);
    EXPECT_TRUE(head_spread_elements_all(1));
    EXPECT_EQ(in_cue(1, cell(ATTRIB_CYAN, 8)), 10);
    EXPECT_EQ(in_cue(1, cell(ATTRIB_YELLOW, 8)), -1);
}

TEST_F(HeadProgramming, ALiveCopyPlaysACueOnTheHeadsOfAGroupInTurn)
{
    type_in(CMY_WASH, "3@1");
    type_in(RGB_PAR, "2@101");
    for (uint32_t number : {1, 2, 3})
        set_in_cue(1, channel(number, ATTRIB_CYAN), 1);
    // The group has two pars for three heads in the cue, so the third starts again at the first
    // par: 101, 104, 101.
    group_store(group_with_heads(1, std::vector<uint32_t>{101, 104}));
    const LiveCopyRequest request = {1};
    LiveCopy *copy = live_copy_build(&request, cue_table[1]);
    ASSERT_TRUE(copy);
    EXPECT_THAT((std::vector{copy->entries[0].channel, copy->entries[1].channel, copy->entries[2].channel}),
                ElementsAre(101, 104, 101));
    // The cue holds cyan of a CMY wash and the pars mix RGB, so the copied values have to be
    // inverted.
    EXPECT_EQ(copy->entries[0].mode, LIVE_COPY_INVERTED);
    // The caller owns what live_copy_build returns and has to release it.
    mem_free(copy);
}
