#include <gtest/gtest.h>

#include "sceniva/scene/engine/settings.h"
#include "sceniva/shell/view/widget.h"
#include "tests/support/data_directory.h"

#include <QAction>

using namespace Vis;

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
    Widget widget(0, settings, true);
    tool(widget, "Switch to top view")->trigger();
    EXPECT_EQ(widget.view()->projection(), PROJECTION_TOP);
    EXPECT_EQ(settings->projection(), PROJECTION_TOP);
    settings->setProjection(PROJECTION_SIDE);
    EXPECT_TRUE(tool(widget, "Switch to side view")->isChecked());
    settings->setProjection(PROJECTION_DMX_PERSPECTIVE);
    EXPECT_FALSE(tool(widget, "Switch to side view")->isEnabled());

    tool(widget, "Select individual elements of fixtures")->trigger();
    EXPECT_EQ(widget.view()->selectMode(), SelectMode::Elements);
    widget.view()->setSelectMode(SelectMode::Fixtures);
    EXPECT_TRUE(tool(widget, "Select whole fixtures and their elements")->isChecked());
}
