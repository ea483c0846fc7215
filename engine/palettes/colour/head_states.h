#pragma once
// The colour and framing of every patched head, for pickers and framing tools: it sets them on the selected
// heads, and tells when they, the selection or the fan changed. It only looks when poll is called. All of it
// runs on the GUI thread.

#include <QObject>
#include <QPointer>
#include <functional>
#include <map>
#include <unordered_map>

#include "engine/palettes/colour/head_state.h"
#include "engine/personality/controllers/head_controllers.h"

class HeadStates : public QObject
{
    Q_OBJECT

public:
    enum Flag : uint32_t {
        ColourInProgrammer = 0x1, // of a selected element
        FramingInProgrammer = 0x2,
    };
    using Flags = uint32_t;

    // How many of the selected types describe their own emitters.
    enum Accuracy { NothingSelected, NoneAccurate, SomeAccurate, AllAccurate };

    using ElementFunction = std::function<void(HeadState &, int element, uint32_t channel)>;
    using ElementFilter = std::function<bool(HeadState &, int element, uint32_t channel)>;
    using FannedFunction = std::function<void(HeadState &, int element, double fraction)>;

    explicit HeadStates(HeadControllers *controllers);

    // ---- The heads, by their first channel ----

    HeadState *stateFor(uint32_t head);
    const HeadState *stateFor(uint32_t head) const;
    bool hasState(uint32_t head) const { return states.count(head); }

    std::pair<HeadState *, int> firstSelectedState(); // with its element
    void forEachSelectedHead(const std::function<void(HeadState &)> &function);
    void forEachSelected(const ElementFunction &function);
    // Gives each selected element that passes the filter its place in the fan, from 0 to 1. With the fan off
    // every selected element gets 1, whatever the filter says.
    void forEachSelectedFanned(const ElementFilter &filter, const FannedFunction &function);

    int selectionAccuracy();
    GamutOutline selectionGamut();
    std::unordered_map<uint64_t, GamutOutline> selectionGamuts(); // by their hash

    // ---- The RGB space in which colours are given ----

    RgbSpacePtr space() const { return rgbSpace; }
    CctColour whiteBalance() const;
    void setWhiteBalance(CctColour white, bool convertFirst); // all zero: that of the space itself
    void setRgbSpaceType(RgbSpaceType type);
    void updateRgbSpace();

    Flags currentFlags() const { return flags; }
    void setFlags(Flags value);

    // ---- The selected heads. Values that are no numbers change nothing. ----

    void setColour(const PickerColour &colour);
    void setColourParameter(int parameter, float value); // PickerParameter
    // Gives the colours at both ends of the fan.
    std::pair<PickerColour, PickerColour> addColourFanned(const PickerColour &delta, bool reverse);

    // Blades 0 to 3; the mode is a FramingEditMode.
    void setFramingBlade(int blade, FramingBlade value, int mode);
    void setFramingBladeValue(int blade, bool angle, int mode, float value);
    void adjustFramingBladeValue(int blade, bool angle, int mode, float delta); // fanned
    void setFramingRotation(float degrees);
    void cycleFramingBlades(bool takeNext);

    void rebuildStates();

signals:
    void selectionChanged();
    void fanOptionsChanged();
    void actualColoursChanged();
    void requestedColoursChanged();
    void colourChangedOutsideHeadState();
    void requestedFramingBladesChanged();
    void framingBladesChangedOutsideHeadState();
    void rgbSpaceChanged();
    void flagsChanged(HeadStates::Flags flags);

public slots:
    void poll(); // as soon as the event loop runs again
    void checkPatchandUpdate();

private slots:
    void pollImpl();

private:
    static constexpr uint64_t emptyHash = 0xcbf29ce484222325;

    void checkSelection();
    void checkFanOptions();
    std::vector<ColourControllerPtr> selectedControllers();
    void editFraming(const std::function<void(FramingBlades &)> &edit);
    bool overridesWhite() const { return white.cct || white.tint || white.level; }
    RgbSpacePtr withOwnWhite(const RgbSpacePtr &space) const;

    std::map<uint32_t, HeadState> states;
    RgbSpaceType rgbSpaceType = RGBSPACE_FIXTURE;
    RgbSpacePtr rgbSpace; // may be null
    CctColour white;
    uint64_t selectionHash = emptyHash;
    uint64_t fanOptionsHash = emptyHash;
    bool pollPending = false;
    QPointer<HeadControllers> controllers;
    Flags flags = 0;
};

// The program's instance. It goes with the head controllers, in head_states_teardown.
HeadStates *head_states_instance(); // null until it is made
void head_states_create();
void head_states_setup(); // makes the instance and brings it up to date
// Call this after personalities or the patch changed. Does nothing in a program that has made no head states.
void head_controllers_refresh();
void head_states_reset_colour_space();
