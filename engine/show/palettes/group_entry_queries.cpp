// What the entry of a group means for its first head: levels and times.

#include <algorithm>
#include <optional>

#include "engine/show/palettes/fan_places.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"

// Works out what one attribute entry of a group means on a single head, as a level and as a pair
// of times. The channel is looked up first, then entry_level turns the entry into a level between
// 0 and FULL_LEVEL on it. gcue_attr_value uses that for the first value and gcue_attr_level for
// the far end of a fan. Both return 0 and leave the level untouched when the entry has nothing to
// give, so the result has to be tested first.
HeadRecord *gcue_head_of(const GroupScene *element, int attribute, int last_head)
{
    return head_patched_record(gcue_attr_channel(element, attribute, last_head));
}

static int entry_level(const GroupEntry &entry, const HeadRecord *channel, int palette, int value)
{
    // A range value needs a head's ranges to become a level, so without a channel it gives 0.
    if (!channel)
        return entry.flags & GENTRY_RANGE_TYPE ? 0 : std::clamp(value, 0, FULL_LEVEL);
    const int index = int(channel->index);
    if (palette)
        return std::clamp(pal_element_values(index, uint16_t(palette), nullptr) + value, 0, FULL_LEVEL);
    if (entry.flags & GENTRY_NO_VALUE)
        return std::clamp(head_real_channel(index) + value, 0, FULL_LEVEL);
    if (entry.flags & GENTRY_RANGE_TYPE) {
        const int first =
            level_in_range(index, entry.value, entry.flags & GENTRY_RANGE_TYPE, entry.range_position);
        // Only what goes beyond entry.value is added to the range's level. With entry.value 3 and
        // value 13 that is 10.
        return std::clamp(first + value - entry.value, 0, FULL_LEVEL);
    }
    return mirrored_level(*channel->personality, channel->attribute, std::clamp(value, 0, FULL_LEVEL));
}

int gcue_attr_value(const GroupScene *element, int attribute, int *level)
{
    if (!gcue_is_set(element, attribute))
        return 0;
    const GroupEntry &entry = element->entries[attribute];
    *level = entry_level(entry, gcue_head_of(element, attribute, 0), entry.palette, entry.value);
    return 1;
}

int gcue_attr_level(const GroupScene *element, int attribute, int *level)
{
    if (!gcue_is_set(element, attribute) || !(element->entries[attribute].flags & GENTRY_FAN))
        return 0;
    const GroupEntry &entry = element->entries[attribute];
    // A second palette replaces the sum. Without one, value 100 and value2 50 are passed on as
    // 150.
    const HeadRecord *channel = gcue_head_of(element, attribute, 0);
    *level = entry.palette2 ? entry_level(entry, channel, entry.palette2, 0)
                            : entry_level(entry, channel, entry.palette, entry.value + entry.value2);
    return 1;
}

// ---- Times ----

static std::optional<TimeWord> class_delay_word(const GroupScene *element, int attribute,
                                                const GroupScene *other)
{
    switch (attribute_class(uint32_t(attribute))) {
    case CHAN_COL:
        return TIME_DELAY_COLOUR;
    case CHAN_BEAM:
        return TIME_DELAY_BEAM;
    case CHAN_DIM: {
        // Without another scene to compare with, the level counts as rising.
        const bool falls = other && element->entries[attribute].value < other->entries[attribute].value;
        return falls ? TIME_DELAY_HTP_OUT : TIME_DELAY_HTP_IN;
    }
    }
    return {};
}

int gcue_time_values(int *delay, int *fade, const Scene *cue, const GroupScene *element, int attribute,
                     const GroupScene *other, int use_alternative, const uint16_t *alternative)
{
    constexpr uint32_t snaps_at_start = 0x20000;
    constexpr uint32_t snaps_at_end = 0x30000;
    *delay = *fade = 0;
    if (!cue || !element || !attribute_valid(attribute))
        return 0;
    const GroupEntry &entry = element->entries[attribute];
    if (entry.flags & GENTRY_TIMED) {
        // An entry that snaps at its end waits out the fade as well: delay 2000 and fade 3000
        // become 5000 and 0.
        const uint32_t form = entry.flags & GENTRY_TIME_FLAGS;
        *delay = stored_time(int64_t(entry.times.delay) + (form == snaps_at_end ? entry.times.fade : 0));
        *fade = form == snaps_at_start || form == snaps_at_end ? 0 : stored_time(entry.times.fade);
    } else if (const auto word = class_delay_word(element, attribute, other)) {
        // The fade index relies on the fade words standing in the same order as the delay words.
        const uint16_t *times = use_alternative && alternative ? alternative : cue->time_words;
        *delay = times[*word];
        *fade = times[*word + TIME_FADE_HTP_IN - TIME_DELAY_HTP_IN];
    }
    return 1;
}
