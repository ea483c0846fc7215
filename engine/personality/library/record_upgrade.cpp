/*
 * Converts what older files hold into present values, in place on a Personality. The reader
 * upgrades the channels first and the colour options right after them, and calls upgrade_person
 * and then pers_after_read when the record is complete. The version tests go through older_than
 * and the global show_file_version, which therefore must still be that of the file being read.
 * Some limits and repairs apply to every version.
 */
#include "engine/personality/library/record_upgrade.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <strings.h>

#include "engine/personality/index/index.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/heads/queries.h"
#include "engine/personality/library/person_fields.h"

// Channels with one of these bits aren't counted as a further use of their attribute in
// number_elements.
constexpr uint32_t lower_byte = CHAN_16LO | CHAN_24BIT;

// Bits that the patch sets in its own copy of the type.
constexpr uint32_t patch_bits =
    CHAN_MULTI_HEAD | CHAN_MULTI_FIRST | CHAN_MULTI_MAIN | CHAN_DUP_REP | CHAN_USER_BLOCKED | CHAN_DUP_FIRST;
// In files older than FV_KESTO_INT_IGNORE these bits are cleared, whatever was stored.
constexpr uint32_t newer_bits = CHAN_IGNORE | CHAN_INDEPENDENT | CHAN_NO_SELECT;

// A file of exactly the given version counts as new.
static bool older_than(int version)
{
    return show_file_version < version;
}

// The order matters: the attribute must be a number before it is compared, and it is limited last,
// when no step changes it any more.
void upgrade_channel(PersonChannel &channel)
{
    // A channel with neither bit becomes LTP, so code after this can count on one of them.
    if (!(channel.type & (CHAN_HTP | CHAN_LTP)))
        channel.type |= CHAN_LTP;
    channel.type &= ~patch_bits;
    // A mask of 0x20 has five zeros below its bit and becomes attribute 5. An empty mask gives the
    // bit width of the type, which the limit at the end has to deal with.
    if (older_than(FV_KESTO_ATTRIB64)) // the attribute was a mask of one bit
        channel.attribute = uint32_t(std::countr_zero(channel.attribute));
    if (older_than(FV_KESTO_INT_IGNORE)) {
        channel.type &= ~newer_bits;
        // Fine pan and tilt had attributes of their own.
        if (channel.attribute == ATTRIB_CTC || channel.attribute == ATTRIB_CTO) {
            // The two old numbers are used for other attributes in newer files, so this may happen
            // only behind the version test.
            channel.attribute = channel.attribute == ATTRIB_CTC ? ATTRIB_PAN : ATTRIB_TILT;
            channel.type = (channel.type & ~CHAN_16BIT) | CHAN_16LO;
        }
    }
    // Later code uses the attribute as an index into arrays of PERSON_ATTRIBUTES entries.
    if (channel.attribute >= PERSON_ATTRIBUTES)
        channel.attribute = ATTRIB_INTENSITY;
}

// Amber and white once were one option, whatever the fourth emitter was.
void upgrade_colour_options(Personality &person)
{
    if (!older_than(FV_KESTO_COL_ATTRIBS))
        return;
    // This looks at options2, which read_into presets from the personality being replaced.
    if (person.options2 & HEAD_OPTIONS2_UVLIME) {
        person.options |= HEAD_OPTIONS_AMBER | HEAD_OPTIONS_WHITE;
    } else if (person.options & HEAD_OPTIONS_WHITE) {
        person.options |= HEAD_OPTIONS_AMBER;
    } else if (person.options & HEAD_OPTIONS_AMBER) {
        // With amber alone the channel names decide: a white or amber channel called "Cool White"
        // adds the white option, and one called "Amber" doesn't.
        for (int i = 0; i < person.channel_count; ++i) {
            const PersonChannel &channel = person.channels[i];
            if ((channel.attribute == ATTRIB_WHITE || channel.attribute == ATTRIB_AMBER) &&
                strcasestr(channel.name, "white"))
                person.options |= HEAD_OPTIONS_WHITE;
        }
    }
}

// Relies on ATTRIB_POS1 to ATTRIB_POS6 being consecutive numbers.
static bool is_position(uint32_t attribute)
{
    return attribute == ATTRIB_PAN || attribute == ATTRIB_TILT ||
           (attribute >= ATTRIB_POS1 && attribute <= ATTRIB_POS6);
}

// The oldest files have only the locate value. The default and highlight values are made of it.
static void derive_default_and_high_light(Personality &person)
{
    for (int i = 0; i < person.channel_count; ++i) {
        PersonChannel &channel = person.channels[i];
        // Copied with its set bit, so a channel without a locate value has no default either.
        channel.default_value = channel.locate_value;
        if (!(channel.locate_value & PERSON_VALUE_SET))
            continue;
        // A fixture shall not light up by default: a dimmer with locate value 255 gets default 0
        // and high light 255.
        if (channel.attribute == ATTRIB_INTENSITY || channel.attribute == ATTRIB_INTENSITY2)
            channel.default_value = PERSON_VALUE_SET;
        // High light must not move the fixture. A pan channel at 128 keeps 128 as its default and
        // gets no high light from here.
        if (!is_position(channel.attribute))
            channel.high_light = channel.locate_value;
    }
}

// Low light is the fixture in blue.
static void derive_low_light(Personality &person)
{
    PersonChannel *end = person.channels + person.channel_count;
    // One low light value anywhere means the record has its own, and nothing is derived.
    if (std::any_of(person.channels, end, [](const PersonChannel &channel) { return channel.low_light; }))
        return;
    // The first preset called "blue" in any spelling of case is taken; blue is null if there is
    // none.
    const Preset *blue = person.presets;
    while (blue && strcasecmp(blue->name, "blue"))
        blue = blue->next;
    // Entries may name channel 0 in a record without channels, hence the test.
    for (int i = 0; blue && i < blue->count; ++i)
        if (blue->entries[i].channel < person.channel_count)
            person.channels[blue->entries[i].channel].low_light = PERSON_VALUE_SET | blue->entries[i].value;
    // Runs after the preset, so the intensity of the preset is overruled. With a blue preset the
    // fixture uses its high light intensity, otherwise 128 of 255.
    for (PersonChannel *channel = person.channels; channel < end; ++channel)
        if (channel->attribute == ATTRIB_INTENSITY)
            channel->low_light = blue ? channel->high_light : PERSON_VALUE_SET | 128;
}

static void fill_element_names(Personality &person)
{
    char manufacturer[sizeof(HeadIndexEntry::manufacturer)];
    char name[sizeof(HeadIndexEntry::name)];
    char mode[sizeof(HeadIndexEntry::mode)];
    char alias[sizeof(HeadIndexEntry::alias)];
    // If the element has no stem or the library doesn't know it, the names stay as they were read.
    if (!person.element_stem[0] ||
        !headidx_library_names(person.element_stem, manufacturer, name, mode, alias))
        return;
    snprintf(person.element_manufacturer, sizeof person.element_manufacturer, "%s", manufacturer);
    // The precision cuts the text on purpose: at most 15 characters here and 78 for the alias.
    snprintf(person.element_short_name, sizeof person.element_short_name, "%.15s", name);
    snprintf(person.element_mode, sizeof person.element_mode, "%s", mode);
    snprintf(person.alias_name, sizeof person.alias_name, "%.78s", alias);
}

// Channels of the same attribute belong to one element after the other.
static void number_elements(Personality &person)
{
    // What the first pass finds out about one attribute, and the number the second pass hands out
    // next.
    struct Use {
        int count = 0;
        bool same_names = true;
        const char *name = nullptr;
        uint16_t next = 0;
    } uses[PERSON_ATTRIBUTES];

    for (int i = 0; i < person.channel_count; ++i) {
        const PersonChannel &channel = person.channels[i];
        // A fine channel belongs to the coarse one before it and would make a single use look like
        // two.
        if (channel.type & lower_byte)
            continue;
        Use &use = uses[channel.attribute];
        if (use.count++ == 0)
            use.name = channel.name;
        else if (strcasecmp(use.name, channel.name))
            use.same_names = false;
    }
    // A second pass is needed, because the first number depends on whether all names of the
    // attribute agree. Three channels called "Red" get 1, 2 and 3, while "Red A" and "Red B" get 0
    // and 1.
    for (int i = 0; i < person.channel_count; ++i) {
        PersonChannel &channel = person.channels[i];
        Use &use = uses[channel.attribute];
        // An attribute that occurs once keeps the element it has.
        if (use.count <= 1)
            continue;
        // Takes the number just given to its coarse channel, which is why the channels are handled
        // in order.
        if (channel.type & CHAN_16LO && i > 0)
            channel.element = person.channels[i - 1].element;
        else
            channel.element = uint16_t(use.next++ + (use.same_names ? 1 : 0));
    }
}

// The steps build on each other: low light uses the high light values made just before. It needs
// the presets too, so the whole record must have been read.
void upgrade_person(Personality &person)
{
    if (older_than(FV_KESTO_LED))
        derive_default_and_high_light(person);
    if (older_than(FV_KESTO_LOWLIGHT))
        derive_low_light(person);
    if (older_than(FV_KESTO_PERSON_MODE)) // the text that is the mode now was the full name
        snprintf(person.full_name, sizeof person.full_name, "%s", person.mode);
    if (older_than(FV_KESTO_MEDIA_SERVER)) {
        // Replaces the code bits and leaves the other bits of type2 alone. The attributes must
        // have been upgraded by now.
        for (int i = 0; i < person.channel_count; ++i)
            person.channels[i].type2 = (person.channels[i].type2 & ~PERSON_CHANNEL_CODE_MASK) |
                                       attr_channel_code(int(person.channels[i].attribute));
        headidx_fill_visualiser_names(&person, 0);
    }
    if (older_than(FV_KESTO_PATCH_NAME)) {
        fill_element_names(person);
        // Without a stored origin the personality counts as its own origin.
        snprintf(person.origin_stem, sizeof person.origin_stem, "%s", person.file_stem);
    }
    if (person.options & HEAD_OPTIONS_DUP && older_than(FV_KESTO_DMX_OFFSET))
        number_elements(person);
}

// ---- Every personality, whatever its version -------------------------------------------------------------

// The media player's own output once came with all its keystone and blending channels at half.
static void mend_output_defaults(Personality &person)
{
    constexpr int first = 23;
    constexpr uint8_t wrong[] = {128, 0, 128, 0, 128, 128, 128, 128, 128, 128, 128, 128, 128, 128, 128, 128};
    constexpr uint8_t right[] = {0, 0, 255, 255, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255, 0, 0};
    // The channel count also keeps the range below, channels 23 to 38, inside the array.
    if (strcmp(person.manufacturer, "Vendrel") || strcmp(person.mode, "Output") || person.channel_count != 50)
        return;
    PersonChannel *channels = person.channels + first;
    // One differing value means that somebody set these channels, so nothing is touched. The set
    // bit is compared too.
    for (size_t i = 0; i < std::size(wrong); ++i)
        if (channels[i].default_value != (PERSON_VALUE_SET | wrong[i]))
            return;
    for (size_t i = 0; i < std::size(right); ++i)
        channels[i].default_value = channels[i].locate_value = PERSON_VALUE_SET | right[i];
}

// Runs after upgrade_person, on records of any version.
void pers_after_read(Personality *personality)
{
    mend_output_defaults(*personality);
    pers_derive_emitters(personality);
    // Zero or a negative value becomes 1.
    if (!(personality->emitter_gamma > 0))
        personality->emitter_gamma = 1;
}
