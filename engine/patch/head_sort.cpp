/*
 * Compares heads by number, name, address, gel, colour or type and sorts lists of them. An entry
 * carries the first channel and the number; other keys are looked up in head_table by that
 * channel, so the table must still hold the listed heads. head_comparator turns a sort order into
 * a function, which head_sort then applies.
 */
#include "engine/patch/head_sort.h"

#include <algorithm>
#include <cstring>

#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

namespace
{

constexpr int GENERIC_DIMMER_ID = 1;

int compare(uint32_t a, uint32_t b)
{
    // Not a - b: the keys are unsigned and a difference wraps. 0 against 3000000000 gives -1 here,
    // while the difference as an int would be positive.
    return a < b ? -1 : a > b;
}

const HeadRecord &head(const HeadSortEntry &entry)
{
    return head_table[entry.first];
}

int person_id(const HeadSortEntry &entry)
{
    return head(entry).personality->id;
}

// The first key that differs decides.
int first_difference(int a, int b, int c = 0)
{
    return a ? a : b ? b : c;
}

} // namespace

int head_cmp_number(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return first_difference(compare(a.number, b.number), compare(a.first, b.first));
}

int head_cmp_name(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return strcmp(head(a).name, head(b).name);
}

int head_cmp_dmx(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return compare(a.first, b.first);
}

int head_cmp_gel(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return compare(head(a).gel, head(b).gel);
}

int head_cmp_personality(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return first_difference(compare(person_id(a), person_id(b)), compare(a.first, b.first));
}

int head_cmp_dimmers_by_name(const HeadSortEntry &a, const HeadSortEntry &b)
{
    const int by_number = compare(a.number, b.number);
    // One head that is no generic dimmer is enough to compare by number. With dimmers 1 "Z" and 3
    // "A" and another head 2, 1 comes before 2 and 2 before 3, yet 3 before 1.
    if (person_id(a) != GENERIC_DIMMER_ID || person_id(b) != GENERIC_DIMMER_ID)
        return by_number;
    return first_difference(head_cmp_name(a, b), head_cmp_gel(a, b), by_number);
}

int head_cmp_personality_number(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return first_difference(compare(person_id(a), person_id(b)), head_cmp_number(a, b));
}

int head_cmp_unpatched_first(const HeadSortEntry &a, const HeadSortEntry &b)
{
    const auto has_output = [](const HeadSortEntry &entry) {
        return !(head(entry).chan_type & CHAN_UNPATCHED);
    };
    // A head without output gives 0 and one with output 1, so the former come first.
    return first_difference(compare(has_output(a), has_output(b)), head_cmp_number(a, b));
}

int head_cmp_colour(const HeadSortEntry &a, const HeadSortEntry &b)
{
    // The arguments are swapped: the highest colour value comes first.
    return compare(head(b).colour, head(a).colour);
}

int head_cmp_type(const HeadSortEntry &a, const HeadSortEntry &b)
{
    return first_difference(compare(person_id(a), person_id(b)), head_cmp_gel(a, b), head_cmp_name(a, b));
}

HeadComparator head_comparator(int order, bool shared_numbers)
{
    switch (order) {
    case HEAD_SORT_NUMBER:
        return head_cmp_number;
    case HEAD_SORT_NAME:
        return head_cmp_name;
    case HEAD_SORT_DMX:
        return head_cmp_dmx;
    case HEAD_SORT_GEL:
        return head_cmp_gel;
    case HEAD_SORT_PERSONALITY:
        return head_cmp_personality;
    case HEAD_SORT_DIMMERS_BY_NAME:
        return head_cmp_dimmers_by_name;
    case HEAD_SORT_UNPATCHED_FIRST:
        return head_cmp_unpatched_first;
    case HEAD_SORT_COLOUR:
        return head_cmp_colour;
    // Orders not named above end here. Heads that share numbers are grouped by personality first,
    // so that two types that both count from 1 do not mix.
    default:
        return shared_numbers ? head_cmp_personality_number : head_cmp_number;
    }
}

// The order of dimmers by name is not a consistent one (dimmers compare by name, all others by number). A
// stable sort copes with that and never leaves the array.
void head_sort(std::vector<HeadSortEntry> &heads, HeadComparator compare)
{
    const auto before = [compare](const HeadSortEntry &a, const HeadSortEntry &b) {
        return compare(a, b) < 0;
    };
    if (!std::is_sorted(heads.begin(), heads.end(), before))
        std::stable_sort(heads.begin(), heads.end(), before);
}
