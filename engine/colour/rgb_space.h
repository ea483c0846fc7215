#pragma once
// RGB spaces: three primaries and a white point, and the colours that pass through them.

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include <QString>

#include "engine/colour/colour.h"

// A space is set up once and then only read, from any thread.
struct RgbSpace {
    // Y is the luminance that the primary gives at RGB 1.
    XyYColour red{0, 0, 1}, green{0, 0, 1}, blue{0, 0, 1};
    XyPair white;
    float xyzToRgb[9] = {}; // both matrices are stored column by column
    float rgbToXyz[9] = {};
};

using RgbSpacePtr = std::shared_ptr<const RgbSpace>;

enum RgbSpaceType : uint16_t {
    RGBSPACE_FIXTURE = 0, // the fixture's own primaries; the default space where there are none
    RGBSPACE_SRGB = 1,
    RGBSPACE_DISPLAY_P3 = 2,
    RGBSPACE_BT2020 = 3,
};

void rgbspace_setup(RgbSpace &space, XyPair red, XyPair green, XyPair blue, XyPair white);
// Keeps the luminance shares of the primaries; white is their mix.
void rgbspace_setup_from_primaries(RgbSpace &space, XyYColour red, XyYColour green, XyYColour blue);
void rgbspace_assign(RgbSpace &space, const RgbSpace &other);
void rgbspace_set_white(RgbSpace &space, XyPair white);
bool rgbspace_equal(const RgbSpace &a, const RgbSpace &b);

RgbSpacePtr rgbspace_default(); // sRGB
RgbSpacePtr rgbspace_wide();    // for stacking filters
RgbSpacePtr rgbspace_for_type(uint16_t type);
QString rgbspace_name(uint16_t type);

// A key for caches in memory: equal for equal coordinates to six digits.
uint64_t rgbspace_hash(XyPair red, XyPair green, XyPair blue, XyPair white);
// The hash of a text that these keys are made with (MurmurHash64A, one fixed seed).
uint64_t colour_text_hash(std::string_view text);

// A null space means the default space.
XyYColour colour_rgb_to_xyY(RgbColour rgb, const RgbSpacePtr &space);
RgbColour colour_xyY_to_rgb(XyYColour colour, const RgbSpacePtr &space);
XyYColour colour_rgb24_to_xyY(uint32_t packed, bool lowByteIsRed);
HsiColour colour_xyY_to_hsi(XyYColour colour, const RgbSpacePtr &space);
XyYColour colour_hsi_to_xyY(HsiColour hsi, const RgbSpacePtr &space);
// The colour of white light behind all these filters.
XyYColour colour_filter_stack(std::span<const XyYColour> filters);
XyYColour colour_clip_to_space(XyYColour colour, const RgbSpacePtr &space);
