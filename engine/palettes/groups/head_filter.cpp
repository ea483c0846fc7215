/*
 * Picks the patched heads that match all parts of head_filter, and moves single parts of the
 * filter on to the next value. Walking goes through filter_cursor, which remembers the last head
 * found, so that a rising n continues from there. The cursor doesn't notice a changed filter:
 * after a change, begin with head_filter_first or head_filter_count, which both reset it. The
 * functions that step the filter leave the cursor alone.
 */
#include "engine/palettes/groups/head_filter.h"

#include <algorithm>
#include <strings.h>

#include "engine/colour/gels.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

HeadFilter head_filter;

namespace
{

struct FilterCursor {
    int position = -1; // in head_start_order
    int rank = -1;     // among the heads that pass
};
FilterCursor filter_cursor;

// Gives null for what isn't the start of a real head, and the callers take that as a head that
// doesn't pass.
const HeadRecord *real_head_at(int position)
{
    const HeadRecord *head = head_patched_record(head_start_order[position]);
    return head && head->head_offset == 0 && !(head->state & STATE_VIRTUAL) ? head : nullptr;
}

bool passes_label(const HeadRecord &head)
{
    return !head_filter.label || !strcasecmp(head.label, head_filter.label->c_str());
}

bool passes_filter(const HeadRecord *head)
{
    return head && passes_label(*head) &&
           (head_filter.personality == FILTER_ANY || head->personality->id == head_filter.personality) &&
           (head_filter.gel == FILTER_ANY || head->gel == head_filter.gel) &&
           (head_filter.colour_tag == FILTER_ANY_TAG || head->colour == head_filter.colour_tag);
}

// "Any" is the largest value of its type, and value_of gives it for a head that doesn't count.
template <typename Value, typename Getter> Value step_filter(Value &current, Value any, Getter value_of)
{
    // With 3, 5 and 9 in use, 5 leads to 9. Nothing is larger than 9, so "any" remains, and from
    // "any" each value is a candidate and 3 wins. This works because "any" is the largest value
    // and loses every comparison for the minimum.
    Value next = any;
    for (int i = 0; i < head_start_count; ++i) {
        const HeadRecord *head = real_head_at(i);
        const Value value = head && passes_label(*head) ? value_of(*head) : any;
        if (current == any || value > current)
            next = std::min(next, value);
    }
    return current = next;
}

} // namespace

int head_filter_count()
{
    int count = 0;
    for (int i = 0; i < head_start_count; ++i)
        count += passes_filter(real_head_at(i));
    // Resets the cursor, so a walk after counting starts afresh under the present filter.
    head_filter_first();
    return count;
}

const HeadRecord *head_filter_first()
{
    filter_cursor = {};
    return head_filter_nth(0);
}

const HeadRecord *head_filter_nth(int n)
{
    // The cursor only moves forward. A smaller n than the last, or a cursor that ran off the end,
    // starts again before the first head.
    if (n < filter_cursor.rank || filter_cursor.position >= head_start_count)
        filter_cursor = {};
    // The rank is tested before the position moves, so the cursor rests on the head it found and
    // asking for the same n again costs nothing.
    while (filter_cursor.rank < n && ++filter_cursor.position < head_start_count)
        filter_cursor.rank += passes_filter(real_head_at(filter_cursor.position));
    // A fresh cursor has rank -1. Without the test for n >= 0, n = -1 would match it and read
    // position -1.
    return n >= 0 && filter_cursor.rank == n ? real_head_at(filter_cursor.position) : nullptr;
}

uint16_t head_filter_next_gel()
{
    return step_filter(head_filter.gel, FILTER_ANY, [](const HeadRecord &head) {
        // With the dimmer type chosen, gel codes that aren't filters are passed over. Gel 0 counts
        // as a value of its own.
        const bool marks_colour_system = head.gel && !gel_code_is_filter(head.gel);
        return head_filter.personality == PERSON_DIMMER_ID && marks_colour_system ? FILTER_ANY : head.gel;
    });
}

uint32_t head_filter_next_tag()
{
    return step_filter(head_filter.colour_tag, FILTER_ANY_TAG,
                       [](const HeadRecord &head) { return head.colour ? head.colour : FILTER_ANY_TAG; });
}

uint16_t head_filter_next_person()
{
    const uint16_t current = head_filter.personality;
    const Personality *next = personalities;
    // Stops at the first id above the current one, which is the next larger only while the list is
    // sorted by rising id.
    while (next && current != FILTER_ANY && next->id <= current)
        next = next->next;
    return head_filter.personality = next ? next->id : FILTER_ANY;
}

// Heads without a label are left out: a group without a name would replace one that the user left unnamed.
int head_filter_next_label()
{
    // Comparisons ignore case, so "Front" and "FRONT" are one step. The pointer refers to the
    // head's own label until the filter takes its copy.
    const std::string current = head_filter.label.value_or("");
    const char *next = nullptr;
    for (int i = 0; i < head_start_count; ++i) {
        const HeadRecord *head = real_head_at(i);
        if (head && strcasecmp(head->label, current.c_str()) > 0 &&
            (!next || strcasecmp(head->label, next) < 0))
            next = head->label;
    }
    head_filter.label = next ? std::optional<std::string>(next) : std::nullopt;
    return next ? 1 : -1;
}
