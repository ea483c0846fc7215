// The function table: which functions of a fixture mix colour, how, and with which emitters.

#include <algorithm>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/element_colour_steps.h"
#include "engine/personality/controllers/person_reports.h"

namespace
{

constexpr uint32_t COLOUR_TYPE_MASK = 0x1F; // the options of a function that tell how it makes colour

// Clamps the stated count, so that loops over part.emitters stop after PERSON_PART_EMITTERS rows
// whatever the personality claims.
int count_emitters(const PersonPart &part)
{
    return std::min<int>(part.emitter_count, PERSON_PART_EMITTERS);
}

// Fills summary.emitterOf, which is indexed by colour attribute and holds an index into
// personality.emitters. An emitter gets in when it has a colour attribute and a known xy. If two
// rows share an attribute, the later one replaces the earlier.
void read_emitters(const Personality &personality, const PersonPart &part, FunctionSummary &summary)
{
    for (int row = 0; row < count_emitters(part); ++row) {
        const int index = part.emitters[row];
        // With 4 emitters the valid indexes are 0 to 3, so index 4 is reported and skipped before
        // it can reach the array.
        if (index >= personality.emitter_count) {
            pers_error_report(personality,
                              "The functions table references an emitter %i for which there isn't data in "
                              "the Emitters table",
                              index);
            continue;
        }
        const PersonEmitter &emitter = personality.emitters[index];
        if (!colour_attribute_bit(emitter.attribute))
            pers_error_report(personality, "Emitter %i is not set to a colour attribute.", row);
        else if (colour_xy_known(emitter.x, emitter.y))
            summary.emitterOf[emitter.attribute] = index;
    }
}

// Reports emitter rows that match none of the function's channels, given as attribute bits in
// `mask`. It changes nothing in the summary.
void check_emitters(const Personality &personality, int function, const PersonPart &part, uint32_t mask)
{
    for (int row = 0; row < count_emitters(part); ++row) {
        const int index = part.emitters[row];
        // read_emitters runs earlier for the same part and has reported this index, so it is
        // passed over quietly here.
        if (index >= personality.emitter_count)
            continue;
        const uint16_t attribute = personality.emitters[index].attribute;
        if (attribute == 0)
            pers_error_report(personality, "The functions table row %i has emitter %i set to 0.", function,
                              row);
        else if (!(colour_attribute_bit(attribute) & mask))
            pers_error_report(personality,
                              "There are no channels in function %i with the attribute specified in the row "
                              "%i of the emitter table.",
                              function, row);
    }
}

// Decides from the channels alone how a function without a type makes colour. A COL1 channel
// without cyan or white makes it a wheel, with or without emitter rows.
void choose_untyped(const Personality &personality, int function, const PersonPart &part,
                    FunctionSummary &summary)
{
    // One of the two bits is enough here, unlike `has` in choose_typed, which wants them all.
    const bool mixes = summary.mask & (COLOUR_BIT_CYAN | COLOUR_BIT_WHITE);
    if (!mixes && summary.mask & COLOUR_BIT_COL1)
        summary.kind = COLOUR_SETUP_WHEEL;
    // A mixing function without emitter rows leaves here with its kind unchanged.
    if (part.emitter_count == 0)
        return;
    if (mixes) {
        summary.kind = COLOUR_SETUP_EMITTERS;
        // The bits go before check_emitters sees the mask, so an emitter row with one of these
        // attributes is reported even if the function has such a channel.
        summary.mask &= ~uint32_t(COLOUR_BIT_CTC | COLOUR_BIT_CTO);
    }
    check_emitters(personality, function, part, summary.mask);
}

// The declared type counts only if the channels bear it out. Otherwise the kind stays as it was,
// and just the colour wheel case reports that.
void choose_typed(const Personality &personality, int function, uint32_t type, FunctionSummary &summary)
{
    // True when every wanted bit is present: a mask with cyan but no magenta fails for cyan and
    // magenta together.
    const auto has = [&](uint32_t wanted) { return (summary.mask & wanted) == wanted; };
    const bool hue_channels = has(COLOUR_BIT_CYAN | COLOUR_BIT_MAGENTA);
    switch (type) {
    case HEAD_FN_OPTIONS_CMY:
        if (hue_channels && has(COLOUR_BIT_YELLOW))
            summary.kind = COLOUR_SETUP_CMY;
        break;
    case HEAD_FN_OPTIONS_CIE_XY:
        if (hue_channels || has(COLOUR_BIT_COL1 | COLOUR_BIT_COL2))
            summary.kind = COLOUR_SETUP_XY;
        break;
    case HEAD_FN_OPTIONS_HSI:
        if (hue_channels)
            summary.kind = COLOUR_SETUP_HSI;
        break;
    case HEAD_FN_OPTIONS_CTC:
        if (summary.mask & (COLOUR_BIT_CTC | COLOUR_BIT_CTO))
            summary.kind = COLOUR_SETUP_CTC;
        break;
    case HEAD_FN_OPTIONS_COLWHEEL:
        if (has(COLOUR_BIT_COL1))
            summary.kind = COLOUR_SETUP_WHEEL;
        else
            pers_error_report(
                personality, "Function (%i) type set to Colour Wheel but no COL1 attribute found.", function);
        break;
    }
}

} // namespace

std::vector<FunctionSummary> colour_function_summaries(const Personality &personality)
{
    // The index is the function number. Slot 0 stands for channels without a function and stays
    // unused, so the result is never empty.
    std::vector<FunctionSummary> functions(1);
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        const size_t function = size_t(channel_function(channel));
        if (function == 0)
            continue;
        // Grows as numbers turn up and leaves gaps unused: channels of functions 1 and 4 give five
        // entries, of which 0, 2 and 3 are not marked as used.
        if (function >= functions.size())
            functions.resize(function + 1);
        functions[function].used = true;
        functions[function].mask |= colour_attribute_bit(channel.attribute);
    }

    for (int f = 1; f < int(functions.size()); ++f) {
        FunctionSummary &summary = functions[size_t(f)];
        if (!summary.used)
            continue;
        // Parts count from 0 and functions from 1, so function 1 is described by parts[0].
        const PersonPart &part = personality.parts[f - 1];
        const uint32_t type = part.options & COLOUR_TYPE_MASK;
        if (type && !part.name[0] && part.emitter_count == 0) {
            pers_error_report(personality,
                              "Function %i does not have the name set.  It will be not be saved.", f);
            // The summary stays in the result with its `used` flag and mask, but gets no emitters
            // and no kind.
            continue;
        }
        read_emitters(personality, part, summary);
        if (type)
            choose_typed(personality, f, type, summary);
        else
            choose_untyped(personality, f, part, summary);
    }
    return functions;
}
