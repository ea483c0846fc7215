#include "media/src/shell/output_place.h"

#include <algorithm>
#include <utility>

static const ScreenArea *screen_called(const QString &name, const ScreenAreas &screens)
{
    const auto found = std::find_if(screens.begin(), screens.end(),
                                    [&name](const ScreenArea &screen) { return screen.name == name; });
    return found == screens.end() ? nullptr : &*found;
}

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

// Mirrored screens lie on one another: a window that still lies on its own one hasn't left it.
static const ScreenArea *screen_at(const QRect &rect, const QString &own, const ScreenAreas &screens)
{
    const ScreenArea *there = screen_at(rect, screens), *same = screen_called(own, screens);
    const bool isMirrored = there && same && same->area.intersects(there->area);
    return isMirrored && same->area.intersects(rect) ? same : there;
}

static bool is_operators(const ScreenArea *screen, const ScreenAreas &screens)
{
    return screen && screen == &screens.first();
}

// The first that isn't the operator's: with the others off, that may lie where one of them was.
static const ScreenArea *likelier(const ScreenArea *one, const ScreenArea *other, const ScreenAreas &screens)
{
    if (!one || (other && is_operators(one, screens)))
        return other;
    return one;
}

// At the same distance from its corner, unless that is too far for the new one.
static QRect moved(const QRect &rect, const ScreenArea &from, const ScreenArea &to)
{
    const QRect there = rect.translated(to.area.topLeft() - from.area.topLeft());
    return screen_at(there, {to}) ? there : QRect(to.area.topLeft(), rect.size());
}

OutputPlace::OutputPlace(const QRect &rect, const ScreenArea &last, const ScreenAreas &screens)
    : place(rect), before(rect), home(last.name), current{{}, last.area}
{
    const ScreenArea *own = screen_called(home, screens);
    const ScreenArea *there = likelier(own, screen_at(rect, screens), screens);
    if (own && there != own)
        home = there->name;
    isOff = !there;
    if (there)
        put(last.name.isEmpty() ? rect : moved(rect, last, *there), there, screens);
}

void OutputPlace::put(const QRect &rect, const ScreenArea *on, const ScreenAreas &screens)
{
    if (rect != place)
        before = std::exchange(place, rect);
    current = on ? *on : ScreenArea();
    if (home.isEmpty() && !is_operators(on, screens))
        home = current.name;
    if (home == current.name)
        beside = screens;
}

void OutputPlace::choose(const QRect &rect, const ScreenAreas &screens)
{
    const ScreenArea *there = screen_at(rect, current.name, screens);
    home = there ? there->name : QString();
    put(rect, there, screens);
    isOff = false;
}

void OutputPlace::follow(const QRect &window, bool fills, const ScreenAreas &screens)
{
    const ScreenArea *there = screen_at(window, current.name, screens);
    if (!there || (isOff && is_operators(there, screens)))
        return;
    if (there->name != current.name)
        choose(fills ? moved(place, current, *there) : window, screens);
    else if (!fills)
        put(window, there, screens);
}

const ScreenArea *OutputPlace::findScreen(const ScreenAreas &screens) const
{
    if (const ScreenArea *own = screen_called(home, screens))
        return own;
    return likelier(screen_called(current.name, screens), findOnOtherPort(screens), screens);
}

// There it has another name, and one that wasn't there beside it. The desktop may also put it elsewhere.
const ScreenArea *OutputPlace::findOnOtherPort(const ScreenAreas &screens) const
{
    const auto isNew = [this](const ScreenArea &screen) { return !screen_called(screen.name, beside); };
    const ScreenArea *there = screen_at(place, screens);
    if (there && isNew(*there))
        return there;
    if (beside.isEmpty() || screens.isEmpty())
        return nullptr;
    const auto others = screens.begin() + 1;
    const bool isOnlyOne = std::count_if(others, screens.end(), isNew) == 1;
    return isOnlyOne ? &*std::find_if(others, screens.end(), isNew) : nullptr;
}

void OutputPlace::watch(const ScreenAreas &screens)
{
    const ScreenArea *there = findScreen(screens);
    isOff |= !there || *there != current;
}

std::optional<QRect> OutputPlace::settle(const QRect &window, bool fills, const ScreenAreas &screens)
{
    const ScreenArea *there = findScreen(screens);
    if (!there)
        return std::nullopt;
    if (!std::exchange(isOff, false)) {
        // When none is on, the desktop may still name the last one, and a full screen is larger than that.
        const ScreenArea *at = screen_at(window, screens);
        isOff = fills && !(at && at->area.contains(window));
        if (!isOff)
            follow(window, fills, screens); // the user was as quick as the desktop
        return std::nullopt;
    }
    put(current.area.isValid() ? moved(place, current, *there) : place, there, screens);
    return place;
}
