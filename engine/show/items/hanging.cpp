// Hanging heads on trusses and pipes.

#include "engine/foundation/host/variants.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/frames.h"
#include "engine/show/items/placement.h"

#include <algorithm>
#include <cmath>
#include <utility>

using Eigen::Vector3d;

constexpr double boom_length = 0.25;
constexpr double fixed_head_drop = 0.3; // a head without pan hangs on a longer bracket

// Where a head is mounted on the cross-section of its object, and how it is turned there.
struct Mount {
    Vector3d offset;
    Rotation rotation;
};

static double arc_of(const StageItem *object)
{
    return object->param_1 > 0 && object->param_1 <= 360 ? object->param_1 : 360;
}

static Vector3d mount_offset(const StageItem *object, uint32_t hang_type)
{
    const double side = object->width / 2.0;
    const double top = object->height;
    switch (hang_type & 0xff) {
    case 1:
        return {0, 0, -side};
    case 2:
        return {0, 0, side};
    case 3:
        return {0, top, -side};
    case 4:
        return {0, top, side};
    case 5:
        return {0, top, side + boom_length};
    case 6:
        return {0, 0, side + boom_length};
    default:
        return {0, 0, 0};
    }
}

static Mount mount_of(const StageItem *object, uint32_t hang_type, const Personality *type)
{
    Mount mount = {mount_offset(object, hang_type), Rotation::Identity()};
    if (type && type->body.shape == SHAPE_STRING) {
        // A string of lamps hangs down from its upper end; its mode names its length.
        mount.rotation = rotation_about_x(-90);
        mount.offset.y() -= parse_length(type->mode) / 2.0;
        return mount;
    }
    const int quarter_turns = (hang_type >> 8) & 0xf;
    mount.rotation = rotation_about_x(-90.0 * quarter_turns);
    if (type && type->attribute_channels[ATTRIB_PAN] == PERSON_NO_CHANNEL)
        mount.offset += mount.rotation * Vector3d(0, -fixed_head_drop, 0);
    return mount;
}

// Carries a mount to its place on a curved object. The arc's centre is the object's reference point; 0
// degrees points to the object's back.
static void bend(const StageItem *object, const Rotation &object_rotation, double degrees, Mount *mount)
{
    const double arc = arc_of(object);
    Frame section = Frame::Identity();
    if (std::fabs(object_rotation(1, 1)) < 0.70710677) {
        // The circle stands upright: heads hang below its tube, not beside it.
        section.translate(Vector3d(0, object->height / 2.0, 0));
        section.rotate(rotation_about_x(-90));
        section.translate(Vector3d(0, -object->height / 2.0, 0));
    } else if (arc > 359.99 || (arc <= 180 && object_rotation(2, 2) < 0)) {
        section.rotate(rotation_about_y(180));
    }
    Vector3d place = section * mount->offset;
    place.z() += (object->width - object->length) / 2.0;

    const Rotation turn = rotation_about_y(degrees);
    mount->offset = turn * place;
    mount->rotation = turn * section.linear() * mount->rotation;
}

// The length axis points towards -x: places along the object count from its other end, so that a row of heads
// runs the same way across the stage whichever way round its truss hangs.
static bool counts_backwards(const Rotation &object_rotation)
{
    return object_rotation(0, 0) < 0;
}

static void set_hang_type(HeadRecord *head, uint32_t hang_type)
{
    if (std::exchange(head->layout_long, hang_type) != hang_type)
        sync_mark_head_changed(int(head->index));
}

int item_place_on_object(StageItem *item, const StageItem *object, uint32_t hang_type, float along)
{
    HeadRecord *head = item_head_first_record(item);
    if (head)
        set_hang_type(head, hang_type);
    engine_refresh_flags |= REFRESH_MOVED;
    if (!item || !object || item->kind != ITEM_HEAD || object->kind != ITEM_OBJECT)
        return 0;

    const Rotation rotation = item_rotation_of(object);
    if (counts_backwards(rotation))
        along = -along;
    const double half_length = std::fabs(object->length) / 2.0;
    Mount mount = mount_of(object, hang_type, head ? head->personality : nullptr);
    if (item_is_curved(object))
        bend(object, rotation, along, &mount);
    else
        mount.offset.x() = std::clamp<double>(along, -half_length, half_length);

    item_store_position(item, item_reference_point(object, rotation) + rotation * mount.offset);
    item_store_angles(item, angles_of_rotation(rotation * mount.rotation));
    sync_item_changed(item);
    return 1;
}

int item_hang_on(StageItem *item, uint32_t object_id, int slot, int count, uint32_t hang_type)
{
    const StageItem *object = item_find(object_id);
    if (!object || !item || !count || object->kind != ITEM_OBJECT || item->kind != ITEM_HEAD ||
        !chan_valid(item->head_index))
        return 0;
    item_set_parent(item, object_id);

    const double part = (slot + 0.5) / count;
    const double along =
        item_is_curved(object) ? (0.5 - part) * arc_of(object) : (part - 0.5) * object->length;
    return item_place_on_object(item, object, hang_type, float(along));
}

// The object that a head hangs on.
static const StageItem *hung_on(const StageItem *item)
{
    if (!item || !item->parent_id || item->kind != ITEM_HEAD || !chan_valid(item->head_index))
        return nullptr;
    const StageItem *object = item_find(uint32_t(item->parent_id));
    return object && object->kind == ITEM_OBJECT ? object : nullptr;
}

int item_rehang(StageItem *item, uint32_t hang_type)
{
    const StageItem *object = hung_on(item);
    if (!object)
        return 0;
    // The item's place along the object, as item_place_on_object takes it.
    const Rotation rotation = item_rotation_of(object);
    const Vector3d local =
        rotation.transpose() * (item_position_of(item) - item_reference_point(object, rotation));
    const double along =
        item_is_curved(object) ? std::atan2(-local.x(), -local.z()) * radians_to_degrees : local.x();
    return item_place_on_object(item, object, hang_type, float(counts_backwards(rotation) ? -along : along));
}

int head_set_hang_type(uint32_t head_index, uint32_t hang_type)
{
    if (!head_table || !chan_valid(head_index))
        return 0;
    set_hang_type(&head_table[head_index], hang_type);
    for (StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD && item->head_index == head_index)
            item_rehang(item, hang_type);
    return 1;
}

static double coordinate_along(const StageItem *parent, const StageItem *item)
{
    const Vector3d local = item_frame_of(parent).inverse() * item_position_of(item);
    return item_is_curved(parent) ? std::atan2(local.x(), local.z()) * radians_to_degrees : local.x();
}

int item_transform_chain(StageItem *item, uint32_t hang_type, float *along)
{
    const StageItem *parent = item ? item_find(uint32_t(item->parent_id)) : nullptr;
    if (!parent)
        return 0;
    const double before = coordinate_along(parent, item);
    if (item_hang_on(item, parent->id, 0, 1, hang_type))
        item_move_in_frame(item, ITEM_FRAME_PARENT, 1, float(before - coordinate_along(parent, item)), 0, 0);
    if (along)
        *along = float(coordinate_along(parent, item));
    return 1;
}
