#pragma once
// Which values point heads at a place of the stage, or along a line there. For code that may change the
// heads: Room::focusSelection and its neighbours.

#include <cstdint>
#include <vector>

#include <QVector3D>

#include "engine/show/cues/cues.h"
#include "sceniva/scene/engine/view_options.h"
#include "sceniva/scene/render_element.h"

struct Palette;

// A head's first channel, and fractions of the ranges of its axes.
struct HeadPanTilt {
    uint32_t head;
    float pan, tilt;
};
using HeadPanTilts = std::vector<HeadPanTilt>;

// A head can reach most points in several ways. It takes the one whose pan is nearest to this.
struct FocusBase {
    Vis::FocusBaseType type = Vis::FOCUS_BASE_DEFAULT;
    uint32_t palette = 0; // of FOCUS_BASE_PALETTE
};

// How heads share a line: with all 0 evenly from end to end, else as a fan with these settings.
struct FocusFan {
    int parts = 0, segments = 0, chunks = 0;
};

struct FocusOutcome {
    bool allFocused = true; // false: some can't point there, and keep their values
    std::vector<ChannelEntry> values;
};

PanTilt aimElement(const RenderElement &element, const QVector3D &target, const FocusBase &base);
bool withinReach(const PanTilt &value);
FocusOutcome focusAlongLine(const std::vector<const RenderElement *> &elements, const QVector3D &end1,
                            const QVector3D &end2, const FocusFan &fan, const FocusBase &base);
Palette *toPalette(std::vector<ChannelEntry> values); // the caller's; null without memory
