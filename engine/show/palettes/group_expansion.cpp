// Turns the values of groups into values of channels.

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <vector>

#include <QRandomGenerator>
#include <utility>

#include "engine/show/cues/fx.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/palettes/fan_places.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer.h"
#include "engine/foundation/host/host.h"

namespace
{

// ---- Values ----

// The offset from a fan's first value to its second, negated where the fixture inverts the attribute, such as
// pan or tilt.
int turned_offset(const HeadRecord &channel, int offset, bool also_colours)
{
    const Personality &personality = *channel.personality;
    // The offset to a palette keeps its sign for RGB. Only a fan without a first palette asks for
    // colours to be turned too.
    if (!also_colours && attribute_is_rgb(personality, uint32_t(channel.attribute)))
        return offset;
    return is_mirrored(personality, channel.attribute) ? -offset : offset;
}

// A deleted palette gives nothing. Its value of 0 would darken the heads.
bool is_gone(int16_t palette)
{
    return palette && !pal_by_id(uint16_t(palette));
}

// The palette comes before the flags, and the result isn't clamped yet. It can lie outside the
// range until output_byte, so that a fan is worked out from the true value.
int first_value(const GroupEntry &entry, const HeadRecord &channel)
{
    const int index = int(channel.index);
    if (entry.palette)
        return pal_element_values(index, uint16_t(entry.palette), nullptr) +
               turned_offset(channel, entry.value, false);
    if (entry.flags & GENTRY_NO_VALUE)
        return head_real_channel(index);
    if (entry.flags & GENTRY_RANGE_TYPE)
        return level_in_range(index, entry.value, entry.flags & GENTRY_RANGE_TYPE, entry.range_position);
    return mirrored_level(*channel.personality, channel.attribute, entry.value);
}

// Works out the two ends of the fan, then changes the place by mode, grouping and repeat, in that
// order, and finally interpolates. Each step works on the position and count that the one before
// it left.
int fanned_value(const GroupEntry &entry, const HeadRecord &channel, int64_t first, FanPlace place)
{
    constexpr int mirrored = 1;
    constexpr int from_first = 2;
    int64_t last = entry.palette2 ? pal_element_values(int(channel.index), uint16_t(entry.palette2), nullptr)
                                  : first + turned_offset(channel, entry.value2, !entry.palette);
    const int mode = int(entry.flags & GENTRY_FAN_MODE) >> 4;
    if (mode == mirrored) {
        place = {fan_place_from_centre(place.position, place.count), (place.count + 1) / 2};
    } else if (!entry.palette2 && mode != from_first) {
        // The first value becomes the middle of the fan. First 100 and last 140 turn into 80 and
        // 120, so five heads get 80, 90, 100, 110 and 120.
        const int64_t half = (last - first) / 2;
        first -= half;
        last -= half;
    }
    // Without the steps flag, neighbours share a place. A grouping of 1 makes pairs, so seven
    // heads get the places 0, 0, 1, 1, 2, 2, 3 out of (7 + 1) / 2 = 4.
    if (const int steps = entry.fan_grouping + 1; steps > 1)
        place = entry.flags & GENTRY_FAN_STEPS
                    ? FanPlace{spread_position(place.position, place.count, steps), steps}
                    : FanPlace{place.position / steps, (place.count + steps - 1) / steps};
    // The fan starts again after fan_repeat + 1 places. From 0 to 90 with a repeat of 3, the heads
    // get 0, 30, 60, 90, and then 0 again.
    if (entry.fan_repeat)
        return int(first + place.position % (entry.fan_repeat + 1) * (last - first) / entry.fan_repeat);
    // A count of 1 would divide by zero here.
    return int(place.count < 2 ? first : first + place.position * (last - first) / (place.count - 1));
}

// Clamping has to come before the narrowing, because offsets and fans can leave the range and the
// cast would wrap. A 24-bit value gives its top byte: 0x80FFFF becomes 0x80.
uint8_t output_byte(const HeadRecord &channel, int value)
{
    if (channel.chan_type & CHAN_24BIT)
        return uint8_t(std::clamp(value, 0, 0xFFFFFF) >> 16);
    return level_byte(channel, std::clamp(value, 0, FULL_LEVEL));
}

// ---- Times ----

// Takes the time that has passed already off the delay first, then off the fade.
void take_off(FanTimes &times, int64_t run)
{
    // With 3000 passed, a delay of 2000 and a fade of 5000 become 0 and 4000. Neither goes below
    // zero.
    const int64_t of_delay = std::min(run, times.delay);
    times.delay -= of_delay;
    times.fade = std::max<int64_t>(times.fade - (run - of_delay), 0);
}

// One group's part of a scene.
class ElementExpansion
{
public:
    // Scene, element and group are kept as references, so they must outlive the expansion. The
    // attribute mask is copied.
    ElementExpansion(const Scene &scene, const GroupScene &element, const Group &group,
                     const AttribMask &attributes = ALL_ATTRIBUTES)
        : scene(scene), element(element), group(group), attributes(attributes)
    {
    }

    // `all` has a value for each channel of the patch.
    void run(std::vector<ChannelValue> &all)
    {
        // The span writes straight into the caller's vector, which must not be resized while this
        // runs. What earlier groups put there is visible to darken and expand_head.
        values = all;
        if (group.element_count)
            expand_listed();
        else
            expand_lamps();
    }

    // Expands one channel whose position the caller already knows. It works on the value passed in
    // and never touches the `values` span, which only run sets. With chosen elements the passed
    // position is ignored and worked out from the channel itself.
    void run_for_channel(const HeadRecord &channel, int position, ChannelValue &value)
    {
        const int index = int(channel.index);
        if (group.element_count)
            give(channel, {position, int(group.element_count)}, value);
        else if (!group.element_selection_count)
            give(channel, {position, int(group.head_count)}, value);
        else if (is_chosen(channel))
            give(channel,
                 {group_attr_element_position(&group, index),
                  group_count_attr_elements(&group, channel.attribute)},
                 value);
        else if (channel.element < group.element_selection_count && group.element_selection_count > 1 &&
                 group.element_selection[1] && gives(channel.attribute))
            darken(channel, value);
    }

private:
    // An attribute gives something only if the entry is set, the mask lets it through and its
    // first palette still exists. darken doesn't check this itself, so its callers do.
    bool gives(int attribute) const
    {
        return gcue_is_set(&element, attribute) && bit_test(uint16_t(attribute), attributes) &&
               !is_gone(element.entries[attribute].palette);
    }

    bool is_chosen(const HeadRecord &channel) const
    {
        // The bound is tested first, since a head can have more elements than the group has a
        // selection for.
        return channel.element < group.element_selection_count && group.element_selection[channel.element];
    }

    void expand_listed()
    {
        // The place is the index in the list, so an unpatched entry leaves a gap in the fan and
        // doesn't move the others.
        for (uint32_t i = 0; i < group.element_count; ++i)
            if (const HeadRecord *channel = head_patched_record(group.elements[i]))
                give(*channel, {int(i), int(group.element_count)}, values[channel->index]);
        // The listed channels have their values by now, and darken leaves set values alone, so
        // this pass only reaches the rest of each head.
        for (uint32_t i = 0; i < group.element_count; ++i) {
            const HeadRecord *listed = head_patched_record(group.elements[i]);
            if (!listed || !gives(listed->attribute))
                continue;
            // Subtracting the offset gives the first channel of the head, so this covers the whole
            // head and not just the listed channel.
            for (const HeadRecord &channel : head_records(int(listed->index) - listed->head_offset))
                if (channel.attribute == listed->attribute)
                    darken(channel, values[channel.index]);
        }
    }

    void expand_lamps()
    {
        const std::vector<uint32_t> lamps = group_lamps(&group);
        for (size_t i = 0; i < lamps.size(); ++i)
            expand_head(int(lamps[i]), {int(i), int(lamps.size())});
    }

    void expand_head(int head, FanPlace place)
    {
        // head_next_record takes no argument, so the walk's state lives outside this loop. Nothing
        // called in the body may start another walk.
        for (const HeadRecord *channel = head_first_record(head); channel; channel = head_next_record()) {
            if (!gives(channel->attribute))
                continue;
            ChannelValue &value = values[channel->index];
            if (group.element_selection_count) {
                // An element that isn't chosen is darkened only if the head's channel for this
                // attribute has a value already, be it from this group or an earlier one.
                if (is_chosen(*channel))
                    give(*channel, place_of_element(*channel, place.position), value);
                else if (const int main = head_attribute_channel(head, channel->attribute);
                         main && values[size_t(main)].set)
                    darken(*channel, value);
            } else if (group.flags & GROUP_TYPE_FILTER ? channel->part_type == group.type_filter
                                                       : takes_group_value(*channel)) {
                // The place belongs to the head, so its matching channels share one position in
                // the fan.
                give(*channel, place, value);
            }
        }
    }

    // Counts chosen elements across heads instead of heads. If the elements of this head start at
    // 2 and one chosen element comes before this one, its place is 3. The table is built once for
    // each attribute.
    FanPlace place_of_element(const HeadRecord &channel, int head_position)
    {
        ElementPlaces &places = element_places[channel.attribute];
        if (places.first.empty())
            places = group_element_places(&group, channel.attribute);
        return {places.first[size_t(head_position)] + group_chosen_elements_before(&group, channel.element),
                places.count};
    }

    // Darkens elements that don't belong to the group, but would repeat the first one.
    static void darken(const HeadRecord &channel, ChannelValue &value)
    {
        // An existing value wins over darkening, whereas give overwrites it. That makes the order
        // of the groups matter.
        if (!takes_group_value(channel) && !value.set && !(channel.chan_type & CHAN_IGNORE))
            value = {true, false, 0, 0, {}};
    }

    void give(const HeadRecord &channel, FanPlace place, ChannelValue &value)
    {
        if (!gives(channel.attribute) || (channel.chan_type & CHAN_IGNORE))
            return;
        const GroupEntry &entry = element.entries[channel.attribute];
        int level = first_value(entry, channel);
        // If the second palette was deleted, the fan is dropped and the first value stands for all
        // heads.
        if ((entry.flags & GENTRY_FAN) && !is_gone(entry.palette2))
            level = fanned_value(entry, channel, level, place);
        // The channel refers to the palette only while its level is exactly the palette's. An
        // offset or a fan makes it a value of its own.
        const bool plain_reference = entry.palette && !entry.value && !(entry.flags & GENTRY_FAN);

        value = {true, false, output_byte(channel, level), uint16_t(plain_reference ? entry.palette : 0), {}};
        // Without times of its own, a programmer entry with a change tick of 0 still counts as
        // timed, with delay and fade at zero. Others stay untimed.
        if (entry.flags & GENTRY_TIMED)
            give_times(channel, entry, place, value);
        else
            value.timed = scene.id == PROG_SCENE_ID && !entry.change_tick;
    }

    // The times are spread over the heads first, then shortened by what has passed in the
    // programmer, then cut for instant channels. Spreading has to come first, as each head's own
    // delay decides how much is left.
    void give_times(const HeadRecord &channel, const GroupEntry &entry, FanPlace place, ChannelValue &value)
    {
        FanTimes times = {entry.times.fade, entry.times.delay};
        if (entry.times.flags & CTF_SPREAD) {
            const FanPlace fade = place_in_time(entry.times, channel, place, CTF_FADE_BACKWARDS);
            const FanPlace delay = place_in_time(entry.times, channel, place, CTF_DELAY_BACKWARDS);
            // Fade and delay can run in opposite directions, but the direction never changes the
            // count, so the fade's count serves both.
            times = fan_times(entry.times, fade.position, delay.position, fade.count);
        }
        if (scene.id == PROG_SCENE_ID) {
            constexpr uint64_t just_now = 5;
            const uint64_t ticks = engine_tick - entry.change_tick;
            // A tick of 0 means there is no moment to count from, so the times are dropped. After
            // more than five ticks the time passed is taken off in milliseconds: half a second
            // takes off 500.
            if (!entry.change_tick)
                times = {0, 0};
            else if (ticks > just_now)
                take_off(times, int64_t(double(ticks) * 1000 / TICKS_PER_SECOND));
        }
        // Only the fade goes. An instant channel still waits for its delay.
        if (channel.chan_type & CHAN_INSTANT)
            times.fade = 0;
        value.timed = true;
        value.time = {stored_time(times.delay), stored_time(times.fade), entry.flags & GENTRY_TIME_FLAGS};
    }

    // Order, direction, grouping and repeat apply in this sequence. Grouping returns early, so the
    // repeat has no effect on grouped times.
    FanPlace place_in_time(const CueTimes &times, const HeadRecord &channel, FanPlace place,
                           uint32_t backwards_flag)
    {
        const int order = cue_times_field(times, CTF_ORDER);
        place = in_order(order, channel, place);
        if ((times.flags & backwards_flag) && !fan_order_is_grid(order)) // typed as "4>0"
            place.position = place.count - 1 - place.position;
        const int steps = times.fan_grouping + 1;
        if (steps > 1) {
            if (times.flags & CTF_STEPS)
                return {spread_position(place.position, place.count, steps), steps};
            // Blocks of neighbours share a time: with a grouping of 2, positions 0 to 2 become 0
            // and 3 to 5 become 1.
            return {place.position / steps, (place.count + steps - 1) / steps};
        }
        if (!times.fan_repeat || times.fan_repeat >= place.count)
            return place;
        // With 10 places and a repeat of 3, position 5 becomes 1 out of 4.
        place = {place.position % (times.fan_repeat + 1), times.fan_repeat + 1};
        constexpr int mirrored = 1;
        if (cue_times_field(times, CTF_MODE) == mirrored)
            return {fan_place_from_centre(place.position, place.count), (place.count + 1) / 2};
        return place;
    }

    FanPlace in_order(int order, const HeadRecord &channel, FanPlace place)
    {
        const int p = place.position;
        const int n = place.count;
        const int half = (n - 1) / 2;
        switch (order) {
        case 1:
            return {n - 1 - p, n};
        case 2:
            // From both ends to the middle: with five heads the places are 0, 2, 4, 3, 1.
            return {p <= half ? 2 * p : 2 * (n - 1 - p) + 1, n};
        case 3:
            // From the middle outwards: with four heads the places are 2, 0, 1, 3.
            return {p <= half ? 2 * (half - p) : 2 * (p - half) - 1 + n % 2, n};
        case 4:
            return {random_place(p, n), n};
        }
        if (!fan_order_is_grid(order))
            return place;
        // Looked up once per expansion, on the first grid order. An empty result is kept too, so a
        // group without a grid isn't looked up again.
        if (!cells)
            cells = group_grid_positions(group.id);
        // A channel with no cell in the grid keeps its place in the group's order.
        if (cells->empty() || (*cells)[channel.index] < 0)
            return place;
        const Grid *grid = grid_table[USER_GRIDS + group.id];
        return fan_place_in_grid(order, grid->width, grid->height, (*cells)[channel.index]);
    }

    // Places in random order. They are drawn once, so that all attributes of a head get the same place.
    int random_place(int position, int count)
    {
        // Each count has a shuffle of its own, which lasts as long as this object. A new expansion
        // draws again.
        std::vector<int> &places = random_places[count];
        if (places.empty()) {
            places.resize(size_t(count));
            std::iota(places.begin(), places.end(), 0);
            std::shuffle(places.begin(), places.end(), *QRandomGenerator::global());
        }
        // A position outside the shuffle is passed through unchanged.
        return position >= 0 && position < count ? places[size_t(position)] : position;
    }

    const Scene &scene;
    const GroupScene &element;
    const Group &group;
    const AttribMask attributes;
    std::span<ChannelValue> values;
    std::map<int, ElementPlaces> element_places;   // by attribute
    std::optional<std::vector<int>> cells;         // in the group's grid, by channel
    std::map<int, std::vector<int>> random_places; // by count
};

} // namespace

void gcue_element_values(const Scene *scene, const GroupScene *element, const AttribMask &attributes,
                         std::vector<ChannelValue> &values)
{
    const PaletteLookups lookups;
    // If the group no longer exists, the values stay as they were.
    if (const Group *group = group_by_id(int(element->group)))
        ElementExpansion(*scene, *element, *group, attributes).run(values);
}

std::vector<ChannelValue> gcue_values(const Scene *scene, const AttribMask &attributes)
{
    const PaletteLookups lookups;
    std::vector<ChannelValue> values{size_t(channel_count)};
    // Groups are applied in list order, and a later group overwrites the channels it shares with
    // an earlier one.
    for (const GroupScene *element = scene->groups; element; element = element->next)
        gcue_element_values(scene, element, attributes, values);
    return values;
}

std::vector<ChannelValue> gcue_values(const Scene *scene)
{
    return gcue_values(scene, ALL_ATTRIBUTES);
}

// Lists the channels that had a value in `before` and now have none or another level. Changes of
// palette or time alone don't count. `before` must not be longer than the current patch, as its
// indexes are used on the new values.
std::vector<uint32_t> gcue_lost_channels(const Scene *scene, const AttribMask &attributes,
                                         const std::vector<ChannelValue> &before)
{
    const std::vector<ChannelValue> now = gcue_values(scene, attributes);
    std::vector<uint32_t> lost;
    for (uint32_t channel = 1; channel < before.size(); ++channel)
        if (before[channel].set && !(now[channel].set && now[channel].level == before[channel].level))
            lost.push_back(channel);
    return lost;
}

// ---- The new scene ----

namespace
{

// What a cue holds for a channel itself counts more than what its groups say.
void put_own_channels(const Scene &scene, std::vector<ChannelValue> &values)
{
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        const ChannelEntry &entry = scene.channels[i];
        // The channel is used as an index below, so an entry outside the patch has to be skipped.
        if (!chan_valid(entry.channel))
            continue;
        // There can be fewer times than channels. The rest get an empty time, which leaves them
        // untimed.
        const ChannelTime time = i < scene.time_count ? scene.times[i] : ChannelTime{};
        values[entry.channel] = {true, (time.flags & CHANNEL_TIME_OWN) != 0, entry.value, entry.palette,
                                 time};
    }
}

// The programmer can have one fade for everything.
ChannelTime time_of(const Scene &scene, uint32_t channel, const ChannelValue &value)
{
    if (!value.timed)
        return {};
    ChannelTime time = value.time;
    // Only the spread bits survive, and the time is marked as the channel's own.
    time.flags = (time.flags & CHANNEL_TIME_SPREAD) | CHANNEL_TIME_OWN;
    // This replaces the times of every timed channel, delay included, but untimed channels have
    // returned already.
    if (scene.id == PROG_SCENE_ID && (scene.flags & CHANGE_TIMECODE)) {
        const bool instant = head_table[channel].chan_type & CHAN_INSTANT;
        time = {0, instant ? uint16_t(0) : scene.time_words[TIME_LONGEST_FADE], CHANNEL_TIME_OWN};
    }
    return time;
}

// Counts first, because the scene is allocated at its final size, then fills it in channel order.
// Returns null if the allocation fails. Otherwise the caller owns the scene.
Scene *scene_of_values(const Scene &scene, const std::vector<ChannelValue> &values)
{
    uint32_t count = 0;
    bool timed = false;
    for (const ChannelValue &value : values) {
        count += value.set;
        timed |= value.set && value.timed;
    }
    Scene *expanded = alloc_scene(scene.id, count, timed ? count : 0);
    if (!expanded)
        return nullptr;
    uint32_t place = 0;
    for (uint32_t channel = 0; channel < values.size(); ++channel) {
        const ChannelValue &value = values[channel];
        if (!value.set)
            continue;
        // Times run parallel to channels, so as soon as one channel is timed, each one gets an
        // entry. It must be written before `place` moves on.
        if (timed)
            expanded->times[place] = time_of(scene, channel, value);
        expanded->channels[place++] = {channel, value.level, 0, value.palette};
    }
    return expanded;
}

Scene *scene_of_channels(const Scene &scene)
{
    Scene *copy = alloc_scene(scene.id, scene.channel_count, scene.time_count);
    if (copy) {
        std::copy_n(scene.channels, scene.channel_count, copy->channels);
        // The count comes from the copy, so no more is written than it has room for.
        std::copy_n(scene.times, copy->time_count, copy->times);
    }
    return copy;
}

void copy_header(const Scene &scene, Scene &copy)
{
    std::copy(std::begin(scene.time_words), std::end(scene.time_words), copy.time_words);
    std::copy(std::begin(scene.class_fades), std::end(scene.class_fades), copy.class_fades);
    std::copy(std::begin(scene.name), std::end(scene.name), copy.name);
    copy.class_bits = scene.class_bits;
    copy.options = scene.options;
    copy.icon = scene.icon;
    copy.flags = scene.flags;
}

void copy_instances(const Scene &scene, Scene &copy, bool as_they_are)
{
    WaveInst **end = &copy.fx;
    // `end` points at the link to fill, which keeps the order of the list. A null result leaves
    // that link empty for the next instance.
    for (const WaveInst *instance = scene.fx; instance; instance = instance->next) {
        *end = as_they_are ? fxi_copy(instance) : fxi_build_parts(instance);
        if (!*end) // the FX's groups have no heads that can run it: leave it out
            continue;
        end = &(*end)->next;
        ++copy.fx_count;
    }
}

} // namespace

// Builds a scene of plain channels, which the caller owns. With with_groups at 0, only the cue's
// own channels go in.
Scene *gcue_expand(const Scene *scene, int with_groups, int copy_fx)
{
    Scene *expanded = nullptr;
    if (scene->groups) {
        std::vector<ChannelValue> values =
            with_groups ? gcue_values(scene) : std::vector<ChannelValue>{size_t(channel_count)};
        // This must follow the groups, since it overwrites what they gave.
        put_own_channels(*scene, values);
        expanded = scene_of_values(*scene, values);
    } else {
        expanded = scene_of_channels(*scene);
    }
    if (!expanded)
        return nullptr;
    copy_header(*scene, *expanded);
    copy_instances(*scene, *expanded, copy_fx != 0);
    return expanded;
}

// Gives the groups' values alone, without the cue's own channels, header or effects.
Scene *gcue_expand_groups(const Scene *scene)
{
    return scene_of_values(*scene, gcue_values(scene));
}

int gcue_expand_in_place(Scene **cue)
{
    Scene *expanded = cue && *cue ? gcue_expand(*cue, 1, 0) : nullptr;
    if (!expanded)
        return 0;
    // These fields aren't part of copy_header and have to be taken over before the old scene is
    // freed.
    expanded->owner_fx = (*cue)->owner_fx;
    expanded->change_count = (*cue)->change_count;
    expanded->sync_state = (*cue)->sync_state;
    // The pointer is switched before the old scene is freed, so it never refers to freed memory.
    // On failure above, *cue is left as it was.
    free_scene(std::exchange(*cue, expanded));
    cue_update_times(expanded);
    pal_add_cue_refs(expanded->id);
    cue_announce(expanded);
    host_show_changed();
    return 1;
}

void gcue_programmer_levels()
{
    output_set_group_words({}); // entries with "no value" take the output without the groups
    if (!prog_scene->groups)
        return;
    const std::vector<ChannelValue> values = gcue_values(prog_scene);
    std::vector<uint32_t> words(values.size());
    std::ranges::transform(values, words.begin(), [](const ChannelValue &value) {
        // A word of 0 marks a channel that the groups leave alone.
        return value.set ? output_word(OUTPUT_PROGRAMMER, value.level, value.palette) : 0;
    });
    output_set_group_words(std::move(words));
}

void gcue_expand_channel(const Scene *scene, const GroupScene *element, const HeadRecord *channel,
                         int position, ChannelValue *value)
{
    // With no such group, no personality or a negative position, *value keeps what the caller put
    // in it.
    if (const Group *group = group_by_id(int(element->group)); group && channel->personality && position >= 0)
        ElementExpansion(*scene, *element, *group).run_for_channel(*channel, position, *value);
}

int gcue_channel_value(const Scene *scene, const GroupScene *element, const HeadRecord *channel, int position,
                       int *level, int *palette, int *delay, int *fade, uint32_t *time_flags)
{
    // Starts unset, so the outputs are all 0 when the group gives this channel nothing.
    ChannelValue value = {};
    gcue_expand_channel(scene, element, channel, position, &value);
    *level = value.level;
    *palette = value.palette;
    *delay = value.time.delay;
    *fade = value.time.fade;
    *time_flags = value.timed ? value.time.flags | CHANNEL_TIME_OWN : 0;
    return value.set;
}
