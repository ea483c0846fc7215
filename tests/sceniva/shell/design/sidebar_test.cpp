// The sidebar without a console. Spots 101 to 103 hang on a truss.
#include <QToolTip>

#include "engine/display/units.h"
#include "engine/show/settings/options.h"
#include "sceniva/scene/room/item_specs.h"
#include "sceniva/shell/design/add_object_dialog.h"
#include "tests/sceniva/shell/design/design_test.h"
#include "tests/support/media_files.h"
#include "tests/support/sample_show.h"

// The sample show is a base class, so it is loaded before the members below look up the truss and
// the spots in it.
class DesignSidebarTest : public testing::Test, SampleShow, protected DesignHands
{
protected:
    DesignSidebarTest()
    {
        // Frees whatever hung in the sample show, so that the three spots are the only items on
        // the truss. At 12 m they hang 4 m apart, at -4, 0 and 4.
        for (StageItem *item = stage_items; item; item = item->next)
            item->parent_id = 0;
        truss.length = 12;
        vis_fit_heads(spots, truss.id, 0);
        // The items were changed directly, so the flag has to tell the room and the sidebar to
        // read them again at the next tick.
        engine_refresh_flags |= REFRESH_ITEMS;
        tick();
    }

    SelectedItems inTree()
    {
        return ItemsTreeModel::idsOf(control<QTreeView>().selectionModel()->selection());
    }

    // Refers to the item itself and dangles once the truss is removed; a test that removes it must
    // copy the id first.
    StageItem &truss = *stage_items;
    const SelectedItems spots = {head(101).id, head(102).id, head(103).id};
};

// Selections made in the tree and in the plot have to end up the same. The order of choice must
// also survive a rebuild that adds an item.
TEST_F(DesignSidebarTest, TreeAndPlotShareASelectionThatOutlastsARebuild)
{
    choose({spots[2], spots[0]});
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_add_object(ITEM_DRAPE, 0, {});
    tick();
    EXPECT_THAT(pane.selectedObjects(), ElementsAre(spots[2], spots[0]));
    EXPECT_EQ(inTree(), pane.selectedObjects());
    EXPECT_EQ(pane.scene()->selectedSymbols().size(), 2u);
    // Both heads hang on the truss, so Relative is preset; heads alone cannot be removed here.
    EXPECT_TRUE(button("Relative").isChecked() && !button("Remove").isEnabled());
    EXPECT_EQ(shown("positionX"), "-4.0 > 4.0");

    // Selecting in the plot adds to what is there, so after the next step the third spot and the
    // truss remain.
    pane.scene()->selectItem(truss.id);
    pane.scene()->deselectItem(spots[0]);
    deliver();
    EXPECT_THAT(inTree(), ElementsAre(spots[2], truss.id));
    pane.scene()->setSelectMode(Plot::SELECT_HEADS, false);
    deliver();
    EXPECT_EQ(control<QLabel>("countLabel").text(), "No selection");
    EXPECT_EQ(shown("positionX") + shown("rotationX"), "");
}

// -180 and 180 are one direction, so the field must show a single angle and not a range from one
// to the other.
TEST_F(DesignSidebarTest, HalfATurnIsTheSameEitherWay)
{
    head(101).yaw = -180;
    head(102).yaw = 180;
    choose({spots[0], spots[1]});
    const std::string turn = shown("rotationY");
    EXPECT_TRUE(turn == "180.0" || turn == "-180.0") << turn;
}

TEST_F(DesignSidebarTest, ItemsWithoutASymbolCanBeSelectedAndRemoved)
{
    useDialog("Add", [](QDialog &dialog) { pick(*dialog.findChild<QComboBox *>("typeBox"), "Cal Markers"); });
    tick();
    const uint32_t markers = item_last()->id;
    EXPECT_EQ(shown("nameEdit"), "Cal Markers 1");
    // The markers cannot be seen in the plot, so a selection made there must replace them and not
    // leave them selected unnoticed.
    pane.scene()->selectItem(truss.id);
    deliver();
    EXPECT_THAT(inTree(), ElementsAre(truss.id));
    choose({markers, spots[0]});
    // The selection holds two items but the dialog lists one: the head is left out, and it is
    // still selected afterwards.
    useDialog("Remove", [](QDialog &dialog) { EXPECT_EQ(dialog.findChild<QListWidget *>()->count(), 1); });
    tick();
    EXPECT_FALSE(item_find(markers));
    EXPECT_THAT(pane.selectedObjects(), ElementsAre(spots[0]));
}

TEST_F(DesignSidebarTest, TellsThatNothingIsSavedWithoutAConsole)
{
    const QString loss = "Without a console nothing is saved: this is gone when Sceniva ends.";
    // Qt hides a tooltip when a window is activated, and this sends that event by hand. The result
    // is true if no tooltip is left.
    const auto taken_away = [] {
        QEvent activation(QEvent::WindowActivate);
        QCoreApplication::sendEvent(qApp, &activation);
        return !QToolTip::isVisible();
    };
    useDialog("Add", [](QDialog &) {});
    EXPECT_EQ(QToolTip::text(), loss);
    ASSERT_TRUE(taken_away()) << "by the dialog that closes";
    // Closing the dialog activates a window and so hides the first notice; it has to come back by
    // itself within two seconds.
    EXPECT_TRUE(waitFor([&] { return QToolTip::text() == loss; }, 2000));
    ASSERT_TRUE(taken_away());
    choose({truss.id});
    enter("nameEdit", "Front");
    EXPECT_EQ(QToolTip::text(), loss);
}

TEST_F(DesignSidebarTest, RemovingTheFirstItemLeavesItsHeads)
{
    // Copied now, because truss no longer refers to a living item after the removal.
    const uint32_t id = truss.id;
    choose({id});
    useDialog("Remove", [](QDialog &) {});
    tick();
    EXPECT_FALSE(room->findItem(id) || model().findRow(id));
    EXPECT_EQ(head(101).parent_id, 0);
    EXPECT_TRUE(model().findRow(spots[0])->name.startsWith("101: "));
}

// A dialog that lists items of the old show must not stay open over a new one. The show is
// replaced from inside the dialog's event loop, by way of a queued call.
TEST_F(DesignSidebarTest, AnotherShowClosesTheDialogsThatHoldItems)
{
    for (const char *opener : {"Remove", "Attach"}) {
        choose({truss.id});
        const auto loadShow = [&] {
            QDialog &dialog = control<QDialog>();
            engine_refresh_flags |= REFRESH_SHOW;
            vis_poll_rooms();
            EXPECT_FALSE(dialog.isVisible()) << opener;
            // Ends the dialog's loop even if the expectation failed; otherwise click() would never
            // return and the test would hang.
            dialog.reject();
        };
        QMetaObject::invokeMethod(&pane, loadShow, Qt::QueuedConnection);
        button(opener).click();
    }
}

TEST_F(DesignSidebarTest, ObjectsWithEmptySizeFieldsCanBeSeen)
{
    useDialog("Add", [](QDialog &dialog) { dialog.findChild<QLineEdit *>("lengthLineEdit")->clear(); });
    // An empty length falls back to 12, so the new object does not end up with no extent.
    EXPECT_EQ(item_last()->length, 12);
    useDialog("Add", [](QDialog &dialog) {
        pick(*dialog.findChild<QComboBox *>("typeBox"), "Form");
        pick(*dialog.findChild<QComboBox *>("subtypeBox"), "Sheet");
    });
    // Even the flat sheet gets a thickness of a millimetre.
    EXPECT_EQ(object_spec_of(*item_last())->size, QVector3D(1, 1, 0.001f));
}

// Attaching the truss to itself or to something that hangs on it would close a ring, so neither
// may be in the list.
TEST_F(DesignSidebarTest, NothingIsOfferedToHangOnItself)
{
    item_find(item_add_object(ITEM_PIPE, ITEM_CODE_PIPE, "Below"))->parent_id = int32_t(truss.id);
    tick();
    choose({truss.id});
    useDialog("Attach", [this](QDialog &dialog) {
        for (const char *name : {"Below", static_cast<const char *>(truss.name)})
            EXPECT_TRUE(dialog.findChild<QListWidget *>()->findItems(name, Qt::MatchExactly).isEmpty());
    });
    choose(spots);
    const QVector3D before = where(head(101));
    attachTo("Unattached");
    tick();
    EXPECT_EQ(control<QLabel>("attachedLabel").text(), "Not attached");
    EXPECT_EQ(where(head(101)), before);
    // Only the pipe is left on the truss. The spots have no parent any more, so the fields switch
    // to Absolute.
    EXPECT_TRUE(room->attachedItemIds(truss.id).size() == 1 && button("Absolute").isChecked());
}

TEST_F(DesignSidebarTest, NamesAreCutBetweenCharactersAndNothingMoves)
{
    choose({truss.id});
    enter("nameEdit", "Bühnenträgerö\n");
    // The typed name takes 16 bytes in UTF-8, as each umlaut needs two. The last letter is dropped
    // whole, leaving 14 bytes, instead of being split into a half character.
    EXPECT_STREQ(truss.name, "Bühnenträger");
    EXPECT_EQ(shown("nameEdit"), "Bühnenträger");
    const std::string before = shown("positionY");
    enter("positionY", "77\n");
    // The typed position is not taken, and the field returns to the old one.
    EXPECT_EQ(shown("positionY"), before);
}

TEST_F(DesignSidebarTest, SizesAreCheckedAndMayBeFeet)
{
    show_units = UNITS_IMPERIAL;
    AddObjectDialog dialog;
    QLineEdit &length = *dialog.findChild<QLineEdit *>("lengthLineEdit");
    // 12 m divided by 0.3048 is 39.3701 feet.
    EXPECT_EQ(length.text(), "39.3701");
    for (const QString text : {"-1", "4000", "1e300", "10,5"}) {
        // Only the last text is a valid length; a negative, an oversized and an absurdly large
        // number must each disable OK.
        length.clear();
        type(length, text);
        EXPECT_EQ(okButton(dialog).isEnabled(), text == "10,5") << qPrintable(text);
    }
    okButton(dialog).click();
    // 10.5 feet times 0.3048 is 3.2004 m: items are stored in metres whatever the display unit.
    EXPECT_FLOAT_EQ(item_last()->length, 3.2004f);
    // A size that is not a number is refused, with 0 in place of an id.
    EXPECT_EQ(vis_add_object(ITEM_FORM, ITEM_CODE_CUBE, {1, NAN, 1}), 0u);

    pick(*dialog.findChild<QComboBox *>("typeBox"), "People");
    type(*dialog.findChild<QLineEdit *>("heightLineEdit"), "6");
    // With a height alone the other sizes follow from it. Once a width is typed too, the length
    // can no longer be derived and has to be entered.
    EXPECT_EQ(length.placeholderText(), "Proportional to height");
    type(*dialog.findChild<QLineEdit *>("widthLineEdit"), "2");
    EXPECT_EQ(length.placeholderText(), "Invalid (enter number here!)");
}
