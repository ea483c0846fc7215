#include "media/src/shell/output_place.h"

#include <algorithm>

static const ScreenArea *screen_at(const QRect &rect, const ScreenAreas &screens)
{
    for (const QPoint &point : {rect.center(), rect.topLeft()}) {
        const auto found = std::find_if(screens.begin(), screens.end(), [&point](const ScreenArea &screen) {
            return screen.area.contains(point);
        });
        if (found != screens.end())
            return &*found;
    }
    return nullptr;
}

void OutputPlace::restore(const QRect &rect, const ScreenAreas &screens)
{
    choose(rect, screens);
    if (!screens.isEmpty() && screen == screens.first().name)
        screen.clear();
}

void OutputPlace::choose(const QRect &rect, const ScreenAreas &screens)
{
    place = rect;
    screen.clear();
    if (const ScreenArea *there = screen_at(rect, screens)) {
        screen = there->name;
        corner = there->area.topLeft();
    }
}

void OutputPlace::follow(const QRect &rect, const ScreenAreas &screens)
{
    if (screen.isEmpty() && screen_at(rect, screens) == screen_at(place, screens))
        place = rect;
    else
        choose(rect, screens);
}

std::optional<QRect> OutputPlace::find(const ScreenAreas &screens)
{
    if (screen.isEmpty()) {
        if (!screen_at(place, screens))
            return std::nullopt;
        restore(place, screens);
        return place;
    }
    for (const ScreenArea &there : screens) {
        if (there.name == screen) {
            place.translate(there.area.topLeft() - corner);
            corner = there.area.topLeft();
            if (!screen_at(place, {there})) // it has become smaller
                place.moveTopLeft(corner);
            return place;
        }
    }
    return std::nullopt;
}
