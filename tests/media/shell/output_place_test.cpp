/*
 * Checks where the output window should be while screens come, go, move and change size. An
 * OutputPlace is told what the window looks like with learn() and of new screens with
 * screensChanged(), and wanted() answers with the state that the window should have. rect() is the
 * place the user chose, which has to outlast the times when the window must wait elsewhere. Most
 * tests are tables of such looks; the last one lets a simulated desktop move the window at random.
 */
#include "media/src/shell/output_place.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace
{

using Shape = OutputState::Shape;

// The same two screens in both orders: DESK goes with RIGHT, which starts at its width of 1280,
// and DESK_BESIDE goes with LEFT, which is 1920 wide. A screen is known by its name, so OTHER_PORT
// is another screen although it covers the area of RIGHT.
const ScreenArea DESK{"desk", {0, 0, 1280, 720}}, DESK_BESIDE{"desk", {1920, 0, 1280, 720}};
const ScreenArea LEFT{"beam", {0, 0, 1920, 1080}}, RIGHT{"beam", {1280, 0, 1920, 1080}};
const ScreenArea SMALL_LEFT{"beam", {0, 0, 1024, 768}}, DESK_BESIDE_SMALL{"desk", {1024, 0, 1280, 720}};
const ScreenArea THIRD{"third", {0, 2000, 800, 600}}, OTHER_PORT{"beam 2", RIGHT.area};
const ScreenArea MIRRORED{"beam", DESK.area}, NONE{":0", {0, 0, 3200, 1080}};
// ON_DESK and ON_RIGHT are both 20, 30 from the corner of their screen, so a window that keeps its
// distance turns from one into the other when its screen moves by 1280. FAR_RIGHT is 1300 from the
// left edge of its screen, more than the whole width of SMALL_LEFT.
const QRect ON_DESK(20, 30, 600, 440), ON_RIGHT(1300, 30, 600, 440), FAR_RIGHT(2580, 30, 600, 440);
const QMargins FRAME(0, 37, 0, 0);

OutputState at(const QRect &rect, Shape shape = OutputState::WINDOW)
{
    OutputState state;
    state.rect = rect;
    state.shape = shape;
    return state;
}

OutputState full(const QRect &screen)
{
    return at(screen, OutputState::FULL_SCREEN);
}

// The first screen is also handed over as an area of its own, so the list must not be empty.
OutputState wanted(const OutputPlace &place, const OutputState &is, const ScreenAreas &screens)
{
    return place.wanted(is, {screens, screens.first().area});
}

// Where the window goes when it has come to rest there.
QRect rest(OutputPlace &place, const OutputState &is, const ScreenAreas &screens)
{
    // learn() comes first, as it may take the look for a new choice of the user, which the answer
    // then has to follow.
    place.learn(is, screens);
    return wanted(place, is, screens).rect;
}

// Where a desktop has a window of that place: mirrored screens lie on one another.
OutputState shown(const OutputState &is, const ScreenAreas &screens)
{
    // The window belongs to the first screen that contains its centre. With mirrored screens that
    // is the desk, because it is listed first.
    const auto there = std::find_if(screens.begin(), screens.end(), [&is](const ScreenArea &screen) {
        return screen.area.contains(is.rect.center());
    });
    const QRect screen = there == screens.end() ? screens.first().area : there->area;
    if (is.shape == OutputState::FULL_SCREEN)
        return full(screen);
    // A window whose screen has gone lands in the corner of the first one and keeps its size;
    // otherwise it stays where it is.
    return at(there == screens.end() ? QRect(screen.topLeft(), is.rect.size()) : is.rect);
}

} // namespace

// In most cases the window keeps its distance from the corner of its screen. Chosen at 1300 on a
// beam that starts at 1280, it goes to 20 when the beam comes back at 0, which is why some cases
// about the projector end in ON_DESK.
TEST(OutputPlace, HoldsWhileItsScreenIsOff)
{
    const struct {
        const char *when;
        QRect chosen;
        // The screens when the place is made, and those when it is asked.
        ScreenAreas at, now;
        // A screen with a new name can stand for the missing one, as "beam 2" does. "third" can't,
        // even in the same area, because it was already known beside the beam.
        QRect goes;
        // A set of screens that lasts too short for a look at the window; empty if there was none.
        ScreenAreas between = {};
    } cases[] = {
        {"off since the start", ON_RIGHT, {DESK}, {DESK}, ON_DESK},
        {"on after the start", ON_RIGHT, {DESK}, {DESK, RIGHT}, ON_RIGHT},
        {"dropped out", ON_RIGHT, {DESK, RIGHT}, {DESK}, ON_DESK},
        {"for a moment, but the desktop has moved the window",
         ON_RIGHT,
         {DESK, RIGHT},
         {DESK, RIGHT},
         ON_RIGHT,
         {DESK}},
        {"back at the other side", ON_RIGHT, {DESK, RIGHT}, {DESK_BESIDE, LEFT}, ON_DESK},
        {"back, and smaller",
         FAR_RIGHT,
         {DESK, RIGHT},
         {DESK_BESIDE_SMALL, SMALL_LEFT},
         QRect(0, 0, 600, 440)},
        {"the desk lies where it was", ON_DESK, {DESK_BESIDE, LEFT}, {DESK}, ON_DESK},
        {"off since the start, and the desk lies where it was",
         ON_DESK,
         {DESK},
         {DESK_BESIDE, LEFT},
         ON_DESK},
        {"on the desk", ON_DESK, {DESK}, {DESK, RIGHT}, ON_DESK},
        {"mirrored", ON_RIGHT, {DESK, RIGHT}, {DESK, MIRRORED}, ON_DESK},
        {"on another port", ON_RIGHT, {DESK, RIGHT}, {DESK, OTHER_PORT}, ON_RIGHT},
        {"on another port, and at the other side",
         ON_DESK,
         {DESK_BESIDE, LEFT},
         {DESK, OTHER_PORT},
         ON_RIGHT},
        {"off, and another screen moved to its place",
         ON_RIGHT,
         {DESK, RIGHT, THIRD},
         {DESK, {"third", RIGHT.area}},
         ON_DESK},
        {"a new desk on the left of the only screen", ON_DESK, {LEFT}, {DESK, RIGHT}, ON_RIGHT},
    };
    for (const auto &c : cases) {
        OutputPlace place(c.chosen, {}, c.at);
        if (!c.between.isEmpty())
            place.screensChanged(c.between);
        // The window is seen at ON_DESK in each case, also where it belongs to the projector. This
        // position must not be taken for the user's wish.
        EXPECT_EQ(rest(place, at(ON_DESK), c.now), c.goes) << c.when;
    }

    // The window comes to rest twice on the third screen while its own is off. The second look
    // shows no change and so must not turn the stopgap into a choice.
    OutputPlace waiting(ON_RIGHT, {}, {DESK, RIGHT, THIRD});
    for (int rests = 0; rests < 2; ++rests)
        rest(waiting, at(THIRD.area), {DESK, THIRD});
    EXPECT_EQ(rest(waiting, at(THIRD.area), {DESK, RIGHT, THIRD}), ON_RIGHT) << "the desktop chose the third";

    OutputPlace place(ON_RIGHT, {}, {DESK, RIGHT});
    // As a full screen it has to fill the projector, while rect() keeps the place of the plain
    // window for later.
    place.choose(OutputState::FULL_SCREEN);
    for (const ScreenArea &last : {NONE, RIGHT}) { // with none on, the last one may still be named
        // The window is seen across the whole 3200 pixels, which is no place to remember.
        rest(place, full(NONE.area), {last});
        EXPECT_EQ(rest(place, full(DESK.area), {DESK, RIGHT}), RIGHT.area);
        EXPECT_EQ(rest(place, full(RIGHT.area), {DESK, RIGHT}), RIGHT.area);
        EXPECT_EQ(place.rect(), ON_RIGHT);
    }
}

// The second argument of the constructor is the screen that the window was on in the last run,
// with the area it had then. So a rectangle can be carried over before the first look: ON_RIGHT,
// saved with the beam at 1280, starts at ON_DESK if the beam is now at 0.
TEST(OutputPlace, KnowsTheScreenOfTheLastRun)
{
    const ScreenArea newLeft{"new", {0, 0, 1280, 720}};
    const struct {
        const char *when;
        QRect rect;
        ScreenArea last;
        ScreenAreas at;
        // What rect() says at once; the window is then seen there under the screens of "now".
        QRect starts;
        // A screen that stood in gives way when the real one is back: with the beam at 3200 the
        // window goes to 3200 + 20, which is 1920 further than ON_RIGHT. A port's name alone
        // doesn't decide either: the "desk" of 1920 x 1080 is found again in RIGHT, which has its
        // area, and not in today's smaller desk.
        ScreenAreas now;
        QRect goes;
    } cases[] = {
        {"alone, and a monitor comes on the left",
         ON_DESK,
         LEFT,
         {LEFT},
         ON_DESK,
         {RIGHT, newLeft},
         ON_RIGHT},
        {"first of both", ON_RIGHT, RIGHT, {LEFT}, ON_DESK, {DESK, RIGHT}, ON_RIGHT},
        {"last of both", ON_RIGHT, RIGHT, {DESK}, ON_RIGHT, {DESK, RIGHT}, ON_RIGHT},
        {"no screen at all at first", ON_RIGHT, RIGHT, {NONE}, ON_DESK, {DESK, RIGHT}, ON_RIGHT},
        {"its place was the desk's at first", ON_DESK, LEFT, {DESK}, ON_DESK, {DESK_BESIDE, LEFT}, ON_DESK},
        {"another one was in its place at first",
         ON_RIGHT,
         RIGHT,
         {DESK, OTHER_PORT},
         ON_RIGHT,
         {DESK, {"beam", {3200, 0, 1920, 1080}}, OTHER_PORT},
         ON_RIGHT.translated(1920, 0)},
        {"the user has put it on the desk",
         ON_DESK,
         DESK,
         {DESK},
         ON_DESK,
         {DESK_BESIDE, LEFT},
         ON_DESK.translated(1920, 0)},
        {"the next venue has the projector on the desk's port",
         ON_RIGHT,
         {"desk", RIGHT.area},
         {DESK, RIGHT},
         ON_RIGHT,
         {DESK, RIGHT, THIRD},
         ON_RIGHT},
    };
    for (const auto &c : cases) {
        OutputPlace place(c.rect, c.last, c.at);
        EXPECT_EQ(place.rect(), c.starts) << c.when;
        EXPECT_EQ(rest(place, at(c.starts), c.now), c.goes) << c.when;
    }
}

// Two looks at a window: what has changed in between tells who has done it.
TEST(OutputPlace, OnlyTheUserChangesWhereItBelongs)
{
    const QRect slide(1290, 100, 1920, 1080); // as large as its screen, but not quite there
    const auto framed = [](OutputState state, const QMargins &frame) {
        state.frame = frame;
        return state;
    };
    const auto borderless = [](OutputState state) {
        state.hasBorder = false;
        return state;
    };
    // With the same screens in both looks, a move counts as the user's. If THIRD has appeared as
    // well, a move from the projector to the desk counts as the desktop's, and so does a slight
    // shift. Changes that come with a frame or a border are no moves: a frame of 37 at the top
    // that takes its room from the picture turns y = 30 and a height of 440 into 67 and 403, and
    // the place stays ON_RIGHT.
    const struct {
        const char *what;
        OutputState before, now;
        ScreenAreas screens;
        QRect belongs;
        Shape shape;
    } cases[] = {
        {"dragged", at(ON_DESK), at(ON_DESK.translated(9, 9)), {DESK, RIGHT}, ON_DESK.translated(9, 9), {}},
        {"dragged to the projector", at(ON_DESK), at(ON_RIGHT), {DESK, RIGHT}, ON_RIGHT, {}},
        {"so, as soon as that is on", at(ON_DESK), at(ON_RIGHT), {DESK, RIGHT, THIRD}, ON_RIGHT, {}},
        {"dragged there, as large as that", at(ON_DESK), at(slide), {DESK, RIGHT}, slide, {}},
        {"and adjusted", at(slide), at(RIGHT.area), {DESK, RIGHT}, RIGHT.area, {}},
        {"dragged to the desk", at(ON_RIGHT), at(ON_DESK), {DESK, RIGHT}, ON_DESK, {}},
        {"moved there by the desktop, as screens change",
         at(ON_RIGHT),
         at(ON_DESK),
         {DESK, RIGHT, THIRD},
         ON_RIGHT,
         {}},
        {"moved back there, not quite",
         at(ON_RIGHT),
         at(ON_RIGHT.translated(0, -1)),
         {DESK, RIGHT, THIRD},
         ON_RIGHT,
         {}},
        {"full screen by the desktop's menu",
         at(ON_RIGHT),
         full(RIGHT.area),
         {DESK, RIGHT},
         ON_RIGHT,
         OutputState::FULL_SCREEN},
        {"taken to the projector as a full screen",
         full(DESK.area),
         full(RIGHT.area),
         {DESK, RIGHT},
         ON_RIGHT,
         OutputState::FULL_SCREEN},
        {"a frame comes, and takes its room from the picture",
         at(ON_RIGHT),
         framed(at(ON_RIGHT - FRAME), FRAME),
         {DESK, RIGHT},
         ON_RIGHT,
         {}},
        {"a frame comes around the picture",
         at(ON_RIGHT),
         framed(at(ON_RIGHT), FRAME),
         {DESK, RIGHT},
         ON_RIGHT,
         {}},
        {"a frame goes, and gives its room to it",
         framed(at(ON_RIGHT), FRAME),
         at(ON_RIGHT + FRAME),
         {DESK, RIGHT},
         ON_RIGHT,
         {}},
        {"this program takes the border away, and the desktop moves the picture",
         at(ON_RIGHT),
         borderless(at(ON_RIGHT.translated(0, -37))),
         {DESK, RIGHT},
         ON_RIGHT,
         {}},
    };
    for (const auto &c : cases) {
        OutputPlace place(ON_DESK, {}, {DESK, RIGHT});
        place.choose(c.before.shape);
        place.learn(c.before, {DESK, RIGHT}); // which may be the first look
        // The same state again, so that the next look differs from it by the change of this case
        // alone.
        place.learn(c.before, {DESK, RIGHT});
        place.learn(c.now, c.screens);
        EXPECT_EQ(place.rect(), c.belongs) << c.what;
        // The shape is followed even where the rectangle isn't: full screen from the desktop's
        // menu stays full screen, but rect() remains that of the window.
        EXPECT_EQ(wanted(place, c.now, c.screens).shape, c.shape) << c.what;
    }
}

// A full screen on a second screen that isn't a mirror is before the audience: it must be shown,
// on top and on all workspaces even if it was minimised. On the only screen, or a mirrored one,
// the user may minimise it.
TEST(OutputPlace, APictureBeforeTheAudienceStaysThere)
{
    const auto minimised = [](OutputState state) {
        state.isShown = false;
        return state;
    };
    const struct {
        const char *when;
        OutputState is;
        ScreenAreas screens;
        QRect rect;
        bool isBeforeAudience, isShown;
    } cases[] = {
        {"on the projector", full(RIGHT.area), {DESK, RIGHT}, RIGHT.area, true, true},
        {"minimised there", minimised(full(RIGHT.area)), {DESK, RIGHT}, RIGHT.area, true, true},
        {"minimised on the only screen", minimised(full(DESK.area)), {DESK}, DESK.area, false, false},
        {"while that is mirrored", minimised(full(DESK.area)), {DESK, MIRRORED}, DESK.area, false, false},
        {"and the projector comes back", minimised(full(DESK.area)), {DESK, RIGHT}, RIGHT.area, true, true},
        {"a window isn't held there", minimised(at(ON_RIGHT)), {DESK, RIGHT}, ON_RIGHT, false, false},
    };
    // One place goes through all cases, so their order matters: the projector that comes back was
    // away in the two cases before.
    OutputPlace place(ON_RIGHT, {}, {DESK, RIGHT});
    for (const auto &c : cases) {
        place.choose(c.is.shape);
        place.learn(c.is, c.screens);
        const OutputState wanted = place.wanted(c.is, {c.screens, DESK.area, false, true});
        EXPECT_EQ(wanted.rect, c.rect) << c.when;
        EXPECT_EQ(wanted.isShown, c.isShown) << c.when;
        EXPECT_EQ(wanted.isOnAllWorkspaces, c.isBeforeAudience) << c.when;
        EXPECT_EQ(wanted.isOnTop, c.isBeforeAudience) << c.when << ", and the desktop hides all windows";
    }
}

// The projector of the last venue isn't there any more.
TEST(OutputPlace, TheUserGivesItANewPlaceWhileItsOwnIsMissing)
{
    const ScreenAreas screens{DESK_BESIDE_SMALL, SMALL_LEFT};
    // "last" lies on neither screen, so the chosen place is missing from the start.
    const QRect onBeam(100, 100, 600, 440), onDesk(1200, 100, 600, 440), last(5000, 30, 600, 440);
    OutputPlace place(last, {}, screens);
    // This is the first look, which tells where the window is but not that anyone moved it. The
    // next one differs under the same screens, and so it is a choice.
    place.learn(at(onDesk), screens);
    EXPECT_EQ(place.rect(), last) << "it only waits there";
    place.learn(at(onBeam), screens);
    EXPECT_EQ(place.rect(), onBeam);
    EXPECT_EQ(place.previous(), last);
    place.learn(at(onDesk), screens);
    EXPECT_EQ(place.rect(), onDesk);
}

// The window stays on the desk whatever is asked for. After some tries the answer has to become
// the place where it is, or the program and the desktop would pull at it without end.
TEST(OutputPlace, ADesktopThatWillNotHaveItThereIsNotAskedForEver)
{
    OutputPlace place(ON_RIGHT, {}, {DESK});
    int calls = 0;
    while (calls < 10 && rest(place, at(ON_DESK), {DESK, RIGHT}) != ON_DESK)
        ++calls;
    EXPECT_GT(calls, 2) << "it may only be busy";
    EXPECT_LT(calls, 10);
    // Giving up concerns only the asking; the choice is kept, and a change of screens starts the
    // tries anew.
    EXPECT_EQ(place.rect(), ON_RIGHT);
    EXPECT_EQ(rest(place, at(ON_DESK), {DESK, RIGHT, THIRD}), ON_RIGHT);
    // There is no limit here: the test ends only because the place gives up this time too.
    while (rest(place, at(ON_DESK), {DESK, RIGHT, THIRD}) != ON_DESK)
        ;
    // Even after giving up, a move under unchanged screens is still taken for the user's.
    place.learn(at(ON_DESK.translated(9, 9)), {DESK, RIGHT, THIRD});
    EXPECT_EQ(place.rect(), ON_DESK.translated(9, 9)) << "the user may";
}

TEST(OutputPlace, NoChangeOfScreensTakesItFromItsOwn)
{
    // Some of these have the screens partly or wholly on one another, or a beam smaller than
    // before, so positions alone can't tell which screen the window belongs to.
    const ScreenAreas desktops[] = {
        {DESK, RIGHT},    {DESK_BESIDE, LEFT}, {DESK},
        {DESK, LEFT},     {DESK, SMALL_LEFT},  {DESK, {"beam", {0, 0, 640, 480}}},
        {DESK, MIRRORED},
    };
    // The same seed in each run, so the numbers in a failure message can be played again.
    std::mt19937 random(1);
    for (const Shape shape : {OutputState::FULL_SCREEN, OutputState::WINDOW}) {
        for (const auto &[chosen, screen] : {std::pair(ON_RIGHT, "beam"), std::pair(ON_DESK, "desk")}) {
            OutputPlace place({}, {}, desktops[0]);
            place.choose(chosen, desktops[0]);
            place.choose(shape);
            OutputState window = shown(at(chosen, shape), desktops[0]);
            const auto settle = [&](const ScreenAreas &screens) {
                window = shown(window, screens);
                // Moves the window as it is asked to and looks again, until the answer is where it
                // already is. An answer that swings between two places would never leave this
                // loop.
                for (QRect rect; (rect = rest(place, window, screens)) != window.rect;)
                    window = shown(at(rect, shape), screens);
            };
            for (int i = 0; i < 1000; ++i) {
                const size_t moment = random() % std::size(desktops), now = random() % std::size(desktops);
                // The desktop moves the window for the first change, but the place hears only of
                // the screens. The look at the window comes after the second change, as if both
                // had followed each other quickly.
                window = shown(window, desktops[moment]);
                place.screensChanged(desktops[moment]);
                settle(desktops[now]);
                ASSERT_EQ(place.screen().name, screen) << "after desktops " << moment << ", " << now;
            }
            // Back on the first desktop the rectangle must be exact, so no stay on a smaller
            // screen may have worn it down.
            settle(desktops[0]);
            EXPECT_EQ(place.rect(), chosen);
        }
    }
}
