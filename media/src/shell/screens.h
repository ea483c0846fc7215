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

    // The first one beside the primary screen, where the operator works. Null without any.
    static QScreen *selectScreen();
    // Keeps a rectangle that starts on a screen, and moves others to the nearest one.
    static QRect placeWindowRect(const QRect &rect, bool useDefault);
    static QRect fitWindowRect(const QRect &rect) { return placeWindowRect(rect, false); }
    static QScreen *screenForRect(const QRect &rect); // which has its centre
    static ScreenAreas areas();
    static QPoint centredPosition(const QScreen *screen, const QRect &rect);

    void setSpanned(bool on);                  // over all screens
    void setVideoMode(const TimingMode &mode); // is only logged: the desktop's modes stay

    QPointer<QWidget> widget; // for setWidgetSize

public slots:
    void setWidgetSize(); // covers the primary screen

signals:
    void changed(); // one came or went, or they lie otherwise
    void modeChanged(TimingMode mode);

private:
    void watch(QScreen *screen);

    bool spanned = false;
};
