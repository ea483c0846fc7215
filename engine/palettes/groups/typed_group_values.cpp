// Typed values: "50", "20>80", or "20>>60" for a range around 20; ranges with "/repeat/grouping",
// "//grouping" or
// "/.steps".

#include <cstdio>
#include <cstring>

#include "engine/display/typed_levels.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/fan.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// Tries the three forms in turn and cuts the text at the slash, so the level can be parsed
// afterwards. "60/2/3" gives repeat 2 and grouping 3, "60//3" only the grouping, "60/.4" four
// steps. "60/2" matches none completely, but the first attempt has already stored repeat 2. What
// isn't typed keeps the value that the caller put in.
static void read_fan_suffix(char *text, GroupFan *fan)
{
    char *suffix = strchr(text, '/');
    if (!suffix)
        return;
    if (sscanf(suffix, "/%i/%i", &fan->repeat, &fan->grouping) != 2 &&
        sscanf(suffix, "//%i", &fan->grouping) != 1)
        sscanf(suffix, "/.%i", &fan->steps);
    *suffix = 0;
}

namespace
{

// Reads levels as the group's first head understands them, and gives them as a group holds them.
class TypedLevels
{
public:
    // The present level goes to the parser along with the text. If the group has no value in the
    // programmer, the real level of its first head stands in.
    TypedLevels(const Scene &scene, int group, int attribute) : attribute(attribute)
    {
        const HeadRecord *head = group_nth_head(group, 0);
        channel = head_patched_record(head ? head_value_channel(int(head->index), attribute) : 0);
        if (!gcue_attr_value(gcue_find(&scene, group), attribute, &now) && channel && &scene == prog_scene)
            now = head_real_channel(int(channel->index));
    }

    int read(const char *text) const { return in_group(parse(text, now)); }
    // A width is a distance and not a level, so it isn't mirrored.
    int read_width(const char *text, int width) const { return parse(text, width); }

private:
    int parse(const char *text, int current) const
    {
        return parse_attribute_value(channel ? int(channel->index) : 0, attribute, text, current);
    }
    int in_group(int level) const
    {
        return channel ? mirrored_level(*channel->personality, attribute, level) : level;
    }

    int attribute;
    const HeadRecord *channel;
    int now = 0;
};

// A fan from one level to another, in the form that is set for fans.
GroupFan typed_fan()
{
    constexpr int mirrored = 1, from_first = 2;
    return {0, 0, fan_shape == FAN_MIRRORED ? mirrored : from_first, fan_repeat, fan_group_size, fan_blocks};
}

} // namespace

int gcue_set_text(Scene *scene, int group, int attribute, const char *text)
{
    if (!group_by_id(group) || !attribute_valid(attribute))
        return 0;
    const GroupScene *element = gcue_find(scene, group);
    // A copy, so the times handed to gcue_set don't point into the element that it changes.
    const GroupEntry present = element ? element->entries[attribute] : GroupEntry{};
    const TypedLevels levels(*scene, group, attribute);

    char typed[200];
    snprintf(typed, sizeof typed, "%s", text);
    // "20>80" splits into "20" and "80". For "20>>60" the rest still begins with ">", which marks
    // a range around the value.
    char *second = strchr(typed, '>');
    if (second)
        *second++ = 0;
    const int value = levels.read(typed);
    GroupFan fan = {};
    if (second && *second == '>') {
        read_fan_suffix(++second, &fan);
        fan.value2 = levels.read_width(second, present.value2);
    } else if (second) {
        fan = typed_fan();
        read_fan_suffix(second, &fan);
        // The suffix must be cut off before this. Both ends are in the group's form, so the
        // difference has the right sign: on a mirrored attribute, 0x2000 to 0x8000 becomes 0xDFFF
        // to 0x7FFF, a width of -0x6000.
        fan.value2 = levels.read(second) - value;
    }
    // A new value keeps the times that the entry had.
    return gcue_set(scene, group, attribute, value, 0,
                    present.flags & GENTRY_TIMED ? &present.times : nullptr,
                    second ? &fan : nullptr) != nullptr;
}
