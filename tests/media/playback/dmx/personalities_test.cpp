// What consoles rely on: each channel of each layer, and what its levels mean.
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/dmx/quick_mode_layer_personality.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/render/layer/layer_geometry.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/chan_type.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/personality.h"
#include "tests/support/source_tree.h"

#include <gtest/gtest.h>
#include <map>

namespace
{

// One case: some levels at one place in an otherwise dark window, and the name and text they must
// give.
struct Row {
    int channel; // from 1 in the layer; all others are 0
    // High byte first, and as many bytes as the value is wide, which expectRows() checks.
    QByteArray levels;
    const char *name;
    const char *value; // as the HUD shows it
};

// Finds the value that begins at a channel by adding up the widths before it. Position X takes
// channels 2 and 3, so 2 finds it and 3 gives nullptr, as does a channel past the end. The fixture
// test uses this to tell the first byte of a value from its fine bytes.
IDMXValue *valueAt(LayerPersonality &personality, int channel)
{
    QList<IDMXValue *> leaves;
    personality.values.collectLeaves(leaves);
    unsigned first = 1;
    for (IDMXValue *leaf : leaves) {
        if (first == unsigned(channel))
            return leaf;
        first += leaf->width();
    }
    return nullptr;
}

// Decodes a complete window, so the channels of the row before go back to 0 and the cases don't
// influence each other.
void decodeRow(LayerPersonality &personality, const Row &row)
{
    QByteArray window(int(personality.values.width()), 0);
    window.replace(row.channel - 1, row.levels.size(), row.levels);
    personality.decode(window);
}

// Each value is looked up before the decoding and read after it, because decoding changes the
// values in place. A channel where no value begins ends this list, but not the test that called:
// ASSERT_TRUE only leaves this function.
void expectRows(LayerPersonality &personality, std::initializer_list<Row> rows)
{
    for (const Row &row : rows) {
        // Without it a failure would point to the lines below and not tell which row was meant.
        SCOPED_TRACE(testing::Message() << personality.values.name() << " " << row.channel);
        const IDMXValue *value = valueAt(personality, row.channel);
        ASSERT_TRUE(value);
        EXPECT_EQ(int(value->width()), row.levels.size());
        decodeRow(personality, row);
        EXPECT_STREQ(value->name(), row.name);
        EXPECT_EQ(value->valueText(), QString::fromUtf8(row.value));
    }
}

// Takes numbers because a plain string would end at its first zero, and many of these levels are
// zero.
QByteArray levels(std::initializer_list<int> bytes)
{
    QByteArray result;
    for (const int byte : bytes)
        result += char(byte);
    return result;
}

// 0x8000 counts as the exact middle. Divided by 0xFFFF it would be 0.5000076 and show as 0.50001,
// while Keystone A has to show 0.50000 and Position X exactly 0.
const QByteArray middle = levels({128, 0});
// 0xFFFF has to reach the upper end of a range exactly, such as 1.00000 or 180.000°.
const QByteArray full = levels({255, 255});

} // namespace

TEST(PersonalitiesTest, MediaLayer)
{
    // Layers count from 0 here and from 1 in the name, so 2 becomes "Layer 3".
    MediaLayerPersonality layer(LayerContext(2, "layer"));
    EXPECT_STREQ(layer.values.name(), "Layer 3");
    EXPECT_EQ(layer.values.width(), 50u);
    // Where a list of names ends, a pair of rows checks it: colour effect 9 is "Invert", the level
    // after it falls back to "None". Speed runs from -5 to 5: 0x9999 is 0.6 of 0xFFFF, and -5 +
    // 0.6 x 10 is 1. Frames have three bytes, so 1, 0, 0 is 65536 and 0, 1, 2 is 258. Scale has 1
    // in its middle, not half of its top, 10. The four reserved bytes fill the window up to 50.
    expectRows(layer, {
                          {1, levels({128}), "Intensity", "0.500"},
                          {2, levels({0, 0}), "Position X", "-1.00000"},
                          {2, middle, "Position X", "0.00000"},
                          {4, full, "Position Y", "1.00000"},
                          {6, middle, "Scale X", "1"},
                          {8, full, "Scale Y", "10"},
                          {10, middle, "Rotation", "0.000°"},
                          {10, full, "Rotation", "180.000°"},
                          {12, levels({9}), "Mirror/flp", "VMi+HFl"},
                          {13, levels({11}), "Stretch", "Layer 8"},
                          {13, levels({12}), "Stretch", "Fill Scrn"},
                          {14, levels({255}), "Red", "1.000"},
                          {15, levels({51}), "Green", "0.200"},
                          {16, levels({0}), "Blue", "0.000"},
                          {17, levels({9}), "Col effect", "Invert"},
                          {17, levels({10}), "Col effect", "None"},
                          {18, levels({1}), "Fx param R", "1"},
                          {19, levels({2}), "Fx param G", "2"},
                          {20, levels({3}), "Fx param B", "3"},
                          {21, levels({3}), "Blend", "Max Colour"},
                          {21, levels({4}), "Blend", "Normal"},
                          {22, levels({10}), "Folder", "10"},
                          {23, levels({255}), "File", "255"},
                          {24, levels({1, 0, 0}), "Start frme", "65536"},
                          {27, levels({0, 1, 2}), "End frame", "258"},
                          {30, levels({0, 0}), "Speed", "-5.000"},
                          {30, middle, "Speed", "0.000"},
                          {30, levels({0x99, 0x99}), "Speed", "1.000"},
                          {32, levels({11}), "Play mode", "Bounce Rstrt Up"},
                          {32, levels({12}), "Play mode", "Once"},
                          {33, middle, "Transition", "5.000"},
                          {35, levels({128}), "Mask insty", "0.500"},
                          {36, levels({4}), "Mask foldr", "4"},
                          {37, levels({5}), "Mask file", "5"},
                          {38, levels({200}), "Mask inv", "1"},
                          {39, levels({2}), "Mask m/flp", "V Flip"},
                          {40, levels({3}), "Mask strch", "Fill X&Y"},
                          {41, levels({128}), "Audio gain", "5.000"},
                          {42, levels({128}), "Audio pan", "0.500"},
                          {43, levels({5}), "Phys Fx", "Tile"},
                          {43, levels({6}), "Phys Fx", "None"},
                          {44, levels({7}), "Phys Fx1", "7"},
                          {45, levels({8}), "Phys Fx2", "8"},
                          {46, levels({9}), "Phys Fx3", "9"},
                          {47, levels({1, 2, 3, 4}), "(reserved)", ""},
                      });
}

TEST(PersonalitiesTest, OutputLayer)
{
    OutputLayerPersonality output;
    EXPECT_STREQ(output.values.name(), "Output Layer");
    EXPECT_EQ(output.values.width(), 50u);
    // Read before anything is decoded: these are the corners at rest, the same that the controller
    // sets for old shows.
    EXPECT_EQ(output.keystone.valueText(), "[A:0.00000, B:1.00000, C:0.00000, D:0.00000, E:1.00000, "
                                           "F:1.00000, X:1.00000, Y:0.00000]");
    // The places differ from those of a media layer: red is channel 13 here and 14 there, the mask
    // folder 20 and not 36. Level 0 isn't neutral everywhere, as rotation begins at -180°. The
    // eight corner values take two bytes each, channels 24 to 39.
    expectRows(
        output,
        {
            {1, levels({255}), "Intensity", "1.000"},     {10, levels({0, 0}), "Rotation", "-180.000°"},
            {12, levels({3}), "Mirror/flp", "H+V Flip"},  {13, levels({255}), "Red", "1.000"},
            {16, levels({4}), "Col effect", "Colourise"}, {20, levels({4}), "Mask foldr", "4"},
            {23, levels({1}), "Mask m/flp", "H Flip"},    {24, middle, "Keystone A", "0.50000"},
            {26, full, "Keystone B", "1.00000"},          {28, full, "Keystone C", "1.00000"},
            {30, full, "Keystone D", "1.00000"},          {32, full, "Keystone E", "1.00000"},
            {34, full, "Keystone F", "1.00000"},          {36, full, "Keystone X", "1.00000"},
            {38, full, "Keystone Y", "1.00000"},          {40, levels({255}), "HUD ctrl", "255"},
            {41, levels({128}), "Audio Vol", "0.500"},    {42, levels({1}), "Phys Fx", "Shake gntl"},
            {46, levels({1}), "Proj blend", "1"},         {47, levels({8}), "Timecode output", "8"},
            {48, levels({1, 2, 3}), "(reserved)", ""},
        });
}

TEST(PersonalitiesTest, TextLayer)
{
    TextLayerPersonality text;
    EXPECT_STREQ(text.values.name(), "Text Layer");
    EXPECT_EQ(text.values.width(), 50u);
    // The default from before the first levels. Once decoded, channel 33 decides, and 255 gives
    // 0.25.
    EXPECT_FLOAT_EQ(text.border.value, 0.1f);
    // The middle of channel 27 is 227.50 and not 0, so a console needs another level for 0; its
    // home level is checked further down. Levels past the names fall back here too: direction 8
    // gives "None" and loop 3 gives "Loop".
    expectRows(text, {
                         {10, middle, "Rotation", "0.000°"},
                         {12, levels({255}), "Red", "1.000"},
                         {15, levels({255}), "Bg red", "1.000"},
                         {18, levels({255}), "Bg transp", "1.000"},
                         {19, levels({1}), "Text foldr", "1"},
                         {20, levels({2}), "Text file", "2"},
                         {21, levels({3}), "Font", "3"},
                         {22, levels({4}), "Text lines", "4"},
                         {23, levels({6}), "Direction", "Top Left"},
                         {23, levels({8}), "Direction", "None"},
                         {24, levels({0x99, 0x99}), "Speed", "1.000"},
                         {26, levels({2}), "Loop", "Bounce"},
                         {26, levels({3}), "Loop", "Loop"},
                         {27, middle, "Scrll char", "227.50"},
                         {29, full, "Scrll line", "555.00"},
                         {31, middle, "Scrll time", "5.000"},
                         {33, levels({255}), "Border", "0.250"},
                     });
}

TEST(PersonalitiesTest, QuickMode)
{
    QuickModeLayerPersonality quick(LayerContext(0, "quick"));
    EXPECT_STREQ(quick.values.name(), "Quick Mode Layer 1");
    // Six values in 7 channels, as the transition time has two.
    EXPECT_EQ(quick.values.width(), 7u);
    // The transition time counts in steps of 1/256: 1, 128 is 384 / 256 = 1.5, and 0xFFFF is
    // 255.996, which shows as 256.0. Play mode works as a switch: 0 gives 0, while 1 and 200 both
    // give 2.
    expectRows(quick, {
                          {1, levels({255}), "Intensity", "1.000"},
                          {2, levels({1}), "Folder", "1"},
                          {3, levels({2}), "File", "2"},
                          {4, levels({4}), "Trans Type", "WipeUp"},
                          {4, levels({5}), "Trans Type", "Dissolve"},
                          {5, levels({1, 128}), "Trans Time", "1.5"},
                          {5, full, "Trans Time", "256.0"},
                          {7, levels({0}), "Play Mode", "0"},
                          {7, levels({1}), "Play Mode", "2"},
                          {7, levels({200}), "Play Mode", "2"},
                      });
}

// The console's fixtures say the same about the channels. Their home levels show a picture.
TEST(PersonalitiesTest, AgreeWithTheFixtures)
{
    MediaLayerPersonality media(LayerContext(0, "layer"));
    OutputLayerPersonality output;
    TextLayerPersonality text;
    QuickModeLayerPersonality quick(LayerContext(0, "quick"));
    const std::pair<LayerPersonality *, QString> pairs[] = {
        {&media, "Layer"}, {&output, "Output"}, {&text, "Text"}, {&quick, "Quick"}};
    for (const auto &[personality, mode] : pairs) {
        const Personality *fixture = pers_open_file_quiet(
            source_path("data/user/show/heads/Vendrel_Vendrel_" + mode + ".hed").toUtf8());
        ASSERT_TRUE(fixture);
        // The home levels of all channels, in their order, make one complete window, which has to
        // be valid as a whole.
        QByteArray located;
        for (int i = 0; i < fixture->channel_count; ++i)
            located += char(fixture->channels[i].locate_value);
        personality->decode(located);
        EXPECT_TRUE(personality->values.isValid()) << personality->values.name();

        for (int i = 0; i < fixture->channel_count; ++i) {
            const PersonChannel &channel = fixture->channels[i];
            // Several reserved channels are one value in the personality, so the comparison below
            // wouldn't fit those after the first.
            if (channel.attribute == ATTRIB_RESERVED)
                continue;
            // A fine channel continues the value before it, so no value may begin there. At any
            // other channel one must begin, or the two sides have drifted apart.
            const bool is_fine = channel.type & (CHAN_16LO | CHAN_24BIT);
            EXPECT_EQ(valueAt(*personality, i + 1) == nullptr, is_fine) << channel.name;
        }
        for (int i = 0; i < fixture->range_count; ++i) {
            const PersonRange &range = fixture->ranges[i];
            // Ranges count their channels from 0, valueAt() counts from 1.
            const IDMXValue *value = valueAt(*personality, range.channel + 1);
            ASSERT_TRUE(value) << range.name;
            // A range of the fixture may not offer levels beyond the highest one the value knows.
            EXPECT_LE(int(range.high), value->maxText().toInt()) << range.name;
        }
    }
    // 8 x 50 + 50 + 50, so all layers together fit into the 512 channels of one universe.
    EXPECT_EQ(media.values.width() * 8 + output.values.width() + text.values.width(), 500u);
    // Each personality was decoded once in the loop, so these are still the values of the home
    // levels.
    EXPECT_EQ(media.intensity.value, 1);
    EXPECT_EQ(media.position.scaleX.value, 1);
    EXPECT_FLOAT_EQ(media.speed.value, 1);
    EXPECT_EQ(media.endFrame.value, 0xFFFFFFu);
    // One level is a step of about 0.04, so the gain can't be exactly 1; 26 comes within 0.02 of
    // it.
    EXPECT_NEAR(media.audioGain.value, 1, 0.02);
    EXPECT_EQ(output.audioVolume.value, 1);
    EXPECT_NEAR(text.scrollChar.value, 0, 0.01);
}

TEST(PersonalitiesTest, AChangeIsReportedOnce)
{
    MediaLayerPersonality layer(LayerContext(0, "layer"));
    // The flags are cleared first, so the result speaks of this decoding alone. It holds the
    // changes of the whole layer, the position, the colour and the file, and then whether the
    // colour is valid.
    const auto changes = [&](const Row &row) {
        layer.values.clearChanged();
        decodeRow(layer, row);
        return std::make_tuple(layer.values.isChanged(), layer.position.isChanged(), layer.colour.isChanged(),
                               layer.file.isChanged(), layer.colour.isValid());
    };
    const Row same = {17, levels({0}), "", ""};
    // Level 12 is past the last colour effect, which is 9.
    const Row unknown = {17, levels({12}), "", ""};
    // The first levels count as changes. The placement is told every time, so that it can be smoothed.
    EXPECT_EQ(changes(same), std::make_tuple(true, true, true, true, true));
    // The position reports a change but the whole layer doesn't. Its flag leaves the position out,
    // otherwise it would be set at every decoding.
    EXPECT_EQ(changes(same), std::make_tuple(false, true, false, false, true));
    // The colour has changed and is invalid now, which the whole layer doesn't report as a change.
    EXPECT_EQ(changes(unknown), std::make_tuple(false, true, true, false, false));
    EXPECT_EQ(changes(unknown), std::make_tuple(false, true, false, false, false));
    // Channel 17 is 0 again in this window, so the colour goes back from 12 and is valid, while
    // the file goes from 0 to 1. Both count as changed.
    EXPECT_EQ(changes({23, levels({1}), "", ""}), std::make_tuple(true, true, true, true, true));

    // The first pass takes the file from 1 back to 0 and the other 119 leave it there, but the
    // count stops at 100.
    for (int pass = 0; pass < 120; ++pass)
        changes(same);
    EXPECT_EQ(layer.file.ticksSinceChange(), 100u);
    // Three bytes for 50 channels aren't taken over, otherwise the raw intensity would be 1 now.
    layer.decode(levels({1, 2, 3})); // too few
    EXPECT_EQ(layer.intensity.raw, 0);
}

TEST(PersonalitiesTest, GeometriesFollowTheirValues)
{
    MediaLayerPersonality layer(LayerContext(0, "layer"));
    LayerGeometry picture(SCREEN_SPACE, nullTimeSource, 0);
    LayerGeometry mask(TEXTURE_SPACE, nullTimeSource, LAYER_NONE);
    // Bound once and before the decoding: the cells of both geometries then follow the levels
    // without a further call.
    layer.bindGeometry(picture);
    layer.bindMaskGeometry(mask);
    QByteArray window(50, 0);
    // Index 1 is channel 2. Two bytes each go to position X and Y, scale X and Y and rotation,
    // then come mirror 1 and stretch 2. Rotation 192, 0 is 0xC000, half way from the middle to the
    // top, so half of 180°. Calculated with 0xFFFF it is 90.004, hence the tolerance.
    window.replace(1, 12, levels({255, 255, 128, 0, 128, 0, 255, 255, 192, 0, 1, 2}));
    // Index 38 is channel 39, where mirror and stretch of the mask begin. They differ from the
    // picture's 1 and 2, so a mix-up of the two geometries would show.
    window.replace(38, 2, levels({2, 3}));
    layer.decode(window);
    EXPECT_EQ(picture.offsetXCell()->value, 1);
    EXPECT_EQ(picture.offsetYCell()->value, 0);
    EXPECT_EQ(picture.zoomXCell()->value, 1);
    EXPECT_EQ(picture.zoomYCell()->value, 10);
    EXPECT_NEAR(picture.rotateZCell()->value, 90, 0.01);
    EXPECT_EQ(picture.mirrorModeCell()->value, 1);
    EXPECT_EQ(picture.stretchModeCell()->value, 2);
    EXPECT_EQ(mask.mirrorModeCell()->value, 2);
    EXPECT_EQ(mask.stretchModeCell()->value, 3);
}
