// The design tools with the test console and its demo show.
#include <QMessageBox>
#include <QToolTip>

#include "engine/comms/comms.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/show/palettes/palettes.h"
#include "tests/sceniva/shell/design/design_test.h"
#include "tests/support/sceniva/linked_console.h"
#include "tests/support/show_dump.h"

// Edits made through the sidebar are compared with what a linked test console holds, by matching
// its text dumps against those of the show in this process. DesignHands supplies the clicking and
// typing, LinkedConsole the console. Between an edit and its check a test calls answers() or
// expectInStep(), so that the console's reply is in before the show is read.
class DesignConsoleTest : public testing::Test, protected LinkedConsole, protected DesignHands
{
protected:
    // Both settle calls have to succeed, and the second is skipped if the first fails; the tick
    // afterwards lets the sidebar catch up. The assertion returns from this helper only, so a
    // failure is recorded but the calling test goes on.
    void answers()
    {
        ASSERT_TRUE(console.settle() && console.settle());
        tick();
    }

    // Settles first, because a dump taken while an edit is still under way would differ without
    // anything being wrong.
    void expectInStep()
    {
        answers();
        EXPECT_EQ(console.run("dump items"), show_dump("items"));
        EXPECT_EQ(console.run("dump heads"), show_dump("heads"));
    }

    // Keeps the order of the numbers, which becomes the order of selection and so decides which
    // head gets which place in a row or range.
    static SelectedItems heads(const std::vector<uint32_t> &numbers)
    {
        SelectedItems ids;
        for (const uint32_t number : numbers)
            ids.push_back(head(number).id);
        return ids;
    }

    // The raw stored value of the head's first record; tests compare it with plain numbers such as
    // 5 or 0x203.
    static uint32_t hangType(uint32_t number) { return item_head_first_record(&head(number))->layout_long; }

    // Lowers the head's pan in all four palettes alike, until the least is 0.
    static void panToEndStop(uint32_t number)
    {
        // Pointers into the palettes' own entries, paired by index: the nth coarse byte belongs to
        // the nth fine one. That needs both kinds to turn up in the same order, and at() throws if
        // a fine byte is missing.
        std::vector<uint8_t *> coarse, fine;
        for (const auto &palette : calibration_palettes) {
            // Dereferenced without a check, so the four calibration palettes must have been
            // recorded before this is called.
            Palette *values = *pal_find_by_name(palette.name, 0, PALETTE_POSITION);
            for (ChannelEntry &entry : std::span(values->entries, values->count)) {
                const HeadRecord &channel = head_table[entry.channel];
                if (channel.head_number == number && channel.attribute == ATTRIB_PAN)
                    (channel.chan_type & CHAN_16LO ? fine : coarse).push_back(&entry.value);
            }
        }
        // Joined to 16 bits so that the subtraction borrows across the bytes: 0x1234 and 0x1300
        // become 0 and 0x00CC, which is coarse 0 and fine 0xCC.
        std::vector<int> pans;
        for (size_t i = 0; i < coarse.size(); ++i)
            pans.push_back(*coarse[i] << 8 | *fine.at(i));
        for (size_t i = 0; i < pans.size(); ++i) {
            // The least value stays the same through the loop, because only the palette bytes are
            // written and never pans.
            const int lowered = pans[i] - std::ranges::min(pans);
            *coarse[i] = uint8_t(lowered >> 8);
            *fine[i] = uint8_t(lowered);
        }
    }

    // What the message box says.
    std::string calibrate()
    {
        QString said;
        useDialog("Calibrate Heads", [&said](QDialog &dialog) {
            const auto &box = static_cast<QMessageBox &>(dialog);
            // Trimming drops the line break that is left over when there is no informative text,
            // so a short message can be compared whole.
            said = (box.text() + "\n" + box.informativeText()).trimmed();
        });
        answers();
        return said.toStdString();
    }
};

// The name is typed in three pieces with console traffic and a tick in between. Neither may put an
// older name back into the field or drop the space at the end of "Mirror ".
TEST_F(DesignConsoleTest, ANewSphereKeepsItsShapeSizeAndTypedName)
{
    useDialog("Add", [](QDialog &dialog) {
        pick(*dialog.findChild<QComboBox *>("typeBox"), "Form");
        pick(*dialog.findChild<QComboBox *>("subtypeBox"), "Sphere");
        for (QLineEdit *side : dialog.findChildren<QLineEdit *>())
            side->setText("3");
    });
    answers();
    enter("nameEdit", "Mir");
    ASSERT_TRUE(console.settle());
    type(control<QLineEdit>("nameEdit"), "ror ");
    tick();
    type(control<QLineEdit>("nameEdit"), "ball\n");
    expectInStep();
    const StageItem &sphere = *item_last();
    EXPECT_STREQ(sphere.name, "Mirror ball");
    EXPECT_EQ(room->findItem(sphere.id)->name, "Mirror ball");
    EXPECT_EQ(sphere.code, ITEM_CODE_SPHERE);
    EXPECT_EQ(QVector3D(sphere.width, sphere.height, sphere.length), QVector3D(3, 3, 3));
}

// After the resync request the tools still open and take input, but nothing may change until
// expectInStep() has let the sync finish.
TEST_F(DesignConsoleTest, NothingIsEditedHereOrThereBeforeTheShowIsSynced)
{
    StageItem &truss = *item_find_by_name("Front truss");
    choose({truss.id, head(401).id});
    comms_request_resync();
    // Taken after the request, so the later comparison covers just the attempted edits.
    const std::string before = show_dump("items");
    // useDialog() asserts that the button is enabled, so these three dialogs really open and are
    // confirmed with OK, yet have no effect.
    useDialog("Remove", [](QDialog &) {});
    useDialog("Attach", [](QDialog &) {});
    useDialog("Add", [](QDialog &) {});
    choose({truss.id});
    enter("nameEdit", "Mirror\n");
    // The refused name is gone from the field, which shows the show's own name again.
    EXPECT_EQ(shown("nameEdit"), "Front truss");
    enter("positionX", "9\n");
    EXPECT_EQ(QToolTip::text(), "Items can be edited when the console's show is synced.");
    EXPECT_EQ(show_dump("items"), before);
    expectInStep();
}

TEST_F(DesignConsoleTest, HeadsAreFittedRehungAndLeftBehindThereToo)
{
    console.run("truss New 12");
    answers();
    // Fitting, rehanging and removing the truss must leave groups and palettes as they are; line
    // by line the dump is compared again further down.
    const std::string programming = show_dump("groups") + show_dump("palettes");
    const std::vector<uint32_t> numbers = {403, 401, 404, 402};
    choose(heads(numbers));
    attachTo("New", "Top boom");
    expectInStep();
    for (size_t i = 0; i < 4; ++i) {
        // Four heads on 12 m get 3 m each, with half a space at both ends: -4.5, -1.5, 1.5 and
        // 4.5, dealt out in the order of selection, so 401 comes second.
        EXPECT_NEAR(head(numbers[i]).x, -4.5 + 3 * double(i), 1e-3);
        EXPECT_EQ(hangType(numbers[i]), 5u);
    }

    choose(heads({401}));
    pick(control<QComboBox>("hangTypeCombo"), "Top rear");
    pick(control<QComboBox>("hangTypeCombo"), "Bottom front"); // before the answer to the first
    // Two choices are under way at once; the later one has to win on both sides, and the reply to
    // the first must not bring "Top rear" back.
    expectInStep();
    EXPECT_EQ(hangType(401), 2u);
    // A new hang type leaves the head at its place along the truss, the -1.5 it got as second of
    // four.
    EXPECT_NEAR(head(401).x, -1.5, 1e-3);
    choose(heads(numbers));
    // 401 now has type 2 while the other three still have 5.
    EXPECT_EQ(control<QComboBox>("hangTypeCombo").currentText(), "multiple hang types");
    EXPECT_EQ(show_dump("groups") + show_dump("palettes"), programming);

    choose({item_find_by_name("New")->id});
    useDialog("Remove", [](QDialog &) {});
    expectInStep();
    // The console no longer knows the truss, while the heads that hung on it are still listed in
    // the tree.
    EXPECT_FALSE(console.tryRun("where New"));
    EXPECT_TRUE(model().findRow(head(401).id));
}

// A hang type means something on a truss but not on a deck. Heads put on the deck stay where they
// are in space, and the type chosen earlier applies again when they are attached to a truss.
TEST_F(DesignConsoleTest, LampsKeepTheirPlacesOnADeckAndTheirHangTypeOnTheNextTruss)
{
    const std::vector<uint32_t> numbers = {401, 402};
    choose(heads(numbers));
    pick(control<QComboBox>("hangTypeCombo"), "Top boom");
    answers();
    const QVector3D before = where(head(401));
    attachTo("Stage");
    expectInStep();
    EXPECT_EQ(where(head(401)), before);

    choose(heads({401, 403})); // one of them hangs on a truss, and has a hang type to choose
    pick(control<QComboBox>("hangTypeCombo"), "Top rear");
    answers();
    // The choice reaches 403 alone; 401 sits on the deck and must not be moved by it.
    EXPECT_EQ(where(head(401)), before);
    EXPECT_EQ(hangType(403), 0x203u);

    console.run("truss New 12");
    answers();
    choose(heads(numbers));
    // The dialog's hang type is deliberately not touched here, unlike in attachTo(), so the 5
    // expected below can only come from what the lamps had before.
    useDialog("Attach", [](QDialog &dialog) {
        auto &list = *dialog.findChild<QListWidget *>();
        list.setCurrentItem(list.findItems("New", Qt::MatchExactly).value(0));
    });
    expectInStep();
    // Two heads on 12 m get 6 m each, so they hang at -3 and 3, and 402 is the second.
    EXPECT_NEAR(head(402).x, 3, 1e-3);
    EXPECT_EQ(hangType(402), 5u);
}

// One orientation can be written with two sets of angles: 100, 0, 0 is the same as 80, 180, 180.
// Typing on past 90 must keep to the first form, or the field would jump back to 80.
TEST_F(DesignConsoleTest, ALampTurnsOnBeyondAQuarterTurnWithEachTypedAngle)
{
    for (const char *frame : {"Absolute", "Relative"}) {
        for (const QVector3D &start : {QVector3D(0, 0, 0), {0, 180, 0}, {0, 0, 180}, {0, 30, -20}}) {
            // Emptying the selection makes the next choice a real change, also in the rounds where
            // 401 was selected already.
            choose({});
            choose(heads({401}));
            button(frame).click();
            deliver();
            for (int axis = 0; axis < 3; ++axis) {
                enter(std::array{"rotationX", "rotationY", "rotationZ"}[size_t(axis)],
                      QString::number(start[axis]) + '\n');
                answers();
            }
            // Steps on both sides of 90, each starting from the result of the one before, so an
            // angle that was rewritten once would spoil those that follow.
            for (const int angle : {20, 80, 100, 110, 120, 170}) {
                enter("rotationX", QString::number(angle) + '\n');
                answers();
                EXPECT_EQ(shown("rotationX"), std::to_string(angle) + ".0")
                    << frame << start.y() << start.z();
            }
        }
    }
    enter("rotationY", "0\n");
    enter("rotationZ", "0\n");
    answers();
}

// The sidebar goes back and forth between two lamps whose angles have a second way of being
// written. What was typed for one must come back when it is chosen again, and must not colour how
// the other is shown.
TEST_F(DesignConsoleTest, AnglesThatWereTypedForOneLampStayThereAndTurnNoOther)
{
    // Types the given angles one after the other, waiting for the console after each, and returns
    // the three fields. With an empty list it only reads them.
    const auto turn = [this](uint32_t number, const std::vector<std::pair<const char *, int>> &typed) {
        choose(heads({number}));
        button("Absolute").click();
        deliver();
        for (const auto &[field, angle] : typed) {
            enter(field, QString::number(angle) + '\n');
            answers();
        }
        return shown("rotationX") + ' ' + shown("rotationY") + ' ' + shown("rotationZ");
    };
    turn(401, {{"rotationX", 0}, {"rotationY", 180}, {"rotationZ", 0}});
    EXPECT_EQ(turn(402, {{"rotationX", 0}, {"rotationY", 0}, {"rotationZ", 180}}), "0.0 0.0 180.0");
    // Only X is typed, so 180 and 0 have to come from what was typed for 401 earlier; the same
    // orientation could also read 150, 0, 180.
    EXPECT_EQ(turn(401, {{"rotationX", 30}}), "30.0 180.0 0.0");
    // After the first of the two entries the lamp is at 0, 180, 180, which could also be written
    // 180, 0, 0. The second entry has to build on the typed form to end at 0, 180, 0.
    EXPECT_EQ(turn(402, {{"rotationY", 180}, {"rotationZ", 0}}), "0.0 180.0 0.0");

    console.run("turn 403 -5 10 180"); // the console's own angles are as plain as 170, 175, 0
    answers();
    // The command takes the Y angle before the X angle, hence 10.0 ahead of -5.0 here.
    EXPECT_EQ(turn(403, {}), "10.0 -5.0 180.0");
}

// A drag is put on the undo stack before each edit. With no edit after it, undo takes the drag
// back; after one of the other edits it must change nothing, rather than reach past that edit to
// the older drag.
TEST_F(DesignConsoleTest, UndoTakesBackTheLastEditOrNothing)
{
    const std::pair<const char *, std::function<void()>> edits[] = {
        {"none", [] {}},
        {"place", [this] { enter("positionY", "7\n"); }},
        {"angle", [this] { enter("rotationX", "20\n"); }},
        {"hang type", [this] { pick(control<QComboBox>("hangTypeCombo"), "Top boom"); }},
        {"attach", [this] { attachTo("Stage"); }},
        {"add", [this] { useDialog("Add", [](QDialog &) {}); }},
        {"remove", [this] { useDialog("Remove", [](QDialog &) {}); }},
    };
    // The order of the table matters: "remove" works on the selection that "add" leaves behind.
    for (const auto &[name, edit] : edits) {
        PlotMoveCommand drag;
        drag.add(head(402));
        drag.delta = {1, 0, 0};
        pane.scene()->pushMove(drag);
        if (std::string(name) != "remove") // of what was added
            choose(heads({401}));
        edit();
        answers();
        const std::string edited = show_dump("items");
        pane.scene()->undo();
        answers();
        // The dump stays equal for every row but "none", the one case in which undo has something
        // to take back.
        EXPECT_EQ(show_dump("items") == edited, std::string(name) != "none") << name;
    }
}

TEST_F(DesignConsoleTest, RangesSpreadInTheOrderOfSelectionAndOnlyWhenEntered)
{
    choose(heads({403, 401, 402}));
    button("Absolute").click();
    // Left unfinished on purpose: the move of another head makes the sidebar update while the
    // field holds half a range.
    enter("positionX", "0 > 2");
    console.run("move 404 1 0 0");
    answers();                                     // which polls
    type(control<QLineEdit>("positionX"), ",5\n"); // as many keypads have it
    answers();
    // The text has become "0 > 2,5", with the comma as decimal point, spread over three heads in
    // the order they were chosen: 0, 1.25, 2.5.
    EXPECT_THAT((std::vector{head(403).x, head(401).x, head(402).x}), ElementsAre(0, 1.25, 2.5));

    QLineEdit &height = control<QLineEdit>("positionY");
    height.selectAll(); // as the Tab key does
    console.run("move 403 0 1 0");
    answers();
    // Replaces the whole text only if the selection in the field outlived the update; otherwise
    // the 7 would be added to the old value.
    type(height, "7\n");
    answers();
    EXPECT_EQ(head(403).y, 7);

    // Puts 401 slightly off the even spread. If leaving the field applied its text, the head would
    // be moved back.
    console.run("move 401 0.03 0 0");
    answers();
    emit control<QLineEdit>("positionX").editingFinished(); // the field is only left
    // 45 digits are more than a float can hold, so this entry must not move anything either.
    enter("positionY", QString(45, '9') + "\n");
    const QVector3D before = where(head(401));
    answers();
    EXPECT_EQ(where(head(401)), before);

    StageItem &truss = *item_find(uint32_t(head(401).parent_id));
    choose({head(401).id, truss.id});
    button("Absolute").click();
    const float drop = truss.y - head(401).y;
    // The head is chosen together with the truss that carries it, so it takes no share of the
    // range. The truss gets the first value, 3, and the head keeps its distance below it.
    enter("positionY", "3~4\n");
    answers();
    EXPECT_NEAR(head(401).y, 3 - drop, 1e-3); // carried, and not moved again
}

// Relative is not pressed: a head that hangs on a truss is expected to open in that mode. The
// truss itself is turned, so values in the room would differ from those typed.
TEST_F(DesignConsoleTest, RelativeValuesAreThoseOnTheTruss)
{
    for (const std::string name : {"Straight", "Curved"}) {
        console.run("truss " + name + (name == "Curved" ? " 8 180" : " 8"));
        console.run("turn " + name + " 90 20");
        console.run("hang " + name + " 401 402");
        answers();
        choose({});
        choose(heads({401}));
        enter("positionX", "3\n");
        answers();
        enter("rotationX", "40\n");
        answers();
        EXPECT_NEAR(item_position_in_parent(&head(401)).x(), 3, 0.2) << name;
        EXPECT_EQ(shown("rotationX"), "40.0") << name;
    }
}

TEST_F(DesignConsoleTest, CalibrationFindsWhereHeadsHang)
{
    constexpr uint32_t scanner = 900;
    const std::vector<uint32_t> numbers = {401, 402, 404, scanner};
    console.run("patch Generic_Scanner_11ch 40-1 900");
    console.run("move 900 1 -2 6");
    answers();
    EXPECT_EQ(calibrate(), "\"Cal Markers\" attach object not found");
    // Added without a size, which leads to the second message.
    StageItem &markers = *item_find(vis_add_object(ITEM_CAL_MARKERS, 0, {}));
    EXPECT_EQ(calibrate(), "\"Cal Markers\" needs a width and a length");
    markers.width = 8;
    markers.length = 4;
    // The turn of 90 lays the width of 8 along z and the length of 4 along x. Around 1, 0, 2 this
    // gives x from -1 to 3 and z from -2 to 6, the corners listed below.
    item_set_transform(&markers, 1, 0, 2, 0, 90, 0);

    // Here they really hang.
    console.run("turn 401 20 -10 5");
    console.run("turn 402 -15 20");
    console.run("select 401 402 404 900");
    answers();
    // In the order of calibration_palettes, since corner i is recorded under name i.
    const QVector3D corners[] = {{3, 0, 6}, {3, 0, -2}, {-1, 0, -2}, {-1, 0, 6}};
    for (int i = 0; i < 4; ++i) {
        // Two of four palettes exist at this point. Calibration must fail for all four heads, name
        // the first missing palette and move nothing.
        if (i == 2) {
            const std::string before = show_dump("items");
            EXPECT_THAT(calibrate(), testing::StartsWith(
                                         "Head calibration, Errors:4\nHead 401 Error: no CalC USL palette"));
            EXPECT_EQ(show_dump("items"), before);
        }
        room->focusSelection(corners[i]);
        answers();
        console.run("palette " + std::to_string(101 + i) + " " + calibration_palettes[i].name);
        answers();
    }
    // Copies, not pointers, because the heads are moved away right after this and calibration has
    // to bring them back.
    std::vector<StageItem> truth;
    for (const uint32_t number : numbers) {
        truth.push_back(head(number));
        console.run("move " + std::to_string(number) + " 0.6 -0.5 0.6");
        console.run("turn " + std::to_string(number) + " -20 10 -15");
    }
    answers();

    EXPECT_EQ(calibrate(), "Head calibration, Successes: 4");
    expectInStep();
    for (const StageItem &real : truth) {
        const StageItem &found = *item_find(real.id);
        EXPECT_LT((where(found) - where(real)).length(), 0.01) << real.head_number;
        EXPECT_LT(QVector3D(found.pitch - real.pitch, found.yaw - real.yaw, found.roll - real.roll).length(),
                  0.1);
    }

    panToEndStop(401); // as if it hung turned about its own axis
    EXPECT_EQ(calibrate(), "Head calibration, Successes: 4");
    // Only the place is compared: the shifted pan stands for a different turn of the head, so its
    // angles need not match.
    EXPECT_LT((where(head(401)) - where(truth[0])).length(), 0.01);
}
