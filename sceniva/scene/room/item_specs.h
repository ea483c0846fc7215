#pragma once
// From the show's stage items to what a room makes of them.

#include <optional>

#include "sceniva/scene/object_specs.h"

struct HeadRecord;
struct Personality;
struct StageItem;

// The same item with a millimetre for each side that is 0.
StageItem with_solid_sides(StageItem item);

// None for items that aren't drawn as objects, such as the room itself.
std::optional<RoomObjectSpec> object_spec_of(const StageItem &item);
RoomObjectSpec tracker_zone_spec_of(const StageItem &item);

// Describes a head, except for the channels of its elements. The personality may be null.
HeadItemSpec head_spec_of(const StageItem &item, const HeadRecord &head, const Personality *personality);

inline QVector3D position_of(const auto &item)
{
    return {item.x, item.y, item.z};
}

inline QVector3D rotation_of(const auto &item)
{
    return {item.pitch, item.yaw, item.roll};
}

inline QVector3D size_of(const auto &item)
{
    return {item.width, item.height, item.length};
}
