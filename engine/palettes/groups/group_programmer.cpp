/*
 * Changes the values that groups hold in prog_scene and carries the results on to undo, linked
 * attributes, single heads and other consoles. New values go through gcue_prog_put, which checks
 * the user's rights, runs the caller's `put` inside a ProgrammerEdit and then does the follow-up
 * work; the setters differ mainly in the `put` they hand over. Changes of times and the removal of
 * whole elements bypass it and report through changed_if. When a group takes attributes from later
 * groups, lamps that lose their value by it keep it as single heads. Linked attributes can lead
 * back into gcue_prog_put, where a static flag ends the recursion.
 */
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/edits/links.h"

#include <algorithm>
#include <initializer_list>
#include <vector>

#include <QScopedValueRollback>

#include "engine/show/edits/sync.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

// ---- Attributes that are programmed together ----

namespace
{

// "Activate chans/head"
enum AttributeLink { LINK_NONE, LINK_HEAD, LINK_CLASSES, LINK_ALL_BUT_BEAM, LINK_COLOUR, LINK_BEAM_SETS };

// ATTRIB_FOCUS gives focus and zoom, and ATTRIB_FRAME3 gives ATTRIB_CONT5 with the eight frame
// attributes. An attribute that is in none of the sets gives an empty mask, so nothing joins it.
AttribMask beam_set_of(int attribute)
{
    static const std::vector<std::vector<int>> sets = {
        {ATTRIB_GOBO1, ATTRIB_SPEED1},
        {ATTRIB_GOBO2, ATTRIB_SPEED2},
        {ATTRIB_GOBO3, ATTRIB_SPEED3},
        {ATTRIB_FX1, ATTRIB_SPEED4},
        {ATTRIB_FOCUS, ATTRIB_ZOOM},
        {ATTRIB_CONT5, ATTRIB_FRAME1, ATTRIB_FRAME2, ATTRIB_FRAME3, ATTRIB_FRAME4, ATTRIB_FRAME5,
         ATTRIB_FRAME6, ATTRIB_FRAME7, ATTRIB_FRAME8},
    };
    AttribMask mask = {};
    for (const std::vector<int> &set : sets)
        if (std::find(set.begin(), set.end(), attribute) != set.end())
            for (int member : set)
                bit_set(uint16_t(member), mask);
    return mask;
}

// The result may contain the attribute itself and others that the group's heads lack. That does no
// harm, because gcue_prog_activate_attrs leaves out both those and the ones that are already set.
AttribMask linked_attributes(int attribute)
{
    const int type = pal_type_of_attribute(attribute);
    const AttribMask &own_class = pal_class_mask(type);
    switch (option_activate) {
    case LINK_HEAD:
        return ALL_ATTRIBUTES;
    case LINK_CLASSES:
        return own_class;
    case LINK_ALL_BUT_BEAM:
        return type == PALETTE_BEAM ? AttribMask{} : own_class;
    case LINK_COLOUR:
        return type == PALETTE_COLOUR ? own_class : AttribMask{};
    case LINK_BEAM_SETS:
        return type == PALETTE_BEAM ? beam_set_of(attribute) : own_class;
    }
    return {};
}

// Also sets the attributes that are linked with these. Setting them can call this function again: such an
// inner call does nothing.
void activate_linked(int group, const AttribMask &attributes)
{
    // The way back here runs through gcue_take_common_value and gcue_prog_set_simple to
    // gcue_prog_put. Without the flag, each attribute that joins would pull in its own links in
    // turn.
    static bool linking;
    if (linking)
        return;
    linking = true;
    AttribMask linked = {};
    for (int attribute : attributes_in(attributes))
        mask64_or(linked, linked_attributes(attribute));
    gcue_prog_activate_attrs(group, linked);
    linking = false;
}

// Takes the group's channels for these attributes out of the programmer, so that the group's value
// reaches them.
void release_single_heads(int group, const AttribMask &attributes)
{
    if (!prog_channels)
        return;
    std::vector<HeadRecord *> held;
    for (HeadRecord *channel : group_channels(group_by_id(group)))
        if (bit_test(uint16_t(channel->attribute), attributes) && (channel->state & STATE_IN_PROGRAMMER))
            held.push_back(channel);
    prog_clear_channels(held);
}

// `fan_blocks` lands in GroupFan::steps: when it isn't 0, `fan_group_size` is read as a number of
// steps. The setters pass the fan on only while fan_active is set.
GroupFan programmer_fan(int value2, int palette2)
{
    return {value2, palette2, fan_shape, fan_repeat, fan_group_size, fan_blocks};
}

} // namespace

// ---- Lamps that lose their group's value ----

namespace
{

// Lamps that have lost the value of their group keep what they show, as values of their own.
void keep_lamps(const std::vector<ChannelValue> &before, const AttribMask &attributes, const Group *reached)
{
    // The marks show which channels the new value reaches. Those lost the old value to the new one
    // and must not be pinned to the old.
    if (reached)
        group_mark_element_channels(reached);
    // `before` has to be read ahead of the change, and it is indexed by channel number. The scene
    // must already have changed by now.
    for (uint32_t channel : gcue_lost_channels(prog_scene, attributes, before)) {
        const uint32_t state = head_table[channel].state;
        if ((state & STATE_IN_PROGRAMMER) || (reached && (state & STATE_MARK)))
            continue;
        const auto &[set, timed, level, palette, time] = before[channel];
        // Time flags go along only when there is a delay or a fade. With both at 0 the flags are 0
        // too, so the lamp gets no time of its own.
        prog_put_value(int(channel), level, palette, time.delay, time.fade,
                       time.delay || time.fade ? time.flags | CHANNEL_TIME_OWN : 0);
    }
    prog_changed();
}

} // namespace

void gcue_prog_keep_lamps(int group)
{
    GroupScene *element = gcue_find(prog_scene, group);
    if (!element)
        return;
    ProgrammerEdit edit;
    const QScopedValueRollback no_snapshot(option_undo_mode,
                                           uint16_t(0)); // the group's edit has its own undo
    const AttribMask attributes = gcue_set_attributes(element);
    // Once the element is removed, its values can't be read from the scene any more.
    const std::vector<ChannelValue> before = gcue_values(prog_scene, attributes);
    gcue_prog_remove(element);
    keep_lamps(before, attributes, nullptr);
}

// ---- Setting ----

static bool may_put(int group, const AttribMask &attributes)
{
    const std::vector<int> wanted = attributes_in(attributes);
    // Refusing here, before any edit has begun, leaves the programmer untouched.
    if (!group_by_id(group) || wanted.empty() || !user_may_edit_group(group))
        return false;
    const GroupScene *element = gcue_find(prog_scene, group);
    // One attribute that isn't set yet is enough. Later changes of values that are all set, such
    // as further turns of a wheel, don't ask for it here.
    if (!std::ranges::all_of(wanted, [element](int attribute) { return gcue_is_set(element, attribute); }))
        prog_keep_before_value();
    return true;
}

// The result is 1 only when `put` gave something other than 0. The order matters: old values are
// read first, `put` runs, lamps that lost a value are kept, and only then do links, single heads
// and sending follow.
int gcue_prog_put(int group, const AttribMask &attributes, int release_heads, const std::function<int()> &put)
{
    if (!may_put(group, attributes))
        return 0;
    ProgrammerEdit edit;
    // A new value takes its attributes from later groups as a whole, also on lamps that it doesn't reach.
    std::vector<ChannelValue> before;
    // An empty `before` also serves as the sign that no later group loses anything, which spares
    // the comparison after `put`.
    if (!gcue_outdone(prog_scene, group, attributes).empty()) {
        prog_keep_before_value();
        before = gcue_values(prog_scene, attributes);
    }
    const bool done = put();
    // This comes before the test of `done`, because a `put` that fails may already have taken
    // values from later groups. No group counts as reached then, so lamps of this group are kept
    // as well.
    if (!before.empty())
        keep_lamps(before, attributes, done ? group_by_id(group) : nullptr);
    if (!done)
        return 0;
    // The new value has to be in place by now, as the activation skips attributes that are set.
    activate_linked(group, attributes);
    // `put` may read what the heads show, as turn_value does for a first value, so their own
    // values are released only after it.
    if (release_heads)
        release_single_heads(group, attributes);
    gcue_prog_changed();
    gcue_prog_sync(group, attributes);
    return 1;
}

// The lambda refers to `fan` on this stack frame, which is sound because gcue_prog_put runs `put`
// before it returns and doesn't store it.
int gcue_prog_set(int group, int attribute, int value, int palette, const CueTimes *times, int release_heads,
                  int value2, int palette2)
{
    const GroupFan fan = programmer_fan(value2, palette2);
    return gcue_prog_put(group, mask_of_attribute(attribute), release_heads, [&] {
        return gcue_set(prog_scene, group, attribute, value, palette, times, fan_active ? &fan : nullptr) !=
               nullptr;
    });
}

int gcue_prog_set_palette(int group, const AttribMask &attributes, int palette, int palette2,
                          const CueTimes *times)
{
    const GroupFan fan = programmer_fan(0, palette2);
    return gcue_prog_put(group, attributes, 1, [&] {
        // Room is made once for the whole mask, so the attributes leave later groups together
        // before the first one is written.
        GroupScene *element = gcue_make_room(prog_scene, group, attributes);
        if (!element)
            return 0;
        for (int attribute : attributes_in(attributes))
            gcue_element_set(element, attribute, 0, palette, times, fan_active ? &fan : nullptr);
        return 1;
    });
}

int gcue_prog_set_text(int group, int attribute, const char *text)
{
    return gcue_prog_put(group, mask_of_attribute(attribute), 1,
                         [&] { return gcue_set_text(prog_scene, group, attribute, text); });
}

// While fan_active is set, the value still gets the programmer's fan form, with a second value and
// palette of 0.
int gcue_prog_set_simple(int group, int attribute, int value, int palette, const CueTimes *times,
                         int release_heads)
{
    return gcue_prog_set(group, attribute, value, palette, times, release_heads, 0, 0);
}

// Callers add in 64 bits, so a sum can't overflow before it is cut to the range. Negative results
// are allowed, since an offset to a palette or a fan can go down.
static int clamped_offset(int64_t offset)
{
    return int(std::clamp<int64_t>(offset, -FULL_LEVEL, FULL_LEVEL));
}

// Turns the value itself. With a palette, entry.value is an offset to it and may be negative;
// without one it is a level that stops at 0, so 0x0100 turned by -0x0200 gives 0.
static void turn_first_value(GroupEntry &entry, const HeadRecord *channel, int delta)
{
    // Such an entry holds no usable number yet, so the turn starts from what the channel really
    // puts out, in the group's unmirrored terms.
    if ((entry.flags & GENTRY_NO_VALUE) && channel)
        entry.value =
            mirrored_level(*channel->personality, entry.attribute, head_real_channel(int(channel->index)));
    entry.flags &= ~GENTRY_NO_VALUE;
    if (entry.palette) {
        // For RGB attributes an offset to a palette runs the other way: a turn of 256 takes an
        // offset of 0 to -256.
        const bool emitter = channel && attribute_is_rgb(*channel->personality, entry.attribute);
        entry.value = clamped_offset(int64_t(entry.value) + (emitter ? -delta : delta));
    } else {
        entry.value = std::max(clamped_offset(int64_t(entry.value) + delta), 0);
        // The old range bits have to go first, because those of the new level are only added with
        // an OR.
        entry.flags &= ~GENTRY_RANGE_TYPE;
        if (channel)
            entry.flags |= head_range_position(int(channel->index), entry.value >> 8, &entry.range_position);
    }
    if ((entry.flags & GENTRY_FAN) && !entry.palette2)
        entry.value2 = clamped_offset(int64_t(entry.value2) + delta);
}

// Without GENTRY_FAN the number in value2 doesn't count and the turn starts from 0. With it, 512
// turned by 512 gives 1024.
static void turn_fan(GroupEntry &entry, int delta)
{
    entry.value2 = clamped_offset(int64_t(delta) + (entry.flags & GENTRY_FAN ? entry.value2 : 0));
    entry.palette2 = 0;
    gcue_entry_set_fan_form(entry, programmer_fan(0, 0));
}

// The `put` of gcue_prog_set_level. An attribute without a value first takes one from the heads,
// and the turn is then added to it.
static int turn_value(int group, int attribute, int delta)
{
    GroupScene *element = gcue_find_or_add(prog_scene, group, attribute);
    if (!element)
        return 0;
    if (!gcue_is_set(element, attribute) && !gcue_take_from_heads(element, attribute)) {
        // gcue_find_or_add may have made this element just for the turn. When the heads give no
        // common value, it mustn't stay behind empty.
        if (!gcue_count_set(element))
            gcue_prog_remove(element);
        return 0;
    }
    GroupEntry &entry = element->entries[attribute];
    // Tilt is left out of the fan while fan_option_flags is set; the wheel then turns its first
    // value.
    if (fan_active && !(attribute == ATTRIB_TILT && fan_option_flags))
        turn_fan(entry, delta);
    else
        turn_first_value(entry, gcue_head_of(element, attribute, 0), delta);
    // The entry no longer equals what was recorded, so it has to count as unrecorded again.
    entry.state &= ~GENTRY_STATE_RECORDED;
    element->flags |= GELEMENT_CHANGED;
    return 1;
}

int gcue_prog_set_level(int group, int attribute, int delta, int width)
{
    // Levels have 16 bits, so the step is the lowest bit of the chosen width: 3 clicks add 768
    // with 8 bits, 48 with 12 bits and 3 with 16 bits.
    const int step = width == WHEEL_8_BITS ? 256 : width == WHEEL_12_BITS ? 16 : 1;
    // Lamps that were corrected by hand stay so. But those that give the group its first value follow it.
    const bool takes_all =
        !gcue_prog_find_attr(group, attribute) && gcue_heads_agree(group_by_id(group), attribute);
    return gcue_prog_put(group, mask_of_attribute(attribute), takes_all,
                         [&] { return turn_value(group, attribute, clamped_offset(int64_t(delta) * step)); });
}

// Attributes that the source doesn't have set are removed from the target. The result counts the
// attributes that were copied, not those removed.
int gcue_prog_copy_group(int source, int target)
{
    const GroupScene *from = gcue_find(prog_scene, source);
    if (!from || source == target)
        return 0;
    ProgrammerEdit edit;
    int copied = 0;
    for (int attribute = 0; attribute < GROUP_ATTRIBUTES; ++attribute)
        if (gcue_is_set(from, attribute))
            copied += gcue_prog_put(target, mask_of_attribute(attribute), 1,
                                    [&] { return gcue_set_entry(prog_scene, target, attribute, from); });
        else if (user_may_edit_group(target))
            gcue_prog_remove_attr(target, attribute);
    return copied;
}

static int changed_if(int done)
{
    if (done)
        gcue_prog_changed();
    return done;
}

int gcue_prog_set_attr_times(int group, int attribute, const CueTimes *times, int partial, int whole)
{
    return changed_if(gcue_set_attr_times(prog_scene, group, attribute, times, partial, whole));
}

int gcue_prog_set_attr_time_flags(int group, int attribute, uint32_t flags)
{
    return changed_if(gcue_set_attr_time_flags(prog_scene, group, attribute, flags));
}

// An element without a value for the attribute gives 1 although nothing changes; 0 then means that
// the group has no element.
int gcue_prog_attr_update(int group, int attribute)
{
    GroupScene *element = gcue_find(prog_scene, group);
    int level = 0;
    if (!gcue_attr_value(element, attribute, &level))
        return element != nullptr;
    const HeadRecord *channel = gcue_head_of(element, attribute, 0);
    // The mask drops the fine byte: 0xBF80 becomes 0xBF00.
    level = chan_invert_value(channel ? int(channel->index) : 0, level) & 0xFF00;
    // The level is now that of the first head. A group's value is counted without the head's own inversions.
    if (channel)
        level = mirrored_level(*channel->personality, attribute, level);
    return gcue_prog_put(group, mask_of_attribute(attribute), 0, [&] {
        return gcue_set_simple(prog_scene, group, attribute, level, 0, nullptr) != nullptr;
    });
}

// ---- Removing ----

int gcue_prog_remove(GroupScene *element)
{
    return changed_if(gcue_remove(prog_scene, element));
}

int gcue_prog_remove_group(int group)
{
    return gcue_prog_remove(gcue_find(prog_scene, group));
}

// 1 means that the attribute was set and has been cleared. The number of entries still set, which
// gcue_zero_attr gives, isn't passed on.
int gcue_prog_remove_attr(int group, int attribute)
{
    GroupScene *element = gcue_find(prog_scene, group);
    if (!gcue_is_set(element, attribute))
        return 0;
    gcue_zero_attr(prog_scene, element, attribute);
    return 1;
}

// ---- Questions and marks ----

GroupScene *gcue_prog_find_attr(int group, int attribute, int *position)
{
    // Elements of other groups are counted too, so a match in the third element gives position 2.
    // Without a match *position keeps its old content.
    int place = 0;
    for (GroupScene *element = prog_scene->groups; element; element = element->next, ++place)
        if (element->group == uint32_t(group) && gcue_is_set(element, attribute)) {
            if (position)
                *position = place;
            return element;
        }
    return nullptr;
}

int gcue_prog_uses_palette(int group, int palette)
{
    const GroupScene *element = gcue_find(prog_scene, group);
    return element && std::any_of(std::begin(element->entries), std::end(element->entries),
                                  [&](const GroupEntry &entry) {
                                      // Both sides are cut to 16 bits, so that the types they are
                                      // kept in can't make equal references differ.
                                      return (entry.flags & GENTRY_SET) &&
                                             uint16_t(entry.palette) == uint16_t(PALETTE_REF | palette);
                                  });
}

int gcue_prog_selected_value(int attribute, int *level)
{
    return gcue_attr_value(gcue_find(prog_scene, first_selected_group), attribute, level);
}

void gcue_mark_attr_channels(const GroupScene *element, int attribute)
{
    for (HeadRecord *channel : group_channels(group_by_id(int(element->group))))
        if (channel->attribute == attribute)
            channel->state |= STATE_COPIED;
}

// The channels are marked before the call that announces the change. The marks are needed only in
// last-modified mode, but the change is announced in either case.
void gcue_prog_sync(int group, const AttribMask &attributes)
{
    const GroupScene *element = comms_peer_in_last_modified_mode() ? gcue_find(prog_scene, group) : nullptr;
    if (element)
        for (int attribute : attributes_in(attributes))
            gcue_mark_attr_channels(element, attribute);
    sync_programmer_changed();
}

void gcue_prog_sync_attr(int group, int attribute)
{
    gcue_prog_sync(group, mask_of_attribute(attribute));
}

// Old marks are cleared from all patched channels first, so that none is left from an earlier call
// or from keep_lamps, which reads the same bit. Channels with a programmer value of their own stay
// unmarked, as that value wins over the group's.
void gcue_mark_prog_heads()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->state &= ~STATE_MARK;
    for (const GroupScene *element = prog_scene->groups; element; element = element->next)
        for (HeadRecord *channel : group_channels(group_by_id(int(element->group))))
            if (gcue_is_set(element, channel->attribute) && !(channel->state & STATE_IN_PROGRAMMER))
                channel->state |= STATE_MARK;
}
