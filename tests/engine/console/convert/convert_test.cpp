/*
 * Converts fixture types between two forms, one that describes a cell once and repeats it and one
 * that lists each cell's channels, and checks that nobody would notice on stage. The tests compare
 * what is taken before a conversion with the same thing afterwards: the order of the attributes,
 * the output of cues and programmer, groups, ranges, palettes and undo steps. Heads must be placed
 * and the DMX map rebuilt before a conversion of patched heads. The way back is refused while
 * heads are patched, and it writes the cell to a file of its own.
 */
#include "engine/console/convert/convert.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "tests/support/fixture.h"
#include "tests/support/saved_objects.h"
#include "tests/support/shipped_library.h"

using testing::ElementsAre;
using testing::HasSubstr;

class Convert : public ShippedLibrary
{
protected:
    // Each pair is an attribute and the cell that it belongs to, counted from 1. Cell 0 marks a
    // main channel, outside the cells.
    static Personality *numbered(std::initializer_list<std::pair<uint32_t, uint16_t>> channels)
    {
        std::vector<TestChannel> list;
        for (const auto &[attribute, element] : channels)
            list.push_back({attribute, element});
        return make_personality("Acme", "Bar", list, HEAD_OPTIONS_DUP);
    }

    // The attribute of each channel of a head.
    static QStringList layout(const Personality *person)
    {
        QStringList channels;
        for (int i = 0; i < pers_channel_count(person); ++i) {
            const Personality *owner;
            int channel;
            // A channel of a repeated cell may belong to another type, so the attribute is read
            // from the owner that comes back, not from the head's own list.
            pers_resolve_channel(person, i, &owner, &channel);
            channels += QString::number(owner->channels[channel].attribute);
        }
        return channels;
    }

    // What the channels with output send for some levels: their own, scaled by their virtual dimmer's.
    template <typename Level> static std::vector<int> dmx(Level level)
    {
        // Without a virtual dimmer the factor is 255 / 255. Level 200 under a dimmer at 100 sends
        // 200 * 100 / 255 = 78. Records that are unpatched send nothing, but their level still
        // counts as a dimmer for others.
        std::vector<int> sent;
        for (const HeadRecord *r = patched_channels; r; r = r->next_patched)
            if (!(r->chan_type & CHAN_UNPATCHED))
                sent.push_back(level(r->index) * (r->vdim_channel ? level(r->vdim_channel) : 255) / 255);
        return sent;
    }
    static std::vector<int> programmer_dmx()
    {
        return dmx([](uint32_t channel) { return int(head_table[channel].prog_level); });
    }
    // A channel that the cue has no entry for counts as 0.
    static std::vector<int> cue_dmx(const Scene *cue)
    {
        return dmx([=](uint32_t channel) {
            for (const ChannelEntry &entry : std::span(cue->channels, cue->channel_count))
                if (entry.channel == channel)
                    return int(entry.value);
            return 0;
        });
    }

    // A different level on every patched channel, in a cue and in the programmer.
    static Scene *program_everything()
    {
        // The loop below fills one entry for each patched record without checking for the end, so
        // the scene must be made with room for all of them.
        Scene *cue = cue_table[1] = alloc_scene(1, uint32_t(channel_order_count), 0);
        ChannelEntry *entry = cue->channels;
        for (const HeadRecord *r = patched_channels; r; r = r->next_patched) {
            *entry++ = {r->index, uint8_t(50 + r->index * 7 % 200), 0, 0};
            // Channel 1 gets 57 in the cue and 63 here. As 7 and 13 share no factor with 200,
            // levels repeat only after 200 channels, and none is below 50, so a channel that is
            // lost or swapped shows up in the output.
            prog_put_value(int(r->index), int(50 + r->index * 13 % 200), 0, 0, 0, 0);
        }
        return cue;
    }

    const char *reason = nullptr;
};

// The parameter is the fixture and whether its heads get virtual dimmers.
class ConvertPatched : public Convert, public testing::WithParamInterface<std::pair<std::string, bool>>
{
};

TEST_P(ConvertPatched, HeadsKeepTheirOutputAndTheirCues)
{
    const auto [stem, with_dimmers] = GetParam();
    Personality *person = load(stem.c_str());
    // With the type's own wish for a virtual dimmer removed, the setting below decides alone; the
    // assertion on the first record makes sure of it.
    person->options2 &= ~HEAD_OPTIONS2_VIRTUAL_DIM;
    auto_vdim = with_dimmers;
    patch_end_hint = 600;
    const int count = pers_channel_count(person);
    // The second head starts right after the first, so a conversion that makes a head longer or
    // shorter would run into its neighbour.
    ASSERT_TRUE(patch_place_head(1, person, 100) && patch_place_head(1 + count, person, 200));
    rebuildDmxMap();
    ASSERT_EQ(head_table[1].vdim_channel != 0, with_dimmers);
    const Scene *cue = program_everything();
    // Taken as numbers before the conversion, because the cue and the programmer are changed in
    // place.
    const std::vector<int> in_cue = cue_dmx(cue), live = programmer_dmx();

    ASSERT_TRUE(pers_multi_to_dup(person, &reason)) << reason;
    EXPECT_EQ(cue_dmx(cue), in_cue);
    EXPECT_EQ(programmer_dmx(), live);
    EXPECT_TRUE(checkPatch());
    // The type is used once for each head, not once for each cell.
    EXPECT_EQ(person->use_count, 2);
    EXPECT_TRUE(person->options & HEAD_OPTIONS_RGB);
    // With dimmers there is one more start for each of the two heads.
    EXPECT_EQ(head_start_count, with_dimmers ? 4 : 2);
    // Number 200 must still lead to the first channel of the second head.
    EXPECT_EQ(head_number_index[200], uint32_t(1 + count));
    // From the second cell on, channels are independent, while the first cell and the main
    // channels aren't. None is marked as part of a multi head any longer.
    for (const HeadRecord &record : head_records(1 + count))
        EXPECT_EQ(record.chan_type & (CHAN_INDEPENDENT | CHAN_MULTI_HEAD),
                  record.element > 1 ? CHAN_INDEPENDENT : 0u);
    // Only the type can be taken apart again, not heads that are in use.
    EXPECT_FALSE(pers_dup_to_multi(person, &reason));
    EXPECT_STREQ(reason, "Unable to convert - patched heads");
}

INSTANTIATE_TEST_SUITE_P(EachForm, ConvertPatched,
                         testing::Values(std::pair("Generic_Pixel String_20 cells 60ch", true),
                                         std::pair("Generic_Pixel String_20 cells 60ch", false),
                                         std::pair("Generic_Pixel Batten_10 cells 42ch", false),
                                         std::pair("Generic_LED Matrix_6x6 110ch", false)));

TEST_F(Convert, OfPatchedHeadsCanBeUndone)
{
    option_visualiser = VISUALISER_AUTO_INSERT;
    option_undo_mode = UNDO_MODE_ACTIONS;
    // All but the types, which count their changes.
    const auto show = [] {
        QByteArrayList objects = saved_objects();
        // Records of types start with a P. They are left out here and the type is checked on its
        // own further down.
        const auto is_type = [](const QByteArray &record) { return record.startsWith('P'); };
        objects.erase(std::remove_if(objects.begin(), objects.end(), is_type), objects.end());
        return objects;
    };
    for (const char *stem : {"Generic_Pixel String_20 cells 60ch", "Generic_Pixel Batten_10 cells 42ch"}) {
        SCOPED_TRACE(stem);
        // Both fixtures begin with an empty show, as they are placed at the same channels.
        show_new(0);
        Personality *person = load(stem);
        ASSERT_TRUE(patch_place_head(1, person, 100) && patch_place_head(201, person, 200));
        rebuildDmxMap();
        const QStringList channels = layout(person);
        // The order counts: the state is written and noted first, then the conversion runs, and
        // its step is closed before the first undo asks for it.
        undo_write_backups();
        const QByteArrayList before = show();
        ASSERT_TRUE(pers_multi_to_dup(person, &reason)) << reason;
        undo_finish_open_step();
        const QByteArrayList converted = show();
        // First back, then forward again, so the redo is checked against the converted show too.
        for (const bool undone : {true, false}) {
            ASSERT_TRUE(undone ? undo_action() : undo_redo_action());
            EXPECT_TRUE(show() == (undone ? before : converted));
            EXPECT_TRUE(checkPatch());
            // Found again by its name, so the check doesn't depend on the old pointer still being
            // the type in use.
            const Personality *type = pers_find_by_stem(stem);
            EXPECT_EQ(layout(type), channels);
            // The layout is the same in both forms, so only this flag tells them apart.
            EXPECT_EQ(!(type->options & HEAD_OPTIONS_DUP), undone);
        }
    }
}

TEST_F(Convert, GroupsMeanTheSamePartsOfPatchedHeads)
{
    for (const char *stem : {"Generic_Pixel String_20 cells 60ch", "Generic_Pixel Batten_10 cells 42ch"}) {
        SCOPED_TRACE(stem);
        Personality *person = load(stem);
        const int count = pers_channel_count(person);
        ASSERT_TRUE(patch_place_head(1, person, 100) && patch_place_head(1 + count, person, 200));
        rebuildDmxMap();
        std::vector<uint32_t> parts;
        // Before the conversion each cell has a start of its own. Dimmer records are left out, as
        // they are no part of the fixture.
        for (const HeadRecord *r = patched_channels; r; r = r->next_patched)
            if (!r->head_offset && !(r->state & STATE_VDIM_RECORD))
                parts.push_back(r->index);
        // Half of the parts belong to each head. Where the cells come after the main channels, the
        // first part is the main one, so the first cell is one further.
        const size_t half = parts.size() / 2, cell = person->options & HEAD_OPTIONS_AFTER ? 1 : 0;
        // Group 1 has every part of both heads, group 2 only the first cell of each.
        group_store(group_with_heads(1, parts));
        group_store(group_with_heads(2, std::vector<uint32_t>{parts[cell], parts[half + cell]}));

        ASSERT_TRUE(pers_multi_to_dup(person, &reason)) << reason;
        // Both groups now name the two whole heads, and what sets them apart is the selection of
        // elements: none for the complete group, cell 1 for the other.
        for (const int group : {1, 2})
            EXPECT_THAT(group_heads(group_table[group]), ElementsAre(1u, uint32_t(1 + count)));
        EXPECT_EQ(group_table[1]->element_selection_count, 0);
        ASSERT_EQ(group_table[2]->element_selection_count, 2);
        EXPECT_EQ(group_table[2]->element_selection[1], 1u);
        // Frees the channels and the types, as the next fixture is placed from channel 1 again.
        for (int start : {1, 1 + count})
            patch_unpatch_head(start, 1);
        pers_unload_all();
    }
}

TEST_F(Convert, FurtherAddressesRepeatTheWholeHeadOrNothingIsDone)
{
    Personality *person = load("Generic_Pixel String_20 cells 60ch");
    ASSERT_TRUE(patch_place_head(1, person, 100) && patch_place_head(700, person, 300));
    rebuildDmxMap();
    // Only the first cell gets a further address. A converted head has one further address for all
    // its channels, so this can't be kept and nothing may change.
    head_table[1].extra_address[0] = 601;
    patch_refresh_links();
    EXPECT_FALSE(pers_multi_to_dup(person, &reason));
    EXPECT_THAT(reason, HasSubstr("further addresses"));
    EXPECT_TRUE(person->options & HEAD_OPTIONS_REPEAT);

    // Now each cell is repeated three channels after the one before, from 601 to 658, which
    // together is the whole head once more from 601.
    for (int cell = 0; cell < 20; ++cell)
        head_table[1 + 3 * cell].extra_address[0] = uint32_t(601 + 3 * cell);
    patch_refresh_links();
    ASSERT_TRUE(pers_multi_to_dup(person, &reason)) << reason;
    // Channels 601 to 660 follow 1 to 60, and 661 is the first one that must not belong to the
    // copy.
    for (int channel = 601; channel < 661; ++channel)
        EXPECT_EQ(head_table[channel].mirror_of, uint32_t(channel - 600));
    EXPECT_FALSE(head_table[661].chan_type & CHAN_EXTRA_CHAN);
}

TEST_F(Convert, RangesAndPalettesStayWithTheirChannelsThereAndBack)
{
    // The cells stand either before the main channel or after it, which moves all channel numbers
    // below.
    for (const uint32_t place : {HEAD_OPTIONS_BEFORE, HEAD_OPTIONS_AFTER}) {
        Fixture cell("Acme", "Cell"), bar("Acme", "Bar");
        cell.channel("Mode", ATTRIB_CONT1).range("Shake", 0, 255).channel("Gobo", ATTRIB_GOBO1);
        cell.linked("Dots", 0, 255, 0, 0);
        pers_add_preset(cell, nullptr, 1)->entries[0] = {1, 9};
        bar.channel("Strobe", ATTRIB_SHUT).range("Open", 0, 255);
        bar->options = place;
        bar->element_count = 3;
        bar->element_channels = 2;
        // The cell is a type of its own and has to be loaded, or there is nothing to copy from.
        EXPECT_FALSE(pers_multi_to_dup(bar, &reason));
        EXPECT_STREQ(reason, "Extra person not loaded");
        bar->element_person = cell;
        const QStringList before = layout(bar);
        // Three cells of two channels take 0 to 5 with the strobe at 6, or 1 to 6 with the strobe
        // at 0.
        const int first = place == HEAD_OPTIONS_AFTER, strobe = first ? 0 : 6;

        ASSERT_TRUE(pers_multi_to_dup(bar));
        EXPECT_EQ(layout(bar), before);
        // The second channel of the last cell.
        EXPECT_EQ(bar->channels[first + 5].element, 3);
        EXPECT_STREQ(pers_range_for_value(bar, strobe, 0)->name, "Open");
        // The link pointed at channel 0 of the cell and must now point at where the first cell
        // begins. The palette entry, on channel 1 of the cell, moves by the same amount.
        EXPECT_EQ(pers_channel_ranges(bar, first + 1)[0].linked_channel, first);
        EXPECT_EQ(bar->presets->entries[0].channel, uint32_t(first + 1));

        ASSERT_TRUE(pers_dup_to_multi(bar, &reason)) << reason;
        EXPECT_EQ(bar->options, place);
        EXPECT_EQ(layout(bar), before);
        // Only the strobe's range is left in the main part; the ranges and the palette of the cell
        // went with the cell.
        EXPECT_EQ(bar->range_count + bar->preset_count, 1);
        EXPECT_STREQ(pers_range_for_value(bar, 0, 0)->name, "Open");
        // The cell is taken off the bar before it is unloaded, so the bar keeps no pointer to it.
        // Loading it by name then reads what the conversion saved.
        pers_unload(std::exchange(bar->element_person, nullptr), false);
        const Personality *saved = load("Acme_Bar_-ex");
        ASSERT_TRUE(saved);
        EXPECT_STREQ(pers_channel_ranges(saved, 1)[0].name, "Dots");
        EXPECT_EQ(pers_channel_ranges(saved, 1)[0].linked_channel, 0);
        EXPECT_EQ(saved->presets->entries[0].channel, 1u);
    }
}

TEST_F(Convert, RefusesWhatIsNotOneCellRepeated)
{
    // The cells must be numbered from 1 without gaps and hold the same attributes in the same
    // order, with the main channels all before or all after them. Cells 1 and 3 without a 2 make a
    // wrong number of heads; two full cells and one more channel leave one over.
    const std::pair<Personality *, const char *> cases[] = {
        {make_personality("Acme", "Plain", {{1}}), "not a duplicated head"},
        {numbered({{1, 0}}), "no dup elements"},
        {numbered({{1, 2}, {1, 1}}), "incorrect dup elements"},
        {numbered({{1, 1}, {2, 2}}), "dup elements mismatch"},
        {numbered({{2, 0}, {1, 1}, {2, 0}}), "non dup element after main"},
        {numbered({{1, 1}, {2, 0}, {1, 2}}), "non dup element after main"},
        {numbered({{1, 1}, {2, 1}, {1, 3}, {2, 3}}), "wrong number of repeated heads"},
        {numbered({{1, 1}, {2, 1}, {1, 2}, {2, 2}, {1, 2}}), "repeated head chans left over"},
    };
    for (const auto &[person, why] : cases) {
        EXPECT_FALSE(pers_dup_to_multi(person, &reason));
        EXPECT_THAT(reason, HasSubstr(why));
    }
    Personality *huge = make_personality("Acme", "Huge", {{1}, {2}}, HEAD_OPTIONS_REPEAT);
    // Two channels repeated 40000 times would make 80000. That is refused before the type is
    // changed.
    huge->element_count = 40000;
    EXPECT_FALSE(pers_multi_to_dup(huge));
    EXPECT_EQ(huge->channel_count, 2);
}

TEST_F(Convert, AFailedSaveLeavesTheFixtureAsItWas)
{
    Personality *bar = load("Generic_LED Bar_8 cells 26ch");
    // A directory, with another one inside, has the name of the file that the cell would be saved
    // to, so writing it must fail.
    ASSERT_TRUE(QDir().mkpath(path_of("Generic_LED Bar_8 cells 26ch-ex.hed/in the way")));
    EXPECT_FALSE(pers_dup_to_multi(bar, &reason));
    EXPECT_THAT(reason, HasSubstr("not saved"));
    EXPECT_TRUE(bar->options & HEAD_OPTIONS_DUP);
    EXPECT_EQ(bar->channel_count, 26);
    // The bar is still the only type loaded, so the cell that was split off hasn't stayed in the
    // list.
    EXPECT_TRUE(personalities == bar && !bar->next);
}

TEST_F(Convert, TheWholeLibrary)
{
    const char *stem = "Generic_Pixel Batten_10 cells 42ch";
    const QStringList before = layout(load(stem));
    // Runs the conversion and gives the number of types converted, read from the log. Each of them
    // must also have been turned back, so both lines have to appear equally often.
    const auto converted = [&] {
        pers_convert_all_multi();
        const QByteArray log = data().read("show/heads/multiconv.csv");
        EXPECT_EQ(log.count("Converted to Dup personality "),
                  log.count("Converted back to Multi personality "));
        return log.count("Converted to Dup personality ");
    };
    // What is patched stays as it is.
    ASSERT_TRUE(patch_place_head(1, load(stem), 100));
    rebuildDmxMap();
    pers_recount_use();
    // The patched batten is left out here. Once it is unpatched it is the only one still to do, so
    // the second run converts one.
    EXPECT_EQ(converted(), 2);
    EXPECT_FALSE(head_table[1].personality->options & HEAD_OPTIONS_DUP);
    patch_unpatch_head(1, 1);
    pers_unload_all();
    EXPECT_EQ(converted(), 1);
    pers_unload_all();
    // The types were unloaded just before, so this form comes from the saved file and not from
    // memory.
    EXPECT_TRUE(load(stem)->options & HEAD_OPTIONS_DUP);
    EXPECT_EQ(layout(load(stem)), before);
}
