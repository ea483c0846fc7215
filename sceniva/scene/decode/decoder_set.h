#pragma once
// Turns the DMX of a head into the state of its parts. Everything is worked out once for each personality:
// one set of decoders for the body and one for each element, which then serve all heads of the type.
//
//   FixtureTemplateSpec spec;
//   std::vector<DecoderSet> sets;
//   const uint32_t elements = buildDecoderSets(personality, spec, sets);
//   auto fixture = makeFixtureTemplate(personality, elements, spec);
//   ...
//   showFixtureDmx(*fixture, sets, levels, false);

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "sceniva/scene/element_state.h"

class AttributeDecoder;
class RenderObject;
struct FixtureTemplateSpec;
struct Personality;

class DecoderSet
{
public:
    std::vector<std::shared_ptr<const AttributeDecoder>> decoders;
    std::vector<uint32_t> channels; // from the head's first one, which is 0
    uint32_t byteCount = 0;         // how many of the head's bytes it may read

    // `state` comes with what the element is without DMX.
    void decode(const uint8_t *dmx, ElementState &state) const;
};

// Adds the set of the body, then one for each element, and returns the number of elements. In `spec` it notes
// what the body drives for all of them.
uint32_t buildDecoderSets(const Personality &personality, FixtureTemplateSpec &spec,
                          std::vector<DecoderSet> &sets);

// The bytes of a head begin this many channels before its own first one.
uint32_t channelsBeforeHead(const Personality &personality);

// Shows a head's bytes on its fixture. With `immediate` nothing moves at its own speed. Returns the state of
// the body: none when the bytes are fewer than the sets read. Then nothing changes.
std::optional<ElementState> showFixtureDmx(RenderObject &fixture, const std::vector<DecoderSet> &sets,
                                           std::span<const uint8_t> dmx, bool immediate);
