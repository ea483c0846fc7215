#pragma once
// The model behind a colour picker: a colour that keeps the form in which it was set, and ten controls on it.

#include <QString>

#include "engine/colour/colour.h"
#include "engine/colour/rgb_space.h"

enum PickerKind : int32_t {
    PICKER_RGB = 0,  // red, green, blue in the RGB space of the call
    PICKER_HSI = 1,  // hue in degrees, saturation, intensity
    PICKER_XYY = 2,  // x, y, level
    PICKER_CCT = 3,  // kelvin, distance from the Planckian locus (positive toward green), level
    PICKER_NONE = 4, // no colour; in a delta: whatever kind the colour has
};

struct PickerColour {
    int32_t kind = PICKER_NONE;
    float a = 0, b = 0, c = 0;
};

enum PickerParameter : int {
    PICKER_HUE,
    PICKER_SATURATION,
    PICKER_RED,
    PICKER_GREEN,
    PICKER_BLUE,
    PICKER_X,
    PICKER_Y,
    PICKER_BRIGHTNESS, // the level of any kind
    PICKER_TEMPERATURE,
    PICKER_DUV,
    PICKER_PARAMETER_COUNT,
};

XyYColour picker_colour_xyY(const PickerColour &colour, const RgbSpacePtr &space);
void picker_colour_convert(PickerColour &colour, int kind, const RgbSpacePtr &space); // always through xyY
// Converts the colour only when it is of another kind.
void picker_colour_to_kind(PickerColour &colour, int kind, const RgbSpacePtr &space);
XyYColour picker_colour_assign(PickerColour &target, const PickerColour &source, const RgbSpacePtr &space);
// Expresses the same colour in another RGB space. True when the colour's numbers changed.
bool picker_colour_change_space(PickerColour &colour, const RgbSpacePtr &from, const RgbSpacePtr &to);
void picker_colour_clamp(PickerColour &colour);
bool picker_colour_valid(const PickerColour &colour);
PickerColour picker_colour_lerp(const PickerColour &a, const PickerColour &b, float t);
// Moves the hue by whole turns to within half a turn of the reference.
PickerColour picker_colour_unwrap_hue(PickerColour colour, const PickerColour &reference);

// These change the colour in place and return its xyY.
XyYColour picker_set_parameter(PickerColour &colour, int parameter, const RgbSpacePtr &space, float value);
XyYColour picker_set_parameter_from_position(PickerColour &colour, int parameter, const RgbSpacePtr &space,
                                             float position);
XyYColour picker_adjust_parameter(PickerColour &colour, int parameter, const RgbSpacePtr &space, float delta);

float picker_parameter_value(const PickerColour &colour, int parameter, const RgbSpacePtr &space);
float picker_position_from_xyY(int parameter, XyYColour colour, const RgbSpacePtr &space);
float picker_value_from_position(int parameter, float position);
float picker_position_from_value(int parameter, float value);
QString picker_parameter_name(int parameter);
QString picker_value_text(int parameter, float value);

// Differences between colours, for fades and fans.
PickerColour picker_parameter_delta(const PickerColour &colour, int parameter, float value);
PickerColour picker_colour_delta(const PickerColour &from, const PickerColour &to, const RgbSpacePtr &space);
XyYColour picker_colour_add_fraction(PickerColour &colour, const PickerColour &delta,
                                     const RgbSpacePtr &space, float fraction);
