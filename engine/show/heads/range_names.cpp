// What to call a DMX value of a head's channel.

#include "engine/show/heads/ranges.h"

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/edits/links.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/range_links.h"

// Bitmap heads choose an image by bank and number. The pair becomes a code that the icon and media-server
// code reads; 0 = no image.
static uint32_t bitmap_image_code(int bank, int value)
{
    if (bank == 0)
        return value - 0xC000;
    if (bank >= 128)
        return uint32_t(value) | uint32_t(bank - 128) << 24;
    if (value == 0)
        return 0;
    const int number = bank < 64 ? (bank - 1) * 256 + value : (bank - 64) * 256 + value + 0x400;
    return number > 0x7FF ? 0 : number - 0x8000;
}

// The channel that holds the image bank of a bitmap head whose image channel this is, else null.
static const HeadRecord *bitmap_bank_channel(const HeadRecord *record)
{
    const Personality *personality = record->personality;
    const int channel = personality->attribute_channels[ATTRIB_GOBO2];
    if (record->attribute != ATTRIB_GOBO1 || channel == PERSON_NO_CHANNEL ||
        !pers_is_generic_bitmap(personality))
        return nullptr;
    return head_sibling(record, channel);
}

// CIE x and y make a colour only together, so a value of one of these channels has no name.
static bool is_cie_xy_channel(const HeadRecord *record)
{
    return (record->attribute == ATTRIB_CYAN || record->attribute == ATTRIB_MAGENTA) &&
           pers_colour_mix_type(record->personality) == COLOUR_MIX_CIE_XY;
}

const char *head_channel_value_text(int row, int value, uint32_t *icon_id, int media_flag)
{
    uint32_t unused;
    uint32_t &icon = icon_id ? *icon_id : unused;
    const HeadRecord *record = head_patched_record(row);
    if (!record || !record->personality->ranges)
        return "";
    icon = 0;
    if (is_cie_xy_channel(record))
        return "";
    if (record->personality->range_count) {
        // Asking for the list also makes the media server fetch its thumbnails.
        int count = 0;
        if (head_channel_is_dynamic(row) && !media_value_label(row, &count, media_flag, 1))
            return "";
        if (const PersonRange *range = head_active_range_fresh(row, value, 0)) {
            icon = range->icon;
            return range->name;
        }
    }
    if (const HeadRecord *bank = bitmap_bank_channel(record))
        icon = bitmap_image_code(head_level_now(bank), value);
    return "";
}

// Whether the linked range applies when the head's channels stand at `values`. Follows one further link.
static bool link_holds(const Personality *personality, const PersonRange &range, const uint8_t *values)
{
    if (range.linked_channel >= personality->channel_count)
        return true;
    const PersonRange *other = pers_range_for_value(personality, range.linked_channel, range.linked_value);
    if (!other || !range_holds(*other, values[range.linked_channel]))
        return false;
    if (!(other->flags & PERSON_RANGE_LINKED) || other->linked_channel >= personality->channel_count)
        return true;
    const PersonRange *third = pers_range_for_value(personality, other->linked_channel, other->linked_value);
    return third && range_holds(*third, values[other->linked_channel]);
}

const char *head_range_name_with_values(int row, int value, uint32_t *icon_id, const uint8_t *values,
                                        int *linked)
{
    uint32_t unused_icon;
    int unused_linked;
    uint32_t &icon = icon_id ? *icon_id : unused_icon;
    int &depends = linked ? *linked : unused_linked;
    depends = 0;
    const HeadRecord *record = head_patched_record(row);
    if (!record || !record->personality->ranges)
        return nullptr;
    icon = 0;
    if (is_cie_xy_channel(record))
        return "";

    const Personality *personality = record->personality;
    const auto ranges = head_ranges_serving(record).ranges;
    if (ranges_are_dynamic(ranges) && !pers_is_generic_bitmap(personality)) {
        depends = 1;
        return "";
    }
    const PersonRange *answer = nullptr;
    for (const PersonRange &range : ranges) {
        if (!range_holds(range, value))
            continue;
        if (range.flags & PERSON_RANGE_LINKED) {
            depends = 1;
            if (!values)
                return "";
            if (!answer)
                answer = &range;
            if (!link_holds(personality, range, values))
                continue;
        }
        answer = &range;
        break;
    }
    if (answer) {
        icon = answer->icon;
        return answer->name;
    }
    if (bitmap_bank_channel(record)) {
        depends = 1;
        if (values)
            icon = bitmap_image_code(values[personality->attribute_channels[ATTRIB_GOBO2]], value);
    }
    return "";
}
