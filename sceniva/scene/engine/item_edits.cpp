#include "sceniva/scene/engine/item_edits.h"

#include "engine/patch/items/items.h"
#include "sceniva/scene/engine/remote_items.h"

void vis_move_item(uint32_t id, const QVector3D &delta, bool with_children, bool second_flag, int frame)
{
    item_move_relative(item_find(id), frame, with_children, second_flag, delta.x(), delta.y(), delta.z());
}

void vis_rotate_item(uint32_t id, const QVector3D &delta, bool with_children, int frame, bool second_flag)
{
    item_rotate_relative(item_find(id), frame, with_children, second_flag, delta.x(), delta.y(), delta.z());
}

uint32_t vis_add_object(int category, uint32_t code, const QVector3D &size)
{
    const uint32_t id = item_add_object(category, code, nullptr);
    if (StageItem *item = item_find(id)) {
        item->code = code;
        item->width = size.x();
        item->height = size.y();
        item->length = size.z();
    }
    return id;
}

void vis_delete_item(uint32_t id)
{
    if (StageItem *item = item_find(id))
        item_delete(item);
}
