/*
 * Finds what a DMX value means on a channel and moves values from one range to the next. A lookup
 * slices the channel's ranges out of the personality's table; active_range then picks the one that
 * holds the value, and follows linked ranges by calling itself, through link_satisfied, on sibling
 * channels of the head. The recursion shares link_guard, which stays raised until
 * head_active_range_fresh or range_visible lowers it. Dynamic channels take their ranges from
 * media_value_label instead. Indexes, counts, positions and steps build on these lookups.
 */
#include "engine/show/heads/ranges.h"

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/links.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/range_links.h"
#include "engine/show/programmer/programmer.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <strings.h>

// A range can depend on another channel of its head, and that channel's range on a third one. A personality
// whose links run in a circle, or deeper than this, raises the guard, which ends the lookup.
static constexpr int max_link_depth = 5;
// Once raised, it makes every further active_range call on this thread return null until it is
// lowered, so a new top-level question has to lower it first. Being thread-local, it keeps a
// lookup on one thread from ending one on another.
static thread_local bool link_guard;

// Stands for "no such range" where callers get a pointer they can read without a null check. It is
// recognised by its address, so a copy of it would not count.
static const PersonRange empty_range = {};

// What a channel without ranges offers to choose from: "0%", "5%" ... "100%".
static std::span<const PersonRange> level_ranges()
{
    // Built once on the first call and kept in static storage, so spans and pointers into it stay
    // valid.
    static const std::array<PersonRange, 21> ranges = [] {
        std::array<PersonRange, 21> made = {};
        for (int i = 0; i < int(made.size()); ++i) {
            snprintf(made[i].name, sizeof made[i].name, "%d%%", 5 * i);
            // 5 * i percent of 255 is 51 * i / 4, and the 2 does the rounding: i = 2 gives 104 / 4
            // = 26, i = 10 gives 128 and i = 20 gives 255.
            made[i].low = made[i].high = (51 * i + 2) / 4; // rounded half up
        }
        // This is the one entry that spans several values; the others hold a single value, so 20
        // to 25, for example, belong to none.
        made[1].low = 1; // 5 % is "hardly on"
        made[1].high = 19;
        return made;
    }();
    return ranges;
}

// ---- On a channel of a personality ---------------------------------------------------------------------

std::span<const PersonRange> pers_channel_ranges(const Personality *personality, int channel)
{
    if (!personality || !personality->ranges || !personality->channels || channel < 0 ||
        channel >= personality->channel_count)
        return {};
    const PersonChannel &owner = personality->channels[channel];
    // Both numbers are cut to the table, so the span cannot run past its end: with 10 ranges in
    // the table, a first of 8 and a count of 5 give 2 ranges, and a first of 12 gives none.
    const int first = std::min<int>(owner.first_range, personality->range_count);
    const int count = std::min<int>(owner.range_count, personality->range_count - first);
    return {personality->ranges + first, size_t(count)};
}

// A single range with one of these names is a placeholder: the real ranges come from elsewhere.
// With a second range beside it, the channel is an ordinary one.
bool ranges_are_dynamic(std::span<const PersonRange> ranges)
{
    return ranges.size() == 1 &&
           (!strcasecmp(ranges[0].name, "Hippo Dynamic") || !strcasecmp(ranges[0].name, "Dynamic"));
}

// Where ranges overlap, the earlier one in the table wins. Links are not looked at.
static const PersonRange *first_holding(std::span<const PersonRange> ranges, int value)
{
    for (const PersonRange &range : ranges)
        if (range_holds(range, value))
            return &range;
    return nullptr;
}

// Rounds towards the low end: 10 to 15 gives 12.
static int range_centre(const PersonRange &range)
{
    return range.low + (range.high - range.low) / 2;
}

// On a channel without ranges, a key steps through off, half and full.
static int toggle_up(int value)
{
    // The cycle is 0, 255, 128, 0. Values in between count as the nearer end of it: 60 steps as 0
    // does, 200 as 255 does.
    return value > 128 ? 128 : value == 128 ? 0 : 255;
}

// Runs the cycle of toggle_up backwards: 0, 128, 255, 0.
static int toggle_down(int value)
{
    return value > 128 ? 0 : value == 128 ? 255 : 128;
}

// Null for a dynamic channel too, since its placeholder says nothing about the value. Without a
// head there are no levels to test links against, so a linked range can be returned although its
// link is not met.
const PersonRange *pers_range_for_value(const Personality *personality, int channel, int value)
{
    const auto ranges = pers_channel_ranges(personality, channel);
    return ranges_are_dynamic(ranges) ? nullptr : first_holding(ranges, value);
}

const char *pers_range_name_for_value(const Personality *personality, int channel, int value,
                                      uint32_t *icon_id)
{
    if (!personality || !personality->ranges)
        return "";
    if (icon_id)
        *icon_id = 0;
    bool depends = false;
    // Links cannot be resolved without a head, so an unlinked range wins even when a linked one
    // stands before it. "Dep" is left for values that only linked ranges hold.
    for (const PersonRange &range : pers_channel_ranges(personality, channel)) {
        if (!range_holds(range, value))
            continue;
        if (range.flags & PERSON_RANGE_LINKED) {
            depends = true;
            continue;
        }
        if (icon_id)
            *icon_id = range.icon;
        return range.name;
    }
    return depends ? "Dep" : "";
}

// Stops at the last range instead of wrapping round, unlike the steps on a patched head. A value
// that lies in no range, or on a dynamic channel, comes back unchanged.
int pers_next_range_value(const Personality *personality, int channel, int value)
{
    if (!personality)
        return value;
    const auto ranges = pers_channel_ranges(personality, channel);
    if (ranges.empty())
        return toggle_up(value);
    const PersonRange *range = pers_range_for_value(personality, channel, value);
    if (!range)
        return value;
    // The range points into the span, so its successor is range[1] unless it is the last. With
    // ranges 0 to 9 and 10 to 19, the value 4 gives 14, and 15 gives 14 as well.
    return range_centre(range != &ranges.back() ? range[1] : *range);
}

// ---- The range that applies ----------------------------------------------------------------------------

HeadChannelRanges head_ranges_serving(const HeadRecord *record)
{
    const Personality *personality = record->personality;
    const auto own = pers_channel_ranges(personality, record->head_offset);
    // The channel answers for itself when it has ranges, when its element number is below 2, or
    // when its attribute cannot index attribute_channels.
    if (!own.empty() || record->element < 2 || record->attribute < 0 ||
        record->attribute >= PERSON_ATTRIBUTES)
        return {record, own};

    // The cells of a fixture share the ranges of the first one.
    const uint16_t channel = personality->attribute_channels[record->attribute];
    const HeadRecord *first = head_sibling(record, channel);
    if (channel == PERSON_NO_CHANNEL || !first)
        return {record, {}};
    // The first cell's record goes along with its ranges, so that active_range reads links and
    // levels from that cell and not from the one asked about.
    return {first, pers_channel_ranges(personality, channel)};
}

const HeadRecord *head_sibling(const HeadRecord *record, int offset)
{
    if (offset >= record->personality->channel_count)
        return nullptr;
    // Going back by head_offset reaches the first row of the head: row 105 with head_offset 5 and
    // an offset of 2 gives row 102. The record has to lie in head_table for the subtraction to
    // mean anything.
    return head_patched_record(int64_t(record - head_table) - record->head_offset + offset);
}

uint8_t head_level_now(const HeadRecord *record)
{
    // A new value in the programmer counts before the next output.
    if (channel_output && !(record->state & STATE_IN_PROGRAMMER)) {
        // The low byte tells whether anything drives the channel, and bits 8 to 15 hold the level.
        // An undriven channel falls through to its programmer level.
        const uint32_t word = chan_value(int(record - head_table));
        if ((word & 0xff) != OUTPUT_UNDRIVEN)
            return uint8_t(word >> 8);
    }
    return record->prog_level;
}

// Declared ahead because active_range and link_satisfied call each other.
static const PersonRange *active_range(const HeadRecord *record, int value, int depth);

// A link to a channel that the personality does not have cannot be tested; callers then treat the
// range as unlinked.
static bool link_has_channel(const HeadRecord *record, const PersonRange &range)
{
    return range.linked_channel < record->personality->channel_count;
}

// Whether the linked channel has the value that the range needs.
static bool link_satisfied(const HeadRecord *record, const PersonRange &range, int depth)
{
    // The level need not equal linked_value; both must lie in the same range of the other channel.
    // If that has a range 40 to 60 and linked_value is 50, a level of 45 satisfies the link and 70
    // does not. At a depth above 0, active_range makes this comparison.
    const HeadRecord *other = head_sibling(record, range.linked_channel);
    return other && active_range(other, range.linked_value, depth);
}

static const PersonRange *active_range(const HeadRecord *record, int value, int depth)
{
    const Personality *personality = record->personality;
    // A channel that is dynamic or whose personality has no ranges has no active range, so a link
    // that points to it is never satisfied.
    if (!personality->ranges || !personality->range_count || head_channel_is_dynamic(record - head_table))
        return nullptr;
    // The caller's channel is depth 0 and its links start at 1, so depth 5 is still looked up and
    // 6 raises the guard. Leaving it raised also stops the loops of the outer levels from trying
    // their remaining links around the circle.
    if (depth > max_link_depth || link_guard) {
        link_guard = true;
        return nullptr;
    }

    const HeadChannelRanges serving = head_ranges_serving(record);
    // At depth 0 the value is a question and may differ from the current level. Deeper down, the
    // range must hold the current level as well, since a link depends on what the channel is doing
    // now.
    const uint8_t level = depth > 0 ? head_level_now(serving.record) : 0;
    const PersonRange *fallback = nullptr;
    for (const PersonRange &range : serving.ranges) {
        if (!range_holds(range, value) || (depth > 0 && !range_holds(range, level)))
            continue;
        if (!(range.flags & PERSON_RANGE_LINKED) || !link_has_channel(serving.record, range) ||
            link_satisfied(serving.record, range, depth + 1))
            return &range;
        // Link value 0 marks the meaning of the channel while no link is active.
        if (depth == 0 && range.linked_value == 0)
            fallback = &range;
    }
    if (!fallback)
        return nullptr;
    // A satisfied link on any range of the channel, even one that does not hold the value, means
    // that a link is active, and this withdraws the fallback.
    for (const PersonRange &range : serving.ranges)
        if (range.flags & PERSON_RANGE_LINKED && link_has_channel(serving.record, range) &&
            link_satisfied(serving.record, range, depth + 1))
            return nullptr;
    return fallback;
}

// Leaves the guard as it is, so after a lookup that raised it this returns null. A depth above 0
// also demands that the range holds the current level.
const PersonRange *head_active_range(int row, int value, int depth)
{
    const HeadRecord *record = head_patched_record(row);
    return record ? active_range(record, value, depth) : nullptr;
}

// For a new question from outside. Called within the recursion, it would lower the guard and let a
// circle of links go on.
const PersonRange *head_active_range_fresh(int row, int value, int depth)
{
    link_guard = false;
    return head_active_range(row, value, depth);
}

// ---- Ranges of a head's channel ------------------------------------------------------------------------

int head_channel_is_dynamic(int row)
{
    const HeadRecord *record = head_patched_record(row);
    if (!record)
        return 0;
    // Channel 29 of a generic bitmap personality counts as dynamic whatever ranges it has.
    return ranges_are_dynamic(pers_channel_ranges(record->personality, record->head_offset)) ||
           (record->head_offset == 29 && pers_is_generic_bitmap(record->personality));
}

// The ranges that a media server gives a dynamic channel; empty when it gives none.
static std::span<const PersonRange> media_ranges(int row)
{
    int count = 0;
    const PersonRange *ranges = media_value_label(row, &count, 0, 1);
    if (!ranges || count <= 0)
        return {};
    return {ranges, size_t(count)};
}

// The ranges of this very channel, without the sharing between cells that head_ranges_serving
// adds: a later cell without ranges of its own gets an empty span here.
static std::span<const PersonRange> own_ranges(int row)
{
    const HeadRecord *record = head_patched_record(row);
    if (!record)
        return {};
    return pers_channel_ranges(record->personality, record->head_offset);
}

static bool range_visible(int row, const PersonRange &range)
{
    if (!(range.flags & PERSON_RANGE_LINKED))
        return true;
    // Lowered for each range, or one circular link would hide all linked ranges after it.
    link_guard = false;
    const HeadRecord *record = &head_table[row];
    return !link_has_channel(record, range) || link_satisfied(record, range, 1);
}

// Hidden ranges are left out, except on a dynamic channel, where all count. The percent levels
// that head_channel_range offers for a channel without ranges are not counted.
int head_range_count(int row)
{
    if (head_channel_is_dynamic(row))
        return media_ranges(row).size();
    const auto ranges = own_ranges(row);
    return std::count_if(ranges.begin(), ranges.end(),
                         [row](const PersonRange &range) { return range_visible(row, range); });
}

static const PersonRange *nth_range(std::span<const PersonRange> ranges, int n)
{
    return n >= 0 && n < int(ranges.size()) ? &ranges[n] : &empty_range;
}

static const PersonRange *nth_visible_range(int row, std::span<const PersonRange> ranges, int n)
{
    // The order of the test matters: n goes down only for visible ranges. With the second of three
    // hidden, n = 1 finds the third.
    for (const PersonRange &range : ranges)
        if (range_visible(row, range) && n-- == 0)
            return &range;
    return &empty_range;
}

const PersonRange *head_channel_range(int row, int n, int *visible)
{
    const PersonRange *range = &empty_range;
    if (head_patched_record(row)) {
        const bool dynamic = head_channel_is_dynamic(row);
        const auto ranges = dynamic ? media_ranges(row) : own_ranges(row);
        // Also reached by a dynamic channel for which the media server has no ranges.
        if (ranges.empty())
            range = nth_range(level_ranges(), n);
        else if (dynamic || visible)
            range = nth_range(ranges, n);
        else
            range = nth_visible_range(row, ranges, n);
    }
    // The address test comes first because range_visible may index head_table with the row, and an
    // unpatched row always has empty_range here.
    if (visible)
        *visible = range != &empty_range && range_visible(row, *range);
    return range;
}

// On a channel with its own ranges, a value that no visible range holds gives the number of
// visible ranges, one past the last. step_range relies on this: with 4 ranges, a step up from
// there wraps to 0 and a step down lands on 3. A dynamic channel gives 0 instead.
int head_visible_range_index(int row, int value)
{
    if (head_channel_is_dynamic(row)) {
        const auto ranges = media_ranges(row);
        const PersonRange *range = first_holding(ranges, value);
        return range ? range - ranges.data() : 0;
    }
    int index = 0;
    for (const PersonRange &range : own_ranges(row)) {
        if (!range_visible(row, range))
            continue;
        if (range_holds(range, value))
            break;
        ++index;
    }
    return index;
}

static bool same_range(const PersonRange &a, const PersonRange &b)
{
    return a.low == b.low && a.high == b.high && a.flags == b.flags && a.icon == b.icon &&
           a.linked_channel == b.linked_channel && a.linked_value == b.linked_value &&
           !strcmp(a.name, b.name) && !strcmp(a.second_name, b.second_name);
}

// The index counts hidden ranges too and refers to the ranges that serve the channel, which may be
// those of the first cell. Identical entries yield the index of the first. A result of 0 can also
// mean that no range is active.
int head_range_index_of_value(int row, int value)
{
    if (head_channel_is_dynamic(row))
        return head_visible_range_index(row, value);
    const PersonRange *active = head_active_range_fresh(row, value, 0);
    if (!active)
        return 0;
    const auto ranges = head_ranges_serving(&head_table[row]).ranges;
    return std::find_if(ranges.begin(), ranges.end(),
                        [active](const PersonRange &range) { return same_range(range, *active); }) -
           ranges.begin();
}

// Goes by table order alone, without links or cell sharing. A lone range would have index 0
// anyway, so it is not searched.
int head_range_index_for_value(int row, int value)
{
    const auto ranges = own_ranges(row);
    const PersonRange *range = ranges.size() < 2 ? nullptr : first_holding(ranges, value);
    return range ? range - ranges.data() : 0;
}

// ---- Range types ---------------------------------------------------------------------------------------

const PersonRange *head_range_of_type(int row, uint32_t type)
{
    for (const PersonRange &range : own_ranges(row))
        if ((range.flags & PERSON_RANGE_TYPE_MASK) == type)
            return &range;
    return nullptr;
}

const PersonRange *head_range_of_type_for_value(int row, uint32_t type, int value)
{
    const auto ranges = own_ranges(row);
    // A channel with a single range gets null even if the type fits, so range_scale_level leaves
    // its level alone.
    if (ranges.size() < 2)
        return nullptr;
    for (const PersonRange &range : ranges)
        if ((range.flags & PERSON_RANGE_TYPE_MASK) == type && range_holds(range, value))
            return &range;
    // No range of this type holds the value, so the first one of the type stands in.
    return head_range_of_type(row, type);
}

int range_scale_level(int row, int level, uint32_t type, uint32_t fraction)
{
    if (!(type & PERSON_RANGE_TYPE_MASK))
        return level;
    const PersonRange *range = head_range_of_type_for_value(row, type, level / 256);
    if (!range)
        return level;
    // The level has 16 bits, with the DMX value in the high byte, and a fraction of 65536 means
    // the high end. For a range 10 to 20, a fraction of 32768 gives 2560 + 1280 = 3840, which is
    // 15 * 256.
    return range->low * 256 + int(std::min(fraction, 65536u)) * (range->high - range->low) / 256;
}

uint32_t head_range_position(int row, int value, uint32_t *fraction)
{
    uint32_t position = 0;
    uint32_t type = 0;
    const PersonRange *range = head_active_range_fresh(row, value, 0);
    if (range && range->flags & PERSON_RANGE_TYPE_MASK) {
        type = range->flags & PERSON_RANGE_TYPE_MASK;
        // The counterpart of range_scale_level: 15 in a range 10 to 20 gives 5 * 65536 / 10 =
        // 32768. A range of one value keeps position 0, which avoids dividing by zero.
        if (range->low != range->high)
            position = (value - range->low) * 65536 / (range->high - range->low);
    }
    if (fraction)
        *fraction = position;
    return type;
}

// ---- Steps ---------------------------------------------------------------------------------------------

static int step_range(int row, int value, int direction)
{
    const HeadRecord *record = head_patched_record(row);
    if (!record)
        return value;
    if (own_ranges(row).empty()) {
        // Such a channel moves by single values and wraps: 255 steps up to 0, and 0 steps down to
        // 255.
        if (record->chan_type & CHAN_SLOW_ENC)
            return (value + direction) & 0xFF;
        return direction > 0 ? toggle_up(value) : toggle_down(value);
    }
    const int count = head_range_count(row);
    if (!count)
        return value;
    const int next = head_visible_range_index(row, value) + direction;
    // Passing no `visible` makes n count visible ranges only, the same numbering that
    // head_visible_range_index uses. Past either end, the step wraps to the other.
    const PersonRange *range = head_channel_range(row,
                                                  next < 0       ? count - 1
                                                  : next < count ? next
                                                                 : 0,
                                                  nullptr);
    return range == &empty_range ? value : range_centre(*range);
}

int head_next_range_value(int row, int value)
{
    return step_range(row, value, 1);
}

int head_prev_range_value(int row, int value)
{
    return step_range(row, value, -1);
}
