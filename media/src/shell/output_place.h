// Where the user has put the output, which holds while its screen is off. A projector may be switched on
// late, drop out for a moment, or come back at another corner of the desktop.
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
    // From the last run. On the operator's screen that may be a mistake: with the others off, it lies where
    // one of them was. So that screen isn't noted before the user has chosen it in this run.
    void restore(const QRect &rect, const ScreenAreas &screens);
    void choose(const QRect &rect, const ScreenAreas &screens);
    // The window has moved, by the user or by the desktop, which only shifts it a little.
    void follow(const QRect &rect, const ScreenAreas &screens);
    // Nothing while its screen is off.
    std::optional<QRect> find(const ScreenAreas &screens);
    const QRect &chosen() const { return place; }

private:
    QRect place;
    QString screen; // empty while unknown
    QPoint corner;  // of that
};
