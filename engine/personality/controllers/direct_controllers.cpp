/*
 * Translates between channel levels and colours for fixtures that are told a colour directly: as
 * CIE x and y, as a temperature with an optional tint, or as positions of colour wheels. The
 * constructors collect the channels and, for temperature and wheels, the gamut; reading and
 * writing then use that stored state without changing it. Levels are fractions of full, and dmx_of
 * turns them into 0 to 255 where a table or a list of steps is looked up. Writing a temperature or
 * a wheel searches the same data backwards for the nearest entry.
 */
#include "engine/personality/controllers/direct_controllers.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/colour/rgb_space.h"

namespace
{

// The form in which CctColour holds a temperature, and back.
float cct_of(double kelvin)
{
    // Linear in mired, 1e6 / kelvin, so higher temperatures give higher values: 2700 K becomes
    // 0.383 and 6500 K becomes 0.744.
    return float(1 - 1e6 / kelvin / 600);
}

float kelvin_of(float cct)
{
    return float(1e6 / ((1 - double(cct)) * 600));
}

float tint_of(double duv)
{
    // Neutral is 0.5. An offset of -0.05 from the Planckian locus gives 0 and +0.05 gives 1, the
    // widest tint that ctc_controller_create asks for.
    return float(10 * duv + 0.5);
}

int dmx_of(float level)
{
    // Rounds to the nearest step, so 0.5 becomes 128, and clamps so that the result can index a
    // table of 256 entries.
    return std::clamp(int(std::lround(level * 255)), 0, 255);
}

} // namespace

// ---- CIE xy ----------------------------------------------------------------------------------------------

XyController::XyController(const Personality &personality, int element, ChannelPair xChannel,
                           ChannelPair yChannel)
    : ColourController(personality, element), xChannel(xChannel), yChannel(yChannel),
      xRange(personality.cie_max_x), yRange(personality.cie_max_y)
{
    channels = channel_pair_offsets({xChannel, yChannel});
}

XyYColour XyController::colourFromLevels(const LevelReader &read, int base) const
{
    const PairLevel x = channel_pair_read(xChannel, read, base), y = channel_pair_read(yChannel, read, base);
    // Half a coordinate is no colour, so both channels must be readable.
    if (!x.available || !y.available)
        return {0, 0, 1};
    return {float(x.level * xRange), float(y.level * yRange), 1};
}

// The inverse of colourFromLevels: with an xRange of 0.8, an x of 0.4 is written as level 0.5. The
// colour's Y plays no part.
void XyController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base, float) const
{
    channel_pair_write(xChannel, write, base, float(colour.x / xRange));
    channel_pair_write(yChannel, write, base, float(colour.y / yRange));
}

std::unique_ptr<ColourController> XyController::clone() const
{
    return std::make_unique<XyController>(*this);
}

// ---- Colour temperature ----------------------------------------------------------------------------------

CtcController::CtcController(const Personality &personality, int element, ChannelPair ctcChannel,
                             ChannelPair tintChannel, const KelvinTable &kelvin, float tintRange)
    : ColourController(personality, element), ctcChannel(ctcChannel), tintChannel(tintChannel),
      kelvin(kelvin), tintRange(tintRange)
{
    channels = channel_pair_offsets({ctcChannel, tintChannel});
    // Computed once here because reading and nearestWhite both need them. whites[i] belongs to
    // kelvin[i].
    std::ranges::transform(kelvin, whites.begin(), [](float k) { return colour_planck_point(cct_of(k)); });

    // Round the border of what it reaches, then along the Planckian locus through the middle.
    constexpr int steps = 20;
    const auto [lowest, highest] = std::minmax_element(kelvin.begin(), kelvin.end());
    // `cold` is the lowest number of kelvin, which is the warmest looking light.
    const double cold = *lowest, span = double(*highest) - *lowest, tint = tintRange;
    std::vector<ColourPoint> outline;
    const auto add = [&outline](double temperature, double duv) {
        const XyYColour colour = colour_cct_to_xyY({cct_of(temperature), tint_of(duv), 1});
        outline.push_back({colour.x, colour.y});
    };
    // The first edge stays at the lowest temperature and runs from -tint to +tint. The next three
    // go up in temperature, across, and back down, which closes the border.
    for (int i = 0; i <= steps; ++i)
        add(cold, i * 2 * tint / steps - tint);
    for (int i = 0; i <= steps; ++i)
        add(cold + i * span / steps, tint);
    for (int i = 0; i <= steps; ++i)
        add(cold + span, tint - i * 2 * tint / steps);
    for (int i = 0; i <= steps; ++i)
        add(cold + span - i * span / steps, -tint);
    // Repeats the first edge after the border is closed, before the line through the middle begins
    // at the lowest temperature.
    for (int i = 0; i <= steps; ++i)
        add(cold, i * 2 * tint / steps - tint);
    for (int i = 0; i <= steps; ++i)
        add(cold + i * span / steps, 0);
    // Point 10 of the first edge has offset 10 * 2 * tint / 20 - tint = 0, so the two ends are the
    // lowest and highest temperatures on the locus. They must be copied before the outline is
    // moved away.
    const std::vector<ColourPoint> ends = {outline[steps / 2], outline.back()};
    gamut = GamutOutline(std::move(outline), ends);
}

XyYColour CtcController::colourFromLevels(const LevelReader &read, int base) const
{
    const PlanckPoint &white = whites[size_t(dmx_of(channel_pair_read(ctcChannel, read, base).level))];
    // A negative coarse channel means that there is no tint channel, so the light counts as
    // neutral.
    const float tint = tintChannel.coarse < 0 ? 0.5f : channel_pair_read(tintChannel, read, base).level;
    return colour_beside_planck(white, tint, 1);
}

// Starts at 255 and moves down only for a strictly smaller difference, so among equal temperatures
// the highest DMX value wins.
int CtcController::nearestTo(float temperature) const
{
    int best = 255;
    for (int i = 254; i >= 0; --i)
        if (std::fabs(kelvin[size_t(i)] - temperature) < std::fabs(kelvin[size_t(best)] - temperature))
            best = i;
    return best;
}

// From 0, magenta, to 1, green. Blue and red are neither, though magenta would come nearest to blue in
// figures.
static float tint_towards(const XyYColour &colour)
{
    // Y is set to 1 so that the tint depends on the hue and not on how bright the colour is.
    const RgbColour rgb =
        colour_rgb_into_gamut(colour_xyY_to_rgb({colour.x, colour.y, 1}, rgbspace_default()));
    const float green = std::max(rgb.g - std::max(rgb.r, rgb.b), 0.0f);
    // Magenta needs red and blue together. Pure blue (0, 0, 1) gives min(0, 1) - 0 = 0 and stays
    // at 0.5, while (1, 0, 1) gives 1 and ends at 0.
    const float magenta = std::max(std::min(rgb.r, rgb.b) - rgb.g, 0.0f);
    return std::clamp(0.5f + (green - magenta) / 2, 0.0f, 1.0f);
}

// A colour far from white has no temperature. The nearest white that the lamp can make stands in for it.
CctColour CtcController::nearestWhite(const XyYColour &colour) const
{
    const float tint = tintChannel.coarse < 0 ? 0.5f : tint_towards(colour);
    CctColour best = {};
    float best_distance = FLT_MAX;
    for (size_t dmx = 0; dmx < kelvin.size(); ++dmx) {
        // Compares with the light at the tint that will be sent, not with the bare white, so the
        // choice fits what the fixture is going to show.
        const XyYColour light = colour_beside_planck(whites[dmx], tint, 1);
        const float distance = std::hypot(light.x - colour.x, light.y - colour.y);
        if (distance < best_distance) {
            best_distance = distance;
            best = {cct_of(kelvin[dmx]), tint, 1};
        }
    }
    return best;
}

void CtcController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base, float) const
{
    CctColour wanted = colour_xyY_to_cct(colour);
    // Both values at 0 are taken as the sign that the colour has no temperature.
    if (wanted.cct == 0 && wanted.tint == 0)
        wanted = nearestWhite(colour);
    // Division by 255 is undone by dmx_of on reading, so the same table entry is found again.
    channel_pair_write(ctcChannel, write, base, nearestTo(kelvin_of(wanted.cct)) / 255.0f);
    channel_pair_write(tintChannel, write, base, wanted.tint);
}

std::unique_ptr<ColourController> CtcController::clone() const
{
    return std::make_unique<CtcController>(*this);
}

// ---- Colour wheels ---------------------------------------------------------------------------------------

ColourWheelController::ColourWheelController(const Personality &personality, int element,
                                             const ColourWheels &wheels)
    : ColourController(personality, element), wheels(wheels)
{
    std::vector<ChannelPair> pairs;
    std::vector<ColourPoint> places;
    for (const auto &[pair, steps] : wheels) {
        pairs.push_back(pair);
        for (const WheelStep &step : steps)
            places.push_back({step.x, step.y});
    }
    channels = channel_pair_offsets(pairs);
    // Wheels reach separate points and no area, so the outline is empty and the steps' colours go
    // in as places.
    gamut = GamutOutline({}, std::move(places));
}

XyYColour ColourWheelController::colourFromLevels(const LevelReader &read, int base) const
{
    XyYColour filters[COLOUR_ATTRIBUTE_COUNT]; // a wheel for each attribute at most
    size_t count = 0;
    for (const auto &[pair, steps] : wheels) {
        const int dmx = dmx_of(channel_pair_read(pair, read, base).level);
        // Finds the first step beyond the current value; the one before it is showing. With steps
        // at 0, 10 and 20, value 15 finds 20 and shows 10.
        const auto after =
            std::upper_bound(steps.begin(), steps.end(), dmx,
                             [](int value, const WheelStep &step) { return value < step.dmx; });
        // The value lies before the first step, or the wheel has no steps, so nothing is known and
        // after[-1] would be out of bounds.
        if (after == steps.begin())
            continue;
        const WheelStep &shown = after[-1];
        // A step without a known colour adds no filter to the stack. The bound on count protects
        // the fixed array.
        if (colour_xy_known(shown.x, shown.y) && count < std::size(filters))
            filters[count++] = {shown.x, shown.y, 1};
    }
    return colour_filter_stack({filters, count});
}

void ColourWheelController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                                             float) const
{
    constexpr XyPair white = {0.3127f, 0.3290f};
    const WheelStep *best = nullptr;
    const std::vector<WheelStep> *best_wheel = nullptr;
    float best_distance = 0;
    for (const auto &[pair, steps] : wheels)
        for (const WheelStep &step : steps) {
            // A step without a known colour can't be the nearest one. The wheel may turn there.
            if (!step.open && !colour_xy_known(step.x, step.y))
                continue;
            // An open step may have no colour of its own, so it is compared as D65 white.
            const XyPair light = step.open ? white : XyPair{step.x, step.y};
            const float dx = light.x - colour.x, dy = light.y - colour.y;
            // The squared distance orders the steps just as the distance would, so no root is
            // needed.
            const float distance = dx * dx + dy * dy;
            if (!best || distance < best_distance) {
                best = &step;
                best_wheel = &steps;
                best_distance = distance;
            }
        }

    // One wheel makes the colour, and the others turn to their first open step so that their
    // filters don't colour the light too. A wheel without an open step is not written and stays
    // where it is.
    for (const auto &[pair, steps] : wheels) {
        const WheelStep *step = best;
        // Comparing addresses works because both loops go over the stored lists by reference.
        if (&steps != best_wheel) {
            const auto open =
                std::find_if(steps.begin(), steps.end(), [](const WheelStep &s) { return s.open; });
            step = open == steps.end() ? nullptr : &*open;
        }
        if (step)
            channel_pair_write(pair, write, base, step->dmx / 255.0f);
    }
}

std::unique_ptr<ColourController> ColourWheelController::clone() const
{
    return std::make_unique<ColourWheelController>(*this);
}
