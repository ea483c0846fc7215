// Position palettes take their target from the focus line of the views, and show it there.
#include "engine/foundation/host/variants.h"
#include "engine/palettes/focus_target.h"

#include "engine/show/palettes/palettes.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"

std::optional<FocusTarget> pal_focus_target()
{
    const Vis::FocusLineData &line = *vis_focus_line_data();
    if (!line.isActive())
        return {};
    // A point fills both ends with its position, so all six coordinates are set in either case.
    // The first member of the result tells a point from a line.
    const QVector3D first = line.isLine() ? line.endPoint1() : line.position();
    const QVector3D second = line.isLine() ? line.endPoint2() : line.position();
    return FocusTarget{!line.isLine(), {first.x(), first.y(), first.z(), second.x(), second.y(), second.z()}};
}

void pal_show_xyz_target(const Palette *palette)
{
    Vis::FocusLineData &line = *vis_focus_line_data();
    // Without PALETTE_TARGETS the palette doesn't say which kind it has, and the present one
    // stays.
    if (palette->flags & PALETTE_TARGETS)
        line.setIsLine(palette->flags & PALETTE_TARGET_LINE);
    const float *ends = palette->coordinates;
    line.setEndpoints({ends[0], ends[1], ends[2]}, {ends[3], ends[4], ends[5]}, true);
}

int pal_ensure_focus_line_data(const void *object)
{
    // Called only for its effect; the answer depends on `object` alone.
    vis_focus_line_data();
    return object != nullptr;
}
