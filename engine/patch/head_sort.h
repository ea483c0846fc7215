#pragma once

#include <cstdint>
#include <vector>

// The orders in which heads are listed.

struct HeadSortEntry {
    uint32_t first; // the head's first channel
    uint32_t number;
    uint32_t channels = 0;
};

// Each gives less than 0, 0 or more than 0. Heads that compare equal keep the order that they have.
using HeadComparator = int (*)(const HeadSortEntry &a, const HeadSortEntry &b);

int head_cmp_number(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_name(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_dmx(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_gel(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_personality(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_dimmers_by_name(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_personality_number(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_unpatched_first(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_colour(const HeadSortEntry &a, const HeadSortEntry &b);
int head_cmp_type(const HeadSortEntry &a, const HeadSortEntry &b); // for groups of heads of one type

// The comparator of a HEAD_SORT. Some orders differ when heads share a number.
HeadComparator head_comparator(int order, bool shared_numbers);

void head_sort(std::vector<HeadSortEntry> &heads, HeadComparator compare);
