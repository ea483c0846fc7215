// Colours as CIE chromaticity and level.

#include "engine/colour/colour.h"

#include <cmath>

namespace
{

// The spectrum locus from 830 to 390 nm, a vertex every 5 nm, with its red end held at an x of 0.7233. The
// line back to the start closes it.
constexpr int LOCUS_COUNT = 89;
constexpr XyPair LOCUS[LOCUS_COUNT] = {
    {0.71417, 0.28583}, {0.71453, 0.28547}, {0.7149, 0.2851},     {0.71526, 0.28474}, {0.71563, 0.28437},
    {0.71599, 0.28401}, {0.71636, 0.28364}, {0.71672, 0.28328},   {0.71709, 0.28291}, {0.71745, 0.28255},
    {0.71782, 0.28218}, {0.71818, 0.28182}, {0.71855, 0.28145},   {0.71891, 0.28109}, {0.71928, 0.28072},
    {0.71964, 0.28036}, {0.72001, 0.27999}, {0.72037, 0.27963},   {0.72074, 0.27926}, {0.7211, 0.2789},
    {0.72147, 0.27853}, {0.72183, 0.27817}, {0.7222, 0.2778},     {0.72256, 0.27744}, {0.72293, 0.27707},
    {0.72329, 0.27671}, {0.72329, 0.27671}, {0.72329, 0.27671},   {0.72329, 0.27671}, {0.72329, 0.27671},
    {0.72329, 0.27671}, {0.72329, 0.27671}, {0.72329, 0.27671},   {0.72329, 0.27671}, {0.72329, 0.27671},
    {0.72329, 0.27671}, {0.72329, 0.27671}, {0.72303, 0.27695},   {0.71903, 0.28093}, {0.71403, 0.28593},
    {0.70792, 0.29203}, {0.70061, 0.2993},  {0.6915, 0.30834},    {0.68008, 0.31975}, {0.66576, 0.33401},
    {0.64823, 0.35139}, {0.62704, 0.37249}, {0.60293, 0.3965},    {0.57515, 0.42423}, {0.54479, 0.45443},
    {0.51249, 0.48659}, {0.47877, 0.5202},  {0.44406, 0.55471},   {0.40874, 0.58961}, {0.3731, 0.62445},
    {0.33736, 0.65885}, {0.3016, 0.69231},  {0.26578, 0.72432},   {0.22962, 0.75433}, {0.19288, 0.78163},
    {0.15472, 0.80586}, {0.11416, 0.82621}, {0.093218, 0.840635}, {0.03885, 0.81202}, {0.01387, 0.75019},
    {0.00386, 0.65482}, {0.00817, 0.53842}, {0.02346, 0.4127},    {0.04539, 0.29498}, {0.06871, 0.20072},
    {0.09129, 0.1327},  {0.10959, 0.08684}, {0.12412, 0.0578},    {0.1355, 0.03988},  {0.14396, 0.0297},
    {0.15099, 0.02274}, {0.15664, 0.0177},  {0.1611, 0.01379},    {0.16441, 0.01086}, {0.1669, 0.00856},
    {0.16888, 0.0069},  {0.1703, 0.00579},  {0.17141, 0.0051},    {0.17209, 0.00483}, {0.17258, 0.0048},
    {0.17302, 0.00478}, {0.17334, 0.0048},  {0.17356, 0.00492},   {0.16638, 0.0183}};

} // namespace

XyYColour colour_value_set(XyPair xy, float level)
{
    return {xy.x, xy.y, level};
}

XyYColour colour_mix_xyY(std::span<const XyYColour> colours)
{
    // There is nothing to weigh, so an empty mix gets a fixed chromaticity and no level.
    if (colours.empty())
        return {5.0f / 14, 5.0f / 14, 0};
    double sumX = 0, sumY = 0, sum = 0;
    for (const XyYColour &c : colours) {
        // Y / y has no value here, so the colour is left out, its level included.
        if (c.y == 0)
            continue;
        // X + Y + Z of this colour. Light adds up in XYZ, so chromaticities are weighted by this
        // sum and not by level. Take 0.6, 0.3 and 0.2, 0.1, both at level 0.3: the parts are 1 and
        // 3, and the mix is 0.3, 0.15 at 0.6.
        double part = double(c.Y) / c.y;
        sumX += c.x * part;
        sumY += c.Y;
        sum += part;
    }
    // Happens when the levels are all 0, for example. Dividing would give NaN coordinates.
    if (sum == 0 || std::isnan(sum))
        return {0, 0, float(sumY)};
    return {float(sumX / sum), float(sumY / sum), float(sumY)};
}

XyYColour colour_mix_xyY(XyYColour a, XyYColour b)
{
    const XyYColour both[] = {a, b};
    return colour_mix_xyY(both);
}

XyYColour colour_scale_level(XyYColour colour, double factor)
{
    return {colour.x, colour.y, float(colour.Y * factor)};
}

// A straight line through the numbers, not a mix of light as in colour_mix_xyY. A t outside 0 to 1
// runs past the ends.
XyYColour colour_lerp(XyYColour a, XyYColour b, double t)
{
    return {float(a.x + (b.x - a.x) * t), float(a.y + (b.y - a.y) * t), float(a.Y + (b.Y - a.Y) * t)};
}

float colour_distance(XyYColour a, XyYColour b)
{
    // Level weighs as much as chromaticity: 0.1 of Y counts the same as 0.1 of x.
    return std::hypot(a.x - b.x, a.y - b.y, a.Y - b.Y);
}

QString colour_xyY_text(XyYColour colour)
{
    return QString("x%1, y%2, Y%3")
        .arg(double(colour.x), 6, 'f', 4)
        .arg(double(colour.y), 6, 'f', 4)
        .arg(double(colour.Y), 4, 'f', 2);
}

bool colour_xy_visible(XyYColour colour)
{
    double x = colour.x, y = colour.y;
    // The box is more than a shortcut: it also rules out the strip below a y of 0.016, although
    // the polygon reaches lower.
    if (std::isnan(x) || std::isnan(y) || std::isnan(colour.Y) || x < 0.004 || x > 0.723 || y < 0.016 ||
        y > 0.841)
        return false;
    // Even-odd rule: every edge that crosses the height of the point at a greater x flips the
    // answer, and an odd number of flips means inside.
    bool inside = false;
    for (int k = 0; k < LOCUS_COUNT; ++k) {
        const XyPair &a = LOCUS[k], &b = LOCUS[(k + 1) % LOCUS_COUNT];
        // Comparing with > on both ends counts a shared vertex once. Level edges, among them those
        // between repeated vertices, fail the first test, so the division never meets a zero.
        if ((a.y > y) != (b.y > y) && x < (b.x - a.x) * (y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}
