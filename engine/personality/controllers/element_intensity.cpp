/*
 * Reads and sets the intensity of one element, either on its own channels or on a virtual dimmer
 * linked to its cyan channel. The constructor decides which, from the personality alone; the link
 * is looked up in the patch at every access, so a changed patch takes effect without rebuilding
 * the object.
 */
#include "engine/personality/controllers/element_intensity.h"

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

// The virtual dimmer that the patch links to a channel, 0 without one.
static int linked_dimmer(int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    const HeadRecord *dimmer = record ? head_patched_record(record->vdim_channel) : nullptr;
    return dimmer && dimmer->state & STATE_VDIM_RECORD ? int(dimmer->index) : 0;
}

// An intensity channel with a coarse byte wins. The cyan channel stands in if there is none.
ElementIntensity::ElementIntensity(const Personality &personality, int element)
{
    int colour = -1;
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &c = personality.channels[i];
        if (c.element != element || c.type & CHAN_24BIT)
            continue;
        if (c.attribute == ATTRIB_INTENSITY)
            (c.type & CHAN_16LO ? channel.fine : channel.coarse) = i;
        else if (c.attribute == ATTRIB_CYAN && !(c.type & CHAN_16LO))
            colour = i;
    }
    if (channel.coarse < 0 && colour >= 0) {
        viaVirtualDimmer = true;
        channel.coarse = colour;
    }
}

float ElementIntensity::level(const LevelReader &read, int base) const
{
    if (!viaVirtualDimmer)
        return channel_pair_read(channel, read, base).level;
    const int dimmer = linked_dimmer(base + channel.coarse);
    if (!dimmer)
        return 0;
    const ChannelLevel level = read(dimmer);
    return level.available ? level.value / 255.0f : 0;
}

void ElementIntensity::setLevel(const LevelWriter &write, int base, float level) const
{
    // The dimmer is an absolute channel, so it becomes the base with offset 0 and no fine byte.
    // Without a link nothing is written.
    if (!viaVirtualDimmer)
        channel_pair_write(channel, write, base, level);
    else if (const int dimmer = linked_dimmer(base + channel.coarse))
        channel_pair_write({0, -1}, write, dimmer, level);
}
