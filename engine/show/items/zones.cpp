// How deep a point lies inside a form or a tracker zone.

#include "engine/show/items/catalogue.h"
#include "engine/show/items/frames.h"
#include "engine/show/items/placement.h"

#include <algorithm>
#include <cmath>

constexpr double full = 255;

// The whole form is an edge: the level falls from its middle to its sides.
static double box_form_level(const StageItem *form, const Eigen::Vector3d &offset)
{
    if (form->width == 0 || form->length == 0)
        return 0;
    const double yaw = form->yaw * degrees_to_radians;
    const double u = 2 * std::fabs(offset.x() * std::cos(yaw) - offset.z() * std::sin(yaw));
    const double v = 2 * std::fabs(offset.x() * std::sin(yaw) + offset.z() * std::cos(yaw));
    if (u >= form->width || v >= form->length)
        return 0;
    return full * std::min(form->width - u, form->length - v) / std::min(form->width, form->length);
}

static double cylinder_form_level(const StageItem *form, const Eigen::Vector3d &offset)
{
    const double radius = form->width / 2.0;
    const double distance = std::hypot(offset.x(), offset.z());
    return radius == 0 || distance >= radius ? 0 : full * (radius - distance) / radius;
}

// The level at a distance from a zone's centre: full inside, falling over the soft edge, 0 beyond `half`.
static double ramp(double distance, double half, double edge)
{
    if (distance > half)
        return 0;
    const double into_edge = distance - (half - edge);
    return into_edge <= 0 || edge <= 0 ? full : full * (1 - into_edge / edge);
}

static double tracker_zone_level(const StageItem *zone, const Eigen::Vector3d &offset)
{
    const double half_width = zone->width / 2.0, half_height = zone->height / 2.0,
                 half_length = zone->length / 2.0;
    double edge = std::max(0.0, std::min<double>(zone->param_1, half_width));
    if (zone->code == ITEM_CODE_ZONE_SPHERE)
        return ramp(offset.norm(), half_width, edge);

    const Eigen::Vector3d local = item_rotation_of(zone).transpose() * offset;
    edge = std::min(edge, half_height);
    if (zone->code == ITEM_CODE_ZONE_CYLINDER)
        return std::min(ramp(std::hypot(local.x(), local.z()), half_width, edge),
                        ramp(std::fabs(local.y()), half_height, edge));
    edge = std::min(edge, half_length);
    return std::min({ramp(std::fabs(local.x()), half_width, edge),
                     ramp(std::fabs(local.y()), half_height, edge),
                     ramp(std::fabs(local.z()), half_length, edge)});
}

// The comparison also turns NaN into 0: the point may have coordinates that are no numbers.
static int level_of(double value)
{
    return value > 0 ? int(std::min(value, full)) : 0;
}

int item_zone_level(uint32_t id, float x, float y, float z)
{
    const StageItem *item = item_find(id);
    if (!item || item->kind != ITEM_OBJECT)
        return 0;
    const Eigen::Vector3d offset = Eigen::Vector3d(x, y, z) - item_position_of(item);
    if (item->category == ITEM_TRACKER_ZONE)
        return level_of(tracker_zone_level(item, offset));
    if (item->category == ITEM_FORM && (item->code == 0 || item->code == ITEM_CODE_CUBE))
        return level_of(box_form_level(item, offset));
    if (item->category == ITEM_FORM && item->code == ITEM_CODE_CYLINDER)
        return level_of(cylinder_form_level(item, offset));
    return 0;
}
