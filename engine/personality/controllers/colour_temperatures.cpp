// The temperatures that a fixture's colour-temperature channel selects, read from the names of its ranges.

#include <QRegularExpression>
#include <cfloat>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/controllers/direct_controllers.h"

namespace
{

// "3200K" holds for a whole range, "2700 - 6500K", "2700K-6500K" and "2700>6500" run through it.
struct Temperatures {
    int count = 0;
    float kelvin[2] = {};
};

// "2700K-6500K" gives 2700 and 6500 with a count of 2. In "3200K" the optional first group
// captures nothing and is skipped by its length of 0, so 3200 lands in kelvin[0] with a count of
// 1. Without a match lastCapturedIndex is -1 and the count stays 0.
Temperatures named_temperatures(const PersonRange &range)
{
    static const QRegularExpression temperatures(R"((?:([0-9]{4,5})\s*[kK]?\s*[>-]\s*)?([0-9]{4,5}))");
    const QRegularExpressionMatch match = temperatures.match(QString::fromUtf8(range.name));
    Temperatures result;
    for (int i = 1; i <= match.lastCapturedIndex(); ++i)
        if (match.capturedLength(i))
            result.kelvin[result.count++] = match.captured(i).toFloat();
    return result;
}

// Gives a temperature for each DMX value. Where ranges overlap, the later one wins.
KelvinTable kelvin_table(const Personality &personality)
{
    KelvinTable table = {};
    float lowest = FLT_MAX;
    for (int i = 0; i < personality.range_count; ++i) {
        const PersonRange &range = personality.ranges[i];
        if (range.channel >= personality.channel_count ||
            personality.channels[range.channel].attribute != ATTRIB_CTC)
            continue;
        const Temperatures named = named_temperatures(range);
        for (int n = 0; n < named.count; ++n)
            lowest = std::min(lowest, named.kelvin[n]);
        if (named.count == 0)
            continue;
        // With a single temperature both ends are the same entry, so the interpolation below
        // yields a constant.
        const float from = named.kelvin[0], to = named.kelvin[named.count - 1];
        const int width = range.high - range.low;
        for (int dmx = range.low; dmx <= range.high; ++dmx)
            table[size_t(dmx)] = width ? from + (to - from) * float(dmx - range.low) / float(width) : from;
    }
    constexpr float usual_warm = 2700, usual_cold = 6500; // for fixtures that don't tell
    // A 0 marks a value that no named range covered. It has to be filled because the controller
    // divides by these temperatures.
    for (size_t dmx = 0; dmx < table.size(); ++dmx)
        if (table[dmx] == 0)
            table[dmx] = lowest < FLT_MAX
                             ? lowest
                             : usual_warm + (usual_cold - usual_warm) * float(dmx) / float(table.size() - 1);
    return table;
}

} // namespace

// Null without a CTC channel. The tint channel is optional: without it the tint range is 0, which
// narrows the controller's gamut to the Planckian locus.
std::shared_ptr<CtcController> ctc_controller_create(const Personality &personality, int element,
                                                     const ElementColour &colour)
{
    constexpr float widest_tint = 0.05f;
    const ColourChannelRef *ctc = colour.channelOf(ATTRIB_CTC), *tint = colour.channelOf(ATTRIB_CTO);
    if (!ctc)
        return nullptr;
    return std::make_shared<CtcController>(personality, element, ctc->channel,
                                           tint ? tint->channel : ChannelPair{}, kelvin_table(personality),
                                           tint ? widest_tint : 0);
}
