/*
 * Checks colour conversions against known values and by going there and back. The round trips
 * allow for rounding, 1 of 255 for Rgb8 and small fractions for floats. Other cases pin what comes
 * out where there is no real answer: grey without a hue, NaN, malformed text, light with y 0 and
 * colours far from the temperature locus.
 */
#include "engine/colour/colour.h"

#include <cmath>

#include <gtest/gtest.h>

TEST(Colour, TextOnABackgroundIsReadable)
{
    const struct {
        QColor background;
        Qt::GlobalColor text;
    } cases[] = {{{0, 0, 255}, Qt::white},
                 {{255, 0, 0}, Qt::white},
                 {{128, 128, 128}, Qt::white},
                 {{0, 255, 0}, Qt::black},
                 {{255, 255, 255}, Qt::black}};
    for (const auto &c : cases)
        EXPECT_EQ(colour_text_contrast(c.background), QColor(c.text)) << c.background.name().toStdString();
}

TEST(Colour, Rgb8GoesThroughHslAndBack)
{
    // 200, 200, 199 is nearly grey, so its hue hangs on a difference of 1; the two after it have
    // no hue at all.
    for (Rgb8 rgb :
         {Rgb8{255, 0, 0}, {10, 200, 90}, {30, 40, 250}, {200, 200, 199}, {255, 255, 255}, {7, 7, 7}}) {
        HslColour hsl = colour_rgb8_to_hsl(rgb.r, rgb.g, rgb.b);
        Rgb8 back = colour_hsl_to_rgb8(hsl.hue, hsl.saturation, hsl.lightness);
        EXPECT_NEAR(back.r, rgb.r, 1);
        EXPECT_NEAR(back.g, rgb.g, 1);
        EXPECT_NEAR(back.b, rgb.b, 1);
    }
}

TEST(Colour, HsvKnowsGreyAndAnyTurnOfTheHue)
{
    HsvDouble black = colour_rgb_to_hsv(0, 0, 0), grey = colour_rgb_to_hsv(0.5, 0.5, 0.5);
    EXPECT_EQ(black.saturation, 0);
    EXPECT_EQ(grey.hue, 0);
    EXPECT_EQ(grey.value, 0.5);
    // Green less blue is -0.5 of the spread, so the hue is 60 * -0.5 = -30, which is folded to
    // 330.
    EXPECT_NEAR(colour_rgb_to_hsv(1, 0, 0.5).hue, 330, 1e-9);

    RgbDouble a = colour_hsv_to_rgb(-30, 1, 1), b = colour_hsv_to_rgb(330 + 720, 1, 1);
    EXPECT_NEAR(a.b, 0.5, 1e-9);
    EXPECT_NEAR(b.b, 0.5, 1e-9);
    EXPECT_EQ(colour_hsv_to_rgb(NAN, 1, 1).r, 0);
    EXPECT_EQ(colour_hsv_to_rgb(INFINITY, 1, 1).r, 0); // and comes back at all
}

TEST(Colour, HsiGoesBothWays)
{
    for (float hue = 0; hue < 360; hue += 17) {
        HsiColour back = colour_rgb_to_hsi(colour_hsi_to_rgb({hue, 0.7f, 0.9f}));
        EXPECT_NEAR(back.hue, hue, 1e-3);
        EXPECT_NEAR(back.saturation, 0.7, 1e-5);
        EXPECT_NEAR(back.intensity, 0.9, 1e-5);
    }
    // Black has an intensity of 0, and dividing by it would give NaN.
    EXPECT_EQ(colour_rgb_to_hsi({0, 0, 0}).saturation, 0);
}

TEST(Colour, RgbComesIntoGamutWithItsHue)
{
    // The lowest goes to 0, the highest stays, and the middle keeps its share of the spread, which
    // sets the hue: (0.5 + 0.2) / (1 + 0.2) = 0.58333.
    RgbColour c = colour_rgb_into_gamut({1, 0.5f, -0.2f});
    EXPECT_NEAR(c.r, 1, 1e-5);
    EXPECT_NEAR(c.g, 0.58333, 1e-4);
    EXPECT_NEAR(c.b, 0, 1e-5);
    EXPECT_NEAR(colour_rgb_into_gamut({1.2f, 0.5f, 0}).r, 1.2, 1e-5); // too bright stays so
}

TEST(Colour, HexadecimalTexts)
{
    const struct {
        const char *text;
        uint32_t packed;
        double r;
    } cases[] = {{"#ff8000", 0xff8000, 255},
                 {"ff8000", 0xff8000, 255},
                 {"#12345", 0, 0},
                 {"#gg0000", 0, 0},
                 {"", 0, 0}};
    for (const auto &c : cases) {
        EXPECT_EQ(colour_parse_hex24(c.text), c.packed) << c.text;
        EXPECT_EQ(colour_parse_hex_triplet(c.text).r, c.r) << c.text;
    }
    EXPECT_EQ(colour_parse_hex24("0xff8000"), 0xff8000u);
    // 0.5 has to become 0x80; 127.5 cut off would give 0x7f.
    EXPECT_EQ(colour_rgb_to_hex24(1, 0.5, 0), 0xff8000u);
}

TEST(Colour, LightAddsUp)
{
    XyYColour red = {0.64f, 0.33f, 21}, green = {0.30f, 0.60f, 71}, none = {0.2f, 0, 5};
    // Y / y has no value for a y of 0, so this light is left out, its Y too.
    XyYColour one = colour_mix_xyY(std::vector{red, none});
    EXPECT_NEAR(one.x, 0.64, 1e-6);
    EXPECT_EQ(one.Y, 21);
    // Colours mix with weights of Y / y: 21 / 0.33 = 63.64 and 71 / 0.60 = 118.33, together
    // 181.97. The mixed y is then 92 / 181.97 = 0.50558.
    XyYColour yellow = colour_mix_xyY(red, green);
    EXPECT_NEAR(yellow.x, 0.41890, 1e-5);
    EXPECT_NEAR(yellow.y, 0.50558, 1e-5);
    EXPECT_EQ(colour_xyY_text({0.3127f, 0.329f, 1}), "x0.3127, y0.3290, Y1.00");
}

TEST(Colour, TemperatureGoesBothWays)
{
    CctColour d65 = colour_xyY_to_cct({0.3127f, 0.3290f, 0.5f});
    EXPECT_NEAR(d65.cct, 0.7437, 1e-4);
    EXPECT_NEAR(d65.tint, 0.5317, 1e-4);
    EXPECT_EQ(d65.level, 0.5f);
    for (float cct = 0.1f; cct < 0.8f; cct += 0.1f)
        for (float tint : {0.3f, 0.5f, 0.7f}) {
            CctColour back = colour_xyY_to_cct(colour_cct_to_xyY({cct, tint, 1}));
            EXPECT_NEAR(back.cct, cct, 0.01) << cct << " " << tint;
            EXPECT_NEAR(back.tint, tint, 0.01) << cct << " " << tint;
        }

    EXPECT_EQ(colour_xyY_to_cct({0.7f, 0.3f, 1}).level, 0); // far from the locus
    XyYColour infinite = colour_cct_to_xyY({1, 0.9f, 1});
    EXPECT_NEAR(infinite.x, 0.24039, 1e-5);
    EXPECT_NEAR(infinite.y, 0.23512, 1e-5);
}

TEST(Colour, OnlyRealLightIsVisible)
{
    EXPECT_TRUE(colour_xy_visible({0.3127f, 0.3290f, 1}));
    EXPECT_TRUE(colour_xy_visible({0.70f, 0.29f, 1})); // deep red
    EXPECT_TRUE(colour_xy_visible({0.17f, 0.03f, 1})); // deep blue
    // In turn: beyond the red end, below the blue end, x + y over 1, below the purple line, and
    // not a number, for which no range check holds.
    for (XyYColour c :
         {XyYColour{0.8f, 0.2f, 1}, {0.1f, 0, 1}, {0.5f, 0.6f, 1}, {0.5f, 0.1f, 1}, {NAN, 0.3f, 1}})
        EXPECT_FALSE(colour_xy_visible(c)) << c.x << " " << c.y;
}
