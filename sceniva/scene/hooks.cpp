/*
 * Owns the two shared helpers, made on first request, and carries the focus line between its
 * object and the record that consoles exchange. It also reads a head's selection from the engine's
 * table.
 */
#include "sceniva/scene/hooks.h"

#include <memory>

#include "engine/comms/comms.h"
#include "engine/show/heads/heads.h"
#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/focus_line_data.h"

namespace
{

std::unique_ptr<Vis::FocusLineData> focus_line;
std::unique_ptr<Vis::CalibrationRectangleData> calibration_rectangle;

} // namespace

Vis::FocusLineData *vis_focus_line_data()
{
    if (!focus_line)
        focus_line = std::make_unique<Vis::FocusLineData>();
    return focus_line.get();
}

Vis::CalibrationRectangleData *vis_calibration_rectangle_data()
{
    if (!calibration_rectangle)
        calibration_rectangle = std::make_unique<Vis::CalibrationRectangleData>();
    return calibration_rectangle.get();
}

int vis_clear_focus_line()
{
    // Before first use there is nothing to clear, so none is made.
    if (focus_line)
        focus_line->clearData();
    return 1;
}

int vis_focus_line_from_console(const FocusLineRecord &line)
{
    // Activity comes first, since setAll() draws only an active line. Both calls pass false for
    // updateKes, or the record would go straight back to the consoles.
    vis_focus_line_data()->setActive(line.active != 0, false);
    vis_focus_line_data()->setAll({line.x, line.y, line.z}, line.yRotation, line.zRotation, line.length,
                                  !(line.flags & FOCUS_LINE_POINT), false, true);
    return 1;
}

int vis_focus_line_to_console(const FocusLineRecord &line)
{
    comms_send_type44_all(line.active, line.flags, line.x, line.y, line.z, line.yRotation, line.zRotation,
                          line.length);
    return 1;
}

uint32_t vis_head_select_state(uint32_t head)
{
    // Without a table, or for an invalid head, the answer is 0.
    const HeadRecord *record = head_table && chan_valid(head) ? &head_table[head] : nullptr;
    if (!record || !(record->state & STATE_SELECTED))
        return 0;
    return record->state & STATE_SUBSELECT_OUT ? 2 : 3;
}
