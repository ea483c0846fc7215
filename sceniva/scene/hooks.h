#pragma once
// What the engine, the views and the plot ask of the scene, and what the scene asks of the consoles. All of
// it runs on the GUI thread.

#include <cstdint>

namespace Vis
{
class FocusLineData;
class CalibrationRectangleData;
} // namespace Vis

// The two helpers that are drawn over a room. They are made on first use.
Vis::FocusLineData *vis_focus_line_data();
Vis::CalibrationRectangleData *vis_calibration_rectangle_data();
int vis_clear_focus_line();

// The focus line as it travels between consoles.
struct FocusLineRecord {
    uint32_t active;
    float x, y, z;
    float yRotation, zRotation; // degrees
    float length;
    uint16_t flags; // FOCUS_LINE_POINT
};
constexpr uint16_t FOCUS_LINE_POINT = 0x1;

int vis_focus_line_from_console(const FocusLineRecord &line);
int vis_focus_line_to_console(const FocusLineRecord &line);

// Whether a head is selected: 0 no, 2 left out by the sub-selection, 3 yes.
uint32_t vis_head_select_state(uint32_t head);
