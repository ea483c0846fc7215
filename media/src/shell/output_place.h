// Where the output belongs, and whether it has to be elsewhere just now, because its screen is off. A
// projector may be switched on late, drop out for a moment, or come back at another corner of the desktop or
// on another port. Only the user changes where the output belongs.
#pragma once

#include <QList>
#include <QRect>
#include <QString>
#include <optional>

struct ScreenArea {
    QString name;
    QRect area;
    bool operator==(const ScreenArea &) const = default;
};
using ScreenAreas = QList<ScreenArea>; // the operator's first

class OutputPlace
{
public:
    // From the last run: the window, and what screen() was. Older files don't tell that.
    OutputPlace(const QRect &rect, const ScreenArea &last, const ScreenAreas &screens);

    // Its place as a window. A full screen is on the screen of that.
    const QRect &rect() const { return place; }
    const QRect &previous() const { return before; } // until it was changed last
    // Where the output belongs, with the area that the place lies on.
    ScreenArea screen() const { return {home.isEmpty() ? current.name : home, current.area}; }

    void choose(const QRect &rect, const ScreenAreas &screens);
    // The window has moved while the desktop was at rest. Of one that fills its screen only that screen
    // counts.
    void follow(const QRect &window, bool fills, const ScreenAreas &screens);
    // With each change of the screens: its own may be off for less than a second.
    void watch(const ScreenAreas &screens);
    // After that, when the desktop has arranged its windows. Tells where the window has to go when its own
    // screen was off, or lies elsewhere now.
    std::optional<QRect> settle(const QRect &window, bool fills, const ScreenAreas &screens);

private:
    void put(const QRect &rect, const ScreenArea *on, const ScreenAreas &screens);
    const ScreenArea *findScreen(const ScreenAreas &screens) const;
    const ScreenArea *findOnOtherPort(const ScreenAreas &screens) const;

    QRect place;
    QRect before;
    QString home;       // the name of its screen; empty while that isn't known
    ScreenArea current; // of the place: its screen, or the one that stands in for it
    ScreenAreas beside; // all that were on when its own was last
    bool isOff = false; // the screen, or it was: the window may be elsewhere
};
