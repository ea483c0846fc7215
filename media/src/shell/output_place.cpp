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

void OutputPlace::choose(const QRect &rect, const ScreenAreas &screens)
{
    place = rect;
    screen.clear();
    if (const ScreenArea *there = screen_at(rect, screens); there && there != &screens.first()) {
        screen = there->name;
        corner = there->area.topLeft();
    }
}

std::optional<QRect> OutputPlace::find(const ScreenAreas &screens)
{
    if (screen.isEmpty()) {
        if (!screen_at(place, screens))
            return std::nullopt;
        choose(place, screens);
        return place;
    }
    for (const ScreenArea &there : screens) {
        if (there.name == screen) {
            place.translate(there.area.topLeft() - corner);
            corner = there.area.topLeft();
            return place;
        }
    }
    return std::nullopt;
}
