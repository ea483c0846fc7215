/*
 * Picks the colour that marks a head by the rule in head_colour_mode. head_display_colour looks up
 * the patched record and tag_of_head chooses the rule. The helpers that may find nothing return an
 * optional colour, so that having no tag stays apart from having a black one.
 */
#include "engine/display/head_colour_tags.h"

#include "engine/personality/icons/head_icons.h"
#include "engine/show/edits/links.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

#include <optional>

namespace
{

enum TagColour : uint32_t {
    TAG_RED = 0xFF0000,
    TAG_BLUE = 0x0000FF,
    TAG_CYAN = 0x00FFFF,
    TAG_YELLOW = 0xFFFF00,
    TAG_PINK = 0xFF80FF,
    TAG_GREEN = 0x00FF80,
    TAG_BROWN = 0x804000,
    TAG_ORANGE = 0xFFA500,
    TAG_GREY = 0xC0C0C0,
    TAG_WHITE = 0xFFFFFF,
};

using Tag = std::optional<uint32_t>;

// Drops the upper 8 bits. A colour that is black in the other 24 means no tag.
Tag tag_unless_black(uint32_t colour)
{
    return colour & TAG_WHITE ? Tag(colour & TAG_WHITE) : Tag();
}

uint32_t tag_of_kind(uint32_t icon)
{
    switch (icon) {
    case HEAD_ICON_SPOT:
        return TAG_BLUE;
    case HEAD_ICON_WASH:
        return TAG_RED;
    case HEAD_ICON_BEAM:
        return TAG_YELLOW;
    case HEAD_ICON_LARGE_MATRIX:
        return TAG_CYAN;
    case HEAD_ICON_PAR:
        return TAG_PINK;
    case HEAD_ICON_MOVING_LED:
        return TAG_GREEN;
    }
    return TAG_GREY;
}

// A black object still tags its heads, as this doesn't go through tag_unless_black. A head without
// an item, or whose item has no parent, gets no tag.
Tag tag_of_object(const HeadRecord &head)
{
    const StageItem *item = item_find_for_head(head.index);
    const StageItem *object = item && item->parent_id ? item_find(uint32_t(item->parent_id)) : nullptr;
    return object ? Tag(uint32_t(object->object_word) & TAG_WHITE) : Tag();
}

// In the order of the resistor code.
uint32_t tag_of_number(uint32_t number)
{
    constexpr TagColour colours[] = {TAG_BROWN, TAG_RED,  TAG_ORANGE, TAG_YELLOW,
                                     TAG_GREEN, TAG_BLUE, TAG_CYAN,   TAG_PINK};
    // Numbers from 8 on start again: 9 is red like 1.
    return colours[number % std::size(colours)];
}

// An unowned head that the current user may not control has no tag. Otherwise red stands in when
// the user found for the owner is 0, lies outside user_table or has black as colour.
Tag tag_of_user(const HeadRecord &head)
{
    if (!head.owner_number && !user_current_may_control(int(head.index)))
        return {};
    const int user = comms_console_user(head.owner_number);
    return tag_unless_black(user > 0 && user < USER_SLOTS ? user_table[user].colour : 0).value_or(TAG_RED);
}

Tag tag_of_head(const HeadRecord &head)
{
    // Indices count from 1: 512 is still in universe 0, 513 is in universe 1.
    const uint32_t universe = (head.index - 1) / 512;
    switch (head_colour_mode) {
    case HEAD_COLOUR_BY_KIND:
        return tag_of_kind(head_auto_icon_or_none(int(head.index)));
    case HEAD_COLOUR_BY_OBJECT:
        return tag_of_object(head);
    case HEAD_COLOUR_BY_CONSOLE:
        return tag_unless_black(net_session_mode ? colour_from_index(head.owner_number) : 0);
    case HEAD_COLOUR_PARKED:
        return head.state & STATE_PARKED ? Tag(TAG_RED) : Tag();
    case HEAD_COLOUR_OWN:
        return tag_unless_black(head.colour);
    case HEAD_COLOUR_BY_PROTOCOL:
        return tag_of_number(universe_flags[universe]);
    case HEAD_COLOUR_BY_UNIVERSE:
        return tag_of_number(universe);
    case HEAD_COLOUR_BY_USER:
        return tag_of_user(head);
    }
    return {};
}

} // namespace

// The order differs from that of tag_of_number: 0 is red here and brown there.
uint32_t colour_from_index(int index)
{
    constexpr uint32_t colours[] = {TAG_RED,   TAG_BLUE,  TAG_CYAN,   TAG_YELLOW, TAG_PINK,
                                    TAG_GREEN, TAG_BROWN, TAG_ORANGE, TAG_GREY,   TAG_WHITE};
    return index >= 0 && index < int(std::size(colours)) ? colours[index] : 0;
}

// Writes *colour in either case, so it must not be null. Callers should go by the result, since 1
// with black is possible for an object.
int head_display_colour(int head, uint32_t *colour)
{
    const HeadRecord *record = head_patched_record(head);
    const Tag tag = record ? tag_of_head(*record) : Tag();
    *colour = tag.value_or(0);
    return tag.has_value();
}
