/*
 * Checks how names are made to fit a limited width: by rules for a whole name, by pairs of words
 * and by cutting a table's text to its buffer. Addresses and identifiers are checked here too,
 * with the order of their bytes.
 */
#include "engine/foundation/text/abbreviation.h"
#include "engine/foundation/text/attribute_words.h"
#include "engine/foundation/text/identifiers.h"
#include "engine/foundation/text/value_names.h"

#include <gtest/gtest.h>

TEST(Abbreviation, TakesTheMildestRulesFirst)
{
    // Where shortening is not enough, the end of the name is kept: of 20 capitals the last 16
    // remain.
    const std::tuple<const char *, int, const char *> cases[] = {
        {"Generic Dimmer", 16, "Generic Dimmer"},
        {"Moving head spot", 10, "MvngHdSpot"},
        {"LED Par 64 RGBW and strobe", 16, "LEDPr64RGBW&Strb"},
        {"Gobo 01 to Gobo 10 for Spot", 16, "Gbo12Gobo104Spot"},
        {"ABCDEFGHIJKLMNOPQRST", 16, "EFGHIJKLMNOPQRST"},
        {"Spot", 0, "p"},
        {"", -1, ""},
    };
    for (const auto &[name, maximum, expected] : cases)
        EXPECT_EQ(abbreviate_name(name, maximum).toStdString(), expected);
}

TEST(AttributeWords, TidyAndShorten)
{
    EXPECT_EQ(attrib_title_case("pan  TILT rgbw", attrib_caps_tokens), "Pan  Tilt rgbw");
    // With true a pair replaces whole words; with false it also finds "and" inside "Standard".
    EXPECT_EQ(attrib_apply_pairs("Standard", attrib_word_abbrevs, true), "Standard");
    EXPECT_EQ(attrib_apply_pairs("Standard", attrib_word_abbrevs, false), "St&ard");
    EXPECT_EQ(attrib_apply_pairs("Previous Index effect", attrib_word_abbrevs, true), "Prv  FX");
    // The text has 18 characters and is shortened at 18 but not at 19, so one place of the maximum
    // stays free.
    EXPECT_EQ(attrib_shorten_by_pairs("Colour Temperature", 18, attrib_word_abbrevs, true),
              "Col Temperature");
    EXPECT_EQ(attrib_shorten_by_pairs("Colour Temperature", 19, attrib_word_abbrevs, true),
              "Colour Temperature");
    EXPECT_EQ(attrib_fix_name("intensity intensity", attrib_name_fixes), "Intensity");
    EXPECT_TRUE(attrib_pairs_contain(attrib_word_abbrevs, "Ix", Qt::CaseSensitive));
    EXPECT_EQ(attrib_pairs_value(attrib_word_abbrevs, "colour", Qt::CaseSensitive), "");
}

TEST(ValueNames, FallBackToTheNumber)
{
    const ValueName table[] = {{5, "Five"}, {-2, "Minus two"}};
    char text[6];
    EXPECT_EQ(value_name_lookup(text, sizeof text, table, 2, -2), 1);
    EXPECT_STREQ(text, "Minus");
    EXPECT_EQ(value_name_lookup(text, sizeof text, table, 2, 7), 0);
    EXPECT_STREQ(text, "7");
}

TEST(Identifiers, KeepTheirByteOrder)
{
    // The first number goes to the lowest byte; a leading blank and a fifth number are ignored.
    EXPECT_EQ(ip_from_text(" 192.168.0.7.9"), 0x0700A8C0u);
    const char *low_first = ip_to_cstr(0x0700A8C0);
    // The pointer from the call before is read after this one, so the two functions must not share
    // a buffer.
    EXPECT_STREQ(ip_to_cstr_be(0xFFFEFDFC), "255.254.253.252");
    EXPECT_STREQ(low_first, "192.168.0.7");
    uint8_t bytes[16];
    const QUuid uuid("{01020304-0506-0708-090a-0b0c0d0e0f10}");
    uuid_to_bytes(uuid, bytes);
    EXPECT_EQ(bytes[0], 1);
    EXPECT_EQ(uuid_from_bytes(bytes), uuid);
}
