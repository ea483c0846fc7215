#pragma once
// Position palettes and the line, or point, on which a view of the stage focuses heads. Sceniva has one;
// each program defines these calls in its own way.

#include <optional>

struct Palette;

struct FocusTarget {
    bool is_point;
    float ends[6]; // x, y and z of both ends; a point lies at the first
};

std::optional<FocusTarget> pal_focus_target(); // nothing while no line is shown
void pal_show_xyz_target(const Palette *palette);
int pal_ensure_focus_line_data(const void *object); // makes the line on first use; 0 for null
