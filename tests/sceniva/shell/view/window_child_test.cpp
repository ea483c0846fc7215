/*
 * Checks how a WindowChild asks to become active, when it has a border, and that the tool icons
 * exist in three sizes. Signals are gathered in a list, so that their number and order can be
 * compared.
 */
#include <gtest/gtest.h>

#include "sceniva/shell/view/window_child.h"

#include <QAction>
#include <QApplication>
#include <QLayout>
#include <QMouseEvent>
#include <memory>

using namespace Vis;

static void click(QWidget &widget)
{
    // sendEvent() delivers at once and doesn't take the event over, so it can live on the stack.
    QMouseEvent press(QEvent::MouseButtonPress, QPointF(1, 1), Qt::LeftButton, Qt::LeftButton,
                      Qt::NoModifier);
    QApplication::sendEvent(&widget, &press);
}

TEST(WindowChild, AsksToBecomeActiveAndSaysWhenItGoes)
{
    auto pane = std::make_unique<WindowChild>();
    std::vector<WindowChild *> asked;
    QObject::connect(pane.get(), &WindowChild::requestMakeActive,
                     [&](WindowChild *w) { asked.push_back(w); });

    auto *toolbar = pane->findChild<QToolBar *>();
    toolbar->addAction(pane->addHideToolbarAction());
    click(*toolbar);
    pane->addHideToolbarAction()->trigger();
    // One request comes from the click on the toolbar, the other from the action that hides it.
    EXPECT_EQ(asked, std::vector<WindowChild *>(2, pane.get()));
    EXPECT_TRUE(toolbar->isHidden());

    pane->setActive(true);
    EXPECT_EQ(pane->foregroundRole(), QPalette::Highlight);
    // Destroyed while the list still lives, because the pane's end emits the signal once more,
    // with null.
    pane.reset();
    ASSERT_EQ(asked.size(), 3u);
    EXPECT_EQ(asked.back(), nullptr);
}

TEST(WindowChild, HasABorderOnlyBesideOthers)
{
    WindowChild pane;
    EXPECT_EQ(pane.frameShape(), QFrame::Box);
    pane.setOnlyWindow();
    EXPECT_EQ(pane.frameShape(), QFrame::NoFrame);
    EXPECT_EQ(pane.layout()->contentsMargins(), QMargins());
}

TEST(ToolIcon, IsThereInAllSizes)
{
    for (const char *name :
         {"HideToolbar", "MoveCamera", "SelectFixtures", "SelectElements", "ResetView", "WholePlot",
          "ProjPers", "ProjTop", "ProjFront", "ProjSide", "ProjFree", "deselect"}) {
        const QIcon icon = makeToolIcon(name);
        // An icon is never enlarged by actualSize(), so a picture that is too small shows up as a
        // smaller size.
        for (const int size : {32, 64, 128})
            EXPECT_EQ(icon.actualSize({size, size}), QSize(size, size)) << name;
    }
}
