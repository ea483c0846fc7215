// What is shown can be typed back.

#include "engine/console/texts/period_texts.h"
#include "engine/display/typed_levels.h"
#include "engine/display/units.h"
#include "engine/foundation/text/numbers.h"
#include "engine/foundation/text/percent.h"
#include "engine/foundation/time/speed_factor.h"
#include "engine/foundation/time/time_of_day.h"
#include "engine/patch/patching.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"

#include <gmock/gmock.h>

class Values : public testing::Test
{
protected:
    // A head with every attribute, in their order.
    Values()
    {
        for (uint32_t attribute = 0; attribute < PERSON_ATTRIBUTES; ++attribute) {
            head.channel("Channel", attribute);
            if (attribute == ATTRIB_CTC)
                head.range("2700K", 10, 19)
                    .range("5600K", 200, 209)
                    .range("6000>8000", 210, 250)
                    .range("9000 x", 251, 255);
        }
        head->max_pan = 540;
        head->max_tilt = 270;
        patch_place_records(1, 1, head, "Head");
    }

    static int typed(int attribute, const QByteArray &text, int current = 0x1000)
    {
        return parse_attribute_value(1 + attribute, attribute, text, current);
    }

    EmptyPatch patch;
    Fixture head;
    char text[VALUE_TEXT_SIZE] = "";
};

TEST_F(Values, EveryAttributeReadsBackInPercentAndAsNumbers)
{
    for (int attribute = 0; attribute < PERSON_ATTRIBUTES; ++attribute)
        for (int dmx = 0; dmx <= 255; ++dmx) {
            SCOPED_TRACE(testing::Message() << "attribute " << attribute << " at " << dmx);
            level_entry_mode = LEVEL_ENTRY_PERCENT;
            const int percent = dmx_to_percent[dmx];
            ASSERT_EQ(dmx_to_percent[typed(attribute, QByteArray::number(percent)) >> 8], percent);
            dmx_percent_text(text, dmx);
            ASSERT_NEAR(typed(attribute, text) >> 8, dmx, 4);
            if (attribute == ATTRIB_INTENSITY)
                continue;
            level_entry_mode = LEVEL_ENTRY_RAW;
            ASSERT_EQ(typed(attribute, QByteArray::number(dmx * 257)), dmx * 257);
            level_entry_mode = LEVEL_ENTRY_NATIVE;
            const double share = (dmx + 0.5) / 256;
            const bool mixes = attribute >= ATTRIB_CYAN && attribute <= ATTRIB_YELLOW;
            const double shown = attribute == ATTRIB_PAN    ? share * 540 - 270
                                 : attribute == ATTRIB_TILT ? share * 270 - 135
                                 : mixes                    ? share * 100
                                                            : dmx;
            ASSERT_EQ(typed(attribute, QByteArray::number(shown, 'f', 1)) >> 8, dmx);
        }
}

TEST_F(Values, TypedLevelsAtTheirEdges)
{
    const std::tuple<int, const char *, int> cases[] = {
        {ATTRIB_INTENSITY, "49.5", 127 * 256},
        {ATTRIB_INTENSITY, "150", 255 * 256},
        {ATTRIB_INTENSITY, "nan", 0},
        {ATTRIB_PAN, "0", 32767},
        {ATTRIB_PAN, "270", 65535},
        {ATTRIB_PAN, "-270", 0},
        {ATTRIB_IRIS, "-", 0xEFFF},
        {ATTRIB_IRIS, "open", 0x1000},
        {ATTRIB_IRIS, "99999999999", 0xFFFF},
        {ATTRIB_CTC, "4150", 105 * 256},
        {ATTRIB_CTC, "2700", 14 * 256},
        {ATTRIB_CTC, "7000", 230 * 256},
        {ATTRIB_CTC, "9000", 0xFFFF},
        {ATTRIB_CYAN, "1e30", 0xFFFF},
    };
    for (const auto &[attribute, entry, level] : cases)
        EXPECT_EQ(typed(attribute, entry), level) << attribute << ": " << entry;
    EXPECT_EQ(parse_attribute_value(0, ATTRIB_PAN, "300", 0), 300);

    head_table[1].chan_type |= CHAN_INV;
    EXPECT_EQ(typed(ATTRIB_INTENSITY, "0"), 0xFFFF);
    head->options2 |= HEAD_OPTIONS2_CIE_XY;
    EXPECT_NEAR(typed(ATTRIB_CYAN, "0.4"), 0x8000, 1);
    head->options2 = 0;
    head->options |= HEAD_OPTIONS_RGB;
    EXPECT_EQ(typed(ATTRIB_CYAN, "100"), 0);
    EXPECT_EQ(typed(ATTRIB_CYAN, "101"), 0);
    EXPECT_EQ(typed(ATTRIB_CYAN, "-5"), 0xFFFF);
    level_entry_mode = LEVEL_ENTRY_PERCENT_POSITION;
    EXPECT_EQ(typed(ATTRIB_TILT, "100"), 255 * 256);
    EXPECT_EQ(typed(ATTRIB_IRIS, "100"), 100 * 256);
}

TEST_F(Values, Percentages)
{
    for (const auto &[percent, dmx] :
         {std::pair(0, 0), {1, 2}, {20, 50}, {50, 127}, {51, 130}, {80, 205}, {99, 253}})
        EXPECT_EQ(percent_to_dmx[percent], dmx);
    EXPECT_EQ(dmx_to_percent_adjusted(255, 5), 255);
    EXPECT_EQ(dmx_to_percent_adjusted(128, -1), percent_to_dmx[49]);
    for (int percent = 0; percent <= 100; ++percent) {
        uint16_t whole, fine;
        dmx_percent_text(text, percent_to_dmx_value(whole, float(percent)));
        EXPECT_EQ(text_to_int(text), percent);
        percent_to_int_frac256(whole, fine, float(percent * 3));
        frac256_percent_text(text, whole, fine);
        EXPECT_EQ(text_to_int(text), percent * 3);
        percent_to_counts(whole, fine, 7, 255, float(percent));
        counts_percent_text(text, whole, fine, 7, 255);
        EXPECT_EQ(text_to_int(text), percent % 100);
    }
    permille_percent_text(text, 995);
    EXPECT_STREQ(text, "100% (even)");
    EXPECT_EQ(round_to_hundredths(0.29f), 0.29f);
    EXPECT_EQ(packed_hundredths_to_float(float_to_packed_hundredths(1.999f)), 2);
}

TEST_F(Values, LengthsAndWeights)
{
    for (const uint16_t units : {uint16_t(0), UNITS_IMPERIAL})
        for (float value = -12; value < 12; value += 0.0173f) {
            show_units = units;
            length_text(text, value);
            ASSERT_NEAR(length_from_text(text), value, 0.0051) << text;
            weight_text(text, value);
            ASSERT_NEAR(weight_from_text(text), value, 0.051) << text;
        }
    length_text(text, 1);
    EXPECT_STREQ(text, "3' 3.4\"");
    show_units = 0;
    EXPECT_NEAR(length_from_text("-3/3.4"), -1, 0.001);
    EXPECT_EQ(length_unit_factor("12 mm"), 1000);
}

TEST_F(Values, Periods)
{
    for (time_display_mode = 0; time_display_mode <= TIME_DISPLAY_30_FRAMES; ++time_display_mode)
        for (uint32_t ms = 20; ms < 2'000'000; ms += ms / 7) {
            time_bpm_text(ms, text, sizeof text, 0);
            const double precision = strstr(text, "frms") ? 43 : strchr(text, 's') ? 6 : 1 + ms * 0.036;
            ASSERT_NEAR(time_from_text(text), ms, precision) << text;
        }
    const std::tuple<int, uint32_t, const char *> shown[] = {
        {0, 500, "0.50s  120 BPM"}, {0, 5000, "5.00s"}, {1, 498, "120.5 BPM"},
        {3, 1000, "24 frms"},       {5, 1, ""},
    };
    for (const auto &[mode, ms, expected] : shown) {
        time_display_mode = uint16_t(mode);
        time_bpm_text(ms, text, sizeof text, 0);
        EXPECT_STREQ(text, expected);
    }
    time_display_mode = TIME_DISPLAY_MIXED;
    EXPECT_EQ(time_from_text("120"), 500u);
    EXPECT_EQ(time_from_text("10"), 10000u);

    for (const auto &[before, steps, after] :
         {std::tuple(0u, 0, 1u), {1u, -1, 1u}, {299u, 9, 300u}, {1000u, -9, 980u}, {5000u, 2, 5032u}}) {
        uint32_t value = before;
        EXPECT_EQ(value_nudge(value, steps, false), after);
    }
}

TEST_F(Values, Speeds)
{
    for (const auto &[dmx, factor] :
         {std::pair(255u, 0u), {200, 113}, {128, 256}, {100, 352}, {40, 664}, {5, 1376}})
        EXPECT_EQ(dmx_to_speed_factor(dmx), factor);
    EXPECT_EQ(speed_factor_to_dmx(100), 207);
    EXPECT_EQ(speed_factor_to_dmx(5000), 5);
    for (uint32_t dmx = 0; dmx <= 255; ++dmx) {
        const uint32_t factor = dmx_to_speed_factor(dmx);
        EXPECT_EQ(dmx_to_speed_factor(uint32_t(speed_factor_to_dmx(factor))), factor);
        speed_factor_text(text, factor);
        EXPECT_NEAR(speed_factor_from_text(text), factor, factor ? 1 + factor * 0.03 : 0) << text;
    }
}

TEST_F(Values, TimesOfDay)
{
    qputenv("TZ", "UTC");
    tzset();
    sunset_time = 86400 + 20 * 3600;
    for (const char *shown : {"19/30/05", "*/15/*", "Sunrise (00/00/00)", "Sunset (20/00/00)",
                              "S-00/30/00 (19/30/00)", "S+05/00/00 (23/59/59)", "R+01/00/00 (00/00/00)"}) {
        scheduled_time_text(text, parse_trigger_time(shown));
        EXPECT_STREQ(text, shown);
    }
}
