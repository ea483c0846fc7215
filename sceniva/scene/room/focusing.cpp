/*
 * Works out the pan and tilt that point heads at a target, and packs such values as a palette.
 * focusAlongLine spreads the target over the elements as a centred fan, lets aimElement solve for
 * each place, and keeps the answers that pass withinReach. toPalette takes values collected in
 * this way and sorts them. Pan and tilt stay fractions of an axis's travel throughout, from 0 to 1
 * when in reach.
 */
#include "sceniva/scene/room/focusing.h"

#include <algorithm>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/fan.h"
#include "sceniva/scene/engine/head_values.h"

namespace
{

constexpr float HALF_TRAVEL = 0.5f;

uint32_t first_channel(const RenderElement &element)
{
    return element.headNumbers.empty() ? 0 : uint32_t(head_main_index(int(element.headNumbers[0])));
}

float reference_pan(uint32_t head, const FocusBase &base)
{
    switch (base.type) {
    case Vis::FOCUS_BASE_CURRENT:
        return vis_attr_value_or_half(head, ATTRIB_PAN);
    case Vis::FOCUS_BASE_PROGRAMMER:
        return vis_attr_value(head, ATTRIB_PAN);
    case Vis::FOCUS_BASE_PALETTE:
        return vis_attr_palette_value(base.palette, head, ATTRIB_PAN, HALF_TRAVEL);
    default:
        return HALF_TRAVEL;
    }
}

} // namespace

PanTilt aimElement(const RenderElement &element, const QVector3D &target, const FocusBase &base)
{
    constexpr int alsoDefault = 4; // as consoles may store it
    const bool useDefault = base.type == Vis::FOCUS_BASE_DEFAULT || int(base.type) == alsoDefault;
    return element.aimAt(target, useDefault, reference_pan(first_channel(element), base));
}

bool withinReach(const PanTilt &value)
{
    // Both ends of the travel count as reachable. A NaN fails the comparisons, so it is out of
    // reach too.
    return value.pan >= 0 && value.pan <= 1 && value.tilt >= 0 && value.tilt <= 1;
}

FocusOutcome focusAlongLine(const std::vector<const RenderElement *> &elements, const QVector3D &end1,
                            const QVector3D &end2, const FocusFan &fan, const FocusBase &base)
{
    // Negative settings become 0 here; a bare cast would turn -1 into 4294967295.
    const auto setting = [](int value) { return uint32_t(std::max(value, 0)); };
    FanRange range;
    selection_range_init(range, uint32_t(elements.size()), FAN_CENTRED, setting(fan.parts),
                         setting(fan.segments), setting(fan.chunks));
    FocusOutcome outcome;
    FanPosition place;
    for (head_state_iter_init(place, range, false); place.item < range.count; head_state_iter_next(place)) {
        const RenderElement &element = *elements[place.item];
        // A share of -1 gives end1, 0 the middle and 1 end2. With the ends at x = 0 and x = 10, a
        // share of 0.5 gives along = 0.75, so x = 7.5.
        const float along = 0.5f + 0.5f * float(place.share());
        const PanTilt value = aimElement(element, end1 + along * (end2 - end1), base);
        if (!withinReach(value)) {
            // Neither axis is stored then, so a head doesn't get a pan without its tilt. The
            // others are still focused.
            outcome.allFocused = false;
            continue;
        }
        const uint32_t head = first_channel(element);
        vis_append_attribute_value(head, ATTRIB_PAN, outcome.values, value.pan);
        vis_append_attribute_value(head, ATTRIB_TILT, outcome.values, value.tilt);
    }
    return outcome;
}

// Palettes are searched by channel, which need not rise from head to head or from pan to tilt.
Palette *toPalette(std::vector<ChannelEntry> values)
{
    // Entries with the same channel keep their order. The vector is a copy, so the caller's stays
    // as it was.
    std::stable_sort(values.begin(), values.end(),
                     [](const ChannelEntry &a, const ChannelEntry &b) { return a.channel < b.channel; });
    Palette *palette = alloc_palette(uint32_t(values.size()));
    if (palette)
        std::copy(values.begin(), values.end(), palette->entries);
    return palette;
}
