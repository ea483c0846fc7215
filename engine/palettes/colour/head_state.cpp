/*
 * Keeps, for one head, the colour each element was asked for next to the colour its levels really
 * give, and the same head's framing blades. Setters store or alter the request, turn it into xyY
 * and send the levels out through ColourWriting. update() goes the other way: it reads the levels
 * back, reports differences as change bits, and replaces a request or the blades when the levels
 * no longer come from a head state.
 */
#include "engine/palettes/colour/head_state.h"

#include <algorithm>
#include <cmath>

#include "engine/palettes/colour/colour_writing.h"
#include "engine/show/programmer/programmer.h"

// The tolerance is relative, one part in 100000 of the smaller value: 0.3 equals 0.300002 but not
// 0.30001. Zero therefore equals only zero, and NaN equals nothing.
bool colour_values_equal(float a, float b)
{
    return std::fabs(a - b) * 100000 <= std::min(std::fabs(a), std::fabs(b));
}

namespace
{

bool same_colour(const XyYColour &a, const XyYColour &b)
{
    return colour_values_equal(a.x, b.x) && colour_values_equal(a.y, b.y) && colour_values_equal(a.Y, b.Y);
}

// False as soon as one value is NaN or infinite. The setters use it to refuse such input before
// anything is stored or written.
bool all_numbers(std::initializer_list<float> values)
{
    return std::all_of(values.begin(), values.end(), [](float value) { return std::isfinite(value); });
}

bool is_usable(const PickerColour &colour)
{
    return all_numbers({colour.a, colour.b, colour.c});
}

// Reads levels, and notes on the way where they come from.
struct WatchingReader {
    bool selectedInProgrammer = false;
    bool changedOutside = false;

    ChannelLevel operator()(int channel)
    {
        const HeadRecord *record = head_patched_record(channel);
        // A channel without a patched record reads as 0 and leaves both notes as they were.
        if (!record)
            return {0, false};
        const bool held = record->state & STATE_IN_PROGRAMMER;
        // Counts only heads that are selected and not taken out by the subselection; the mask
        // makes sure of both at once.
        selectedInProgrammer |=
            held && (record->state & (STATE_SELECTED | STATE_SUBSELECT_OUT)) == STATE_SELECTED;
        // A level counts as foreign if it is not in the programmer or lacks the mark. One such
        // channel is enough for the whole reading.
        changedOutside |= !held || !(record->sync_flags & SYNC_PROG_MARK);
        // Outside the programmer the upper byte of the output stands in: 0x80FF reads as 0x80.
        return held ? record->prog_level : uint8_t(channel_output[channel] >> 8);
    }
};

} // namespace

// The elements are sized through entry because shared has been moved from. Members are initialised
// in the order of their declaration, so entry must stay declared before elements.
HeadState::HeadState(uint32_t headIndex, std::shared_ptr<const ControllersEntry> shared)
    : headIndex(headIndex), headChangeCount(head_table[headIndex].change_serial), entry(std::move(shared)),
      elements(entry->elementCount)
{
    // Without a controller that sets blades, framing stays empty, and updateFraming() and
    // applyFraming() do nothing.
    if (entry->framingController && (entry->framingController->capabilities & FRAMING_SETS_BLADES))
        framing.emplace();
    update();
}

// ---- Reading back ----

uint32_t HeadState::update()
{
    // The change serial is compared with the one taken at construction. On any mismatch Stale is
    // returned alone, before a level is read through the old entry.
    const HeadRecord *head = head_patched_record(headIndex);
    if (!head || head->head_offset || head->change_serial != headChangeCount)
        return Stale;
    uint32_t changes = 0;
    for (int element = 0; element < int(elements.size()); ++element)
        changes |= updateColour(element);
    return changes | updateFraming();
}

// Reads one element and returns what changed as bits. The actual colour follows every reading; the
// request is replaced only if a level came from outside and the colour differs from what was
// expected.
uint32_t HeadState::updateColour(int element)
{
    ElementColourState &state = elements[size_t(element)];
    WatchingReader reader;
    const XyYColour read = controllers_element_read_colour(*entry, element, reader, int(headIndex));
    uint32_t changes = reader.selectedInProgrammer ? uint32_t(SelectedColourInProgrammer) : 0;
    if (!same_colour(read, state.actual)) {
        state.actual = read;
        changes |= ActualColourChanged;
    }
    const PickerColour &asked = state.requested;
    // Only an xyY request can be compared directly. For any other kind, or none, the expected
    // colour is 0, 0, 1, so an outside reading that differs from that takes over the request.
    const XyYColour expected =
        asked.kind == PICKER_XYY ? XyYColour{asked.a, asked.b, asked.c} : XyYColour{0, 0, 1};
    if (reader.changedOutside && !same_colour(read, expected)) {
        // Stored as xyY, the new request equals the same reading at the next update, so the change
        // is not reported again.
        state.requested = {PICKER_XYY, read.x, read.y, read.Y};
        changes |= ColourChangedOutside;
    }
    return changes;
}

uint32_t HeadState::updateFraming()
{
    if (!framing)
        return 0;
    WatchingReader reader;
    // The returned levels are dropped here; the calls serve only to collect the reader's two
    // notes.
    for (uint16_t offset : controllers_entry_framing_channels(*entry))
        reader(int(headIndex + offset));
    const uint32_t changes = reader.selectedInProgrammer ? uint32_t(SelectedFramingInProgrammer) : 0;
    // Blades whose levels all carry the mark are kept as they are, not rebuilt from 8-bit levels.
    if (!reader.changedOutside)
        return changes;
    framing = entry->framingController->bladesFromLevels(reader, int(headIndex));
    return changes | FramingReadBack;
}

// ---- The colours that were asked for ----

const ElementColourState &HeadState::elementAt(int element) const
{
    // Being static, the empty state can be returned by reference for an element that does not
    // exist.
    static const ElementColourState none;
    return hasElement(element) ? elements[size_t(element)] : none;
}

PickerColour *HeadState::requestedColour(int element)
{
    // The pointer leads into elements, so what a caller changes through it is the stored request
    // itself.
    return elementColour(element).kind == PICKER_NONE ? nullptr : &elements[size_t(element)].requested;
}

PickerColour HeadState::elementColourAs(int element, int kind, const RgbSpacePtr &space) const
{
    // Converts a copy and leaves the stored request in its own kind, unlike
    // convertElementColour().
    PickerColour colour = elementColour(element);
    if (colour.kind != PICKER_NONE)
        picker_colour_to_kind(colour, kind, space);
    return colour;
}

void HeadState::convertElementColour(int element, int kind, const RgbSpacePtr &space)
{
    if (PickerColour *colour = requestedColour(element))
        picker_colour_to_kind(*colour, kind, space);
}

bool HeadState::convertRequestedColours(const RgbSpacePtr &from, const RgbSpacePtr &to)
{
    bool changed = false;
    // The |= does not short-circuit, so the remaining elements are still converted after the first
    // change.
    for (ElementColourState &element : elements)
        changed |= picker_colour_change_space(element.requested, from, to);
    return changed;
}

std::set<std::pair<float, float>> HeadState::distinctActualColours() const
{
    // Brightness is left out, so two elements with equal x and y but different Y count once. The
    // set compares exactly, without the tolerance used elsewhere.
    std::set<std::pair<float, float>> colours;
    for (const ElementColourState &element : elements)
        colours.emplace(element.actual.x, element.actual.y);
    return colours;
}

// ---- Writing ----

void HeadState::setElementColour(int element, const XyYColour &colour, ColourWriteCache &cache)
{
    if (!hasElement(element) || !all_numbers({colour.x, colour.y, colour.Y}))
        return;
    // Opened only after the checks, so refused input starts no edit. A caller that holds its own
    // ColourWriting around several elements makes this one nested, and the groups are then stored
    // once at the end.
    const ColourWriting writing;
    controllers_element_write_colour(
        *entry, element, colour, [&](int channel, uint8_t level, int) { writing.write(channel, level); },
        int(headIndex), cache, mixParameter(element));
}

void HeadState::setElementColourConverted(int element, const PickerColour &colour, const RgbSpacePtr &space,
                                          ColourWriteCache &cache)
{
    if (!hasElement(element) || !is_usable(colour))
        return;
    // The request must be stored first, because reapplyElementColour() takes the colour from
    // there.
    elements[size_t(element)].requested = colour;
    reapplyElementColour(element, space, cache);
}

void HeadState::setMixParameter(int element, const RgbSpacePtr &space, ColourWriteCache &cache, float value)
{
    if (!hasElement(element) || !std::isfinite(value))
        return;
    // The value is kept even if the element has no request yet; in that case nothing is written
    // now.
    elements[size_t(element)].mixParameter = value;
    reapplyElementColour(element, space, cache);
}

void HeadState::reapplyElementColour(int element, const RgbSpacePtr &space, ColourWriteCache &cache)
{
    if (const PickerColour *colour = requestedColour(element))
        setElementColour(element, picker_colour_xyY(*colour, space), cache);
}

void HeadState::setElementColourParameter(int element, int parameter, const RgbSpacePtr &space,
                                          ColourWriteCache &cache, float value)
{
    // Starts from the request, not from the colour read back. An element without a request is left
    // alone.
    if (PickerColour *colour = requestedColour(element); colour && std::isfinite(value))
        setElementColour(element, picker_set_parameter(*colour, parameter, space, value), cache);
}

void HeadState::adjustElementColourParameter(int element, int parameter, const RgbSpacePtr &space,
                                             ColourWriteCache &cache, float delta)
{
    if (PickerColour *colour = requestedColour(element); colour && std::isfinite(delta))
        setElementColour(element, picker_adjust_parameter(*colour, parameter, space, delta), cache);
}

void HeadState::addElementColourFraction(int element, const PickerColour &delta, const RgbSpacePtr &space,
                                         ColourWriteCache &cache, float fraction)
{
    if (PickerColour *colour = requestedColour(element);
        colour && is_usable(delta) && std::isfinite(fraction))
        setElementColour(element, picker_colour_add_fraction(*colour, delta, space, fraction), cache);
}

void HeadState::applyFraming(const FramingBlades &blades)
{
    const auto is_number = [](const FramingBlade &blade) {
        return all_numbers({blade.insertion, blade.angle});
    };
    // One unusable number rejects the whole set, so blades are never applied in part.
    if (!framing || !std::isfinite(blades.rotation) || !std::ranges::all_of(blades.blades, is_number))
        return;
    ProgrammerEdit edit;
    // The state keeps what levelsFromBlades() returns, not the blades passed in. The levels go
    // straight to the channels, also while colours are being collected for groups.
    framing = entry->framingController->levelsFromBlades(
        blades, [](int channel, uint8_t level, int) { head_state_set_channel(channel, level); },
        int(headIndex));
}
