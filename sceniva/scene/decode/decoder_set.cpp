/*
 * Shows one head's DMX on its fixture. For each set that has an element, the decoders fill a copy
 * of the element's start state, and the element is then updated from it. The body's set comes
 * first, and one FixtureLevelState is handed along from element to element in that order.
 */
#include "sceniva/scene/decode/decoder_set.h"

#include <algorithm>

#include "sceniva/scene/decode/attribute_decoder.h"
#include "sceniva/scene/render_object.h"

void DecoderSet::decode(const uint8_t *dmx, ElementState &state) const
{
    for (const auto &decoder : decoders)
        decoder->decode(dmx, state);
}

namespace
{

ElementState show(RenderElement &element, const DecoderSet &set, const uint8_t *dmx, FixtureLevelState &level,
                  bool immediate)
{
    ElementState state = element.startState;
    set.decode(dmx, state);
    element.updateFromState(state, level, immediate);
    return state;
}

} // namespace

std::optional<ElementState> showFixtureDmx(RenderObject &fixture, const std::vector<DecoderSet> &sets,
                                           std::span<const uint8_t> dmx, bool immediate)
{
    // Decoders index the bare pointer without knowing its length, so the size is settled before
    // the first element changes.
    if (std::any_of(sets.begin(), sets.end(),
                    [dmx](const DecoderSet &s) { return s.byteCount > dmx.size(); }))
        return {};
    ElementState body;
    FixtureLevelState level;
    for (uint32_t i = 0; i < sets.size(); ++i) {
        RenderElement *element = fixture.beamOrLensAt(i);
        if (!element)
            continue;
        const ElementState state = show(*element, sets[i], dmx.data(), level, immediate);
        if (i == 0)
            body = state;
        // Beams share a lens, which shows the first of them.
        RenderElement *lens = i == 1 ? fixture.elementAt(1) : nullptr;
        // Skipped when beam 1 is the lens itself, which has just been shown.
        if (lens && lens != element)
            show(*lens, sets[i], dmx.data(), level, immediate);
    }
    return body;
}
