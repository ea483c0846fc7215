#pragma once
// What colour pickers and framing tools know of one head: for each element the colour that was asked for and
// the one that its levels give, and the blades of its framing.

#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "engine/colour/picker.h"
#include "engine/personality/controllers/controllers_entry.h"

struct ElementColourState {
    float mixParameter = 0.5f; // see ColourController::levelsFromColour
    XyYColour actual{0, 0, 1};
    PickerColour requested;
};

// Elements that the head doesn't have read as a new ElementColourState and take no colour.
class HeadState
{
public:
    enum Change : uint32_t {
        Stale = 0x1, // the head was patched anew, or is gone
        ActualColourChanged = 0x2,
        ColourChangedOutside = 0x4,
        SelectedColourInProgrammer = 0x8,
        FramingReadBack = 0x10,
        SelectedFramingInProgrammer = 0x20,
    };

    HeadState(uint32_t headIndex, std::shared_ptr<const ControllersEntry> entry);

    uint32_t update(); // reads the levels back; gives Change

    PickerColour elementColour(int element) const { return elementAt(element).requested; }
    PickerColour elementColourAs(int element, int kind, const RgbSpacePtr &space) const;
    void convertElementColour(int element, int kind, const RgbSpacePtr &space);
    bool convertRequestedColours(const RgbSpacePtr &from, const RgbSpacePtr &to); // true when any changed
    XyYColour actualColour(int element) const { return elementAt(element).actual; }
    float mixParameter(int element) const { return elementAt(element).mixParameter; }
    int controllerKind(int element) const { return controllers_element_kind(*entry, element); }
    std::set<std::pair<float, float>> distinctActualColours() const;

    // These write into the programmer. Keep a ColourWriting alive around many of them.
    void setElementColour(int element, const XyYColour &colour, ColourWriteCache &cache);
    void setElementColourConverted(int element, const PickerColour &colour, const RgbSpacePtr &space,
                                   ColourWriteCache &cache);
    void setMixParameter(int element, const RgbSpacePtr &space, ColourWriteCache &cache, float value);
    void reapplyElementColour(int element, const RgbSpacePtr &space, ColourWriteCache &cache);
    // The next three functions change nothing on an element for which no colour was ever asked.
    void setElementColourParameter(int element, int parameter, const RgbSpacePtr &space,
                                   ColourWriteCache &cache, float value);
    void adjustElementColourParameter(int element, int parameter, const RgbSpacePtr &space,
                                      ColourWriteCache &cache, float delta);
    void addElementColourFraction(int element, const PickerColour &delta, const RgbSpacePtr &space,
                                  ColourWriteCache &cache, float fraction);
    void applyFraming(const FramingBlades &blades);

    uint32_t headIndex;       // the head's first channel
    uint32_t headChangeCount; // the head's change count when the state was made
    std::shared_ptr<const ControllersEntry> entry;
    std::vector<ElementColourState> elements;
    std::optional<FramingBlades> framing; // only for heads whose blades can be set

private:
    bool hasElement(int element) const { return size_t(element) < elements.size(); }
    const ElementColourState &elementAt(int element) const;
    PickerColour *requestedColour(int element); // null while there is none
    uint32_t updateColour(int element);
    uint32_t updateFraming();
};

// Whether two measures of a colour are the same but for rounding.
bool colour_values_equal(float a, float b);
