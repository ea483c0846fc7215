// Setting the colour and the framing of the selected heads.

#include <cmath>

#include "engine/palettes/colour/colour_writing.h"
#include "engine/palettes/colour/head_states.h"

// ---- Colour ----

// Heads of one type that get one colour are computed once, and the programmer follows once.
static void write_colours(const std::function<void(ColourWriteCache &)> &write)
{
    // This is made before the writes and lasts until they are done. The cache lives for one edit,
    // so results for one colour or space can't reach the next.
    const ColourWriting writing;
    ColourWriteCache cache;
    write(cache);
}

void HeadStates::setColour(const PickerColour &colour)
{
    write_colours([&](ColourWriteCache &cache) {
        forEachSelected([&](HeadState &state, int element, uint32_t) {
            state.setElementColourConverted(element, colour, rgbSpace, cache);
        });
    });
    // The signal follows the finished write, and goes out even when no element was selected.
    emit requestedColoursChanged();
}

void HeadStates::setColourParameter(int parameter, float value)
{
    write_colours([&](ColourWriteCache &cache) {
        forEachSelected([&](HeadState &state, int element, uint32_t) {
            state.setElementColourParameter(element, parameter, rgbSpace, cache, value);
        });
    });
    emit requestedColoursChanged();
}

std::pair<PickerColour, PickerColour> HeadStates::addColourFanned(const PickerColour &delta, bool reverse)
{
    PickerColour first;
    PickerColour last;
    // This is the filter while the fan is on. With the fan off the filter isn't asked, so the
    // function below tests again before it reads a colour.
    const auto has_colour = [](HeadState &state, int element, uint32_t) {
        return !controllers_element_entry(*state.entry, element).empty();
    };
    write_colours([&](ColourWriteCache &cache) {
        forEachSelectedFanned(has_colour, [&](HeadState &state, int element, double fraction) {
            // Reversing turns the share 0.25 into 0.75, but the ends returned below still go by
            // the place in the fan.
            state.addElementColourFraction(element, delta, rgbSpace, cache,
                                           float(reverse ? 1 - fraction : fraction));
            if (!has_colour(state, element, 0))
                return;
            // Zero is compared exactly because qFuzzyCompare doesn't work against zero. The colour
            // is read after the change, so the caller gets the result.
            if (fraction == 0)
                first = state.elementColour(element);
            else if (qFuzzyCompare(fraction, 1.0))
                last = state.elementColour(element);
        });
    });
    emit requestedColoursChanged();
    // With the fan off each element has the fraction 1, so first stays empty and last stands for
    // both ends.
    return {first.kind == PICKER_NONE ? last : first, last};
}

void HeadStates::setWhiteBalance(CctColour wanted, bool convertFirst)
{
    const bool same = colour_values_equal(wanted.cct, white.cct) &&
                      colour_values_equal(wanted.tint, white.tint) &&
                      colour_values_equal(wanted.level, white.level);
    // One value that is infinite or no number makes the sum so too, which is why a single test is
    // enough.
    if (same || !std::isfinite(wanted.cct + wanted.tint + wanted.level))
        return;
    white = wanted;
    // The present space already has the old white put into it, so going back to its own needs the
    // space fetched anew.
    if (!overridesWhite())
        return updateRgbSpace();
    // The white is kept all the same, and updateRgbSpace applies it once there is a space.
    if (!rgbSpace)
        return;
    const RgbSpacePtr before = std::exchange(rgbSpace, withOwnWhite(rgbSpace));
    write_colours([&](ColourWriteCache &cache) {
        forEachSelected([&](HeadState &state, int element, uint32_t) {
            // The request is turned into HSI in the old space first. Its numbers are then applied
            // in the new one, so the light follows the white.
            if (convertFirst)
                state.convertElementColour(element, PICKER_HSI, before);
            state.reapplyElementColour(element, rgbSpace, cache);
        });
    });
    emit actualColoursChanged();
    emit rgbSpaceChanged();
}

// ---- Framing ----

static bool is_blade(int blade)
{
    // The cast turns -1 into a huge number, so one comparison refuses both ends.
    return size_t(blade) < std::size(FramingBlades().blades);
}

static void edit_blades(HeadState &state, const std::function<void(FramingBlades &)> &edit)
{
    if (!state.framing)
        return;
    // The edit works on a copy, and applyFraming is what brings it to the head.
    FramingBlades blades = *state.framing;
    edit(blades);
    state.applyFraming(blades);
}

void HeadStates::editFraming(const std::function<void(FramingBlades &)> &edit)
{
    {
        // The inner block ends the programmer edit before the signal is sent.
        ProgrammerEdit programmer;
        forEachSelectedHead([&](HeadState &state) { edit_blades(state, edit); });
    }
    emit requestedFramingBladesChanged();
}

void HeadStates::setFramingBlade(int blade, FramingBlade value, int mode)
{
    if (is_blade(blade))
        editFraming([&](FramingBlades &blades) { framing_set_pair(blades.blades, blade, value, mode); });
}

void HeadStates::setFramingBladeValue(int blade, bool angle, int mode, float value)
{
    if (is_blade(blade))
        editFraming(
            [&](FramingBlades &blades) { framing_set_value(blades.blades, blade, angle, mode, value); });
}

void HeadStates::adjustFramingBladeValue(int blade, bool angle, int mode, float delta)
{
    if (!is_blade(blade))
        return;
    // Element 0 stands for the head, whose blades are shared by its elements. Angles are asked for
    // only where the controller can set them, and framing is tested before the controller is used.
    const auto takes_part = [angle](HeadState &state, int element, uint32_t) {
        return element == 0 && state.framing &&
               (!angle || (state.entry->framingController->capabilities & FRAMING_SETS_ANGLES));
    };
    {
        ProgrammerEdit programmer;
        forEachSelectedFanned(takes_part, [&](HeadState &state, int element, double fraction) {
            // With the fan off every element comes here, but the head has one set of blades, which must move
            // once.
            if (takes_part(state, element, 0))
                edit_blades(state, [&](FramingBlades &blades) {
                    // A delta of 10 moves the blade by 5 halfway along the fan and by the full 10
                    // at its end.
                    framing_adjust(blades.blades, blade, angle, mode, float(delta * fraction));
                });
        });
    }
    emit requestedFramingBladesChanged();
}

void HeadStates::setFramingRotation(float degrees)
{
    editFraming([&](FramingBlades &blades) { framing_set_rotation(blades, degrees); });
}

void HeadStates::cycleFramingBlades(bool takeNext)
{
    editFraming([&](FramingBlades &blades) { framing_rotate_blades(blades, takeNext); });
}
