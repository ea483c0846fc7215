#pragma once
// What a value of one fixture type's channel is on another type.

#include <array>
#include <cstdint>

struct HeadRecord;
struct Personality;

using ValueMap = std::array<uint8_t, 256>; // the new value for each old one

// Maps each range of the source channel onto the destination's range that does the same.
void attrib_map_between_types(const Personality *destination, int destination_channel,
                              const Personality *source, int source_channel, uint8_t *map);

int head_convert_attribute_value(int source, int destination, int value); // between two patched channels

// For copying a head's programming to a head of another type.
ValueMap head_value_map(const HeadRecord &source, const HeadRecord &destination);

bool attribute_is_control(int attribute); // true: the values mean something else on every fixture type
// True when the type lacks an emitter for `attribute`, which is white, amber, or lime and UV.
bool pers_lacks_emitter(const Personality &personality, int attribute);
// True when one type mixes colours additively and the other subtractively.
bool pers_mix_differently(const Personality &a, const Personality &b);
int pers_travel(const Personality &personality, int attribute); // of pan or tilt in degrees
