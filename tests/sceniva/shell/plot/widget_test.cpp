/*
 * Runs the plot pane inside a real window on a sample show and checks its toolbar, sliders, view
 * and selection. Tests trigger actions by their label or change the scene directly, then look at
 * the other side. Changes to the show itself reach the plot through vis_poll_rooms(), usually
 * after a refresh flag is set, and changes to the selection through the event loop, so a test has
 * to run one or the other before it checks.
 */
#include <gmock/gmock.h>

#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/show/programmer/selection.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/view/widget.h"
#include "sceniva/shell/window/vis_window.h"
#include "sceniva/shell/window/vis_window_private.h"
#include "tests/support/sample_show.h"
#include "tests/support/sceniva/plot_mouse.h"

#include <QApplication>
#include <QComboBox>
#include <QSlider>
#include <QToolBar>

namespace Plot
{

class PlotWidgetTest : public testing::Test
{
protected:
    PlotWidgetTest()
    {
        vis_set_dmx_buffer(dmx.data());
        sel_clear_all();
        vis_poll_rooms();
    }

    Widget &plot() { return *window.findChild<Vis::VisWindowPrivate *>()->plot(); }
    Scene &scene() { return *plot().scene(); }

    QAction &action(const char *text)
    {
        const QList<QAction *> all = plot().findChildren<QAction *>();
        // Strips the mark for the shortcut key from a copy of the label, so tests can use the
        // plain words. The label has to exist, as the result is dereferenced unchecked.
        return **std::ranges::find_if(all, [text](QAction *one) { return one->text().remove('&') == text; });
    }

    // Members are built in this order: the show has to be loaded before channel_count gives the
    // buffer its size and before the room and window are made.
    const SampleShow show;
    std::vector<uint8_t> dmx = std::vector<uint8_t>(size_t(channel_count));
    const std::shared_ptr<Vis::Room> room = vis_room(0);
    VisWindow window{false, MODE_PLOT, nullptr};
};

TEST_F(PlotWidgetTest, ButtonsShowTheModeAndLeaveOnlyFocusModes)
{
    EXPECT_FALSE(action("Focus Hold").isEnabled());
    action("View Elements").trigger();
    // A second press must not switch the mode off: View Elements stays checked, unlike Focus Line
    // below, where it leaves the mode.
    action("View Elements").trigger();
    EXPECT_TRUE(action("View Elements").isChecked() && !action("View Heads").isChecked());
    sel_add_head_number(101);
    vis_poll_rooms();
    action("Focus Hold").trigger();
    action("Focus Line").trigger();
    EXPECT_TRUE(action("Focus Line").isChecked() && !action("Focus Hold").isChecked());
    action("Focus Line").trigger();
    // Leaving the focus modes returns to the view mode that was active before them, not to a fixed
    // one.
    EXPECT_EQ(scene().selectMode(), SELECT_ELEMENTS);

    vis_settings()->setIsBrisko(true);
    // This setting takes the elements mode away while it is in use, so the scene has to fall back
    // to heads.
    EXPECT_EQ(scene().selectMode(), SELECT_HEADS);
    EXPECT_FALSE(action("View Elements").isVisible() || action("Focus Line").isVisible());
}

TEST_F(PlotWidgetTest, FitsASmallWindow)
{
    const QToolBar &tools = *plot().findChild<QToolBar *>();
    window.resize(tools.sizeHint().width() + 50, 700);
    window.show();
    EXPECT_EQ(tools.toolButtonStyle(), Qt::ToolButtonTextUnderIcon);
    // The hint is read again while the labels are still shown, so this is 50 less than the
    // labelled buttons need.
    window.resize(tools.sizeHint().width() - 50, 700);
    EXPECT_EQ(tools.toolButtonStyle(), Qt::ToolButtonIconOnly);
    action("Design Mode").trigger();
    EXPECT_LT(plot().minimumSizeHint().height(), 300); // a 3D view has to go above it
}

// The sliders hold whole numbers, the scale in tenths: 2.37 becomes 23 and 12.7 degrees become 12.
// Following a value must not write the rounded one back to the view.
TEST_F(PlotWidgetTest, SlidersDontRoundWhatTheyFollow)
{
    const QList<QSlider *> sliders = plot().findChildren<QSlider *>();
    plot().view()->readBaseScaleFactor();
    scene().setPlotRotation(12.7f);
    plot().view()->setScaleFactor(2.37f);
    EXPECT_EQ(sliders[0]->value(), 23);
    EXPECT_EQ(sliders[1]->value(), 12);
    EXPECT_EQ(plot().view()->scaleFactor(), 2.37f);
    EXPECT_EQ(scene().projection().rotation(), 12.7f);

    action("Front View").trigger();
    scene().setFilter(FILTER_ATTACH_OBJECT);
    sliders[1]->setValue(30);
    action("Reset View").trigger();
    // The title shows that the reset also cleared the filter and the front view; slider value 10
    // is a scale of 1.
    EXPECT_EQ(scene().title(), "All Plan");
    EXPECT_EQ(sliders[0]->value(), 10);
    EXPECT_EQ(sliders[1]->value(), 0);
    EXPECT_FALSE(action("Reset Rotation").isEnabled());
}

TEST_F(PlotWidgetTest, KeepsItsChoicesOverRebuildsAndWindowModes)
{
    const uint32_t pipe = item_add_object(ITEM_PIPE, ITEM_CODE_PIPE, "Pipe");
    // Lets the room learn of the new pipe before it is picked by name in the toolbar.
    vis_poll_rooms();
    scene().setFilter(FILTER_ATTACH_OBJECT);
    plot().findChild<QToolBar *>()->findChildren<QComboBox *>().last()->setCurrentText("Pipe");
    scene().setDisplayMode(DISPLAY_GELS);
    action("Side View").trigger();
    action("Design Mode").trigger();
    plot().view()->setScaleFactor(1.4f);
    // A rebuild of the items and then a change of window mode, the two events that the choices
    // have to survive.
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    window.setMode(MODE_3D_PLOT);
    plot().view()->readBaseScaleFactor();

    EXPECT_EQ(scene().attachObject(), pipe);
    EXPECT_EQ(scene().elevation(), ELEVATION_SIDE);
    // Design mode is the exception: it is not carried over, and the plot is back to selecting
    // heads.
    EXPECT_EQ(scene().selectMode(), SELECT_HEADS);
    EXPECT_EQ(plot().view()->scaleFactor(), 1.4f);
    QStringList choices;
    for (const QComboBox *combo : plot().findChild<QToolBar *>()->findChildren<QComboBox *>())
        choices += combo->currentText();
    EXPECT_EQ(choices.join(", ").toStdString(), "Gels, Attach Object, Pipe");
}

TEST_F(PlotWidgetTest, AClickMakesItTheActivePaneAgain)
{
    window.setMode(MODE_3D_PLOT);
    PlotMouse mouse(*plot().view());
    // In the second round the plot may still have the keyboard focus from the first click, so
    // gaining focus cannot be what makes it active.
    for (int i = 0; i < 2; ++i) {
        window.findChild<Vis::Widget *>()->findChild<QToolBar *>()->actions().first()->trigger();
        EXPECT_FALSE(plot().isActive());
        mouse.click({0, 0}); // the focus may never have left the plot
        EXPECT_TRUE(plot().isActive());
    }
}

TEST_F(PlotWidgetTest, FitsWhatWasMovedSince)
{
    // The part of the scene that can be seen, as an upright rectangle even if the view is rotated.
    const auto shown = [this] {
        const QGraphicsView &view = *plot().view();
        return view.mapToScene(view.viewport()->rect()).boundingRect();
    };
    window.resize(1200, 800);
    window.show();
    // Gives the window its real size first, as the visible area depends on it.
    QApplication::processEvents();
    item_set_transform(stage_items, 60, 0, 0, 0, 0, 0);
    engine_refresh_flags |= REFRESH_MOVED;
    vis_poll_rooms();
    // The move alone must not shift the view; only the action below fits it to the item's new
    // place.
    EXPECT_FALSE(shown().contains(60, 0));
    action("Fit To Whole Plot").trigger();
    EXPECT_TRUE(shown().contains(60, 0));
}

TEST_F(PlotWidgetTest, ListsItemsInTheOrderOfTheirSelection)
{
    action("Design Mode").trigger();
    scene().selectItem(7);
    QApplication::processEvents();
    scene().selectItem(9);
    scene().selectItem(3);
    QApplication::processEvents();
    // 9 and 3 were selected without events in between, so they arrive together and come out as 3,
    // 9; 7 was reported earlier and stays first.
    EXPECT_THAT(plot().selectedObjects(), testing::ElementsAre(7, 3, 9));
    scene().deselectItem(7);
    QApplication::processEvents();
    action("Front View").trigger();
    QApplication::processEvents();
    EXPECT_EQ(scene().selectedItems().size(), 2);
    // Changing the view keeps both items selected and in the same order.
    EXPECT_THAT(plot().selectedObjects(), testing::ElementsAre(3, 9));
}

} // namespace Plot
