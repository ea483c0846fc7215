#pragma once
// The colour and framing controllers of one fixture type, and how to use them. Any entry will do here, the
// empty one too, and any element number: one without a controller has no colour.

#include <cstdint>
#include <map>
#include <vector>

#include "engine/personality/controllers/colour_controller.h"
#include "engine/personality/controllers/element_intensity.h"
#include "engine/personality/controllers/framing_controller.h"

struct ControllersEntry {
    bool anyAccurate = false;
    uint32_t elementCount = 0; // with element 0, which holds the channels that belong to none
    int32_t personChangeCount = 0;
    std::vector<ColourControllerPtr> colourControllers; // empty until every solver has arrived
    std::vector<ElementIntensity> elementIntensities;
    FramingControllerPtr framingController;

    ControllersEntry() = default;
    explicit ControllersEntry(const Personality &personality); // without the colour controllers

    void rebuildControllers(const Personality &personality, const SolverMap &solvers,
                            RgbSpaceCache &rgbSpaces);
};

struct CachedLevelWrite {
    int32_t offset; // of the channel in the head
    uint8_t level;
    int32_t part; // LevelPart
};

// Keep one for a whole run of writes: heads of one type that get the same colour are computed once. By the
// controller's hash, then by the colour.
using ColourWriteCache = std::map<uint64_t, std::map<uint64_t, std::vector<CachedLevelWrite>>>;

// The channel numbers that readers and writers see start at `base`, the head's first channel.
// x and y are 0 when there is no colour.
XyYColour controllers_element_read_colour(const ControllersEntry &entry, int element, const LevelReader &read,
                                          int base);
// False when the element has no controller.
bool controllers_element_write_colour(const ControllersEntry &entry, int element, const XyYColour &colour,
                                      const LevelWriter &write, int base, ColourWriteCache &cache,
                                      float mixParameter);

ColourControllerPtr controllers_element_controller(const ControllersEntry &entry, int element);
const std::vector<uint16_t> &controllers_element_entry(const ControllersEntry &entry,
                                                       int element); // channels
const GamutOutline &controllers_element_gamut(const ControllersEntry &entry, int element);
int controllers_element_kind(const ControllersEntry &entry, int element); // ColourSetupKind

int controllers_first_element(const ControllersEntry &entry); // with a colour; elementCount if none has
bool controllers_entry_complete(const ControllersEntry &entry);
const std::vector<uint16_t> &controllers_entry_framing_channels(const ControllersEntry &entry);
