#include "sceniva/shell/design/placement_edits.h"

#include "engine/show/items/frames.h"
#include "engine/show/items/placement.h"
#include "sceniva/scene/engine/carriers.h"
#include "sceniva/scene/engine/item_edits.h"

#include <QRegularExpression>
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace
{

using Items = std::vector<const StageItem *>;

// Takes out items that hang on an edited truss: they move along with it, and an edit of their own would move
// them twice.
void dropCarried(Items &items)
{
    std::unordered_set<uint32_t> edited;
    for (const StageItem *item : items) {
        edited.insert(item->id);
    }
    std::erase_if(items, [&edited](const StageItem *item) {
        return std::ranges::any_of(vis_carriers_of(item->id),
                                   [&edited](uint32_t carrier) { return edited.contains(carrier); });
    });
}

Items itemsToPlace(const SelectedItems &ids, bool relative)
{
    Items items;
    for (const uint32_t id : ids) {
        const StageItem *item = item_find(id);
        if (item && (!relative || item_find(uint32_t(item->parent_id)))) {
            items.push_back(item);
        }
    }
    dropCarried(items);
    return items;
}

QVector3D storedAngles(const StageItem &item)
{
    return {item.pitch, item.yaw, item.roll};
}

Rotation rotationOf(const QVector3D &angles)
{
    return rotation_of_angles(angles.x(), angles.y(), angles.z());
}

std::unordered_map<uint32_t, QVector3D> typedAngles; // the angles that were typed last for each item

// The angles to show for an item. Every rotation can be written as two sets of angles, and the engine keeps
// the set with X within 90 degrees: 120, 0, 0 becomes 60, 180, 180. A new X typed beside those half turns
// would turn the item over. So the angles that the user typed are shown as long as they describe the item's
// rotation. After that the other set is shown if both its Y and its Z are smaller. If only one of them is, as
// in 8, -5, 180 and 172, 175, 0, lamps in a row could show different sets, and an edit would turn them apart.
QVector3D plainAngles(const StageItem &item, const QVector3D &angles)
{
    constexpr double alike = 1e-3;
    const auto typed = typedAngles.find(item.id);
    if (typed != typedAngles.end() && rotationOf(typed->second).isApprox(rotationOf(angles), alike)) {
        return typed->second;
    }
    const auto turn = [](float degrees) { return std::remainder(degrees, 360.0f); };
    const bool turnsTwice = std::fabs(turn(angles.y())) > 90 && std::fabs(turn(angles.z())) > 90;
    return turnsTwice ? QVector3D(turn(180 - angles.x()), turn(angles.y() + 180), turn(angles.z() + 180))
                      : angles;
}

// The change of an item's stage angles that takes its angles in the parent's frame from `now` to `wanted`.
QVector3D stageTurn(const StageItem &item, const QVector3D &now, const QVector3D &wanted)
{
    const Rotation parent = item_rotation_of(&item) * rotationOf(now).transpose();
    return to_qt(angles_of_rotation(parent * rotationOf(wanted))) - storedAngles(item);
}

void placeItem(const StageItem &item, PlacementPart part, int axis, float value, bool relative)
{
    const QVector3D now = placementOf(item, part, relative);
    QVector3D wanted = now;
    wanted[axis] = value;
    if (part == PLACEMENT_POSITION) {
        vis_move_item(item.id, wanted - now, true, false, relative ? ITEM_FRAME_PARENT : ITEM_FRAME_WORLD);
    } else {
        typedAngles[item.id] = wanted;
        vis_rotate_item(item.id, relative ? stageTurn(item, now, wanted) : wanted - storedAngles(item), true,
                        ITEM_FRAME_ORIGINAL, false);
    }
}

} // namespace

std::optional<ValueRange> parseValueRange(const QString &text)
{
    constexpr double largest = 10000; // metres or degrees
    const QStringList parts = text.split(QRegularExpression("[>~]"));
    const double start = parts[0].trimmed().toDouble();
    const double end = parts.size() > 1 ? parts[1].trimmed().toDouble() : start;
    if (!(std::fabs(start) <= largest && std::fabs(end) <= largest)) {
        return std::nullopt;
    }
    return ValueRange{float(start), float(end)};
}

QVector3D placementOf(const StageItem &item, PlacementPart part, bool relative)
{
    if (part == PLACEMENT_POSITION) {
        return relative ? item_position_in_parent(&item) : QVector3D(item.x, item.y, item.z);
    }
    return plainAngles(item, relative ? item_angles_in_parent(&item) : storedAngles(item));
}

void spreadPlacement(const SelectedItems &ids, PlacementPart part, int axis, ValueRange range, bool relative)
{
    const Items items = itemsToPlace(ids, relative);
    ++vis_edit_count;
    for (size_t i = 0; i < items.size(); i++) {
        const float way = i ? float(i) / float(items.size() - 1) : 0;
        placeItem(*items[i], part, axis, std::lerp(range.start, range.end, way), relative);
    }
}
