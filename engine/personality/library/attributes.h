// What the attributes of channels are called, which belong together, and what the type of a range means for
// each.
#pragma once

#include <cstdint>
#include <vector>

struct Personality;

const char *attr_short_name(int attribute);
uint8_t attr_channel_code(int attribute); // low byte of PersonChannel::type2
std::vector<std::vector<int>> attribute_family_groups();

struct RangeTypeName {
    uint32_t value; // the top four bits of PersonRange::flags
    char name[40];
};
const RangeTypeName *attr_range_type_table(int attribute, int *count);
int pers_type_value_text(int attribute, uint32_t value, char *text); // 40 characters
uint32_t attr_next_range_type(int attribute, uint32_t value);

// In which order a fixture's framing channels drive its four blades: 0 to 23.
constexpr int BLADE_ORDER_NONE = 24;
int pers_blade_order(const Personality *personality);
int pers_apply_blade_order(Personality *personality, int order);
