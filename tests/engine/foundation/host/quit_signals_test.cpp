/*
 * Raises signals in its own process and expects them to end an open dialog and then the program's
 * loop.
 */
#include "engine/foundation/host/quit_signals.h"

#include <QApplication>
#include <QDialog>
#include <QTimer>
#include <csignal>
#include <gtest/gtest.h>

TEST(QuitSignals, EndAnOpenDialogAndTheProgram)
{
    quit_on_signals(QApplication::quit);
    QTimer::singleShot(0, [] {
        QTimer::singleShot(0, [] { raise(SIGINT); });
        EXPECT_EQ(QDialog().exec(), QDialog::Rejected);
    });
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST(QuitSignals, AreNotLostDuringTheStart)
{
    quit_on_signals(QApplication::quit);
    // No event loop runs yet, and still both below must end.
    raise(SIGTERM);
    QDialog().exec();
    EXPECT_EQ(QApplication::exec(), 0);
}
