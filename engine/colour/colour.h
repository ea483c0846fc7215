#pragma once
// Colour values and the conversions that need no RGB space. Everything here is pure and may run on any
// thread.

#include <cstdint>
#include <span>

#include <QColor>
#include <QString>

// CIE 1931 chromaticity.
struct XyPair {
    float x = 0, y = 0;
};

// A chromaticity with a level of 0 to 1. The level of a colour that comes from RGB is its largest component,
// not its luminance. An emitter uses the same record, with its relative output at full as Y.
struct XyYColour {
    float x = 0, y = 0, Y = 0;
};

// Linear, nominally 0 to 1; outside of that the colour lies outside the RGB space.
struct RgbColour {
    float r = 0, g = 0, b = 0;
};

// The console's form of HSV: hue in degrees, intensity as the value.
struct HsiColour {
    float hue = 0, saturation = 0, intensity = 0;
};

// A colour near the Planckian locus in the terms of two sliders.
struct CctColour {
    float cct = 0;  // 1 - mired / 600: 0 at 1667 K, 1 at infinity
    float tint = 0; // 0.5 on the locus, 0 and 1 at a Duv of -0.05 and 0.05, greener upwards
    float level = 0;
};

// A temperature's place on the Planckian locus in CIE 1960 coordinates, and the way that leads off it.
struct PlanckPoint {
    double u = 0, v = 0, normalU = 0, normalV = 0;
};

// Hue as a fraction of a turn.
struct HslColour {
    float hue = 0, saturation = 0, lightness = 0;
};

struct Rgb8 {
    uint16_t r = 0, g = 0, b = 0;
};

struct RgbDouble {
    double r = 0, g = 0, b = 0;
};

// Hue in degrees.
struct HsvDouble {
    double hue = 0, saturation = 0, value = 0;
};

HslColour colour_rgb8_to_hsl(uint16_t r, uint16_t g, uint16_t b);
Rgb8 colour_hsl_to_rgb8(float hue, float saturation, float lightness);
HsvDouble colour_rgb_to_hsv(double r, double g, double b);
RgbDouble colour_hsv_to_rgb(double hue, double saturation, double value);
RgbColour colour_hsi_to_rgb(HsiColour hsi);
HsiColour colour_rgb_to_hsi(RgbColour rgb);
// Negative components go, hue and intensity stay.
RgbColour colour_rgb_into_gamut(RgbColour rgb);
// Shifts and scales the three into 0 to 1.
RgbColour colour_rgb_normalise(float p, float q, float r);

// 0xRRGGBB. The components have to be in 0 to 1.
uint32_t colour_rgb_to_hex24(double r, double g, double b);
RgbDouble colour_parse_hex_triplet(const char *text); // "#ff8000" gives 255, 128, 0
uint32_t colour_parse_hex24(const char *text);        // "#ff8000", "0xff8000" or "ff8000"

// Black or white, whichever can be read on the background.
QColor colour_text_contrast(const QColor &background);

XyYColour colour_value_set(XyPair xy, float level);
XyYColour colour_mix_xyY(std::span<const XyYColour> colours);
XyYColour colour_mix_xyY(XyYColour a, XyYColour b);
XyYColour colour_scale_level(XyYColour colour, double factor);
XyYColour colour_lerp(XyYColour a, XyYColour b, double t);
float colour_distance(XyYColour a, XyYColour b);
QString colour_xyY_text(XyYColour colour);

// Whether any light can have this chromaticity.
bool colour_xy_visible(XyYColour colour);

XyPair colour_planck_xy(float kelvin);
CctColour colour_xyY_to_cct(XyYColour colour); // all zero when the colour is too far from the locus
XyYColour colour_cct_to_xyY(CctColour colour);
// colour_cct_to_xyY in two steps, for callers who need one temperature often.
PlanckPoint colour_planck_point(float cct);
XyYColour colour_beside_planck(const PlanckPoint &point, float tint, float level);
