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
    void choose(const QRect &rect, const ScreenAreas &screens);
    // Nothing while its screen is off.
    std::optional<QRect> find(const ScreenAreas &screens);
    const QRect &chosen() const { return place; }

private:
    QRect place;
    // The operator's own screen isn't noted: with the others off, it lies where one of them was.
    QString screen;
    QPoint corner; // of that
};
