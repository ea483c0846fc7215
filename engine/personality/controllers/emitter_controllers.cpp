/*
 * Converts between channel levels and colours for elements that mix light or take hue and
 * saturation. Reading a mix adds up the light of its emitters without the solver; writing asks the
 * solver for levels and matches them back to the channels, which requires the emitter list and the
 * solver to keep the same order. The subtractive controller runs both paths with inverted bytes,
 * and the HSI controller exchanges hue and saturation with the solver instead. Without a solver,
 * no levels are written.
 */
#include "engine/personality/controllers/emitter_controllers.h"

#include <algorithm>
#include <cmath>

#include "engine/foundation/host/host.h"

namespace
{

// Below one step of a 16-bit level, 1 / 65535 or about 0.000015, so the faintest such step still
// counts as light.
constexpr float SMALLEST_LEVEL = 0.00001f;
// Returned when nothing is lit, where the sums of the mix would give 0 / 0. x and y stay usable at
// about 0.357, and the level is 0.
constexpr XyYColour DARK = {5.0f / 14, 5.0f / 14, 0};

// Fixtures share a solver when their emitters agree to six digits, so its places may differ by as much.
bool is_same_place(const XyYColour &solved, const EmitterChannel &emitter)
{
    constexpr float closest = 2e-6f;
    return std::fabs(solved.x - emitter.x) < closest && std::fabs(solved.y - emitter.y) < closest;
}

float squared_distance(const EmitterChannel &emitter, double x, double y)
{
    const double dx = emitter.x - x, dy = emitter.y - y;
    return float(dx * dx + dy * dy);
}

// The list must not be empty, since the end iterator would be dereferenced. On a tie the earlier
// emitter wins.
const EmitterChannel &nearest_emitter(const std::vector<EmitterChannel> &emitters, double x, double y)
{
    return *std::min_element(emitters.begin(), emitters.end(),
                             [=](const EmitterChannel &a, const EmitterChannel &b) {
                                 return squared_distance(a, x, y) < squared_distance(b, x, y);
                             });
}

std::vector<ChannelPair> pairs_of(const std::vector<EmitterChannel> &emitters)
{
    std::vector<ChannelPair> pairs;
    for (const EmitterChannel &emitter : emitters)
        pairs.push_back(emitter.channel);
    return pairs;
}

} // namespace

// The map is sorted by attribute, so the same element gives the same order each time.
std::vector<EmitterChannel> element_emitter_channels(const ElementColour &element)
{
    std::vector<EmitterChannel> result;
    for (const auto &[attribute, emitter] : element.emitters) {
        const ColourChannelRef *ref = element.channelOf(attribute);
        const ChannelPair channel = ref ? ref->channel : ChannelPair{};
        // A light source that no channel drives would take part in every mix. Hue and saturation have none of
        // their own.
        if (channel.coarse >= 0 || element.kind == COLOUR_SETUP_HSI)
            result.push_back({channel, emitter->x, emitter->y, emitter->luminosity});
    }
    return result;
}

SolverColourController::SolverColourController(const Personality &personality, int element,
                                               CIEGamutSolver::Ptr solver)
    : ColourController(personality, element), solver(std::move(solver))
{
    // The parameter of the same name has been moved from by now, hence `this->`.
    gamut_outline_from_solver(*this, this->solver);
}

// ---- Emitters --------------------------------------------------------------------------------------------

EmitterMixController::EmitterMixController(std::vector<EmitterChannel> given, CIEGamutSolver::Ptr solver,
                                           bool defaultEmitters, const Personality &personality, int element,
                                           RgbSpaceCache &rgbSpaces)
    : SolverColourController(personality, element, std::move(solver)), emitters(std::move(given)),
      accurate(!defaultEmitters)
{
    channels = channel_pair_offsets(pairs_of(emitters));
    if (emitters.empty())
        return;
    // The points (1, 0), (0.5, 1) and (0, 0) lie beyond the red, green and blue corners of the
    // diagram, so the nearest emitters serve as primaries whatever attributes they have.
    const EmitterChannel &red = nearest_emitter(emitters, 1, 0), &green = nearest_emitter(emitters, 0.5, 1),
                         &blue = nearest_emitter(emitters, 0, 0);
    // Compared with squared distances, so it means 0.01 in x and y. Primaries that coincide span
    // no triangle: with one or two emitters at least two of the three are the same, and none are
    // set.
    constexpr float closest = 0.0001f;
    if (squared_distance(red, green.x, green.y) >= closest &&
        squared_distance(green, blue.x, blue.y) >= closest && squared_distance(blue, red.x, red.y) >= closest)
        usePrimaries({red.x, red.y}, {green.x, green.y}, {blue.x, blue.y}, rgbSpaces);
}

// Adds the light as X, Y and X + Y + Z, because x and y themselves can't be added. Take emitters
// at (0.6, 0.3) with luminosity 0.3 and (0.3, 0.6) with 0.6, both full: sumX is 0.6 + 0.3, sumY
// 0.3 + 0.6 and sum 1 + 1, which gives x = y = 0.45 at level 1.
XyYColour EmitterMixController::colourFromLevels(const LevelReader &read, int base) const
{
    float sumX = 0, sumY = 0, sum = 0, brightest = 0;
    for (const EmitterChannel &emitter : emitters) {
        const PairLevel level = channel_pair_read(emitter.channel, read, base);
        // One unreadable channel gives up the whole mix, as the rest alone would show a wrong
        // colour.
        if (!level.available)
            return {0, 0, 1};
        brightest = std::max(brightest, level.level);
        const float light = emitter.luminosity * level.level;
        sumX += emitter.x / emitter.y * light;
        sumY += light;
        sum += light / emitter.y;
    }
    if (brightest <= SMALLEST_LEVEL || sum == 0 || std::isnan(sum))
        return DARK;
    return {sumX / sum, sumY / sum, brightest};
}

void EmitterMixController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                                            float mixParameter) const
{
    if (!solver)
        return;
    EmitterLevels solved = solver->levelsFor(colour.x, colour.y);
    // Written as a negation so that NaN is turned away too.
    if (!(solved.Y > 0))
        return;
    for (float &level : solved.levels)
        level *= colour.Y;
    solved = solver->solveLevels(solved, mixParameter);
    if (solved.levels.size() != emitters.size())
        host_log_debug(
            "Personality Error: The number of colour mixing attributes does not match the emitter count.");

    // The solver keeps the order, but leaves out emitters that repeat another one's colour or give next to no
    // light. They stay off.
    size_t next = 0;
    // Walks both lists with one index into the solver's. If the solver kept A and C of A, B and C,
    // then B doesn't match C and gets 0, and C still finds its own level. Every emitter is
    // written, so no old level remains.
    for (const EmitterChannel &emitter : emitters) {
        const bool solvedFor = next < solved.levels.size() && is_same_place(solver->emitters[next], emitter);
        channel_pair_write(emitter.channel, write, base, solvedFor ? solved.levels[next++] : 0);
    }
}

std::unique_ptr<ColourController> EmitterMixController::clone() const
{
    return std::make_unique<EmitterMixController>(*this);
}

// ---- CMY -------------------------------------------------------------------------------------------------

SubtractiveMixController::SubtractiveMixController(std::vector<EmitterChannel> emitters,
                                                   CIEGamutSolver::Ptr solver, const Personality &personality,
                                                   int element, RgbSpaceCache &rgbSpaces)
    : EmitterMixController(std::move(emitters), std::move(solver), true, personality, element, rgbSpaces)
{
}

// Inverting each byte also inverts a 16-bit value as a whole: 0x1234 becomes 0xEDCB, which is
// 65535 minus it. All channels at 0 read as every emitter full, all at 255 as dark.
XyYColour SubtractiveMixController::colourFromLevels(const LevelReader &read, int base) const
{
    const auto inverted = [&read](int channel) {
        const ChannelLevel level = read(channel);
        return ChannelLevel(uint8_t(255 - level.value), level.available);
    };
    return EmitterMixController::colourFromLevels(inverted, base);
}

// The caller's mix parameter is ignored in favour of 0.5. An emitter that the solver left out gets
// level 0 and therefore 255 on its channel.
void SubtractiveMixController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                                                float) const
{
    const auto inverted = [&write](int channel, uint8_t level, int part) {
        write(channel, uint8_t(255 - level), part);
    };
    EmitterMixController::levelsFromColour(colour, inverted, base, 0.5f);
}

std::unique_ptr<ColourController> SubtractiveMixController::clone() const
{
    return std::make_unique<SubtractiveMixController>(*this);
}

// ---- HSI -------------------------------------------------------------------------------------------------

HsiController::HsiController(const Personality &personality, int element, CIEGamutSolver::Ptr solver,
                             ChannelPair hueChannel, ChannelPair saturationChannel)
    : SolverColourController(personality, element, std::move(solver)), hueChannel(hueChannel),
      saturationChannel(saturationChannel)
{
    channels = channel_pair_offsets({hueChannel, saturationChannel});
}

// A hue level of 0.25 means 90 degrees. The two channels say nothing about brightness, so the
// level is 1.
XyYColour HsiController::colourFromLevels(const LevelReader &read, int base) const
{
    if (!solver)
        return {0, 0, 1};
    const PairLevel hue = channel_pair_read(hueChannel, read, base);
    const PairLevel saturation = channel_pair_read(saturationChannel, read, base);
    if (!hue.available || !saturation.available)
        return {0, 0, 1};
    return colour_value_set(solver->xyFromHueSaturation(hue.level * 360, saturation.level), 1);
}

// colour.Y isn't used: brightness has no channel here.
void HsiController::levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base, float) const
{
    if (!solver)
        return;
    const HueSaturation wanted = solver->hueSaturation(colour.x, colour.y);
    channel_pair_write(hueChannel, write, base, wanted.hue / 360);
    channel_pair_write(saturationChannel, write, base, wanted.saturation);
}

std::unique_ptr<ColourController> HsiController::clone() const
{
    return std::make_unique<HsiController>(*this);
}
