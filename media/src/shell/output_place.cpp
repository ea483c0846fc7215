#include "media/src/shell/output_place.h"

#include <algorithm>
#include <utility>

// The window is called back to its place so many times at the most. If it hasn't come then, the desktop won't
// have it there until the screens change.
constexpr int MOST_CALLS = 5;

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

// The screen where a window lies. Mirrored screens lie on one another: a window that still lies on its own
// screen hasn't left it.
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

// The first of two screens that isn't the operator's. While other screens are off, the operator's may lie
// where one of them was.
static const ScreenArea *likelier(const ScreenArea *one, const ScreenArea *other, const ScreenAreas &screens)
{
    if (!one || (other && is_operators(one, screens)))
        return other;
    return one;
}

// A window's place after a move to another screen: at the same distance from the corner, unless that is too
// far for the new screen.
static QRect moved(const QRect &rect, const ScreenArea &from, const ScreenArea &to)
{
    const QRect there = rect.translated(to.area.topLeft() - from.area.topLeft());
    return screen_at(there, {to}) ? there : QRect(to.area.topLeft(), rect.size());
}

OutputPlace::OutputPlace(const QRect &rect, const ScreenArea &last, const ScreenAreas &screens)
    : place(rect), before(rect), home(last.name), current{{}, last.area}, lastScreens(screens)
{
    const ScreenArea *own = screen_called(home, screens);
    const ScreenArea *there = likelier(own, screen_at(rect, screens), screens);
    if (own && there != own)
        home = there->name;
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
    calls = 0;
}

const ScreenArea *OutputPlace::findScreen(const ScreenAreas &screens) const
{
    if (const ScreenArea *own = screen_called(home, screens))
        return own;
    return likelier(screen_called(current.name, screens), findOnOtherPort(screens), screens);
}

// Finds the output's screen when it was plugged into another port. It then has a name that is new, and the
// desktop may also put it elsewhere.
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

// ---- What the window does --------------------------------------------------------------------------------

// The output's place without what a frame has changed. Some seconds after the output was a full screen, GNOME
// makes the picture smaller when the window gets a frame, and larger when the window loses its frame.
static QRect without_new_frame(const OutputState &is, const QMargins &lastFrame, const QSize &size)
{
    const QRect outside = is.rect + is.frame - lastFrame;
    return outside.size() == size ? outside : is.rect;
}

void OutputPlace::screensChanged(const ScreenAreas &now)
{
    haveChanged = true;
    const auto isGone = [&now](const ScreenArea &screen) { return !now.contains(screen); };
    lastScreens.erase(std::remove_if(lastScreens.begin(), lastScreens.end(), isGone), lastScreens.end());
}

void OutputPlace::learn(const OutputState &is, const ScreenAreas &screens)
{
    if (screens != lastScreens)
        screensChanged(screens);
    const ScreenArea *own = findScreen(screens);
    if (own && *own != current)
        put(current.area.isValid() ? moved(place, current, *own) : place, own, screens);
    const ScreenArea *there = screen_at(is.rect, current.name, screens);
    const bool isThere = own && there && there->name == current.name && is.shape == shape;
    const bool hasCome = own && !lastScreens.contains(*own);
    const bool isOnOperators = !there || is_operators(there, screens);
    // Elsewhere, it was moved by the desktop while `calls` isn't 0.
    if (!own || isThere)
        calls = 0;
    else if (hasCome || (haveChanged && isOnOperators))
        calls = 1;
    else if (calls > MOST_CALLS && is.rect != last.rect)
        calls = 0;
    else if (calls && calls <= MOST_CALLS)
        ++calls;
    if (!is.isShown)
        return; // the user can't have moved a minimised window
    // GNOME moves a window back with its screen, but a pixel off each time.
    const bool isFree = !haveChanged && is.hasBorder == last.hasBorder;
    if (isThere && shape == OutputState::WINDOW && isFree)
        put(without_new_frame(is, last.frame, place.size()), there, screens);
    else if (own && !isThere && !calls)
        follow(is, there, screens);
    else if (!own && !haveChanged)
        follow(is, isOnOperators || is.rect == last.rect ? nullptr : there, screens);
    last = is;
    lastScreens = screens;
    haveChanged = false;
}

// Takes over where the user has put the window. When it fills its screen, only the screen counts.
void OutputPlace::follow(const OutputState &is, const ScreenArea *there, const ScreenAreas &screens)
{
    shape = is.shape;
    if (there && there->name != current.name)
        choose(shape == OutputState::WINDOW ? is.rect : moved(place, current, *there), screens);
    else if (there && shape == OutputState::WINDOW)
        put(is.rect, there, screens);
}

// ---- How the output is wanted ----------------------------------------------------------------------------

OutputState OutputPlace::wanted(const OutputState &is, const OutputSurroundings &now) const
{
    OutputState wanted = is;
    wanted.shape = shape;
    if (const ScreenArea *own = findScreen(now.screens)) {
        const bool isThere = screen_at(is.rect, own->name, now.screens) == own;
        const bool isCalled = calls && calls <= MOST_CALLS;
        if (shape == OutputState::WINDOW && (isThere || isCalled))
            wanted.rect = place;
        else if (!isThere && isCalled)
            wanted.rect = own->area;
    }
    wanted.isControlApart = !now.operatorsScreen.intersects(wanted.rect);
    const bool isBeforeAudience = wanted.isControlApart && shape == OutputState::FULL_SCREEN;
    wanted.isShown = is.isShown || isBeforeAudience;
    wanted.isOnAllWorkspaces = isBeforeAudience;
    wanted.isOnTop = now.isKeptOnTop || (now.isDeskShown && isBeforeAudience);
    if (!wanted.isShown) { // a minimised window goes to its place when the user wants to see it
        wanted.rect = is.rect;
        wanted.shape = is.shape;
    }
    return wanted;
}
