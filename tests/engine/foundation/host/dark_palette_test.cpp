/*
 * Replaces the application palette twice, as a desktop would, and expects the dark one back after
 * event processing, in an existing window too.
 */
#include "engine/foundation/host/dark_palette.h"

#include <QApplication>
#include <QWidget>
#include <gtest/gtest.h>

TEST(DarkPalette, StaysWhenTheDesktopSetsItsOwn)
{
    keep_palette(darkPalette());
    QWidget window;
    for (const QColor scheme : {Qt::white, Qt::blue}) {
        QApplication::setPalette(QPalette(scheme));
        QCoreApplication::processEvents();
        EXPECT_EQ(QApplication::palette(), darkPalette());
        EXPECT_EQ(window.palette().window(), darkPalette().window());
    }
}
