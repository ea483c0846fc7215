// Where the windows of the media server go.
#pragma once

#include <QRect>

class QScreen;

class Screens
{
public:
    // The first one beside the primary screen, where the operator works. Null without any.
    static QScreen *selectScreen();
    // Keeps a rectangle that starts on a screen, and moves others to the nearest one.
    static QRect placeWindowRect(const QRect &rect, bool useDefault);
};
