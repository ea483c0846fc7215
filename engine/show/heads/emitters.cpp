// The colour emitters of an LED fixture, and which of them stands behind a colour channel.
#include <algorithm>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/queries.h"

static bool is_colour_channel(const Personality *personality, const PersonChannel &channel)
{
    if (channel.type & (CHAN_16LO | CHAN_24BIT))
        return false; // the lower byte of a wider value
    return pers_mixes_colour(personality, int(channel.attribute));
}

// The attributes of the colour channels, each once, in channel order.
struct ColourAttributes {
    int count = 0;
    // Six places are enough because pers_mixes_colour accepts six attributes and each is entered
    // once. A further colour there needs more room here.
    uint16_t attribute[6];

    explicit ColourAttributes(const Personality *personality)
    {
        for (int i = 0; i < personality->channel_count; ++i) {
            const PersonChannel &channel = personality->channels[i];
            // Only the filled part of the array is searched; the rest has no value yet.
            if (is_colour_channel(personality, channel) &&
                std::find(attribute, attribute + count, channel.attribute) == attribute + count)
                attribute[count++] = uint16_t(channel.attribute);
        }
    }
};

int pers_emitter_remove(Personality *personality, int n)
{
    if (!personality || n < 0 || n >= personality->emitter_count)
        return 0;
    // The later emitters move down by one; copying from the front is right for this overlap. With
    // four emitters and n = 1, entries 2 and 3 go to 1 and 2. The array isn't reallocated, only
    // the count shrinks.
    std::copy(personality->emitters + n + 1, personality->emitters + personality->emitter_count,
              personality->emitters + n);
    --personality->emitter_count;
    return 1;
}

int pers_emitter_resize(Personality *personality, int count)
{
    // The count is stored in 16 bits, hence the upper limit.
    if (!personality || count < 0 || count > UINT16_MAX)
        return 0;
    if (count == personality->emitter_count)
        return 1;
    PersonEmitter *emitters = nullptr;
    if (count) {
        // The new array is allocated before the old one is freed, so a failure leaves the emitters
        // untouched. A count of 0 skips this and ends with a null pointer.
        emitters = alloc_person_emitters(uint16_t(count));
        if (!emitters)
            return 0;
        // When shrinking, the emitters at the end are lost; when growing, all existing ones are
        // kept in place.
        std::copy_n(personality->emitters, std::min<int>(count, personality->emitter_count), emitters);
    }
    if (personality->emitters)
        free_person_emitters(personality->emitters);
    personality->emitters = emitters;
    personality->emitter_count = uint16_t(count);
    return 1;
}

void pers_derive_emitters(Personality *personality)
{
    // Emitters that exist are never replaced, so data already entered survives repeated calls.
    if (!personality || personality->emitter_count)
        return;
    const ColourAttributes colours(personality);
    if (!colours.count || !pers_emitter_resize(personality, colours.count))
        return;
    // Emitter i belongs to the i-th colour attribute in channel order; pers_colour_emitter_at
    // relies on the same pairing.
    for (int i = 0; i < colours.count; ++i)
        personality->emitters[i].attribute = colours.attribute[i];
}

int pers_emitters_complete(const Personality *personality)
{
    // The empty list needs its own test, since all_of is true for it.
    if (!personality || !personality->emitter_count)
        return 0;
    return std::all_of(personality->emitters, personality->emitters + personality->emitter_count,
                       [](const PersonEmitter &emitter) { return emitter.luminosity != 0; });
}

// An emitter counts here even without a luminosity, unlike in the lookups below.
int pers_has_emitter(const Personality *personality, int attribute)
{
    return personality &&
           std::any_of(personality->emitters, personality->emitters + personality->emitter_count,
                       [=](const PersonEmitter &emitter) { return emitter.attribute == attribute; });
}

bool pers_mixes_colour(const Personality *personality, int attribute)
{
    if (!personality)
        return false;
    // Cyan, magenta and yellow count in every personality; white, amber and UV or lime only with
    // their option set.
    switch (attribute) {
    case ATTRIB_CYAN:
    case ATTRIB_MAGENTA:
    case ATTRIB_YELLOW:
        return true;
    case ATTRIB_WHITE:
        return personality->options & HEAD_OPTIONS_WHITE;
    case ATTRIB_AMBER:
        return personality->options & HEAD_OPTIONS_AMBER;
    case ATTRIB_UVLIME:
        return personality->options2 & HEAD_OPTIONS2_UVLIME;
    default:
        return false;
    }
}

// Several emitters may share an attribute: the first with a luminosity above 0 is taken and
// unmeasured ones are skipped. `personality` must not be null.
static const PersonEmitter *measured_emitter(const Personality *personality, int attribute)
{
    for (int i = 0; i < personality->emitter_count; ++i) {
        const PersonEmitter &emitter = personality->emitters[i];
        if (emitter.attribute == attribute && emitter.luminosity > 0)
            return &emitter;
    }
    return nullptr;
}

float pers_emitter_luminosity(const Personality *personality, int attribute, bool *found)
{
    // `found` is written in every case, so it must point to a bool.
    const PersonEmitter *emitter = personality ? measured_emitter(personality, attribute) : nullptr;
    *found = emitter;
    return emitter ? emitter->luminosity : 0;
}

const PersonEmitter *pers_channel_emitter(const Personality *personality, int attribute, bool *use_default)
{
    *use_default = false;
    // Without RGB mixing there is neither an emitter nor a default to use. `use_default` becomes
    // true only for an RGB fixture whose attribute has no measured emitter.
    if (!personality || !(personality->options & HEAD_OPTIONS_RGB))
        return nullptr;
    const PersonEmitter *emitter = measured_emitter(personality, attribute);
    *use_default = !emitter;
    return emitter;
}

const PersonEmitter *pers_channel_emitter_at(const Personality *personality, int channel, bool *use_default)
{
    *use_default = false;
    if (!personality || channel < 0 || channel >= personality->channel_count)
        return nullptr;
    return pers_channel_emitter(personality, int(personality->channels[channel].attribute), use_default);
}

const PersonEmitter *pers_colour_emitter_at(const Personality *personality, int n, bool *use_default)
{
    *use_default = false;
    if (!personality || n < 0 || n >= personality->emitter_count)
        return nullptr;
    const PersonEmitter *own = &personality->emitters[n];
    if (own->luminosity != 0 && personality->options & HEAD_OPTIONS_RGB)
        return own;
    // An unmeasured emitter, or one of a fixture without RGB, is looked up again through the n-th
    // colour attribute, which may lead to another emitter or to the default. Beyond the colour
    // attributes, emitter n itself is returned, measured or not.
    const ColourAttributes colours(personality);
    return n < colours.count ? pers_channel_emitter(personality, colours.attribute[n], use_default) : own;
}
