// The screens of the desktop, and where the windows of the media server go on them.
#pragma once

#include "media/src/shell/output_place.h"
#include "media/src/shell/timing_mode.h"

#include <QObject>
#include <QPointer>
#include <QRect>
#include <QWidget>

class QScreen;

class Screens : public QObject
{
    Q_OBJECT

public:
    explicit Screens(QObject *parent = nullptr);

    // The first screen beside the primary one, where the operator works; the primary one if there is no
    // other. Null without any screen.
    static QScreen *selectScreen();
    // A window's place: `rect` if it starts on a screen, else moved to the nearest one. `useDefault` gives
    // the place for the first start.
    static QRect placeWindowRect(const QRect &rect, bool useDefault);
    static QRect fitWindowRect(const QRect &rect) { return placeWindowRect(rect, false); }
    static QScreen *screenForRect(const QRect &rect); // the screen that has the rectangle's centre
    static ScreenAreas areas();
    static QPoint centredPosition(const QScreen *screen, const QRect &rect);

    void setSpanned(bool on);                  // over all screens
    void setVideoMode(const TimingMode &mode); // is only logged: the desktop's modes stay

    QPointer<QWidget> widget; // the window that setWidgetSize changes

public slots:
    void setWidgetSize(); // makes `widget` cover the primary screen

signals:
    void changed(); // a screen came or went, or has moved
    void modeChanged(TimingMode mode);

private:
    void watch(QScreen *screen);

    bool spanned = false;
};
