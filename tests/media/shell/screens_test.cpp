/*
 * Checks where windows are put relative to the real screen the tests run on, so expected positions
 * are computed from its geometry, and that a widget can be made to cover it.
 */
#include "media/src/shell/screens.h"

#include <QGuiApplication>
#include <QScreen>
#include <gtest/gtest.h>

TEST(Screens, KeepWindowsInSight)
{
    const QScreen *screen = Screens::selectScreen();
    ASSERT_TRUE(screen);
    const QPoint corner = screen->availableGeometry().topLeft();
    // Only 5 pixels or so of this window reach into the screen, at its bottom right corner.
    const QRect hanging(screen->geometry().bottomRight() - QPoint(5, 5), QSize(300, 200));
    EXPECT_EQ(Screens::placeWindowRect(hanging, true), QRect(corner + QPoint(20, 30), QSize(600, 440)));
    // Its top left corner is still on the screen, so it is left alone; the corners below are on
    // none, so those windows move but keep their size.
    EXPECT_EQ(Screens::fitWindowRect(hanging), hanging);
    for (const QPoint &lost : {QPoint(-1, 0), QPoint(90000, 90000)})
        EXPECT_EQ(Screens::fitWindowRect({lost, hanging.size()}),
                  QRect(corner + QPoint(100, 100), hanging.size()));

    const QRect centred(Screens::centredPosition(screen, hanging), hanging.size());
    EXPECT_EQ(centred.center(), screen->geometry().center());
    EXPECT_EQ(Screens::centredPosition(nullptr, hanging), QPoint());
}

TEST(Screens, AWidgetCoversTheScreenAgain)
{
    QWidget widget;
    Screens screens;
    screens.setWidgetSize(); // nothing to cover it with yet
    screens.widget = &widget;
    screens.setWidgetSize();
    EXPECT_EQ(widget.geometry(), QGuiApplication::primaryScreen()->geometry());
}
