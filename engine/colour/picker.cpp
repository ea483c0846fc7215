/*
 * Converts, edits and compares picker colours, whose three numbers mean different things depending
 * on their kind. Conversions between kinds go through xyY, and RGB and HSI also need the RGB space
 * of the call. An edit brings the colour to the kind its control works in, changes one component,
 * clamps and returns the xyY; a table tells which kind and component belong to each control.
 * Deltas are made in one kind and added later by fractions, with hues taken the short way round.
 * No state is kept between calls.
 */
#include "engine/colour/picker.h"

#include <algorithm>
#include <cmath>

namespace
{

// Kelvin, distance from the Planckian locus, and x or y. The Δuv limit keeps its position between
// 0.01 and 0.99.
constexpr float COOLEST = 1000, HOTTEST = 20000, LARGEST_DUV = 0.049f, LARGEST_XY = 0.85f;

// Ties a control to the kind in which it can be edited and to the component that holds it there.
struct ParameterInfo {
    const char *name;
    int kind;
    float PickerColour::*component;
    const char *text; // with the number as %1
    float scale;      // from the value to the number shown
    int decimals, width;
};

// Indexed by PickerParameter, so the rows must keep the order of that enum. Brightness is listed
// under xyY, but HSI and CCT hold the level in the same component c.
constexpr ParameterInfo PARAMETERS[PICKER_PARAMETER_COUNT] = {
    {"Hue", PICKER_HSI, &PickerColour::a, "%1°", 1, 0, 3},
    {"Saturation", PICKER_HSI, &PickerColour::b, "%1%", 100, 0, 3},
    {"Red", PICKER_RGB, &PickerColour::a, "%1%", 100, 0, 3},
    {"Green", PICKER_RGB, &PickerColour::b, "%1%", 100, 0, 3},
    {"Blue", PICKER_RGB, &PickerColour::c, "%1%", 100, 0, 3},
    {"X", PICKER_XYY, &PickerColour::a, "%1", 1, 4, 5},
    {"Y", PICKER_XYY, &PickerColour::b, "%1", 1, 4, 5},
    {"Brightness", PICKER_XYY, &PickerColour::c, "%1%", 100, 0, 3},
    {"Temperature", PICKER_CCT, &PickerColour::a, "%1K", 1, 0, 5},
    {"Δuv", PICKER_CCT, &PickerColour::b, "%1", 1, 3, 5},
};

// Null for an unknown parameter; callers must check before they use it.
const ParameterInfo *infoOf(int parameter)
{
    return parameter >= 0 && parameter < PICKER_PARAMETER_COUNT ? &PARAMETERS[parameter] : nullptr;
}

// By whole turns to within half a turn of the reference.
float unwrapHue(float hue, float reference)
{
    // 350 with reference 10: floor(520 / 360) = 1, so the result is -10. A difference of exactly
    // 180 becomes -180.
    return hue - 360 * std::floor((hue - reference + 180) / 360);
}

bool within(float value, float low, float high)
{
    return value >= low && value <= high;
}

void limit(float &value, float low, float high)
{
    value = std::clamp(value, low, high);
}

PickerColour fromXyY(XyYColour colour, int kind, const RgbSpacePtr &space)
{
    // Except for RGB, c takes Y unchanged, so the level survives a change between HSI, xyY and
    // CCT.
    switch (kind) {
    case PICKER_RGB: {
        RgbColour rgb = colour_xyY_to_rgb(colour, space);
        return {kind, rgb.r, rgb.g, rgb.b};
    }
    case PICKER_HSI: {
        HsiColour hsi = colour_xyY_to_hsi(colour, space);
        return {kind, hsi.hue, hsi.saturation, colour.Y};
    }
    case PICKER_XYY:
        return {kind, colour.x, colour.y, colour.Y};
    default: {
        CctColour cct = colour_xyY_to_cct(colour);
        // The colour functions give temperature and tint as positions: 0.5 becomes 3333 K, a tint
        // of 0.6 becomes Δuv 0.01. Nothing is clamped here, so the kelvin can lie outside the
        // picker's range.
        return {kind, float(1e6 / ((1.0 - cct.cct) * 600)), (cct.tint - 0.5f) / 10, colour.Y};
    }
    }
}

// Adds to the parameter's component, or replaces it.
XyYColour changeParameter(PickerColour &colour, int parameter, const RgbSpacePtr &space, float value,
                          bool add)
{
    // An RGB colour has blue in c, so brightness first moves it to xyY; other kinds keep their
    // form. An unknown parameter changes no component, but the colour still becomes xyY and is
    // clamped.
    const ParameterInfo *info = infoOf(parameter);
    if (!info || (parameter == PICKER_BRIGHTNESS && colour.kind == PICKER_RGB))
        picker_colour_to_kind(colour, PICKER_XYY, space);
    else if (parameter != PICKER_BRIGHTNESS)
        picker_colour_to_kind(colour, info->kind, space);
    if (info)
        colour.*info->component = add ? colour.*info->component + value : value;
    picker_colour_clamp(colour);
    return picker_colour_xyY(colour, space);
}

} // namespace

XyYColour picker_colour_xyY(const PickerColour &colour, const RgbSpacePtr &space)
{
    switch (colour.kind) {
    case PICKER_RGB:
        return colour_rgb_to_xyY({colour.a, colour.b, colour.c}, space);
    case PICKER_HSI:
        return colour_hsi_to_xyY({colour.a, colour.b, colour.c}, space);
    case PICKER_XYY:
        return {colour.a, colour.b, colour.c};
    case PICKER_CCT:
        // Back from kelvin and Δuv to positions, the inverse of what fromXyY does: 3200 K becomes
        // 1 - 312.5 / 600 = 0.479.
        return colour_cct_to_xyY({picker_position_from_value(PICKER_TEMPERATURE, colour.a),
                                  picker_position_from_value(PICKER_DUV, colour.b), colour.c});
    default:
        return {0, 0, 1};
    }
}

void picker_colour_convert(PickerColour &colour, int kind, const RgbSpacePtr &space)
{
    // Any other kind, such as PICKER_NONE, only relabels the colour; its numbers stay.
    if (kind >= PICKER_RGB && kind <= PICKER_CCT)
        colour = fromXyY(picker_colour_xyY(colour, space), kind, space);
    else
        colour.kind = kind;
}

void picker_colour_to_kind(PickerColour &colour, int kind, const RgbSpacePtr &space)
{
    // Skipping the trip through xyY keeps the numbers exactly as they were set.
    if (colour.kind != kind)
        picker_colour_convert(colour, kind, space);
}

XyYColour picker_colour_assign(PickerColour &target, const PickerColour &source, const RgbSpacePtr &space)
{
    target = source;
    return picker_colour_xyY(target, space);
}

bool picker_colour_change_space(PickerColour &colour, const RgbSpacePtr &from, const RgbSpacePtr &to)
{
    // The numbers of xyY and CCT don't depend on an RGB space.
    if (from == to || (colour.kind != PICKER_RGB && colour.kind != PICKER_HSI))
        return false;
    XyYColour xyY = picker_colour_xyY(colour, from);
    // Without a target space the colour can't stay RGB or HSI, so it becomes xyY.
    colour = fromXyY(xyY, to ? colour.kind : int32_t(PICKER_XYY), to);
    return true;
}

void picker_colour_clamp(PickerColour &colour)
{
    // Hue is left alone, as it may run past a full turn after unwrapping or adding. The level is
    // limited for RGB and HSI only in the sense of their b and c; xyY and CCT keep theirs.
    switch (colour.kind) {
    case PICKER_RGB:
        limit(colour.a, 0, 1);
        [[fallthrough]];
    case PICKER_HSI:
        limit(colour.b, 0, 1);
        limit(colour.c, 0, 1);
        break;
    case PICKER_XYY:
        limit(colour.a, 0, LARGEST_XY);
        limit(colour.b, 0, LARGEST_XY);
        break;
    case PICKER_CCT:
        limit(colour.a, COOLEST, HOTTEST);
        limit(colour.b, -LARGEST_DUV, LARGEST_DUV);
        break;
    }
}

bool picker_colour_valid(const PickerColour &colour)
{
    // Any hue passes. NaN in a tested component fails, since its comparisons are false.
    switch (colour.kind) {
    case PICKER_RGB:
    case PICKER_XYY:
        return within(colour.a, 0, 1) && within(colour.b, 0, 1) && within(colour.c, 0, 1);
    case PICKER_HSI:
        return within(colour.b, 0, 1) && within(colour.c, 0, 1);
    case PICKER_CCT:
        return within(colour.a, COOLEST, HOTTEST) && within(colour.b, -LARGEST_DUV, LARGEST_DUV) &&
               within(colour.c, 0, 1);
    default:
        return false;
    }
}

PickerColour picker_colour_lerp(const PickerColour &a, const PickerColour &b, float t)
{
    // Both colours must be of one kind; only a's is looked at. Hues should be unwrapped first:
    // from 350 to 10 the middle is 180, but to the unwrapped 370 it is 360.
    return {a.kind, a.a + (b.a - a.a) * t, a.b + (b.b - a.b) * t, a.c + (b.c - a.c) * t};
}

PickerColour picker_colour_unwrap_hue(PickerColour colour, const PickerColour &reference)
{
    if (colour.kind == PICKER_HSI && reference.kind == PICKER_HSI)
        colour.a = unwrapHue(colour.a, reference.a);
    return colour;
}

XyYColour picker_set_parameter(PickerColour &colour, int parameter, const RgbSpacePtr &space, float value)
{
    return changeParameter(colour, parameter, space, value, false);
}

XyYColour picker_set_parameter_from_position(PickerColour &colour, int parameter, const RgbSpacePtr &space,
                                             float position)
{
    return changeParameter(colour, parameter, space, picker_value_from_position(parameter, position), false);
}

XyYColour picker_adjust_parameter(PickerColour &colour, int parameter, const RgbSpacePtr &space, float delta)
{
    // The delta is in the parameter's own unit: degrees, kelvin, or 0.1 for ten percent.
    return changeParameter(colour, parameter, space, delta, true);
}

float picker_parameter_value(const PickerColour &colour, int parameter, const RgbSpacePtr &space)
{
    const ParameterInfo *info = infoOf(parameter);
    if (!info)
        return -1;
    // Read directly where the component already holds the value; otherwise a converted copy is
    // read and the colour keeps its kind.
    if (colour.kind == info->kind || (parameter == PICKER_BRIGHTNESS && colour.kind != PICKER_RGB))
        return colour.*info->component;
    return fromXyY(picker_colour_xyY(colour, space), info->kind, space).*info->component;
}

float picker_position_from_xyY(int parameter, XyYColour colour, const RgbSpacePtr &space)
{
    const ParameterInfo *info = infoOf(parameter);
    if (!info)
        return -1;
    // Temperature and Δuv already come as positions, so they skip the way through kelvin.
    if (parameter == PICKER_TEMPERATURE)
        return colour_xyY_to_cct(colour).cct;
    if (parameter == PICKER_DUV)
        return colour_xyY_to_cct(colour).tint;
    float value = fromXyY(colour, info->kind, space).*info->component;
    return parameter == PICKER_HUE ? picker_position_from_value(PICKER_HUE, value) : value;
}

float picker_value_from_position(int parameter, float position)
{
    switch (parameter) {
    case PICKER_TEMPERATURE: {
        // From 1 on the formula would divide by zero or turn negative. Positions are linear in 1e6
        // / kelvin: 0 is 1667 K, and 20000 K is reached at about 0.917.
        if (position >= 1)
            return HOTTEST;
        return std::clamp(float(1e6 / ((1.0 - position) * 600)), COOLEST, HOTTEST);
    }
    case PICKER_DUV:
        return std::clamp((position - 0.5f) / 10, -LARGEST_DUV, LARGEST_DUV);
    case PICKER_HUE:
        return position * 360;
    default:
        return std::clamp(position, 0.0f, 1.0f);
    }
}

float picker_position_from_value(int parameter, float value)
{
    switch (parameter) {
    case PICKER_TEMPERATURE:
        return float(1 - (1e6 / value) / 600);
    case PICKER_DUV:
        return value * 10 + 0.5f;
    case PICKER_HUE: {
        // Wraps into 0 up to but not including 1: -90 gives 0.75. A tiny negative hue can round up
        // to exactly 1, which the last step turns into 0.
        float turns = value / 360;
        turns -= std::floor(turns);
        return turns < 1 ? turns : 0;
    }
    default:
        return value;
    }
}

QString picker_parameter_name(int parameter)
{
    const ParameterInfo *info = infoOf(parameter);
    return info ? QString::fromUtf8(info->name) : QString();
}

QString picker_value_text(int parameter, float value)
{
    const ParameterInfo *info = infoOf(parameter);
    if (!info)
        return {};
    // Also catches infinity and NaN, which a conversion may yield.
    if (parameter == PICKER_TEMPERATURE && !within(value, COOLEST, HOTTEST))
        return QString::fromUtf8("∞K");
    return QString::fromUtf8(info->text).arg(double(value * info->scale), info->width, 'f', info->decimals);
}

PickerColour picker_parameter_delta(const PickerColour &colour, int parameter, float value)
{
    const ParameterInfo *info = infoOf(parameter);
    if (!info)
        return {PICKER_NONE, 0, 0, 0};
    // Brightness gets no kind, so that picker_colour_add_fraction can add it to c in any form that
    // holds the level there.
    PickerColour delta = {parameter == PICKER_BRIGHTNESS ? int32_t(PICKER_NONE) : info->kind, 0, 0, 0};
    // Read without conversion, so the colour must already have the parameter's kind, or for
    // brightness a level in c.
    float now = colour.*info->component;
    delta.*info->component = (parameter == PICKER_HUE ? unwrapHue(value, now) : value) - now;
    return delta;
}

PickerColour picker_colour_delta(const PickerColour &from, const PickerColour &to, const RgbSpacePtr &space)
{
    PickerColour start = from;
    if (to.kind != PICKER_NONE)
        picker_colour_to_kind(start, to.kind, space);
    // The short way round: from hue 350 to 10 the end becomes 370 and the delta +20.
    PickerColour end = picker_colour_unwrap_hue(to, start);
    return {to.kind, end.a - start.a, end.b - start.b, end.c - start.c};
}

XyYColour picker_colour_add_fraction(PickerColour &colour, const PickerColour &delta,
                                     const RgbSpacePtr &space, float fraction)
{
    // The delta's numbers only make sense in its own kind. One without a kind must not meet RGB,
    // where c is blue.
    if (delta.kind != PICKER_NONE)
        picker_colour_to_kind(colour, delta.kind, space);
    else if (colour.kind == PICKER_RGB)
        picker_colour_to_kind(colour, PICKER_XYY, space);
    // Adds to the colour as it is now, so calls accumulate: 0.25 and then 0.5 gives 0.75 of the
    // delta. A fade that passes total fractions must start from the original colour each time.
    colour.a += fraction * delta.a;
    colour.b += fraction * delta.b;
    colour.c += fraction * delta.c;
    picker_colour_clamp(colour);
    return picker_colour_xyY(colour, space);
}
