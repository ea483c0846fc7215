/*
 * Catches the dimmer tables that dimmer_curves_init hands to the host and compares them with known
 * points. A hook set before main copies each table into handed_over, which is kept from test to
 * test. User curves come from files that the second test writes first, so the directory has to be
 * filled before the init call.
 */
#include <gtest/gtest.h>

#include <map>

#include "engine/foundation/host/host.h"
#include "engine/show/heads/curves.h"
#include "tests/support/data_directory.h"

static std::map<int, std::vector<uint16_t>> handed_over;

static int keep_table(int curve, const uint16_t *table)
{
    handed_over[curve].assign(table, table + CURVE_POINTS);
    return 0;
}

// The comma expression runs during static initialisation, so the hook is in place before the first
// test.
static const bool listening = (host_curve_table_changed = keep_table, true);

TEST(DimmerCurves, BuiltInTables)
{
    DataDirectory data;
    dimmer_curves_init();
    const struct {
        int curve;
        int point;
        int value;
    } cases[] = {
        {CURVE_SQUARE, 127, 0},  {CURVE_SQUARE, 128, 65535},
        {CURVE_INV_S_LAW, 0, 0}, {CURVE_INV_S_LAW, 128, 32767},
        {CURVE_S_LAW, 0, 0},     {CURVE_S_LAW, 128, 32768},
        {CURVE_SQRT, 0, 0},      {CURVE_SQRT, 64, 32831},
    };
    // For the square root, 65535 * sqrt(64 / 255) is cut to 32831. The square curve jumps between
    // 127 and 128.
    for (const auto &expected : cases)
        EXPECT_EQ(handed_over[expected.curve][expected.point], expected.value)
            << expected.curve << " " << expected.point;
    // Holds only while no user curve has been handed over, so this test has to run before
    // UserFiles.
    EXPECT_EQ(handed_over.size(), 4u);
    for (const auto &[curve, points] : handed_over)
        EXPECT_EQ(points[255], 65535) << curve;
}

TEST(DimmerCurves, UserFiles)
{
    DataDirectory data;
    QByteArray bytes, words;
    for (int i = 0; i < 256; ++i)
        bytes += QByteArray::number(i) + "\r\n";
    for (int i = 0; i < 10; ++i)
        words += i == 3 ? "nothing\n" : QByteArray::number(i == 9 ? 300 : i) + '\n';
    // No value here is above 255, so they are scaled by 256: 255 becomes 65280. A 300 in the other
    // file makes it count as 16-bit levels, taken unscaled.
    data.write("show/heads/dimmercurveuser1.csv", bytes + "House lights in the hall\r\nmore\n");
    data.write("show/heads/dimmercurveuser20.csv", words);
    dimmer_curves_init();

    ASSERT_TRUE(curve_table[1] && curve_table[20]);
    EXPECT_EQ(curve_table[1]->levels[255], 65280) << "levels of 8 bits";
    EXPECT_EQ(handed_over[CURVE_USER_1][1], 256);
    // The text after the values becomes the name, cut to 15 characters.
    EXPECT_STREQ(dimmer_curve_choices[CURVE_USER_1], "House lights in");
    EXPECT_STREQ(user_wave_choices[0], "House lights in");
    EXPECT_STREQ(user_wave_choices[19], "User 20");

    EXPECT_EQ(curve_table[20]->levels[2], 2);
    EXPECT_EQ(curve_table[20]->levels[3], 2) << "a line without a number repeats the last one";
    EXPECT_EQ(curve_table[20]->levels[9], 300);
    EXPECT_EQ(curve_table[20]->levels[10], 0);

    const QByteArray path = data.path("show/heads/dimmercurveuser1.csv").toUtf8();
    EXPECT_FALSE(readDimmerCurveFile(0, path.constData()));
    EXPECT_FALSE(readDimmerCurveFile(21, path.constData()));
    // A failed read must leave the curve that was loaded before.
    EXPECT_FALSE(readDimmerCurveFile(1, "/no/such/file"));
    EXPECT_STREQ(curve_table[1]->name, "House lights in");
}
