#pragma once
// The line, or point, on which a view of the stage focuses heads. pal_focus_target gives it.

struct FocusTarget {
    bool is_point;
    float ends[6]; // x, y and z of both ends; a point lies at the first
};
