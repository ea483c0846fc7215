/*
 * Drives a Widget through its toolbar actions, its menus and the shared settings, and checks that
 * these stay in step whichever of them is changed. Each test makes its DataDirectory before it
 * asks vis_settings() for the settings, so that what the engine keeps goes to a temporary folder.
 * The widgets are never shown: actions are triggered directly, and two helpers find actions and
 * labels by their text.
 */
#include <gtest/gtest.h>

#include "sceniva/scene/engine/settings.h"
#include "sceniva/shell/view/widget.h"
#include "tests/support/data_directory.h"

#include <QAction>
#include <QComboBox>
#include <QLabel>

using namespace Vis;

// The tooltip is the key, so a reworded tip has to be changed in the tests too. The result is null
// when no action has it.
static QAction *tool(const Widget &widget, const QString &tip)
{
    for (QAction *action : widget.findChild<QToolBar *>()->actions())
        if (action->toolTip() == tip)
            return action;
    return nullptr;
}

TEST(Widget, ItsToolsAndItsViewAgree)
{
    DataDirectory directory;
    const auto settings = vis_settings();
    Widget widget(0, settings, true, true);
    tool(widget, "Switch to top view")->trigger();
    EXPECT_EQ(widget.view()->projection(), PROJECTION_TOP);
    EXPECT_EQ(settings->projection(), PROJECTION_TOP);
    // Now the other way round: the settings change and the button has to follow.
    settings->setProjection(PROJECTION_SIDE);
    EXPECT_TRUE(tool(widget, "Switch to side view")->isChecked());
    // While DMX steers the camera the user can't choose a side, so the button is disabled.
    settings->setProjection(PROJECTION_DMX_PERSPECTIVE);
    EXPECT_FALSE(tool(widget, "Switch to side view")->isEnabled());

    tool(widget, "Select individual elements of fixtures")->trigger();
    EXPECT_EQ(widget.view()->selectMode(), SelectMode::Elements);
    widget.view()->setSelectMode(SelectMode::Fixtures);
    EXPECT_TRUE(tool(widget, "Select whole fixtures and their elements")->isChecked());
}

static QLabel *label(const Widget &widget, const QString &text)
{
    for (QLabel *label : widget.findChildren<QLabel *>())
        if (label->text() == text)
            return label;
    return nullptr;
}

TEST(Widget, ShowsTheSourceThatAllViewsFollow)
{
    DataDirectory directory;
    const auto settings = vis_settings();
    Widget widget(0, settings, true, true);
    ASSERT_EQ(widget.menus.size(), 2u);
    auto *box = widget.findChild<QComboBox *>();
    EXPECT_FALSE(box->isEnabled()); // there is no console
    settings->setSource(SOURCE_NEXT_GO);
    EXPECT_EQ(box->currentText(), "Next GO");
    // The source constant serves as an index, so the menu's entries must stand in the order of the
    // constants.
    EXPECT_TRUE(widget.menus[1]->actions()[SOURCE_NEXT_GO]->isChecked());
    settings->setIsBrisko(true);
    EXPECT_EQ(widget.menus.size(), 1u);
}

// Also beside the view whose camera the settings keep.
TEST(Widget, ResetsTheViewThatItBelongsTo)
{
    DataDirectory directory;
    const auto settings = vis_settings();
    Widget main(0, settings, true, true), second(0, settings, false, true);
    const std::pair<Widget *, Widget *> turns[] = {{&second, &main}, {&main, &second}};
    for (const auto &[reset, other] : turns) {
        for (const Widget *widget : {reset, other})
            widget->view()->setProjection(PROJECTION_TOP);
        // Set anew in each turn, because the reset of the turn before has put the source back to
        // SOURCE_OUTPUT.
        settings->setSource(SOURCE_NEXT_GO);
        EXPECT_TRUE(label(second, "Next GO"));
        for (QAction *action : reset->menus[0]->actions())
            if (action->toolTip() == "Reset view, brightness and source.")
                action->trigger();
        EXPECT_EQ(reset->view()->projection(), PROJECTION_PERSPECTIVE);
        // The projection belongs to one view and stays in the other, while the source is shared
        // and goes back for both.
        EXPECT_EQ(other->view()->projection(), PROJECTION_TOP);
        EXPECT_EQ(settings->source(), SOURCE_OUTPUT);
    }
}

TEST(Widget, NamesItsOutputInTheBarThatIsShown)
{
    DataDirectory directory;
    Widget widget(1, vis_settings(), false, false);
    auto *toolbar = widget.findChild<QToolBar *>();
    EXPECT_EQ(widget.menus.size(), 1u);
    widget.setOutputName("Console 2");
    EXPECT_TRUE(toolbar->isAncestorOf(label(widget, "Pers")));
    widget.hideToolbar();
    // isHidden() tells of an explicit hide, so it works although the widget itself was never
    // shown.
    EXPECT_TRUE(toolbar->isHidden());
    // The label moves to another parent while the toolbar is hidden, and back into the bar
    // afterwards.
    EXPECT_FALSE(toolbar->isAncestorOf(label(widget, "Pers")));
    EXPECT_FALSE(label(widget, "Pers")->parentWidget()->isHidden());
    widget.showToolbar();
    EXPECT_TRUE(toolbar->isAncestorOf(label(widget, "Pers")));
    EXPECT_TRUE(label(widget, " Console 2 "));
}
