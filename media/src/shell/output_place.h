// Where the output belongs, and how it has to be there. It knows no window, no desktop and no clock: those
// bring news.
//
// Its screen may be off, or only for a moment, come back at another corner of the desktop or on another port,
// lie on another one (mirrored), and none at all may be on. Desktops move the window then, and tell nobody.
// But only the user changes where the output belongs. So who has done it, since the window was at rest last?
//
//   the window is                     and since then                              it was
//   on its screen                     its frame came or went                      the desktop: its size stays
//                                     this program has changed its border         the desktop: its place
//                                     stays else                                        the user
//   elsewhere, or of another shape    its own screen came, moved or changed port  the desktop
//                                     others did, and it is on the operator's     the desktop
//                                     it was so already, and was called back      the desktop, but it may
//                                     insist else                                        the user
//   elsewhere, with its own off       no screen changed, nor is it the operator's the user
//                                     else                                        nobody: it waits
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
using ScreenAreas = QList<ScreenArea>; // the operator's first

// As the output is, or as it is wanted.
struct OutputState {
    enum Shape { WINDOW, MAXIMISED, FULL_SCREEN };
    QRect rect; // without its frame
    Shape shape = WINDOW;
    bool isShown = true; // not minimised
    bool isOnTop = false;
    bool isOnAllWorkspaces = false;
    bool isControlApart = false; // the control window is one of its own, and no dialog of the output
    bool hasBorder = true;       // as this program has asked for it
    QMargins frame;              // as the desktop has made it

    bool isAt(const OutputState &other) const { return rect == other.rect && shape == other.shape; }
};

struct OutputSurroundings {
    ScreenAreas screens;
    QRect operatorsScreen;    // where the control window is
    bool isKeptOnTop = false; // by the user
    bool isDeskShown = false; // the desktop hides all windows but those on top
};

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

    // What the user does by this program.
    void choose(const QRect &rect, const ScreenAreas &screens);
    void choose(OutputState::Shape now) { shape = now; }

    // What has become of the window, each time that it is at rest.
    void learn(const OutputState &is, const ScreenAreas &screens);
    bool wasCalled() const { return calls > 1; } // but hasn't come
    // After that: what is wanted of it. Where the two differ, the desktop has to be asked.
    OutputState wanted(const OutputState &is, const OutputSurroundings &now) const;

private:
    void put(const QRect &rect, const ScreenArea *on, const ScreenAreas &screens);
    const ScreenArea *findScreen(const ScreenAreas &screens) const;
    const ScreenArea *findOnOtherPort(const ScreenAreas &screens) const;
    void follow(const OutputState &is, const ScreenArea *there, const ScreenAreas &screens);

    QRect place;
    QRect before;
    OutputState::Shape shape = OutputState::WINDOW;
    QString home;       // the name of its screen; empty while that isn't known
    ScreenArea current; // of the place: its screen, or the one that stands in for it
    ScreenAreas beside; // all that were on when its own was last

    OutputState last; // when the window was at rest
    ScreenAreas lastScreens;
    int calls = 0; // back, since the desktop has put it elsewhere
};
