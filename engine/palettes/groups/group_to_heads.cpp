// Taking the selected heads out of the value of a group.

#include <algorithm>
#include <memory>
#include <span>

#include "engine/palettes/groups/group_conversion.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/cues/programming.h"
#include "engine/show/programmer/programmer.h"

namespace
{

// Counts the elements that stand before this one in the scene's list. An element that isn't in the
// list, or null, gives the length of the list, so the result only ranks elements that belong to
// the scene.
int place_of(const Scene &scene, const GroupScene *element)
{
    int place = 0;
    for (const GroupScene *other = scene.groups; other && other != element; other = other->next)
        ++place;
    return place;
}

// A smaller group would spread it anew, so each head keeps its own part. Only the programmer has room for
// that.
bool spreads(const Scene &scene, const GroupEntry &entry)
{
    return &scene == prog_scene &&
           ((entry.flags & GENTRY_FAN) || ((entry.flags & GENTRY_TIMED) && (entry.times.flags & CTF_SPREAD)));
}

// Values that stand later in the scene have won over the source's all along, and go on doing so.
void hand_over(Scene &scene, const GroupScene &source, int group, int attribute)
{
    // Entries that spread stay behind here; keep_in_programmer writes them head by head.
    GroupScene *target = gcue_find(&scene, group);
    const int place = place_of(scene, &source);
    // With the source at place 2, a target at place 0 was overruled by it, so its entries are
    // replaced. A target at place 4 already won, so only its unset attributes are filled.
    const bool overwrite = !target || place_of(scene, target) < place;
    if (!target) {
        target = gcue_add(&scene, group);
        if (!target)
            return;
        // The new element is taken from the end of the list to the place right behind the source.
        // Left at the end, it would overrule groups that used to win over the source.
        gcue_move(&scene, scene.group_count - 1, place + 1);
    }
    for (const GroupEntry &entry : source.entries) {
        const auto own = int(&entry - source.entries);
        if ((attribute == GROUP_ALL_ATTRIBUTES || attribute == own) && (entry.flags & GENTRY_SET) &&
            !spreads(scene, entry) && (overwrite || !gcue_is_set(target, own)))
            target->entries[own] = entry;
    }
    target->flags |= GELEMENT_CHANGED;
}

const ChannelEntry *entry_in(const Scene &values, const HeadRecord &channel)
{
    return channel_entry_find(values.channels, values.channel_count, channel.index);
}

// Expands the groups from the element on, and then only those behind it. Where the two results
// differ, the element made the difference, and that value is written to the head's own channel.
// hand_over has to run first: the groups it filled stand behind the element, so what they supply
// equally isn't written again.
void keep_in_programmer(GroupScene &element, const GroupCover &cover, int attribute)
{
    using Values = std::unique_ptr<Scene, void (*)(Scene *)>;
    // Later groups keep what they give, but not the dark that they leave in elements without a value.
    Scene part = *prog_scene;
    // The copy starts its list at the element, so earlier groups don't count. The programmer's own
    // list stays as it is.
    part.groups = &element;
    const Values values(gcue_expand_groups(&part), free_scene);
    part.groups = element.next;
    const Values later_values(gcue_expand_groups(&part), free_scene);
    if (!values || !later_values)
        return;
    ProgrammerEdit edit;
    for (const auto &[head, state] : cover.heads) {
        for (const HeadRecord *channel = head_first_record(int(head)); channel;
             channel = head_next_record()) {
            // A covering group already carries this attribute, unless the entry spreads, which
            // hand_over left out. The validity check comes first because the attribute is the
            // index into the entries.
            if (state.covered_by && attribute_valid(channel->attribute) &&
                !spreads(*prog_scene, element.entries[channel->attribute]))
                continue;
            const ChannelEntry *entry = entry_in(*values, *channel);
            const ChannelEntry *later = entry_in(*later_values, *channel);
            // A channel that has its own value in the programmer keeps it.
            if (!entry || (later && later->value == entry->value) || (channel->state & STATE_IN_PROGRAMMER) ||
                (attribute != GROUP_ALL_ATTRIBUTES && channel->attribute != attribute))
                continue;
            // The times run parallel to the channels, so a channel's position finds its time. A
            // scene without times gives the default.
            const ChannelTime time =
                values->time_count ? values->times[entry - values->channels] : ChannelTime();
            prog_put_value(int(channel->index), entry->value, entry->palette, time.delay, time.fade,
                           time.delay || time.fade ? time.flags : 0);
        }
    }
    prog_changed();
}

} // namespace

// Gives 0 for a missing scene or element, an unknown group or an invalid attribute. The heads that
// stay get their value through other groups and, in the programmer, through their own channels.
// Only then does the element lose the attribute, or go altogether.
int gcue_to_heads(Scene *scene, GroupScene *element, int attribute)
{
    const Group *group = scene && element ? group_by_id(int(element->group)) : nullptr;
    if (!group || (attribute != GROUP_ALL_ATTRIBUTES && !attribute_valid(attribute)))
        return 0;
    GroupCover cover;
    bool some_leave = false;
    for (uint32_t head : group_lamps(group)) {
        const HeadRecord *record = head_patched_record(head);
        if (record && (record->state & STATE_SELECTED))
            some_leave = true;
        else if (record)
            cover.add_head(head, 0);
    }
    // None of the group's heads is selected, so the element stays as it is, and that counts as
    // success.
    if (!some_leave)
        return 1;

    group_cover_candidates(cover, 0);
    group_cover_slots(cover, 0);
    for (const GroupCover::Slot &slot : cover.value_slots)
        if (slot.group)
            hand_over(*scene, *element, slot.group, attribute);
    // This reads the element and its successors, so it must come before the element is removed or
    // its attribute cleared.
    if (scene == prog_scene)
        keep_in_programmer(*element, cover, attribute);
    if (attribute == GROUP_ALL_ATTRIBUTES)
        return gcue_remove(scene, element);
    gcue_zero_attr(scene, element, attribute);
    return 1;
}

int gcue_scene_to_heads(Scene *scene, GroupScene *element)
{
    return gcue_to_heads(scene, element, GROUP_ALL_ATTRIBUTES);
}

int gcue_prog_to_heads(GroupScene *element, int attribute)
{
    ProgrammerEdit edit;
    gcue_prog_changed();
    return gcue_to_heads(prog_scene, element, attribute);
}

int gcue_prog_to_heads_all(GroupScene *element)
{
    return gcue_prog_to_heads(element, GROUP_ALL_ATTRIBUTES);
}
