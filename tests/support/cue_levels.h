// The DMX that a console would send for a cue of the loaded show.
#pragma once

#include <QString>
#include <strings.h>
#include <vector>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/cues/cues.h"
#include "engine/show/heads/heads.h"

// By its name or number; 0 when the show has none.
inline int find_cue(const QString &name)
{
    const int number = name.toInt();
    if (number >= 1 && number <= CUE_MAX && cue_table[number])
        return number;
    for (const Scene *cue : cue_table)
        if (cue && !strcasecmp(cue->name, name.toUtf8()))
            return cue->id;
    return 0;
}

// Heads that the cue doesn't hold stand at their defaults.
inline std::vector<uint8_t> levels_of(const Scene &cue)
{
    std::vector<uint8_t> levels(static_cast<size_t>(channel_count));
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        levels[record->index - 1] = uint8_t(record->default_value);
    for (uint32_t i = 0; i < cue.channel_count; ++i)
        if (chan_valid(cue.channels[i].channel))
            levels[cue.channels[i].channel - 1] = cue.channels[i].value;
    return levels;
}
