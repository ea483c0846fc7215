#pragma once

#include "engine/show/items/items.h"

#include <QMatrix4x4>
#include <QVector3D>

// Where items stand and how they are turned.
//
// An item's rotation is R = Ry(yaw) * Rx(pitch) * Rz(roll) on column vectors, its transform T(x, y, z) * R.
// The columns of R are the item's own axes: length, up, width.

// ItemAngles are pitch, yaw, roll as a vector, in degrees.
using ItemAngles = QVector3D;

enum ItemFrame : int {
    ITEM_FRAME_ORIGINAL = 0,
    ITEM_FRAME_WORLD = 1,
    ITEM_FRAME_ITEM = 2,
    ITEM_FRAME_PARENT = 3,
};

QMatrix4x4 item_rotation(const ItemAngles &angles);
ItemAngles item_angles_of(const QMatrix4x4 &transform); // the angles that make its rotation
bool item_is_curved(const StageItem *item);

// Each of these sends the changed items to the other consoles.
int item_set_transform(StageItem *item, float x, float y, float z, float pitch, float yaw, float roll);
int item_set_from_matrix(StageItem *item, const QMatrix4x4 &transform);
int item_swap_axes(StageItem *item); // swaps y with z and yaw with roll

ItemAngles item_rotate_angles(const QVector3D &axis, float pitch, float yaw, float roll, float angle);

// The item's position in the frame of its parent; three NaN without a parent. On a curved parent it is the
// angle round the arc in degrees, the height and the radius.
QVector3D item_position_in_parent(const StageItem *item);
ItemAngles item_angles_in_parent(const StageItem *item);

// with_children: what hangs on a truss or pipe goes along.
int item_move_group(StageItem *item, int with_children, float dx, float dy, float dz);
int item_rotate_group(StageItem *item, int with_children, float dpitch, float dyaw, float droll);
void item_rotate_about_axis(uint32_t id, const QVector3D &axis, int with_children, int upright, float angle);
int item_move_in_frame(StageItem *item, int frame, int with_children, float d1, float d2, float d3);
int item_rotate_in_frame(StageItem *item, int frame, int with_children, int limit, float dpitch, float dyaw,
                         float droll);

// What a move or turn in a frame comes to on the stage, for sending it to another console instead. 0 when
// the frame is unknown or the parent missing.
struct ItemDelta {
    QVector3D move;
    ItemAngles turn; // to add to the item's angles, after the move
};
int item_delta_of_move(const StageItem *item, int frame, float d1, float d2, float d3, ItemDelta *delta);
int item_delta_of_turn(const StageItem *item, int frame, int limit, float dpitch, float dyaw, float droll,
                       ItemDelta *delta);
ItemAngles item_turn_about_axis(const StageItem *item, const QVector3D &axis, int upright, float angle);

// Hanging heads on trusses and pipes. A hang type is a value of item_hang_positions.
int item_hang_on(StageItem *item, uint32_t object_id, int slot, int count, uint32_t hang_type);
int item_place_on_object(StageItem *item, const StageItem *object, uint32_t hang_type, float along);
int item_rehang(StageItem *item, uint32_t hang_type);
int head_set_hang_type(uint32_t head_index, uint32_t hang_type);
// Changes the hang type at the item's place along its parent; `along` (may be null) takes that place.
int item_transform_chain(StageItem *item, uint32_t hang_type, float *along);

int items_arrange_heads(int order);
int items_arrange_grid(int grid_id, int layout, float spacing_x, float spacing_y);

// How deep a point lies inside a form or tracker zone, 0 to 255.
int item_zone_level(uint32_t id, float x, float y, float z);
