#pragma once
// Picks patched heads by their type, gel, colour tag and label, for the groups that the console makes itself.

#include <cstdint>
#include <optional>
#include <string>

struct HeadRecord;

constexpr uint16_t PERSON_DIMMER_ID = 1;

constexpr uint16_t FILTER_ANY = 0xFFFF;
constexpr uint32_t FILTER_ANY_TAG = 0xFFFFFFFF;

struct HeadFilter {
    uint16_t personality = FILTER_ANY;
    uint16_t gel = FILTER_ANY;
    uint32_t colour_tag = FILTER_ANY_TAG;
    std::optional<std::string> label; // its case doesn't count
};
extern HeadFilter head_filter;

// The heads that pass, in the order of the patch. Walking them with a rising n costs one pass.
int head_filter_count();
const HeadRecord *head_filter_first();
const HeadRecord *head_filter_nth(int n); // null behind the last

// Each function sets its part of the filter to the next larger value that some head has, and returns the new
// value. After "any" comes the smallest value, after the largest comes "any". For gels and tags, only heads
// with the filter's label are looked at.
uint16_t head_filter_next_gel();
uint32_t head_filter_next_tag();
uint16_t head_filter_next_person();
int head_filter_next_label(); // -1 behind the last
