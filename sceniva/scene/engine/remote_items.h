#pragma once
// The console owns the show: moves and turns of stage items are sent to it, and its answer moves them here.
// `frame` is an ItemFrame. 1 when something was sent.

#include <cstdint>

class QVector3D;
struct StageItem;

int item_send_move(const StageItem *item, int with_children, int second_flag, float dx, float dy, float dz);
int item_send_rotate(const StageItem *item, int with_children, int unused, float ax, float ay, float az);
int item_move_relative(const StageItem *item, int frame, int with_children, int second_flag, float dx,
                       float dy, float dz);
int item_rotate_relative(const StageItem *item, int frame, int with_children, int limit, float ax, float ay,
                         float az);
// Turns an item about an axis of the stage. With `keep_level` it doesn't roll, and an axis near the direction
// in which it points does nothing.
int item_drag_to_console(uint32_t id, const QVector3D &axis, int with_children, int keep_level, float angle);
