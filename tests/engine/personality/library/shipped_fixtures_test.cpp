// The fixtures that a new data directory starts with.

#include <QColor>
#include <QDir>
#include <QSet>
#include <cmath>
#include <gmock/gmock.h>

#include "engine/colour/rgb_space.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/controllers/colour_controller.h"
#include "engine/personality/controllers/element_colour.h"
#include "engine/personality/controllers/emitter_controllers.h"
#include "engine/personality/controllers/framing_controller.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/index/index.h"
#include "engine/personality/index/pack.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/data_dir.h"
#include "tests/support/log_capture.h"
#include "tests/support/shipped_library.h"
#include "tests/support/solvers.h"
#include "tests/support/source_tree.h"

// Adds one check to ShippedLibrary that is run against the index in several states: newly made,
// made again, with a packed library beside the files, and with the pack alone.
class ShippedFixtures : public ShippedLibrary
{
protected:
    // Each fixture once, and each can be used.
    void expect_whole_library(int count)
    {
        // The loop below takes `count` as its limit, so a wrong number has to end the check here.
        ASSERT_EQ(headidx_count(), count);
        QSet<QString> names;
        for (int i = 0; i < count; ++i) {
            const HeadIndexEntry &entry = *headidx_entry(i);
            SCOPED_TRACE(entry.file_stem);
            // Lower case, so two entries that differ only in case fall together. The set then ends
            // up smaller than `count`.
            names.insert(QString("%1/%2/%3").arg(entry.manufacturer, entry.name, entry.mode).toLower());
            char path[160];
            ASSERT_TRUE(headidx_entry_path(&entry, path, sizeof path));
            Personality *person = pers_load_file(path);
            ASSERT_TRUE(person);
            EXPECT_STREQ(person->short_name, entry.name);
            EXPECT_TRUE(person->channel_count || person->multi_patch_count);
            // Holds in both directions: a fixture with one of these options must have brought its
            // element along, and one without them must have none.
            EXPECT_EQ(person->element_person != nullptr,
                      (person->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER)) != 0);
            // Fills `error_bits`, so it has to run before they are turned into text.
            pers_check(person);
            EXPECT_STREQ(pers_error_codes(person->error_bits), "");
            // Unloaded at once, so the list of loaded personalities does not fill up while the
            // whole library passes through it.
            pers_unload(person, false);
        }
        EXPECT_EQ(names.size(), count);
    }
};

TEST_F(ShippedFixtures, ANewDataDirectoryListsEachOnceAndCanUseIt)
{
    const int count = files().size();
    // Without a lower limit an empty directory would pass, as there would be nothing to check.
    ASSERT_GT(count, 60);
    expect_whole_library(count);
    headidx_generate(0); // the second start
    expect_whole_library(count);

    const QByteArray heads = data().path("show/heads").toUtf8();
    // The pack lies in the same directory as the loose files, so a fixture is now there twice. The
    // index must still list it once.
    ASSERT_EQ(headlib_pack(heads, heads + "/heads.all"), count);
    headidx_generate(0);
    expect_whole_library(count); // the files beside the packed library
    ASSERT_TRUE(headidx_reset_local_heads());
    // Proves that the loose files are gone, or the next check could still be reading them.
    ASSERT_TRUE(files().isEmpty());
    expect_whole_library(count); // the packed library alone
}

TEST_F(ShippedFixtures, EveryIconHasAPicture)
{
    const auto expect_picture = [](uint32_t icon) {
        constexpr uint32_t prisms = 0x32; // the visualiser's own numbers
        // Icon 0 means that there is none. Prism icons are left out because they have no file to
        // look for.
        if (icon && icon_kind(icon) != prisms) {
            EXPECT_TRUE(QFile::exists(source_path("data/user/show/icons/") + icon_file_base_name(icon)))
                << std::hex << icon;
        }
    };
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        Personality *person = pers_open_file_quiet(data().path("show/heads/" + file).toUtf8());
        ASSERT_TRUE(person);
        expect_picture(person->icon);
        for (int i = 0; i < person->range_count; ++i)
            expect_picture(person->ranges[i].icon);
        for (const Preset *preset = person->presets; preset; preset = preset->next)
            expect_picture(preset->icon);
        // Opened outside the list of loaded personalities, so unloading would not reach it and it
        // has to be freed here.
        pers_free_fresh(person);
    }
}

// ---- Colours -------------------------------------------------------------------------------------------

namespace
{

std::vector<ColourControllerPtr> colour_controllers(const Personality &person)
{
    // Static, so it outlives the returned controllers and is shared by the calls for different
    // fixtures.
    static RgbSpaceCache spaces;
    return colour_controller_create(person, 1, build_solvers(person), spaces);
}

std::vector<uint8_t> home_levels(const Personality &person)
{
    std::vector<uint8_t> levels(size_t(pers_channel_count(&person)));
    // A repeated fixture has more levels than channel records, so the index wraps: with 3
    // channels, level 4 takes its value from channel 1. The cast keeps the low byte, which makes
    // 0x140 a level of 0x40.
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = uint8_t(person.channels[i % person.channel_count].default_value);
    return levels;
}

QColor colour_of(const ColourController &controller, const std::vector<uint8_t> &levels)
{
    // `at` throws if a controller asks for a channel past the end, where plain indexing would read
    // stray memory.
    const auto read = [&](int channel) { return ChannelLevel{levels.at(size_t(channel)), true}; };
    const XyYColour xyY = controller.colourFromLevels(read, 0);
    // Brightness is set to 1, so a dim palette is judged by its colour alone. Bringing the result
    // into gamut keeps the parts within the 0 to 1 that QColor accepts.
    const RgbColour rgb = colour_rgb_into_gamut(colour_xyY_to_rgb({xyY.x, xyY.y, 1}, nullptr));
    return QColor::fromRgbF(double(rgb.r), double(rgb.g), double(rgb.b));
}

// Filters and LEDs are not the screen's primaries, but nobody may take one colour for another.
void expect_colour(const QColor &colour, const QColor &wanted)
{
    const std::string text = (colour.name() + " for " + wanted.name()).toStdString();
    // Near white the hue means nothing, so it is enough that the result is pale too.
    if (wanted.hsvSaturationF() < 0.2) {
        EXPECT_LT(colour.hsvSaturationF(), 0.35) << text;
        return;
    }
    // Hue runs in a circle from 0 to 1. For 0.98 and 0.02 the difference is 0.96, the shorter way
    // round is 0.04, and that makes 14.4 degrees, which passes.
    const double apart = std::fabs(colour.hsvHueF() - wanted.hsvHueF());
    EXPECT_LT(std::min(apart, 1 - apart) * 360, 25) << text;
    // The right hue is not enough: a washed-out red would pass for red without this.
    EXPECT_GT(colour.hsvSaturationF(), wanted.hsvSaturationF() / 2) << text;
}

QColor icon_colour(uint32_t icon)
{
    // Red is in the lowest byte: 0xff8000 gives red 0, green 128 and blue 255.
    const uint32_t value = builtin_colour_rgb(icon);
    return QColor(int(value & 0xff), int(value >> 8 & 0xff), int(value >> 16));
}

} // namespace

TEST_F(ShippedFixtures, PalettesAndWheelsGiveTheColourOfTheirIcon)
{
    int seen = 0;
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        const LogCapture log;
        Personality *person = pers_open_file_quiet(data().path("show/heads/" + file).toUtf8());
        ASSERT_TRUE(person);
        for (const ColourControllerPtr &controller : colour_controllers(*person)) {
            // A place in the list may be empty, so it is skipped before use.
            if (!controller)
                continue;
            for (const Preset *preset = person->presets; preset; preset = preset->next) {
                // Starts from the home levels for each palette, so nothing is left over from the
                // one before.
                std::vector<uint8_t> levels = home_levels(*person);
                // Entries name a channel of one cell. With 4 channels per cell, an entry for
                // channel 2 sets levels 2, 6, 10 and so on.
                for (size_t i = 0; i < levels.size(); ++i) // each cell of a repeated fixture
                    for (int n = 0; n < preset->count; ++n)
                        if (preset->entries[n].channel == i % person->channel_count)
                            levels[i] = preset->entries[n].value;
                expect_colour(colour_of(*controller, levels), icon_colour(preset->icon));
                ++seen;
            }
            // Ranges are tried only on colour wheels. On other controllers a single channel at a
            // range's level would not make the whole colour.
            if (controller->kind() != COLOUR_SETUP_WHEEL)
                continue;
            for (int n = 0; n < person->range_count; ++n) {
                const PersonRange &range = person->ranges[n];
                if (icon_kind(range.icon) != ICON_COLOURS)
                    continue;
                std::vector<uint8_t> levels = home_levels(*person);
                // The middle of the slot, away from the edges to its neighbours: 16 to 31 gives
                // 23. Only the first cell is set, which is the one `colour_of` reads.
                levels[range.channel] = uint8_t((range.low + range.high) / 2);
                expect_colour(colour_of(*controller, levels), icon_colour(range.icon));
                ++seen;
            }
        }
        EXPECT_THAT(log.lines(), testing::IsEmpty()) << log.lines().join('\n').toStdString();
        pers_free_fresh(person);
    }
    // Guards against a pass in which hardly a palette or slot was compared, for example because
    // the controllers came out empty.
    EXPECT_GT(seen, 150);
}

TEST_F(ShippedFixtures, BladesAreOutOfTheBeamUntilTheyAreUsed)
{
    int seen = 0;
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        Personality *person = pers_open_file_quiet(data().path("show/heads/" + file).toUtf8());
        ASSERT_TRUE(person);
        const FramingControllerPtr framing = framing_controller_create(*person);
        // Checked both ways: a framing type without a controller fails, and so does a controller
        // without a type.
        EXPECT_EQ(framing != nullptr, person->framing_type != FRAMING_TYPE_NONE);
        if (framing) {
            const std::vector<uint8_t> levels = home_levels(*person);
            const auto read = [&](int channel) { return ChannelLevel{levels.at(size_t(channel)), true}; };
            const FramingBlades blades = framing->bladesFromLevels(read, 0);
            for (const FramingBlade &blade : blades.blades) {
                // An insertion near 0 means that the blade is out. The angles get a wider
                // tolerance, as a level of 8 bits seldom hits the exact centre.
                EXPECT_NEAR(blade.insertion, 0, 0.001);
                EXPECT_NEAR(blade.angle, 0, 0.5);
            }
            EXPECT_NEAR(blades.rotation, 0, 0.5);
            ++seen;
        }
        pers_free_fresh(person);
    }
    // An exact number, so it has to be changed along with the set of shipped fixtures that have
    // blades.
    EXPECT_EQ(seen, 4);
}

// ---- On the patch --------------------------------------------------------------------------------------

TEST_F(ShippedFixtures, EachCanBePatched)
{
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        Personality *person = load(file.toUtf8());
        ASSERT_TRUE(person);
        const int count = pers_channel_count(person);
        ASSERT_TRUE(patch_place_head(1, person, 1));
        rebuildDmxMap();
        EXPECT_TRUE(checkPatch());
        // The head starts at channel 1, so `count` is also its last channel. If that one is in the
        // table, the fixture was placed in full.
        EXPECT_TRUE(head_table[count].personality);
        // The list's first entry is read anew on each round, since unpatching frees it. The ASSERT
        // also ends the loop if a head can't be removed.
        while (patched_channels)
            ASSERT_TRUE(patch_unpatch_head(int(patched_channels->index), 1));
        // No head is left, so the fixture goes and the next file starts with a clean list.
        pers_unload_unused(false);
    }
}

TEST_F(ShippedFixtures, AMediaServerLiesAsItReadsItsChannels)
{
    // Starts at channel 1 with head number 20. The layers get 20 to 27, and the output and text
    // parts get 28 and 29 although they lie first.
    ASSERT_TRUE(patch_place_head(1, load("Media Server_Vendrel_8 Layers"), 20));
    rebuildDmxMap();
    // Parts lie 50 channels apart: layer 1 starts at 101, so layer 8 starts at 101 + 7 * 50 = 451
    // and ends at 500.
    const struct {
        int channel;
        const char *head;
        uint32_t number;
        int attribute;
    } places[] = {
        {1, "Output", 28, ATTRIB_INTENSITY},    {51, "Text", 29, ATTRIB_INTENSITY},
        {101, "Layer 1", 20, ATTRIB_INTENSITY}, {122, "Layer 1", 20, ATTRIB_GOBO2},
        {123, "Layer 1", 20, ATTRIB_GOBO1},     {451, "Layer 8", 27, ATTRIB_INTENSITY},
        {500, "Layer 8", 27, ATTRIB_RESERVED},
    };
    for (const auto &place : places) {
        const HeadRecord &record = head_table[place.channel];
        SCOPED_TRACE(place.channel);
        ASSERT_TRUE(record.personality);
        EXPECT_STREQ(record.name, place.head);
        EXPECT_EQ(record.head_number, place.number);
        EXPECT_EQ(record.attribute, uint32_t(place.attribute));
    }
    EXPECT_FALSE(head_table[501].personality);
}

TEST_F(ShippedFixtures, CellsWithoutDimmerGetTheNextLargerVirtualOne)
{
    // An exact size is kept, as with 8 and 512. Anything between sizes goes up: 17 cells need 24,
    // and 129 need 256.
    const struct {
        int cells;
        const char *dimmer;
    } cases[] = {{1, "1ele"}, {8, "8ele"}, {17, "24ele"}, {129, "256ele"}, {512, "512ele"}};
    for (const auto &[cells, dimmer] : cases) {
        const Personality *person = vdim_personality_name(cells);
        ASSERT_TRUE(person) << cells;
        EXPECT_STREQ(person->mode, dimmer);
    }
    ASSERT_TRUE(patch_place_head(1, load("Generic_LED Bar_8 cells 26ch"), 5));
    ASSERT_TRUE(patch_add_vdim(1, 1));
    for (int cell = 0; cell < 8; ++cell) {
        // Two channels come before the cells, so the reds lie at 3, 6 and so on up to 24, and the
        // last cell ends at 26.
        const HeadRecord &red = head_table[3 + 3 * cell];
        // Channel 0 stands for no virtual dimmer. Checked first because the number is an index
        // into the head table right after.
        ASSERT_TRUE(red.vdim_channel) << cell;
        // The offset equals the cell, so the cells do not share one virtual channel.
        EXPECT_EQ(head_table[red.vdim_channel].head_offset, cell);
        EXPECT_STREQ(head_table[red.vdim_channel].personality->mode, "8ele");
    }
}
