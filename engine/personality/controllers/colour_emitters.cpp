// The light source behind each colour channel: the fixture's own data where there is any, else the usual.

#include <bitset>
#include <cctype>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/controllers/element_colour_steps.h"
#include "engine/personality/controllers/person_reports.h"

namespace
{

// Keys of the default table that aren't attributes.
constexpr uint16_t KEY_ULTRAVIOLET = 1;
// Shares a field with attribute numbers in default_emitters, so a key must not equal an attribute
// used there.
constexpr uint16_t KEY_CYAN = 2;

std::string lower_case(std::string text)
{
    // The cast matters for bytes above 127: tolower is undefined for negative values other than
    // EOF, and char may be signed.
    for (char &c : text)
        c = char(std::tolower(uint8_t(c)));
    return text;
}

bool contains(const std::string &text, const char *part)
{
    return text.find(part) != std::string::npos;
}

// The emitter's colour, for a channel whose attribute doesn't tell it.
uint16_t default_emitter_key(int attribute, const std::string &name)
{
    // Only these attributes can stand for another colour, so only they are judged by the channel's
    // name; the others are their own key. The name must already be in lower case.
    switch (attribute) {
    case ATTRIB_COL1:
    case ATTRIB_COL2:
    case ATTRIB_WHITE:
    case ATTRIB_AMBER:
    case ATTRIB_UVLIME:
        // Tested first, so "uv cyan" counts as ultraviolet.
        if (contains(name, "uv") || contains(name, "ultra") || contains(name, "congo"))
            return KEY_ULTRAVIOLET;
        // A name with both words, such as "blue green", counts as cyan; "green" alone keeps the
        // attribute.
        if (contains(name, "cyan") || (contains(name, "green") && contains(name, "blue")))
            return KEY_CYAN;
    }
    return uint16_t(attribute);
}

// Finds emitters for one element and must serve all its attributes, because it remembers which
// defaults are taken. It holds references, so what it was built from must outlive it.
class EmitterSearch
{
public:
    EmitterSearch(const Personality &personality, int element, ElementColour &colour,
                  const FunctionSummary &function)
        : personality(personality), element(element), colour(colour), function(function)
    {
    }

    // Goes from the most specific source to the least, and stops at the first that yields an
    // emitter.
    void find(int attribute)
    {
        if (!fromFunction(attribute) && !fromTable(attribute))
            fromDefaults(attribute);
    }

private:
    // The index must lie within the fixture's emitters. An emitter without luminosity is reported
    // and refused, which sends find on to the next source. An attribute that already has an
    // emitter keeps it, as try_emplace replaces nothing.
    bool use(int attribute, int index)
    {
        const PersonEmitter &emitter = personality.emitters[index];
        if (emitter.luminosity > 0) {
            colour.emitters.try_emplace(uint16_t(attribute), &emitter);
            return true;
        }
        pers_element_error_report(personality, element, "Emitter %i has XY data but luminosity is set to 0.",
                                  index);
        return false;
    }

    bool fromFunction(int attribute)
    {
        const auto named = function.emitterOf.find(uint16_t(attribute));
        return named != function.emitterOf.end() && use(attribute, named->second);
    }

    bool fromTable(int attribute)
    {
        for (int i = 0; i < personality.emitter_count; ++i) {
            const PersonEmitter &emitter = personality.emitters[i];
            // The first entry with a known colour decides. If use refuses it, later entries for
            // the attribute aren't tried and the defaults come next.
            if (emitter.attribute == attribute && colour_xy_known(emitter.x, emitter.y))
                return use(attribute, i);
        }
        return false;
    }

    void fromDefaults(int attribute)
    {
        uint16_t key = uint16_t(attribute);
        std::string name;
        // With HSI the three attributes are asked for whether or not channels carry them, so no
        // channel is looked up and the attribute itself is the key.
        if (colour.kind != COLOUR_SETUP_HSI) {
            const ColourChannelRef *channel = colour.channelOf(attribute);
            if (!channel) {
                pers_element_error_report(personality, element,
                                          "Can't find channel in element for attribute %i", attribute);
                return;
            }
            name = lower_case(channel->name);
            key = default_emitter_key(attribute, name);
        }
        // Takes the first free entry for the key. An amber channel named "UV" gets the ultraviolet
        // one; a second such channel finds it used and ends up in the report below.
        for (size_t i = 0; i < std::size(default_emitters); ++i)
            if (!used[i] && default_emitters[i].attribute == key) {
                used[i] = true;
                colour.emitters.try_emplace(uint16_t(attribute), &default_emitters[i]);
                // Tells the emitter mix that at least one of its colours is assumed, not measured
                // for this fixture.
                colour.defaultEmitters = true;
                return;
            }
        pers_element_error_report(personality, element,
                                  "Can't find default emitter data for attribute %i: %s", attribute,
                                  name.c_str());
        // Without an emitter the attribute can't take part in the mix, so its bit is cleared.
        colour.attributeMask &= ~colour_attribute_bit(uint32_t(attribute));
    }

    const Personality &personality;
    const int element;
    ElementColour &colour;
    const FunctionSummary &function;
    std::bitset<std::size(default_emitters)> used; // no two channels share a default emitter
};

} // namespace

// The cyan, magenta and yellow attributes stand for red, green and blue light here: their x and y
// are the sRGB primaries, with luminosities of about 21, 71 and 7 percent.
const PersonEmitter default_emitters[8] = {
    {"", ATTRIB_CYAN, 0.64f, 0.33f, 21},          {"", ATTRIB_MAGENTA, 0.30f, 0.60f, 71},
    {"", ATTRIB_YELLOW, 0.15f, 0.06f, 7},         {"", ATTRIB_AMBER, 0.48f, 0.4597f, 21},
    {"", ATTRIB_WHITE, 0.3127f, 0.3290f, 71},     {"", ATTRIB_UVLIME, 0.395f, 0.515f, 44},
    {"", KEY_ULTRAVIOLET, 0.2534f, 0.117f, 0.6f}, {"", KEY_CYAN, 0.2534f, 0.117f, 6},
};

void find_colour_emitters(const Personality &personality, int element, ElementColour &colour,
                          const FunctionSummary &function)
{
    const bool hsi = colour.kind == COLOUR_SETUP_HSI;
    EmitterSearch search(personality, element, colour, function);
    // HSI asks for all three primaries whatever the mask says. The list is made once before the
    // loop, while search may still clear bits of the mask.
    for (int attribute : colour_attribute_list(hsi ? COLOUR_BIT_CYAN | COLOUR_BIT_MAGENTA | COLOUR_BIT_YELLOW
                                                   : colour.attributeMask))
        search.find(attribute);
}
