/*
 * Builds a dialog around content of half and of twice the screen's height, and expects a scroll
 * bar just in the second case, with the button still inside the dialog.
 */
#include "engine/foundation/host/low_screen.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QScrollBar>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

TEST(LowScreen, ADialogScrollsOnlyWhenItIsHigherThanTheScreen)
{
    for (const bool tall : {false, true}) {
        QDialog dialog;
        const int screen = dialog.screen()->availableSize().height(), wanted = tall ? 2 * screen : screen / 2;
        auto *content = new QLabel;
        content->setMinimumSize(300, wanted);
        QScrollArea *area = scroll_where_low(content);
        auto *ok = new QPushButton("OK");
        auto *column = new QVBoxLayout(&dialog);
        column->addWidget(area);
        column->addWidget(ok);
        fit_to_screen(&dialog, {200, 100});
        dialog.show();
        // Showing a window posts events; sizes and the scroll bar are right after these are
        // handled.
        QCoreApplication::processEvents();
        EXPECT_LT(dialog.height(), screen);
        EXPECT_LE(ok->geometry().bottom(), dialog.height());
        EXPECT_EQ(area->verticalScrollBar()->isVisible(), tall);
        // The scroll bar mustn't take its width from the content.
        EXPECT_GE(area->viewport()->width(), 300);
    }
}

} // namespace
