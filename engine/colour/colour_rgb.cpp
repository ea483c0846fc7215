// RGB to and from HSL, HSV, HSI and hexadecimal texts.

#include "engine/colour/colour.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>

namespace
{

constexpr float THIRD = 0.3333333f, TWO_THIRDS = 0.6666666f;

// Into 0 to 360; not a number stays so.
double wrapDegrees(double hue)
{
    hue = std::fmod(hue, 360.0);
    if (hue < 0)
        hue += 360;
    // A tiny negative hue becomes exactly 360 when 360 is added, so it is taken to 0 here.
    return hue >= 360 ? 0 : hue;
}

// One channel at t of a turn: it climbs from p to q in the first sixth, stays at q until a half,
// falls back to p by two thirds and rests there. With p 0 and q 1, a t of 1/12 gives 0.5. One wrap
// each way is enough for a hue of 0 to 1 shifted by a third.
float hslChannel(float p, float q, float t)
{
    if (t < 0)
        t += 1;
    if (t > 1)
        t -= 1;
    if (6 * t < 1)
        return p + (q - p) * 6 * t;
    if (2 * t < 1)
        return q;
    if (3 * t < 2)
        return p + (q - p) * (TWO_THIRDS - t) * 6;
    return p;
}

// False when the characters don't start with a number that isn't negative.
bool parseHex(const std::string &digits, long &value)
{
    char *end = nullptr;
    value = std::strtol(digits.c_str(), &end, 16);
    // The end stays at the start when no digit was read. Parsing stops at the first other
    // character, so "1g" passes as 1.
    return end != digits.c_str() && value >= 0;
}

} // namespace

HslColour colour_rgb8_to_hsl(uint16_t r8, uint16_t g8, uint16_t b8)
{
    float r = r8 / 255.0f, g = g8 / 255.0f, b = b8 / 255.0f;
    float max = std::max({r, g, b}), min = std::min({r, g, b}), d = max - min;
    float lightness = (max + min) / 2;
    if (d == 0)
        return {0, 0, lightness};

    float saturation = lightness < 0.5f ? d / (max + min) : d / (2 - max - min);
    // Gives 1/2 for the largest channel and 2/3 for the smallest, so the difference of two shares
    // is at most a sixth of a turn either way.
    auto share = [&](float channel) { return ((max - channel) / 6 + d / 2) / d; };
    float hue;
    if (r == max)
        hue = share(b) - share(g);
    else if (g == max)
        hue = THIRD + share(r) - share(b);
    else
        hue = TWO_THIRDS + share(g) - share(r);
    // Magenta, 255, 0, 255, has 1/2 - 2/3 = -1/6 here and ends at 5/6.
    if (hue < 0)
        hue += 1;
    if (hue > 1)
        hue -= 1;
    return {hue, saturation, lightness};
}

Rgb8 colour_hsl_to_rgb8(float hue, float saturation, float lightness)
{
    // Cuts instead of rounding: 0.5 gives 127.
    auto byte = [](float v) { return uint16_t(int(v * 255)); };
    if (saturation == 0)
        return {byte(lightness), byte(lightness), byte(lightness)};
    // q is the largest component and p the smallest, with the lightness halfway between. Lightness
    // 0.25 at full saturation gives 0.5 and 0.
    float q =
        lightness < 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    float p = 2 * lightness - q;
    return {byte(hslChannel(p, q, hue + THIRD)), byte(hslChannel(p, q, hue)),
            byte(hslChannel(p, q, hue - THIRD))};
}

HsvDouble colour_rgb_to_hsv(double r, double g, double b)
{
    double max = std::max({r, g, b}), min = std::min({r, g, b}), d = max - min;
    double hue = 0;
    // qFuzzyCompare compares relative to the smaller number and is of no use near 0, hence the
    // added 1. Greys keep a hue of 0 and never divide by d.
    if (!qFuzzyCompare(1 + max, 1 + min)) {
        if (r == max)
            hue = (g - b) / d + (g < b ? 6 : 0);
        else if (g == max)
            hue = (b - r) / d + 2;
        else
            hue = (r - g) / d + 4;
        hue *= 60;
        if (hue >= 360)
            hue -= 360;
    }
    return {hue, max == 0 ? 0 : d / max, max};
}

RgbDouble colour_hsv_to_rgb(double hue, double s, double v)
{
    double sixth = wrapDegrees(hue) / 60;
    // Converting a NaN to int is undefined, so such a hue gives black before the sector is taken.
    if (std::isnan(sixth))
        return {};
    int sector = int(sixth);
    double f = sixth - sector;
    // p is the lowest component, q the falling and t the rising one. Hue 90 at full saturation and
    // value is sector 1 with f at 0.5, giving 0.5, 1, 0.
    double p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
    switch (sector) {
    case 0:
        return {v, t, p};
    case 1:
        return {q, v, p};
    case 2:
        return {p, v, t};
    case 3:
        return {p, q, v};
    case 4:
        return {t, p, v};
    default:
        return {v, p, q};
    }
}

RgbColour colour_hsi_to_rgb(HsiColour hsi)
{
    float sixth = float(wrapDegrees(hsi.hue)) / 60;
    float k = hsi.saturation * hsi.intensity;
    // The middle component above the lowest: 0 at even sixths, k at odd ones. Hue 30 gives half of
    // k.
    float w = k * (1 - std::fabs(std::fmod(sixth, 2.0f) - 1));
    float m = hsi.intensity - k;
    if (sixth <= 1)
        return {k + m, w + m, m};
    if (sixth <= 2)
        return {w + m, k + m, m};
    if (sixth <= 3)
        return {m, k + m, w + m};
    if (sixth <= 4)
        return {m, w + m, k + m};
    if (sixth <= 5)
        return {w + m, m, k + m};
    return {k + m, m, w + m};
}

HsiColour colour_rgb_to_hsi(RgbColour rgb)
{
    float max = std::max({rgb.r, rgb.g, rgb.b}), min = std::min({rgb.r, rgb.g, rgb.b}), d = max - min;
    float hue = 0;
    if (!qFuzzyCompare(max, min)) {
        if (qFuzzyCompare(max, rgb.r))
            hue = 60 * (rgb.g - rgb.b) / d;
        else if (qFuzzyCompare(max, rgb.g))
            hue = 60 * (rgb.b - rgb.r) / d + 120;
        else
            hue = 60 * (rgb.r - rgb.g) / d + 240;
        if (hue < 0)
            hue += 360;
    }
    // With a negative smallest component the saturation exceeds 1, which colour_rgb_into_gamut
    // relies on.
    return {hue, max == 0 ? 0 : d / max, max};
}

RgbColour colour_rgb_into_gamut(RgbColour rgb)
{
    auto inside = [](float v) { return v >= 0 && v <= 1; };
    if (inside(rgb.r) && inside(rgb.g) && inside(rgb.b))
        return rgb;
    HsiColour hsi = colour_rgb_to_hsi(rgb);
    // Limiting the saturation lifts the lowest component to 0: 1, -0.2, 0 has hue 350 and
    // saturation 1.2, and comes back as 1, 0, 0.167. Intensity isn't limited, so a component above
    // 1 remains.
    hsi.saturation = std::min(hsi.saturation, 1.0f);
    return colour_hsi_to_rgb(hsi);
}

RgbColour colour_rgb_normalise(float p, float q, float r)
{
    // Low is at most 0 and span at least 1, so values already in range pass unchanged. -0.5, 0.5,
    // 1.5 becomes 0, 0.5, 1.
    float low = std::min({0.0f, p, q, r});
    float span = std::max({1.0f, p, q, r}) - low;
    return {(p - low) / span, (q - low) / span, (r - low) / span};
}

uint32_t colour_rgb_to_hex24(double r, double g, double b)
{
    // Rounds, so 0.5 gives 128. A component above 1 would spill into the bits of its neighbour.
    auto byte = [](double v) { return uint32_t(std::lround(v * 255)); };
    return byte(r) << 16 | byte(g) << 8 | byte(b);
}

RgbDouble colour_parse_hex_triplet(const char *text)
{
    std::string digits = text[0] == '#' ? text + 1 : text;
    long r, g, b;
    // Short or unreadable texts give zeros, the same as black. Characters after the sixth are
    // ignored.
    if (digits.size() < 6 || !parseHex(digits.substr(0, 2), r) || !parseHex(digits.substr(2, 2), g) ||
        !parseHex(digits.substr(4, 2), b))
        return {};
    return {double(r), double(g), double(b)};
}

uint32_t colour_parse_hex24(const char *text)
{
    std::string digits = text;
    if (digits.starts_with("#"))
        digits.erase(0, 1);
    else if (digits.starts_with("0x"))
        digits.erase(0, 2);
    long value;
    return digits.size() >= 6 && parseHex(digits.substr(0, 6), value) ? uint32_t(value) : 0;
}

QColor colour_text_contrast(const QColor &background)
{
    // Perceived brightness, cut to whole numbers at every step.
    int r = background.red(), g = background.green(), b = background.blue();
    // Pure red gives 15671, whose root is cut to 125, so the text is white; pure green gives 211
    // and black text.
    int sum = int(0.241 * r * r);
    sum = int(0.691 * g * g + sum);
    sum = int(0.068 * b * b + sum);
    return int(std::sqrt(double(sum))) < 130 ? Qt::white : Qt::black;
}
