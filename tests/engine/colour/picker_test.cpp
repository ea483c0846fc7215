/*
 * Checks the arithmetic behind the colour picker. A colour is a kind plus three numbers whose
 * meaning depends on that kind, and the picker's functions rewrite it in place, changing the kind
 * when the edited parameter needs another. The tests set and adjust parameters, convert through
 * the kinds, and take differences and add them back. Slider positions, texts and changes of RGB
 * space come last.
 */
#include "engine/colour/picker.h"

#include <gtest/gtest.h>

TEST(Picker, SettingAParameterTakesTheColourToItsKind)
{
    PickerColour colour = {PICKER_RGB, 1, 0, 0};
    // Red has no hue field as RGB, so the colour becomes HSI first, and a then holds the hue in
    // degrees.
    picker_set_parameter(colour, PICKER_HUE, nullptr, 30);
    EXPECT_EQ(colour.kind, PICKER_HSI);
    EXPECT_EQ(colour.a, 30);
    // Hue 30 lies halfway between red at 0 and yellow at 60, so its RGB form has green at 0.5.
    // Setting red must leave that green alone.
    picker_set_parameter(colour, PICKER_RED, nullptr, 0.5f);
    EXPECT_EQ(colour.kind, PICKER_RGB);
    EXPECT_NEAR(colour.b, 0.5, 1e-4);
    // A temperature above the range is stored as the upper limit, so 25000 becomes 20000.
    picker_set_parameter(colour, PICKER_TEMPERATURE, nullptr, 25000);
    EXPECT_EQ(colour.kind, PICKER_CCT);
    EXPECT_EQ(colour.a, 20000);
    picker_set_parameter(colour, 17, nullptr, 3);
    EXPECT_EQ(colour.kind, PICKER_XYY);
}

TEST(Picker, BrightnessLeavesTheColourItsForm)
{
    PickerColour rgb = {PICKER_RGB, 1, 0, 0}, hsi = {PICKER_HSI, 40, 1, 1};
    // Brightness is that of the strongest component, so full red reads 1 and not its share of
    // white's luminance.
    EXPECT_EQ(picker_parameter_value(rgb, PICKER_BRIGHTNESS, nullptr), 1);
    XyYColour xyY = picker_set_parameter(rgb, PICKER_BRIGHTNESS, nullptr, 0.5f);
    EXPECT_EQ(rgb.kind, PICKER_XYY); // RGB has no level of its own
    EXPECT_NEAR(xyY.x, 0.64, 1e-5);
    EXPECT_EQ(xyY.Y, 0.5f);
    picker_adjust_parameter(hsi, PICKER_BRIGHTNESS, nullptr, -0.25f);
    EXPECT_EQ(hsi.kind, PICKER_HSI);
    EXPECT_EQ(hsi.c, 0.75f);
}

TEST(Picker, ColoursSurviveEveryKind)
{
    PickerColour colour = {PICKER_RGB, 1, 0.8f, 0.7f};
    for (int kind : {PICKER_HSI, PICKER_XYY, PICKER_CCT, PICKER_XYY, PICKER_RGB})
        picker_colour_convert(colour, kind, nullptr);
    EXPECT_NEAR(colour.a, 1, 0.01);
    EXPECT_NEAR(colour.b, 0.8, 0.01);
    EXPECT_NEAR(colour.c, 0.7, 0.01);
}

TEST(Picker, HueTakesTheShorterWay)
{
    PickerColour from = {PICKER_HSI, 350, 1, 1}, to = {PICKER_HSI, 10, 1, 1};
    // From 350 to 10 is 20 forwards across the wrap, not 340 backwards.
    PickerColour delta = picker_colour_delta(from, to, nullptr);
    EXPECT_EQ(delta.a, 20);
    EXPECT_EQ(picker_parameter_delta(from, PICKER_HUE, 10).a, 20);
    picker_colour_add_fraction(from, delta, nullptr, 0.5f);
    // 350 plus half of 20 stays 360 and isn't wrapped to 0.
    EXPECT_EQ(from.a, 360);
    // 540 less one turn is 180 and less two turns is -180. Both are equally near to 0, and the tie
    // goes to the negative one.
    EXPECT_EQ(picker_colour_unwrap_hue({PICKER_HSI, 540, 1, 1}, {PICKER_HSI, 0, 1, 1}).a, -180);
}

TEST(Picker, ADeltaOfNoKindAppliesToAnyColour)
{
    // The third argument is the value to reach, so the delta is 0.5 - 0.25 = 0.25. Added to the
    // red's brightness of 0.5 it gives 0.75.
    PickerColour delta = picker_parameter_delta({PICKER_HSI, 10, 1, 0.25f}, PICKER_BRIGHTNESS, 0.5f);
    EXPECT_EQ(delta.kind, PICKER_NONE);
    PickerColour rgb = {PICKER_RGB, 0.5f, 0, 0};
    XyYColour brighter = picker_colour_add_fraction(rgb, delta, nullptr, 1);
    EXPECT_EQ(brighter.Y, 0.75f);
    EXPECT_NEAR(brighter.x, 0.64, 1e-5);
}

TEST(Picker, SlidersAndTexts)
{
    const struct {
        int parameter;
        float position, value;
        const char *text;
    } cases[] = {
        {PICKER_HUE, 0.25f, 90, " 90°"},          {PICKER_SATURATION, 0.5f, 0.5f, " 50%"},
        {PICKER_X, 0.3127f, 0.3127f, "0.3127"},   {PICKER_TEMPERATURE, 0, 1666.667f, " 1667K"},
        {PICKER_TEMPERATURE, 1, 20000, "20000K"}, {PICKER_DUV, 0.6f, 0.01f, "0.010"},
    };
    for (const auto &c : cases) {
        float value = picker_value_from_position(c.parameter, c.position);
        EXPECT_NEAR(value, c.value, 1e-3) << c.parameter;
        // The text is made from the computed value, so 1666.667 also has to round to 1667. Whole
        // numbers are padded on the left to a fixed width.
        EXPECT_EQ(picker_value_text(c.parameter, value), QString::fromUtf8(c.text));
    }
    // Anything above the slider's top of 20000 is shown as infinite.
    EXPECT_EQ(picker_value_text(PICKER_TEMPERATURE, 25000), QString::fromUtf8("∞K"));
    // -90 is the same hue as 270, which is 0.75 of a turn.
    EXPECT_FLOAT_EQ(picker_position_from_value(PICKER_HUE, -90), 0.75f);
    EXPECT_EQ(picker_parameter_name(PICKER_DUV), QString::fromUtf8("Δuv"));
    EXPECT_EQ(picker_parameter_name(10), "");
}

TEST(Picker, ChangingTheSpaceKeepsTheLight)
{
    PickerColour colour = {PICKER_RGB, 1, 0, 0};
    RgbSpacePtr srgb = rgbspace_default(), wide = rgbspace_for_type(RGBSPACE_BT2020);
    XyYColour before = picker_colour_xyY(colour, srgb);
    EXPECT_FALSE(picker_colour_change_space(colour, srgb, srgb));
    EXPECT_TRUE(picker_colour_change_space(colour, srgb, wide));
    // The red of sRGB lies inside the wider space, so describing the same light there takes some
    // green.
    EXPECT_GT(colour.b, 0);
    EXPECT_NEAR(picker_colour_xyY(colour, wide).x, before.x, 1e-5);
    // Without a space RGB numbers mean nothing, so the colour falls back to xyY. As that depends
    // on no space, the next change has nothing to do.
    EXPECT_TRUE(picker_colour_change_space(colour, wide, nullptr));
    EXPECT_EQ(colour.kind, PICKER_XYY);
    EXPECT_FALSE(picker_colour_change_space(colour, srgb, wide));
}
