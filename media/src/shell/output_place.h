// Where the output belongs, and how it has to be there. This code knows no window, no desktop and no clock:
// its callers tell it what has happened.
//
// The output's screen may be off, or only for a moment, come back at another corner of the desktop or on
// another port, or lie on another screen (mirrored), and all screens may be off. Desktops move the window
// then, and tell nobody. But only the user changes where the output belongs. So this table tells who has
// moved the window since it was at rest last:
//
//   the window is                   and since then                              it was moved by
//   on its screen                   its frame came or went                      the desktop: its size stays
//                                   this program has changed its border         the desktop: its place stays
//                                   screens came, went or moved                 the desktop: its place stays
//                                   anything else                               the user
//   elsewhere, or of another shape  its own screen came, moved or changed port  the desktop
//                                   other screens did, it's on the operator's   the desktop
//                                   it was called back, and hasn't come         the desktop, which may insist
//                                   anything else                               the user
//   elsewhere, with its screen off  screens came, went or moved                 nobody: it waits
//                                   it's on the operator's, or hasn't moved     only its shape, by the user
//                                   anything else                               the user
#pragma once

#include <QList>
#include <QMargins>
#include <QRect>
#include <QString>

struct ScreenArea {
    QString name;
    QRect area;
    bool operator==(const ScreenArea &) const = default;
};
using ScreenAreas = QList<ScreenArea>; // the operator's screen comes first

// The state of the output: as it is, or as it is wanted.
struct OutputState {
    enum Shape { WINDOW, MAXIMISED, FULL_SCREEN };
    QRect rect; // the picture, without the window's frame
    Shape shape = WINDOW;
    bool isShown = true; // not minimised
    bool isOnTop = false;
    bool isOnAllWorkspaces = false;
    bool isControlApart = false; // the control window is a window of its own, not a dialog of the output
    bool hasBorder = true;       // this program has asked for a border
    QMargins frame;              // the frame that the desktop has made

    bool isAt(const OutputState &other) const { return rect == other.rect && shape == other.shape; }
};

struct OutputSurroundings {
    ScreenAreas screens;
    QRect operatorsScreen;    // the screen where the control window is
    bool isKeptOnTop = false; // the user wants the output on top
    bool isDeskShown = false; // the desktop hides all windows but those on top
};

class OutputPlace
{
public:
    // Takes the values of the last run: the window's place, and what screen() gave. Older files lack the
    // screen.
    OutputPlace(const QRect &rect, const ScreenArea &last, const ScreenAreas &screens);

    // The output's place as a window. As a full screen it covers the screen where this place is.
    const QRect &rect() const { return place; }
    const QRect &previous() const { return before; } // the place before its last change
    // Where the output belongs, with the area that the place lies on.
    ScreenArea screen() const { return {home.isEmpty() ? current.name : home, current.area}; }

    // Takes over what the user chooses in this program.
    void choose(const QRect &rect, const ScreenAreas &screens);
    void choose(OutputState::Shape now) { shape = now; }

    // Call this each time that screens change: they may be the same again when the window is at rest.
    void screensChanged(const ScreenAreas &now);
    // Learns what has become of the window. Call this each time that the window is at rest.
    void learn(const OutputState &is, const ScreenAreas &screens);
    bool wasCalled() const { return calls > 1; } // the window was called back, but hasn't come
    // The state that is wanted of the window; call learn() first. Where `is` differs, the desktop has to be
    // asked.
    OutputState wanted(const OutputState &is, const OutputSurroundings &now) const;

private:
    void put(const QRect &rect, const ScreenArea *on, const ScreenAreas &screens);
    const ScreenArea *findScreen(const ScreenAreas &screens) const;
    const ScreenArea *findOnOtherPort(const ScreenAreas &screens) const;
    void follow(const OutputState &is, const ScreenArea *there, const ScreenAreas &screens);

    QRect place;
    QRect before;
    OutputState::Shape shape = OutputState::WINDOW;
    QString home;       // the name of the output's own screen; empty while no name is known
    ScreenArea current; // the screen where `place` lies: the output's own, or one that stands in for it
    ScreenAreas beside; // the screens that were on when the output's own was on last

    OutputState last;         // the state when the window was at rest last
    ScreenAreas lastScreens;  // the screens then, without those that went or moved since
    bool haveChanged = false; // screens came, went or moved since then
    int calls = 0;            // how often the window was called back since the desktop has moved it
};
