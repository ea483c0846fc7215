// Where the channels stand in the palette that is worked on.

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/palettes.h"

uint16_t pal_order_current = PALETTE_NO_ORDER;

int pal_set_head_order(int id)
{
    return pal_set_head_order_rec(pal_by_id(id));
}

int pal_set_head_order_rec(const Palette *palette)
{
    if (!palette)
        return 0;
    uint32_t position = 0;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        if (chan_valid(entry.channel))
            head_table[entry.channel].work_time = position;
        ++position;
    }
    pal_order_current = palette->id;
    return 1;
}

ChannelEntry *pal_ordered_entry(const Palette *palette, uint32_t channel)
{
    if (!palette || !chan_valid(channel))
        return nullptr;
    if (palette->id != pal_order_current)
        pal_set_head_order_rec(palette);
    // work_time can be left from another palette when this one lacks the channel, so the entry is checked.
    const uint32_t position = head_table[channel].work_time;
    ChannelEntry *entry = palette->entries + position;
    return position < palette->count && entry->channel == channel ? entry : nullptr;
}
