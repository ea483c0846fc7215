#include "media/src/shell/output_place.h"

#include <algorithm>
#include <utility>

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

static bool is_operators(const ScreenArea *screen, const ScreenAreas &screens)
{
    return screen && screen == &screens.first();
}

// At the same distance from its corner, unless that is too far for the new one.
static QRect moved(const QRect &rect, const ScreenArea &from, const ScreenArea &to)
{
    const QRect there = rect.translated(to.area.topLeft() - from.area.topLeft());
    return screen_at(there, {to}) ? there : QRect(to.area.topLeft(), rect.size());
}

OutputPlace::OutputPlace(const QRect &rect, const ScreenAreas &screens) : place(rect), before(rect)
{
    const ScreenArea *there = screen_at(rect, screens);
    put(rect, there);
    isOff = !there;
    isGuess = !there || is_operators(there, screens);
}

void OutputPlace::put(const QRect &rect, const ScreenArea *on)
{
    if (rect != place)
        before = std::exchange(place, rect);
    screen = on ? *on : ScreenArea();
}

void OutputPlace::choose(const QRect &rect, const ScreenAreas &screens)
{
    put(rect, screen_at(rect, screens));
    isGuess = isOff = false;
}

void OutputPlace::follow(const QRect &window, bool fills, const ScreenAreas &screens)
{
    const ScreenArea *there = screen_at(window, screens);
    if (isOff && is_operators(there, screens))
        return;
    const bool isSame = there && there->name == screen.name;
    if (!isSame)
        choose(fills && there ? moved(place, screen, *there) : window, screens);
    else if (!fills)
        put(window, there);
}

const ScreenArea *OutputPlace::findScreen(const ScreenAreas &screens) const
{
    if (isGuess)
        return screen_at(place, screens);
    const auto found = std::find_if(screens.begin(), screens.end(),
                                    [this](const ScreenArea &other) { return other.name == screen.name; });
    return found == screens.end() ? nullptr : &*found;
}

void OutputPlace::watch(const ScreenAreas &screens)
{
    const ScreenArea *there = findScreen(screens);
    isOff |= !there || there->name != screen.name || there->area != screen.area;
}

std::optional<QRect> OutputPlace::settle(const QRect &window, bool fills, const ScreenAreas &screens)
{
    const ScreenArea *there = findScreen(screens);
    if (!there)
        return std::nullopt;
    if (!std::exchange(isOff, false)) {
        follow(window, fills, screens); // the user was as quick as the desktop
        return std::nullopt;
    }
    put(isGuess ? place : moved(place, screen, *there), there);
    isGuess = isGuess && is_operators(there, screens);
    return place;
}
