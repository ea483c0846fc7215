/*
 * Converts colours between RGB and xyY through spaces made of three primaries and a white point.
 * Setup stores the chromaticities, solves how much luminance each primary gives, and derives both
 * matrices from that; the conversions only read the matrices. In the conversions Y is the level of
 * the strongest RGB channel, not a luminance. The built-in spaces are created on first use and
 * shared.
 */
#include "engine/colour/rgb_space.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <Eigen/Core>
#include <Eigen/LU>

#include <QByteArray>

namespace
{

constexpr XyPair D65_WHITE = {0.3127f, 0.3290f};
constexpr float SMALLEST_DETERMINANT = 1e-5f;

Eigen::Vector3f xyzOf(float x, float y, float luminance)
{
    // Avoids a division by zero; a primary of zeros makes its matrix singular, which the
    // determinant tests below catch.
    if (y <= 0)
        return Eigen::Vector3f::Zero();
    return {x * luminance / y, luminance, (1 - x - y) * luminance / y};
}

Eigen::Vector3f xyzOf(const XyYColour &c)
{
    return xyzOf(c.x, c.y, c.Y);
}

Eigen::Matrix3f primariesMatrix(const RgbSpace &space)
{
    Eigen::Matrix3f m;
    // Each primary fills one column, so the matrix times an RGB vector gives XYZ.
    m << xyzOf(space.red), xyzOf(space.green), xyzOf(space.blue);
    return m;
}

// How much each primary adds to the luminance of white.
void computeShares(RgbSpace &space)
{
    // With each Y at 1, the solved factors are the shares themselves and add up to the white's
    // luminance of 1: about 0.213, 0.715 and 0.072 for sRGB. Primaries on one line have no
    // solution and keep Y 1.
    space.red.Y = space.green.Y = space.blue.Y = 1;
    Eigen::Matrix3f primaries = primariesMatrix(space);
    if (std::fabs(primaries.determinant()) <= SMALLEST_DETERMINANT)
        return;
    Eigen::Vector3f shares = primaries.inverse() * xyzOf(space.white.x, space.white.y, 1);
    space.red.Y = shares[0];
    space.green.Y = shares[1];
    space.blue.Y = shares[2];
}

void computeMatrices(RgbSpace &space)
{
    Eigen::Matrix3f toXyz = primariesMatrix(space);
    Eigen::Map<Eigen::Matrix3f>(space.rgbToXyz) = toXyz;
    // Without an inverse xyzToRgb keeps its old content, zeros in a new space.
    if (std::fabs(toXyz.determinant()) > SMALLEST_DETERMINANT)
        Eigen::Map<Eigen::Matrix3f>(space.xyzToRgb) = toXyz.inverse();
}

RgbSpacePtr makeSpace(XyPair red, XyPair green, XyPair blue)
{
    auto space = std::make_shared<RgbSpace>();
    rgbspace_setup(*space, red, green, blue, D65_WHITE);
    return space;
}

const RgbSpace &orDefault(const RgbSpacePtr &space)
{
    // The static pointer keeps the fallback alive; any other reference lasts only as long as the
    // caller's pointer.
    static const RgbSpacePtr fallback = rgbspace_default();
    return space ? *space : *fallback;
}

} // namespace

void rgbspace_setup(RgbSpace &space, XyPair red, XyPair green, XyPair blue, XyPair white)
{
    space.red = colour_value_set(red, 1);
    space.green = colour_value_set(green, 1);
    space.blue = colour_value_set(blue, 1);
    rgbspace_set_white(space, white);
}

void rgbspace_setup_from_primaries(RgbSpace &space, XyYColour red, XyYColour green, XyYColour blue)
{
    space.red = red;
    space.green = green;
    space.blue = blue;
    const XyYColour primaries[] = {red, green, blue};
    XyYColour white = colour_mix_xyY(primaries);
    space.white = {white.x, white.y};
    // computeShares would overwrite the given Y values, so only the matrices are derived.
    computeMatrices(space);
}

void rgbspace_assign(RgbSpace &space, const RgbSpace &other)
{
    space.red = other.red;
    space.green = other.green;
    space.blue = other.blue;
    space.white = other.white;
    computeMatrices(space);
}

void rgbspace_set_white(RgbSpace &space, XyPair white)
{
    space.white = white;
    // Shares come first, since the matrices are built from the Y values that this call sets.
    computeShares(space);
    computeMatrices(space);
}

bool rgbspace_equal(const RgbSpace &a, const RgbSpace &b)
{
    auto same = [](const XyYColour &p, const XyYColour &q) {
        return qFuzzyCompare(p.x, q.x) && qFuzzyCompare(p.y, q.y) && qFuzzyCompare(p.Y, q.Y);
    };
    // qFuzzyCompare lets coordinates differ by about one part in 100000, but the matrices must
    // match exactly.
    return same(a.red, b.red) && same(a.green, b.green) && same(a.blue, b.blue) &&
           qFuzzyCompare(a.white.x, b.white.x) && qFuzzyCompare(a.white.y, b.white.y) &&
           std::equal(a.xyzToRgb, a.xyzToRgb + 9, b.xyzToRgb) &&
           std::equal(a.rgbToXyz, a.rgbToXyz + 9, b.rgbToXyz);
}

RgbSpacePtr rgbspace_default()
{
    static const RgbSpacePtr space = makeSpace({0.64f, 0.33f}, {0.30f, 0.60f}, {0.15f, 0.06f});
    return space;
}

RgbSpacePtr rgbspace_wide()
{
    static const RgbSpacePtr space = makeSpace({0.7347f, 0.2653f}, {0.1152f, 0.8264f}, {0.1566f, 0.0177f});
    return space;
}

RgbSpacePtr rgbspace_for_type(uint16_t type)
{
    static const RgbSpacePtr displayP3 = makeSpace({0.68f, 0.32f}, {0.265f, 0.69f}, {0.15f, 0.06f});
    static const RgbSpacePtr bt2020 = makeSpace({0.708f, 0.292f}, {0.17f, 0.797f}, {0.131f, 0.046f});
    if (type == RGBSPACE_DISPLAY_P3)
        return displayP3;
    if (type == RGBSPACE_BT2020)
        return bt2020;
    return rgbspace_default();
}

QString rgbspace_name(uint16_t type)
{
    // Indexed by RgbSpaceType, so the order must follow the enum; larger numbers give an empty
    // name.
    static const char *const names[] = {"Fixture RGB (D65)", "sRGB/HDTV", "Display P3", "UHDTV (BT.2020)"};
    return type < std::size(names) ? names[type] : "";
}

// MurmurHash64A.
uint64_t colour_text_hash(std::string_view text)
{
    constexpr uint64_t m = 0xc6a4a7935bd1e995;
    uint64_t hash = 0xc70f6907 ^ (text.size() * m);
    size_t i = 0;
    for (; i + 8 <= text.size(); i += 8) {
        uint64_t word;
        memcpy(&word, text.data() + i, 8);
        word *= m;
        word ^= word >> 47;
        hash = (hash ^ word * m) * m;
    }
    // The last 1 to 7 bytes fill a zeroed word: 19 bytes give two full words and a rest of 3.
    if (i < text.size()) {
        uint64_t rest = 0;
        memcpy(&rest, text.data() + i, text.size() - i);
        hash = (hash ^ rest) * m;
    }
    hash = (hash ^ hash >> 47) * m;
    return hash ^ hash >> 47;
}

uint64_t rgbspace_hash(XyPair red, XyPair green, XyPair blue, XyPair white)
{
    QByteArray text;
    for (XyPair point : {red, green, blue, white}) {
        if (!text.isEmpty())
            text += ':';
        // Six significant digits hide float noise: sRGB with D65 becomes
        // 0.64,0.33:0.3,0.6:0.15,0.06:0.3127,0.329.
        text +=
            QByteArray::number(double(point.x), 'g', 6) + ',' + QByteArray::number(double(point.y), 'g', 6);
    }
    return colour_text_hash({text.constData(), size_t(text.size())});
}

XyYColour colour_rgb_to_xyY(RgbColour rgb, const RgbSpacePtr &space)
{
    Eigen::Vector3f xyz =
        Eigen::Map<const Eigen::Matrix3f>(orDefault(space).rgbToXyz) * Eigen::Vector3f(rgb.r, rgb.g, rgb.b);
    float sum = xyz.sum(), level = std::max({rgb.r, rgb.g, rgb.b});
    // Grey 0.5 gives the white point with Y 0.5; black has no chromaticity and gets x and y 0.
    return sum > 0 ? XyYColour{xyz[0] / sum, xyz[1] / sum, level} : XyYColour{0, 0, level};
}

RgbColour colour_xyY_to_rgb(XyYColour colour, const RgbSpacePtr &space)
{
    if (colour.y <= 0)
        return {};
    Eigen::Vector3f rgb = Eigen::Map<const Eigen::Matrix3f>(orDefault(space).xyzToRgb) * xyzOf(colour);
    float max = rgb.maxCoeff();
    if (max == 0)
        return {};
    // Makes the strongest channel equal Y, which reverses colour_rgb_to_xyY. Colours outside the
    // triangle keep their negative channels.
    rgb *= colour.Y / max;
    return {rgb[0], rgb[1], rgb[2]};
}

XyYColour colour_rgb24_to_xyY(uint32_t packed, bool lowByteIsRed)
{
    RgbColour rgb = {(packed >> 16 & 255) / 255.0f, (packed >> 8 & 255) / 255.0f, (packed & 255) / 255.0f};
    if (lowByteIsRed)
        std::swap(rgb.r, rgb.b);
    return colour_rgb_to_xyY(rgb, nullptr);
}

HsiColour colour_xyY_to_hsi(XyYColour colour, const RgbSpacePtr &space)
{
    return colour_rgb_to_hsi(colour_xyY_to_rgb(colour, space));
}

XyYColour colour_hsi_to_xyY(HsiColour hsi, const RgbSpacePtr &space)
{
    return colour_rgb_to_xyY(colour_hsi_to_rgb(hsi), space);
}

XyYColour colour_filter_stack(std::span<const XyYColour> filters)
{
    RgbColour light = {1, 1, 1};
    for (const XyYColour &filter : filters) {
        // Channels multiply like transmissions: two filters of 1, 0.5, 0.5 leave 1, 0.25, 0.25. No
        // filters leave the wide space's white.
        RgbColour rgb = colour_xyY_to_rgb(filter, rgbspace_wide());
        light = {light.r * rgb.r, light.g * rgb.g, light.b * rgb.b};
    }
    return colour_rgb_to_xyY(light, rgbspace_wide());
}

XyYColour colour_clip_to_space(XyYColour colour, const RgbSpacePtr &space)
{
    const RgbSpace &s = orDefault(space);
    const Eigen::Vector2d corners[] = {
        {s.red.x, s.red.y}, {s.green.x, s.green.y}, {s.blue.x, s.blue.y}, {s.red.x, s.red.y}};
    const Eigen::Vector2d p(colour.x, colour.y);

    int outside = 0, edge = 0;
    for (int i = 0; i < 3; ++i) {
        Eigen::Vector2d along = corners[i + 1] - corners[i], to = p - corners[i];
        // Positive when the point lies to the right of the edge, which is outside as long as red,
        // green and blue run counter-clockwise.
        if (to.x() * along.y() - to.y() * along.x() > 0) {
            ++outside;
            edge = i;
        }
    }
    if (outside == 0)
        return colour;

    Eigen::Vector2d nearest;
    Eigen::Vector2d along = corners[edge + 1] - corners[edge];
    double t = (p - corners[edge]).dot(along) / along.squaredNorm();
    // Beyond one edge, the foot of the perpendicular is nearest if it falls within that edge: in
    // sRGB, 0.5, 0.6 has t near 0.64 and moves to about 0.423, 0.503. Beyond two edges, or past an
    // end, the nearest corner is taken.
    if (outside == 1 && t > 0 && t < 1)
        nearest = corners[edge] + t * along;
    else
        nearest = *std::min_element(corners, corners + 3, [&](const auto &a, const auto &b) {
            return (a - p).squaredNorm() < (b - p).squaredNorm();
        });
    return {float(nearest.x()), float(nearest.y()), colour.Y};
}
