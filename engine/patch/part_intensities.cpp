/*
 * Counts, for each part of a head, the intensities and the colour channels of its elements, to
 * decide where a virtual dimmer makes sense. The constructor does all the counting in one pass
 * over the records, and the questions asked later read only these totals.
 */
#include "engine/patch/part_intensities.h"

#include "engine/show/heads/head_records.h"

bool attribute_mixes_colour(int attribute)
{
    return (attribute >= ATTRIB_CYAN && attribute <= ATTRIB_WHITE) || attribute == ATTRIB_AMBER ||
           attribute == ATTRIB_UVLIME;
}

bool person_is_dimmer(const Personality &personality)
{
    // The count is tested first, as all_of is true for an empty range and a type without channels
    // would pass for a dimmer.
    return personality.channel_count &&
           std::all_of(personality.channels, personality.channels + personality.channel_count,
                       [](const PersonChannel &channel) { return channel.attribute == ATTRIB_INTENSITY; });
}

PartIntensities::PartIntensities(std::span<const HeadRecord> records)
{
    for (const HeadRecord &record : records) {
        // Fine channels are left out, so a 16-bit intensity counts once.
        if (!record.personality || chan_is_fine(record.chan_type))
            continue;
        const int part = chan_part(head_person_channel(record));
        if (record.attribute == ATTRIB_INTENSITY) {
            ++intensities[part];
            any = true;
        } else if (record.element && attribute_mixes_colour(record.attribute)) {
            ++colours[part];
            highest = std::max<int>(highest, record.element);
        }
    }
}

bool PartIntensities::element_colours() const
{
    return std::any_of(std::begin(colours), std::end(colours), [](int count) { return count > 0; });
}

bool PartIntensities::dimmable_elements() const
{
    // Both conditions must hold in the same part: colours in part 0 and no intensity there is
    // enough, whatever part 1 has.
    for (int part = 0; part < PERSON_PARTS; ++part)
        if (colours[part] && intensities[part] <= 1)
            return true;
    return false;
}

bool PartIntensities::takes_dimmer(const HeadRecord &record) const
{
    if (!any)
        return true;
    const int part = chan_part(head_person_channel(record));
    // A single intensity may be a master over several elements, so they can still take dimmers;
    // with exactly one element it already dims that one. Two or more intensities rule it out.
    return !intensities[part] ||
           (intensities[part] == 1 && record.personality->parts[part].element_count != 1);
}
