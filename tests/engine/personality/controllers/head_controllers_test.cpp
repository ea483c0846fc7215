/*
 * Checks how HeadControllers keeps one ControllersEntry per personality and when that entry gains
 * its colour controllers. An entry exists at once, but a head that mixes emitters stays without
 * colour until a solver for each of its emitter sets has come in. Some tests go through the global
 * head_controllers functions and the real worker thread; others build their own HeadControllers
 * and hand solvers in by hand, so that they choose the moment. Signals and solvers from the worker
 * arrive through the Qt event loop, so a test has to pump it before it can see them. The
 * ControllersEntry tests at the end need neither.
 */
#include "engine/personality/controllers/head_controllers.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QThread>

#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/show_file.h"
#include "tests/engine/personality/controllers/levels.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// The HEAD_OPTIONS_RGB flag makes the three attributes a set of emitters, so the entry can't give
// a colour before a solver is there.
Personality *rgb_fixture(const char *name)
{
    return make_personality("Acme", name, {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}},
                            HEAD_OPTIONS_RGB);
}

// One whose colour needs no solver.
Personality *white_fixture(const char *name)
{
    Personality *person = make_personality("Acme", name, {{ATTRIB_CTC}});
    person->options2 = HEAD_OPTIONS2_CTC;
    return person;
}

// Runs this thread's event loop until done() holds, since queued signals are delivered nowhere
// else. After 60 seconds it gives up without failing, so the checks that follow a call have to
// catch a timeout.
void wait_until(const std::function<bool()> &done)
{
    QElapsedTimer clock;
    for (clock.start(); !done() && clock.elapsed() < 60000;)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
}

// Builds the solver on the calling thread, so a test decides exactly when receiveSolver gets it.
CIEGamutSolver::Ptr solve(const HeadControllers::EmittersPtr &emitters)
{
    return std::make_shared<const CIEGamutSolver>(*emitters);
}

// What the instance asks for, without a worker that answers.
struct Requests {
    // The lambda holds this object's address, so a Requests has to stay where it was made while
    // the controllers can still emit.
    explicit Requests(HeadControllers &controllers)
    {
        QObject::connect(&controllers, &HeadControllers::requestSolver,
                         [this](QByteArray key, HeadControllers::EmittersPtr emitters, QByteArray name) {
                             list.push_back({key, emitters, name});
                         });
    }
    struct Request {
        QByteArray key;
        HeadControllers::EmittersPtr emitters;
        QByteArray name;
    };
    std::vector<Request> list;
};

} // namespace

// Each free function must cope with no instance, with an entry of no elements, and with element
// indexes of -1 and 9. Reading gives x 0, y 0 and Y 1, and writing reports false instead of
// touching the levels.
TEST(HeadControllers, WithoutAnInstanceEverythingIsEmpty)
{
    EmptyPatch patch;
    Personality *person = rgb_fixture("Wash");
    head_controllers_update(person);
    EXPECT_FALSE(head_controllers_has(person));
    EXPECT_FALSE(head_controllers_cover_all());
    const ControllersEntry &entry = head_controllers_for(person);
    EXPECT_EQ(entry.elementCount, 0u);
    EXPECT_FALSE(controllers_entry_complete(entry));
    Levels levels;
    const XyYColour colour = controllers_element_read_colour(entry, 0, levels, 0);
    EXPECT_THAT(std::vector({colour.x, colour.y, colour.Y}), ElementsAre(0, 0, 1));
    ColourWriteCache cache;
    EXPECT_FALSE(controllers_element_write_colour(entry, 0, {0.3f, 0.3f, 1}, levels, 0, cache, 0.5f));
    EXPECT_TRUE(controllers_element_entry(entry, -1).empty());
    EXPECT_TRUE(controllers_element_gamut(entry, 9).corners.empty());
    EXPECT_TRUE(controllers_entry_framing_channels(entry).empty());
    EXPECT_EQ(controllers_first_element(entry), 0);
    head_states_teardown();
}

TEST(HeadControllers, ColoursFollowWhenTheWorkerHasBuiltTheSolvers)
{
    EmptyPatch patch;
    Personality *person = rgb_fixture("Wash");
    head_controllers_create();
    EXPECT_FALSE(head_controllers_has(person));
    EXPECT_TRUE(head_controllers_for(person).colourControllers.empty());
    // Covering says nothing about colours: it holds here while the fixture's colour controllers
    // are still empty.
    EXPECT_TRUE(head_controllers_cover_all());

    // Cleared first, so that the flags seen after the wait are those raised when the solver
    // arrived and can be compared exactly.
    engine_refresh_flags = 0;
    wait_until([] { return engine_refresh_flags != 0; });
    EXPECT_EQ(engine_refresh_flags, REFRESH_ITEMS);
    const ControllersEntry &entry = head_controllers_for(person);
    ASSERT_TRUE(controllers_entry_complete(entry));
    EXPECT_EQ(controllers_element_kind(entry, 0), COLOUR_SETUP_EMITTERS);
    Levels levels;
    // With base 5, channel 7 is the fixture's third (5 + 2). Only that one is lit, so the colour
    // read back is that of the third emitter alone.
    levels.value[7] = 255;
    EXPECT_FLOAT_EQ(controllers_element_read_colour(entry, 0, levels, 5).y, 0.06f);

    // A second instance gets its solvers from the thread that still runs.
    head_states_teardown();
    EXPECT_FALSE(head_controllers_has(person));
    head_controllers_create();
    wait_until([&] { return !head_controllers_for(person).colourControllers.empty(); });
    EXPECT_TRUE(controllers_entry_complete(head_controllers_for(person)));
    // Teardown leaves the thread running, as the second instance has just shown, so the test stops
    // it itself.
    gamut_thread_stop_wait(2000);
    head_states_teardown();
}

// Requests are keyed by the emitters and not by the fixture. One, Two and element 1 of Both have
// the same three, so they share a request, and the white of element 2 makes the second.
TEST(HeadControllers, ASolverIsAskedForOnceAndServesEveryFixtureWithItsEmitters)
{
    EmptyPatch patch;
    Personality *one = rgb_fixture("One"), *two = rgb_fixture("Two"), *warm = white_fixture("Warm");
    Personality *both = make_personality(
        "Acme", "Both", {{ATTRIB_CYAN, 1}, {ATTRIB_MAGENTA, 1}, {ATTRIB_YELLOW, 1}, {ATTRIB_WHITE, 2}},
        HEAD_OPTIONS_RGB | HEAD_OPTIONS_WHITE | HEAD_OPTIONS_DUP);
    HeadControllers controllers;
    Requests requests(controllers);
    // One comes first, so the shared request carries its name. The updateAll that follows must not
    // ask again.
    for (Personality *person : {one, two, warm, both})
        controllers.entryFor(*person);
    controllers.updateAll();
    ASSERT_EQ(requests.list.size(), 2u);
    // These refer into the vector, so they hold only as long as no further request is added to it.
    const auto &rgb = requests.list[0], &white = requests.list[1];
    EXPECT_EQ(rgb.name, "Acme_One");
    EXPECT_EQ(rgb.key.size(), 16);
    ASSERT_EQ(rgb.emitters->size(), 3u);
    EXPECT_EQ(rgb.emitters->at(1).Y, 71);
    const auto has_colour = [&](Personality *person) {
        return !controllers.controllersFor(*person).colourControllers.empty();
    };
    EXPECT_TRUE(has_colour(warm)) << "it needs no solver";
    EXPECT_FALSE(has_colour(one));

    controllers.receiveSolver(rgb.key, solve(rgb.emitters));
    EXPECT_TRUE(has_colour(one) && has_colour(two));
    EXPECT_FALSE(has_colour(both)) << "one of two is there";
    controllers.receiveSolver(white.key, solve(white.emitters));
    EXPECT_TRUE(has_colour(both));
    // Both has channels in elements 1 and 2 but none in 0, so its first element is 1.
    EXPECT_EQ(controllers_first_element(controllers.controllersFor(*both)), 1);
    EXPECT_EQ(requests.list.size(), 2u);
}

// White fixtures need no solver, so no arriving solver can add to the count of signals.
TEST(HeadControllers, ChangesAreFollowedAndGathered)
{
    EmptyPatch patch;
    Personality *edited = white_fixture("Edited"), *other = white_fixture("Other");
    HeadControllers controllers;
    int changed = 0;
    QObject::connect(&controllers, &HeadControllers::controllersChanged, [&] { ++changed; });
    controllers.updateAll();
    // updateController doesn't signal at once. Ten calls leave the count at 0, and the event loop
    // then brings a single signal for them all.
    for (int i = 0; i < 10; ++i)
        controllers.updateController(other);
    EXPECT_EQ(changed, 0);
    wait_until([&] { return changed > 0; });
    EXPECT_EQ(changed, 1);
    controllers.updateAll();
    EXPECT_EQ(changed, 1) << "nothing has changed";

    // Entries are compared by identity: the edited personality must get a new one, while the other
    // keeps the very entry it had.
    const auto old = controllers.sharedEntryFor(*edited), kept = controllers.sharedEntryFor(*other);
    // The raised count is all that marks the personality as changed. No event loop runs before the
    // next checks, so updateAll must signal before it returns.
    ++edited->change_count;
    engine_refresh_flags = 0;
    controllers.updateAll();
    EXPECT_EQ(changed, 2);
    EXPECT_EQ(engine_refresh_flags, REFRESH_ITEMS);
    EXPECT_NE(controllers.sharedEntryFor(*edited), old);
    EXPECT_EQ(controllers.sharedEntryFor(*other), kept);

    // An unloaded personality loses its entry at the next updateAll, and that counts as a change
    // too.
    ASSERT_TRUE(pers_unload_one(edited, false, true));
    controllers.updateAll();
    EXPECT_EQ(changed, 3);
    EXPECT_EQ(controllers.controllers.size(), 1u);
}

TEST(ControllersEntry, CountsElements)
{
    // Elements are numbered from 0, so a highest of 3 makes 4. element_count matters only with the
    // repeat or after option: 6 is ignored in the first row, but gives 6 + 1 = 7 in the fourth,
    // and 2 gives 3 in the last. Without the dup option, elements are still counted, but the log
    // gets a message.
    const struct {
        uint32_t options;
        uint16_t highest, repeated;
        uint32_t count;
        bool reported;
    } cases[] = {
        {0, 0, 6, 1, false},
        {HEAD_OPTIONS_DUP, 3, 0, 4, false},
        {0, 3, 0, 4, true},
        {HEAD_OPTIONS_REPEAT | HEAD_OPTIONS_DUP, 3, 6, 7, false},
        {HEAD_OPTIONS_AFTER, 0, 2, 3, false},
    };
    for (const auto &c : cases) {
        // Has to exist before the entry, whose constructor writes the message.
        LogCapture log;
        Fixture fixture;
        fixture.channel("Shutter", ATTRIB_SHUT).channel("Shutter", ATTRIB_SHUT, CHAN_LTP, c.highest);
        fixture->options = c.options;
        fixture->element_count = c.repeated;
        const ControllersEntry entry(*fixture);
        EXPECT_EQ(entry.elementCount, c.count);
        EXPECT_EQ(entry.elementIntensities.size(), c.count);
        EXPECT_EQ(log.lines().join('|'),
                  c.reported ? "Personality Error in Acme_Spot: Head has elements but Dup Option is not set."
                             : "");
    }
}

// Counts how often a colour is worked out.
class CountingController : public ColourController
{
public:
    explicit CountingController(const Personality &personality) : ColourController(personality, 0) {}
    XyYColour colourFromLevels(const LevelReader &, int) const override { return {}; }
    // The level written is the number of the calculation, so the level found on a channel tells
    // which calculation it came from.
    void levelsFromColour(const XyYColour &, const LevelWriter &write, int base, float) const override
    {
        write(base + 1, uint8_t(++count), LEVEL_SINGLE);
    }
    bool isAccurate() const override { return false; }
    int kind() const override { return COLOUR_SETUP_XY; }
    std::unique_ptr<ColourController> clone() const override { return nullptr; }

    mutable int count = 0;
};

TEST(ControllersEntry, ABulkWriteWorksOutEachColourOnce)
{
    Fixture fixture;
    ControllersEntry entry;
    entry.colourControllers = {std::make_shared<CountingController>(*fixture)};
    ColourWriteCache cache;
    Levels levels;
    // Returns the level at base + 1, which is where CountingController puts its number.
    const auto write = [&](int base, XyYColour colour, float mix) {
        EXPECT_TRUE(controllers_element_write_colour(entry, 0, colour, levels, base, cache, mix));
        return int(levels.value[size_t(base) + 1]);
    };
    // Twenty heads at different bases get the level 1, so the cached levels are kept relative to
    // the base.
    for (int base = 0; base < 40; base += 2)
        EXPECT_EQ(write(base, {0.3f, 0.3f, 1}, 0.5f), 1);
    EXPECT_EQ(write(0, {0.3004f, 0.3004f, 1}, 0.5f), 1) << "nearly the same";
    // The mix is part of what has to match: the same colour at 0.6 is worked out anew.
    EXPECT_EQ(write(0, {0.3f, 0.3f, 1}, 0.6f), 2);
    EXPECT_EQ(write(0, {0.3f, 0.31f, 1}, 0.5f), 3);
    // NaN equals nothing, itself included, so it must count as a new colour and not match the one
    // in the cache.
    EXPECT_EQ(write(0, {NAN, 0.31f, 1}, 0.5f), 4);
}
