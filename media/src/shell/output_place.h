// Where the output belongs, and whether it has to be elsewhere just now, because its screen is off. A
// projector may be switched on late, drop out for a moment, or come back at another corner of the desktop.
// Only the user changes where the output belongs.
#pragma once

#include <QList>
#include <QRect>
#include <QString>
#include <optional>

struct ScreenArea {
    QString name;
    QRect area;
};
using ScreenAreas = QList<ScreenArea>; // the operator's first

class OutputPlace
{
public:
    OutputPlace(const QRect &rect, const ScreenAreas &screens); // from the last run

    // Its place as a window. A full screen is on the screen of that.
    const QRect &rect() const { return place; }
    const QRect &previous() const { return before; } // until it was changed last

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
    void put(const QRect &rect, const ScreenArea *on);
    const ScreenArea *findScreen(const ScreenAreas &screens) const;

    QRect place;
    QRect before;
    ScreenArea screen; // of the place
    // The last run's place is known by its corner alone. On the operator's screen that may be a mistake: with
    // the others off, it lies where one of them was.
    bool isGuess = false;
    bool isOff = false; // the screen, or it was: the window may be elsewhere
};
