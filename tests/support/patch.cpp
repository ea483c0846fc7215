/*
 * Resets the engine to an empty patch of a given size and builds fixture types for it directly
 * from test data.
 */
#include "tests/support/patch.h"

#include <cstdio>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"

EmptyPatch::EmptyPatch(int universes)
{
    engine_set_universes(universes);
    prog_memory_init();
}

Personality *make_personality(const char *manufacturer, const char *name,
                              const std::vector<TestChannel> &channels, uint32_t options)
{
    Personality *personality = alloc_person(uint32_t(channels.size()));
    snprintf(personality->manufacturer, sizeof personality->manufacturer, "%s", manufacturer);
    snprintf(personality->short_name, sizeof personality->short_name, "%s", name);
    snprintf(personality->file_stem, sizeof personality->file_stem, "%s_%s", manufacturer, name);
    personality->options = options;
    personality->channels = alloc_person_channels(uint32_t(channels.size()));
    for (size_t i = 0; i < channels.size(); ++i) {
        personality->channels[i].attribute = channels[i].attribute;
        personality->channels[i].element = channels[i].element;
        personality->channels[i].type = channels[i].type;
        // The part number is shifted up to its own place within type2.
        personality->channels[i].type2 = channels[i].part << PERSON_PART_SHIFT;
    }
    pers_refresh_derived(personality);

    // Follows the address of each next pointer, so an empty list needs no special case. The id
    // ends up one above that of the last entry: a last id of 5 gives 6, while an empty list leaves
    // 2.
    Personality **link = &personalities;
    personality->id = 2; // 1 is the generic dimmer
    while (*link) {
        personality->id = uint16_t((*link)->id + 1);
        link = &(*link)->next;
    }
    *link = personality;
    return personality;
}
