// Colour temperature and green-magenta tint.

#include "engine/colour/colour.h"

#include <cmath>
#include <limits>

namespace
{

// CIE 1960 coordinates, in which a line across the locus joins colours of one temperature.
struct Uv {
    float u, v;
};

Uv uvOf(XyPair xy)
{
    float divisor = float(-2.0 * xy.x + 12.0 * xy.y + 3.0);
    return {4 * xy.x / divisor, 6 * xy.y / divisor};
}

// A line across the locus: its temperature as 1e6 / kelvin, the point where it meets the locus,
// and its slope in u and v.
struct IsotemperatureLine {
    double mired, u, v, slope;
};

// Robertson 1968.
constexpr IsotemperatureLine LINES[] = {
    {0, 0.18006, 0.26352, -0.24341},   {10, 0.18066, 0.26589, -0.25479},  {20, 0.18133, 0.26846, -0.26876},
    {30, 0.18208, 0.27119, -0.28539},  {40, 0.18293, 0.27407, -0.3047},   {50, 0.18388, 0.27709, -0.32675},
    {60, 0.18494, 0.28021, -0.35156},  {70, 0.18611, 0.28342, -0.37915},  {80, 0.18740, 0.28668, -0.40955},
    {90, 0.18880, 0.28997, -0.44278},  {100, 0.19032, 0.29326, -0.47888}, {125, 0.19462, 0.30141, -0.58204},
    {150, 0.19962, 0.30921, -0.70471}, {175, 0.20525, 0.31647, -0.84901}, {200, 0.21142, 0.32312, -1.0182},
    {225, 0.21807, 0.32909, -1.2168},  {250, 0.22511, 0.33439, -1.4512},  {275, 0.23247, 0.33904, -1.7298},
    {300, 0.24010, 0.34308, -2.0637},  {325, 0.24792, 0.34655, -2.4681},  {350, 0.25591, 0.34951, -2.9641},
    {375, 0.26400, 0.35200, -3.5814},  {400, 0.27218, 0.35407, -4.3633},  {425, 0.28039, 0.35577, -5.3762},
    {450, 0.28863, 0.35714, -6.7262},  {475, 0.29685, 0.35823, -8.5955},  {500, 0.30505, 0.35907, -11.324},
    {525, 0.31320, 0.35968, -15.628},  {550, 0.32129, 0.36011, -23.325},  {575, 0.32931, 0.36038, -40.77},
    {600, 0.33724, 0.36051, -116.45},
};

} // namespace

XyPair colour_planck_xy(float kelvin)
{
    // Kang et al. 2002, made for 1667 to 25000 K.
    double t = kelvin, t2 = t * t, t3 = t2 * t;
    // Nothing limits the temperature to the fitted range. At infinity the fractions vanish and x
    // is 0.24039, which colour_planck_point needs for a cct of 1.
    float x = t <= 4000 ? float(-0.2661239e9 / t3 - 0.2343589e6 / t2 + 0.8776956e3 / t + 0.179910)
                        : float(-3.0258469e9 / t3 + 2.1070379e6 / t2 + 0.2226347e3 / t + 0.240390);
    double x1 = x, x2 = x1 * x1, x3 = x2 * x1;
    double y;
    if (t <= 2222)
        y = -1.1063814 * x3 - 1.34811020 * x2 + 2.18555832 * x1 - 0.20219683;
    else if (t <= 4000)
        y = -0.9549476 * x3 - 1.37418593 * x2 + 2.09137015 * x1 - 0.16748867;
    else
        y = 3.0817580 * x3 - 5.87338670 * x2 + 3.75112997 * x1 - 0.37001483;
    return {x, float(y)};
}

CctColour colour_xyY_to_cct(XyYColour colour)
{
    Uv at = uvOf({colour.x, colour.y});
    auto distance = [&](const IsotemperatureLine &line) {
        // The height above the line at the colour's u. The sign alone tells the side, so the
        // scaling to a true distance waits until the pair of lines is found.
        return (at.v - line.v) - line.slope * (at.u - line.u);
    };
    auto reciprocal = [](const IsotemperatureLine &line) {
        // The first line stands for infinite temperature. The smallest normal number takes the
        // place of 0 so that the division below stays defined.
        return line.mired == 0 ? std::numeric_limits<double>::min() : line.mired * 1e-6;
    };

    // The colour lies between the two lines on whose different sides it is.
    double before = distance(LINES[0]);
    size_t i = 1;
    for (; i < std::size(LINES); ++i) {
        double here = distance(LINES[i]);
        if ((here < 0) != (before < 0)) {
            before /= std::sqrt(1 + LINES[i - 1].slope * LINES[i - 1].slope);
            here /= std::sqrt(1 + LINES[i].slope * LINES[i].slope);
            // The colour's share of the way between the two lines: distances of 3 and -1 give
            // 0.75. The signs differ, so the divisor can't be 0.
            double f = before / (before - here);
            double low = reciprocal(LINES[i - 1]);
            // Interpolates reciprocal temperatures, not kelvins. Halfway between 200 and 225 mired
            // is 212.5, or about 4706 K.
            float kelvin = float(1 / (low + f * (reciprocal(LINES[i]) - low)));

            Uv locus = uvOf(colour_planck_xy(kelvin));
            double duv = std::hypot(double(at.u) - locus.u, double(at.v) - locus.v);
            // Above the locus counts as positive, the same way as the normal in
            // colour_planck_point, so that both directions of the conversion agree.
            if (at.v < locus.v)
                duv = -duv;
            // Written as negated comparisons so that a NaN is turned away too.
            if (!(kelvin > 0) || !(std::fabs(duv) <= 0.05))
                return {};
            // 4000 K is 250 mired and gives 1 - 250 / 600 = 0.583. A Duv of 0.05 gives a tint of
            // 1.
            return {float(1 - (1e6 / kelvin) / 600), float(duv * 10 + 0.5), colour.Y};
        }
        before = here;
    }
    return {};
}

PlanckPoint colour_planck_point(float cct)
{
    // Undoes the slider's scale: 0.5 is 300 mired, or 3333 K. From 1 upwards the temperature is
    // infinite.
    double kelvin = cct < 1 ? 1e6 / ((1.0 - cct) * 600) : std::numeric_limits<double>::infinity();
    Uv locus = uvOf(colour_planck_xy(float(kelvin)));
    Uv below = uvOf(colour_planck_xy(float(0.99 * kelvin)));
    Uv above = uvOf(colour_planck_xy(float(1.01 * kelvin)));

    // The tangent through points 1 % to both sides, turned by a quarter. Along the locus u falls
    // as the temperature rises, so the normal points to greater v.
    double normalU = double(above.v) - below.v, normalV = -(double(above.u) - below.u);
    double length = std::hypot(normalU, normalV);
    // At infinite temperature both neighbours coincide. The normal then stays zero and the tint
    // has no effect.
    if (length > 0) {
        normalU /= length;
        normalV /= length;
    }
    return {locus.u, locus.v, normalU, normalV};
}

XyYColour colour_beside_planck(const PlanckPoint &point, float tint, float level)
{
    double offset = (tint - 0.5) / 10;
    double u = point.u + offset * point.normalU, v = point.v + offset * point.normalV;
    // The inverse of uvOf, from CIE 1960 back to x and y.
    float divisor = float(2 * u - 8 * v + 4);
    return {float(3 * u / divisor), float(2 * v / divisor), level};
}

XyYColour colour_cct_to_xyY(CctColour colour)
{
    return colour_beside_planck(colour_planck_point(colour.cct), colour.tint, colour.level);
}
