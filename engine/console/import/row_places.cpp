/*
 * Turns the positions and angles of rows into transforms of stage items, and fits the room around
 * all positions. Each layout has its own order and sense of rotation, which is converted to the
 * item's angles by way of a matrix. A row's head must already be patched at the row's address when
 * it is placed, because the item is found through that address.
 */
#include "engine/console/import/row_places.h"

#include "engine/foundation/host/host.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/item_list.h"
#include "engine/show/items/item_lookup.h"
#include "engine/show/items/placement.h"

namespace
{

constexpr QVector3D X_AXIS(1, 0, 0), Y_AXIS(0, 1, 0), Z_AXIS(0, 0, 1);

ItemAngles angles_of_turns(std::initializer_list<std::pair<float, QVector3D>> turns)
{
    // Each rotate multiplies from the right, so the turn listed last acts on the item first.
    // Changing the order of a list changes the result as soon as two angles differ from 0.
    QMatrix4x4 matrix;
    for (const auto &[angle, axis] : turns)
        matrix.rotate(angle, axis);
    return item_angles_of(matrix);
}

ItemAngles angles_of_row(PatchLayout layout, const PatchImportRow &row)
{
    // A negative axis reverses the sense of a turn. Layouts that aren't named below give their
    // angles as the item needs them, and those pass through unchanged.
    const QVector3D &r = row.rotation, &d = row.direction;
    if (layout == LAYOUT_HOOKUP || layout == LAYOUT_SYMBOLS)
        return angles_of_turns({{r.z(), Y_AXIS}, {r.y(), -Z_AXIS}, {r.x(), X_AXIS}});
    if (layout == LAYOUT_STAGE_POSITIONS)
        return angles_of_turns({{r.z(), Z_AXIS}, {r.y(), -Y_AXIS}, {r.x(), -X_AXIS}});
    if (layout != LAYOUT_USER_ID)
        return r;
    // Fixtures of the program that writes LAYOUT_USER_ID have their pitch where ours have their roll.
    const ItemAngles angles = angles_of_turns({{180 + d.z(), -Y_AXIS},
                                               {d.y(), -X_AXIS},
                                               {-d.x(), -Z_AXIS},
                                               {r.y(), -Y_AXIS},
                                               {r.x(), -X_AXIS},
                                               {r.z(), Z_AXIS}});
    // Pitch and roll change places here. The 180 above applies even when the row's angles are all
    // 0: such a fixture still gets a half turn about the vertical axis.
    return {angles.z(), angles.y(), angles.x()};
}

} // namespace

bool import_place_head(PatchLayout layout, const PatchImportRow &row)
{
    constexpr int patch_window = 3;
    const auto head = uint32_t(head_main_index(row.address));
    // An item that the head already has is used again, so a repeated import moves it and adds no
    // second one.
    if (!head || !(item_of_head(head) || item_add_for_head(head)))
        return false;
    const QVector3D &place = row.position;
    const ItemAngles angles = angles_of_row(layout, row);
    item_set_transform(item_of_head(head), place.x(), place.y(), place.z(), angles.x(), angles.y(),
                       angles.z());
    items_note_change();
    host_refresh_window(patch_window);
    return true;
}

void import_size_room(const std::vector<PatchImportRow> &rows)
{
    constexpr float margin = 0.5f, usual_diagonal = 25;
    QVector3D low, high; // the origin always lies inside
    for (const PatchImportRow &row : rows) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], row.position[axis]);
            high[axis] = std::max(high[axis], row.position[axis]);
        }
    }
    const QVector3D centre = (low + high) / 2;
    // The margin is a total for each axis, not for each side: rows from x -4 to 6 give a width of
    // 10.5.
    const QVector3D size = high - low + QVector3D(margin, margin, margin);
    StageItem *room = item_find_by_type(ITEM_ROOM, 0);
    const float diagonal =
        room ? QVector3D(room->length, room->height, room->width).length() : usual_diagonal;
    // Both conditions must hold for the room to stay. The rows from -4 to 6 have their centre at
    // 1, so they change even a room with a longer diagonal. Without a room, a centred list gets
    // one only when its diagonal is over 25.
    if (size.length() <= diagonal && centre.isNull())
        return;
    // New heads hang below the object that was added last. Below the room they would be under the floor.
    const auto anchor = placement_anchor;
    if (!room && !(room = item_find(item_add_object(ITEM_ROOM, 0, "Bounding box"))))
        return;
    placement_anchor = anchor;
    room->width = size.x(); // across the stage
    room->height = size.y();
    room->length = size.z();
    item_set_transform(room, 0 - centre.x(), 0, 0 - centre.z(), room->pitch, room->yaw, room->roll);
    items_note_change();
}
