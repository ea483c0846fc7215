// Without a view of the stage there is no focus line.
#include "engine/foundation/host/variants.h"
#include "engine/palettes/focus_target.h"

std::optional<FocusTarget> pal_focus_target()
{
    return {};
}

void pal_show_xyz_target(const Palette *) {}

int pal_ensure_focus_line_data(const void *object)
{
    return object != nullptr;
}
