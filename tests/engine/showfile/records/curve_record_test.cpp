/*
 * Fills a curve, writes the curve table as records and reads the text back, comparing memory as
 * well as text, then gives the reader records that are too long, out of range, of an earlier
 * version or damaged.
 */
#include "engine/showfile/records/curve_record.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/show/heads/curves.h"
#include "tests/support/records.h"

static Curve *read(const std::string &record, int version = rf_format_version)
{
    begin_record(record, version);
    return show_read_curve(nullptr, 1);
}

static Curve *add_curve(int id, int points)
{
    Curve *curve = alloc_curve(id);
    curve->words[0] = 0xF0000001;
    curve->words[1] = 2;
    curve->level_count = CURVE_POINTS;
    curve->point_count = uint16_t(points);
    for (int i = 0; i < CURVE_POINTS; ++i)
        curve->levels[i] = uint16_t(i * 257);
    for (int i = 0; i < points; ++i) {
        curve->point_inputs[i] = uint16_t(i);
        curve->point_outputs[i] = uint16_t(65535 - i);
        curve->point_bytes[i] = uint8_t(i);
    }
    strcpy(curve->name, "Halogen, 2 kW");
    curve_table[id] = curve;
    return curve;
}

TEST(CurveRecord, KeepsEverything)
{
    for (int points : {0, 9, CURVE_POINTS}) {
        const Curve before = *add_curve(20, points);
        const std::string record = written(show_write_curves);
        ASSERT_TRUE(read(record));
        // The whole struct is compared, so entries beyond point_count must come back unchanged
        // too.
        EXPECT_FALSE(memcmp(curve_table[20], &before, sizeof before)) << record;
        EXPECT_EQ(written(show_write_curves), record);
    }
    curve_table[20]->builtin = 1;
    EXPECT_EQ(written(show_write_curves), "");
}

TEST(CurveRecord, SurplusValuesAreDropped)
{
    // 12c hex announces 300 levels, more than a curve holds. The surplus must still be consumed,
    // or the point count 2, the pairs 1,2 and 3,4 and the bytes a,b would be read from the wrong
    // place.
    std::string record = "U,1,\"\",0,0,0,12c,";
    for (int i = 0; i < 300; ++i)
        record += "5,";
    record += "2,1,2,3,4,a,b,0,;";
    const Curve *curve = read(record);
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->level_count, CURVE_POINTS);
    EXPECT_EQ(curve->levels[CURVE_POINTS - 1], 5);
    EXPECT_EQ(curve->point_outputs[1], 4);
    EXPECT_EQ(curve->point_bytes[1], 0xB);
    EXPECT_EQ(read(record, 66)->point_bytes[1], 0);
    EXPECT_FALSE(read("U,0,\"\";"));
    // 15 hex is 21, one past the id 20 used above.
    EXPECT_FALSE(read("U,15,\"\";"));
    for (const std::string &damaged : damaged_records(record))
        read(damaged);
}
