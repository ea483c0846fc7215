/*
 * Keeps the controllers of a fixture type by element and answers for them: colours from levels,
 * levels from colours, channels, gamut and kind. The constructor counts the elements and builds
 * intensities and framing; rebuildControllers adds the colour controllers later, and until then
 * the lookups give their empty answers. Lookups by element go through controller_of, where null
 * covers both a number out of range and an element without colour. Writing uses a cache that the
 * caller owns and replays recorded levels for a colour already computed.
 */
#include "engine/personality/controllers/controllers_entry.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/element_colour.h"
#include "engine/personality/controllers/person_reports.h"
#include "engine/show/heads/personality.h"

namespace
{

constexpr uint32_t HAS_REPEATED_ELEMENTS = HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER | HEAD_OPTIONS_REPEAT;

// The count includes element 0. With a repeat option it is element_count + 1, otherwise it follows
// from the highest element number on a channel: 3 gives 4, and no channels give 1.
uint32_t count_elements(const Personality &personality)
{
    if (personality.options & HAS_REPEATED_ELEMENTS)
        return personality.element_count + 1u;
    uint32_t highest = 0;
    for (int i = 0; i < personality.channel_count; ++i)
        highest = std::max<uint32_t>(highest, personality.channels[i].element);
    // This is a report only; the count stands as the channels tell it.
    if (highest && !(personality.options & HEAD_OPTIONS_DUP))
        pers_error_report(personality, "Head has elements but Dup Option is not set.");
    return highest + 1;
}

// The pointer is borrowed from the entry, so it may not outlive the next rebuildControllers.
const ColourController *controller_of(const ControllersEntry &entry, int element)
{
    const bool known = element >= 0 && size_t(element) < entry.colourControllers.size();
    return known ? entry.colourControllers[size_t(element)].get() : nullptr;
}

// FNV-1. Colours that differ by less than 1/500 are the same.
uint64_t colour_hash(const XyYColour &colour, float mix_parameter)
{
    uint64_t hash = 0xcbf29ce484222325;
    const auto add = [&hash](uint8_t byte) { hash = hash * 0x100000001b3 ^ byte; };
    for (float value : {colour.x, colour.y, colour.Y}) {
        // Truncation makes 0.3127 and 0.3139 both 156, hence one key. The limit keeps value * 500
        // below 2^31, where the conversion to int32_t is defined, and NaN fails the comparison and
        // becomes 0.
        const uint32_t steps = std::fabs(value) < 4e6f ? uint32_t(int32_t(value * 500)) : 0;
        add(uint8_t(steps >> 8));
        add(uint8_t(steps));
    }
    uint8_t bytes[sizeof mix_parameter];
    // The mix parameter enters with its exact bits, so unlike the colour it is not rounded.
    memcpy(bytes, &mix_parameter, sizeof bytes);
    for (uint8_t byte : bytes)
        add(byte);
    return hash;
}

} // namespace

ControllersEntry::ControllersEntry(const Personality &personality)
    : elementCount(count_elements(personality)), personChangeCount(int32_t(personality.change_count)),
      framingController(framing_controller_create(personality))
{
    elementIntensities.reserve(elementCount);
    for (uint32_t element = 0; element < elementCount; ++element)
        elementIntensities.emplace_back(personality, int(element));
}

void ControllersEntry::rebuildControllers(const Personality &personality, const SolverMap &solvers,
                                          RgbSpaceCache &rgbSpaces)
{
    // Replaces the whole list. References that controllers_element_entry and
    // controllers_element_gamut gave out earlier may dangle from here on.
    colourControllers = colour_controller_create(personality, elementCount, solvers, rgbSpaces);
    anyAccurate = std::any_of(colourControllers.begin(), colourControllers.end(),
                              [](const ColourControllerPtr &c) { return c && c->isAccurate(); });
}

XyYColour controllers_element_read_colour(const ControllersEntry &entry, int element, const LevelReader &read,
                                          int base)
{
    const ColourController *controller = controller_of(entry, element);
    return controller ? controller->colourFromLevels(read, base) : XyYColour{0, 0, 1};
}

bool controllers_element_write_colour(const ControllersEntry &entry, int element, const XyYColour &colour,
                                      const LevelWriter &write, int base, ColourWriteCache &cache,
                                      float mixParameter)
{
    const ColourController *controller = controller_of(entry, element);
    if (!controller)
        return false;
    // Neither element nor base is part of the key, so elements and heads whose controllers have
    // the same hash share a result. try_emplace adds an empty list on a miss, which the code below
    // fills.
    const auto [found, added] = cache[controller->hash].try_emplace(colour_hash(colour, mixParameter));
    std::vector<CachedLevelWrite> &writes = found->second;
    if (!added) {
        // Offsets are relative to the head: channel 103 recorded at base 100 has offset 3 and is
        // written to 203 at base 200.
        for (const CachedLevelWrite &w : writes)
            write(base + w.offset, w.level, w.part);
        return true;
    }
    // Records and writes in one go, so the first head needs no replay.
    const auto record = [&](int channel, uint8_t level, int part) {
        writes.push_back({channel - base, level, part});
        write(channel, level, part);
    };
    controller->levelsFromColour(colour, record, base, mixParameter);
    return true;
}

ColourControllerPtr controllers_element_controller(const ControllersEntry &entry, int element)
{
    // Returns a shared pointer, so the caller's controller survives a rebuild of the entry.
    return controller_of(entry, element) ? entry.colourControllers[size_t(element)] : nullptr;
}

const std::vector<uint16_t> &controllers_element_entry(const ControllersEntry &entry, int element)
{
    // The result is a reference, so the empty answer needs an object that outlives the call.
    static const std::vector<uint16_t> none;
    const ColourController *controller = controller_of(entry, element);
    return controller ? controller->channels : none;
}

const GamutOutline &controllers_element_gamut(const ControllersEntry &entry, int element)
{
    static const GamutOutline none;
    const ColourController *controller = controller_of(entry, element);
    return controller ? controller->gamut : none;
}

int controllers_element_kind(const ControllersEntry &entry, int element)
{
    const ColourController *controller = controller_of(entry, element);
    return controller ? controller->kind() : COLOUR_SETUP_NONE;
}

int controllers_first_element(const ControllersEntry &entry)
{
    const auto &all = entry.colourControllers;
    // Without a match this is the size of the list, which is 0 before rebuildControllers has run.
    return int(std::find_if(all.begin(), all.end(), [](const auto &c) { return c != nullptr; }) -
               all.begin());
}

bool controllers_entry_complete(const ControllersEntry &entry)
{
    // A default entry has 0 elements and 0 controllers; the first test keeps that match from
    // counting as complete.
    return entry.elementCount != 0 && entry.colourControllers.size() == entry.elementCount;
}

const std::vector<uint16_t> &controllers_entry_framing_channels(const ControllersEntry &entry)
{
    static const std::vector<uint16_t> none;
    return entry.framingController ? entry.framingController->channels : none;
}
