/*
 * Runs the player on a live display and checks its output window, control window and dialogs. Each
 * test calls start(), which makes a new Player over the fixture's data directory, so a second
 * start() within a test reads what the first run stored. The dialogs hold up the call that opens
 * them, so a test first queues a zero timer whose function finds the dialog, works in it and
 * closes it. Moves and changes of state arrive later through the event loop, which is why checks
 * on them poll with waitFor().
 */
#include "media/src/shell/windows/vendrel_window.h"

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QSpinBox>
#include <QThread>
#include <QTimer>
#include <gtest/gtest.h>

#include "engine/show/settings/universes.h"
#include "media/src/shell/convert_media_dialog.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/windows/hd_control_dialog.h"
#include "media/src/shell/windows/hd_settings_dialog.h"
#include "media/src/shell/windows/window_size_dialog.h"
#include "tests/support/media_files.h"
#include "tests/support/two_hosts.h"

namespace
{
class VendrelWindowTest : public testing::Test
{
protected:
    // The current directory belongs to the whole process, so relative paths now fall into the
    // test's own data directory. data is a member and therefore ready before this body runs.
    VendrelWindowTest()
    {
        QDir::setCurrent(data.path());
        QDir().mkpath("user/firmware");
    }
    // Returns the first top-level widget of that class or of one derived from it, visible or not,
    // and null if there is none.
    template <class Window> static Window *find()
    {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (auto *window = qobject_cast<Window *>(widget))
                return window;
        }
        return nullptr;
    }
    // The window of a program that was started.
    VendrelWindow *start()
    {
        // The old Player has to go first: in a single reset() the new one would be made while the
        // old one still existed, because the argument is evaluated before the old object is
        // deleted.
        player.reset();
        player.reset(Player::instance(true));
        player->showWindow();
        EXPECT_TRUE(waitFor([] { return find<HdControlDialog>(); }));
        return find<VendrelWindow>();
    }
    // What a user makes of "Output:" in the dialog "Window position".
    static void choose(VendrelWindow *window, const QString &text)
    {
        // The function holds text by reference, which relies on showWindowSizeDialog() running
        // until the dialog is closed.
        QTimer::singleShot(0, window, [&text] {
            auto *dialog = find<WindowSizeDialog>();
            for (QComboBox *box : dialog->findChildren<QComboBox *>()) {
                if (const int index = box->findText(text); index >= 0) {
                    box->setCurrentIndex(index);
                    // Qt emits activated() for a choice by the user and not for setCurrentIndex().
                    // A user's choice counts even if that entry was current already.
                    emit box->activated(index);
                }
            }
            dialog->close();
        });
        window->showWindowSizeDialog();
    }
    static void press(QWidget *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers)
    {
        QKeyEvent event(type, key, modifiers);
        QApplication::sendEvent(window, &event);
    }

    DataDirectory data;
    TwoHosts hosts;
    // Declared last and so destroyed first, while the data directory and the hosts still exist.
    std::unique_ptr<Player> player;
};
} // namespace

TEST_F(VendrelWindowTest, ItsPlaceComesBack)
{
    VendrelWindow *window = start();
    EXPECT_EQ(window->geometry(), QRect(20, 30, 600, 440));
    EXPECT_FALSE(window->isFullScreen());
    EXPECT_TRUE(start()->isFullScreen()); // unless the user wants a window
    find<VendrelWindow>()->setWindowedMode(true);
    const QRect rect(300, 200, 512, 384);
    find<VendrelWindow>()->setGeometry(rect);
    // The place is stored in hexadecimal: 300 is 12c, 200 is c8 and 512 is 200. It must be in the
    // file before the next start() reads it.
    EXPECT_TRUE(
        waitFor([&] { return data.read(VENDREL_STATUS_FILE).contains("0000012c,000000c8,00000200"); }));
    window = start();
    EXPECT_FALSE(window->isFullScreen());
    EXPECT_EQ(window->geometry(), rect);
}

TEST_F(VendrelWindowTest, StartsAsWasChosenAlsoWhenItWasSoAlready)
{
    // The first run is a window anyway, so this choice changes nothing on the screen, yet it must
    // be stored: without it the second run would be full screen, as in the test above.
    choose(start(), "Fixed size");
    VendrelWindow *window = start();
    EXPECT_FALSE(window->isFullScreen());
    window->toggleFullscreen();
    choose(window, "Fullscreen");
    EXPECT_TRUE(start()->isFullScreen());
}

TEST_F(VendrelWindowTest, MovesBackAndListsTheScreens)
{
    VendrelWindow *window = start();
    const QRect first = window->geometry();
    window->move(window->pos() + QPoint(100, 50));
    // Without this wait the one after moveBack() could succeed at once, on a geometry that had not
    // changed yet.
    ASSERT_TRUE(waitFor([&] { return window->geometry() != first; }));
    window->moveBack();
    EXPECT_TRUE(waitFor([&] { return window->geometry() == first; }));

    const QList<QAction *> screens = window->screenActions();
    ASSERT_EQ(screens.size(), 4);
    EXPECT_TRUE(screens[0]->text().endsWith("(Primary)") && screens[0]->isChecked());
    EXPECT_EQ(screens[3]->text(), "&Screen 4:");
    EXPECT_FALSE(screens[3]->isEnabled());
}

TEST_F(VendrelWindowTest, SettingsTakeEffectWhileTheDialogIsOpen)
{
    VendrelWindow *window = start();
    int universe = -1;
    QTimer::singleShot(0, window, [&universe] {
        auto *dialog = find<HdSettingsDialog>();
        dialog->findChild<QSpinBox *>("universeSpinBox")->setValue(17);
        // Read before the dialog closes, so a value applied only on closing would fail. The -1
        // remains if this function never runs.
        universe = universe_in_address(0);
        dialog->close();
    });
    window->showSettingsDialog();
    EXPECT_EQ(universe, 17);
}

TEST_F(VendrelWindowTest, AWindowThatFillsItsScreenComesBackFromFullScreenAsItWas)
{
    VendrelWindow *window = start();
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    window->setGeometry(screen);
    ASSERT_TRUE(waitFor([&] { return window->geometry() == screen; }));
    QTimer::singleShot(0, window, [] {
        auto *dialog = find<WindowSizeDialog>();
        // Goes to full screen and straight back. The rectangle is the same in both states, so the
        // check below also asks isFullScreen().
        dialog->setFixedSize(false);
        dialog->setFixedSize(true);
        dialog->close();
    });
    window->showWindowSizeDialog();
    EXPECT_TRUE(waitFor([&] { return !window->isFullScreen() && window->geometry() == screen; }));
}

TEST_F(VendrelWindowTest, APictureWithoutBorderLiesWhereTheDialogSays)
{
    VendrelWindow *window = start();
    const QRect rect = window->geometry();
    QTimer::singleShot(0, window, [window] {
        auto *dialog = find<WindowSizeDialog>();
        dialog->setNoBorder(true);
        // Only the top edge moves: a window at 20,30 of 600 by 440 becomes one at 20,-7 of 600 by
        // 477. The test expects the old rectangle back.
        window->setGeometry(
            window->geometry().adjusted(0, -37, 0, 0)); // GNOME gives it the room of its title
        dialog->close();
    });
    window->showWindowSizeDialog();
    EXPECT_TRUE(waitFor([&] { return window->geometry() == rect; }));
}

TEST_F(VendrelWindowTest, ATypedNumberLeavesAWindowWhereItWasMovedByHand)
{
    VendrelWindow *window = start();
    QRect moved = window->geometry().translated(40, 30);
    QTimer::singleShot(0, window, [&] {
        // Moves the window from 20,30 to 60,60 without using the dialog, whose numbers are out of
        // date until it hears of the move.
        window->setGeometry(moved);
        auto *dialog = find<WindowSizeDialog>();
        const QList<QSpinBox *> numbers = dialog->findChildren<QSpinBox *>(); // the width comes first
        const int left = numbers[2]->value();
        // numbers[2] is the left edge and must first follow from 20 to 60. If the dialog still
        // held 20, typing a width could put the window back there.
        EXPECT_TRUE(waitFor([&] { return numbers[2]->value() == left + 40; }));
        moved.setWidth(moved.width() + 10);
        numbers[0]->setValue(moved.width());
        dialog->close();
    });
    window->showWindowSizeDialog();
    EXPECT_EQ(window->geometry(), moved);
}

TEST_F(VendrelWindowTest, AWindowWhoseScreenIsGoneComesToThisOne)
{
    start()->setGeometry(200, 100, 512, 384);
    const auto isStoredAt = [&](const char *place) { return data.read(VENDREL_STATUS_FILE).contains(place); };
    // 200 is c8 and 100 is 64. The replacement below would find nothing if these weren't in the
    // file yet.
    ASSERT_TRUE(waitFor([&] { return isStoredAt("000000c8,00000064"); }));
    // The program has to end before its file is changed, or it could write its own state over the
    // change.
    player.reset();
    // 1388 is 5000, which lies on the screen described below, from 4800 on and 1600 wide.
    // Everything from the first es line on is cut off, so that this screen is the sole one listed.
    QByteArray lastRun = data.read(VENDREL_STATUS_FILE).replace("000000c8,00000064", "00001388,00000064");
    lastRun.truncate(lastRun.indexOf("\nes,"));
    data.write(VENDREL_STATUS_FILE, lastRun + "\nes,\"Projector\",4800,0,1600,1000;\n");
    VendrelWindow *window = start();
    ASSERT_TRUE(window->isFullScreen());
    QTimer::singleShot(0, window, [] {
        auto *dialog = find<WindowSizeDialog>();
        dialog->setFixedSize(true);
        dialog->close();
    });
    window->showWindowSizeDialog();
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    EXPECT_TRUE(waitFor([&] { return !window->isFullScreen() && screen.contains(window->geometry()); }));
    EXPECT_TRUE(waitFor([&] { return !isStoredAt("00001388,00000064"); })); // the next start finds it, too
}

// Else a click in the task bar would minimise both, and dialogs would open before the audience.
TEST_F(VendrelWindowTest, TheControlWindowStandsAloneWhileTheOutputIsOnAnotherScreen)
{
    VendrelWindow *window = start();
    auto *control = find<HdControlDialog>();
    const auto settingsOpenOver = [window]() -> QWidget * {
        QWidget *parent = nullptr;
        QTimer::singleShot(0, window, [&parent] {
            auto *dialog = find<HdSettingsDialog>();
            parent = dialog->parentWidget();
            dialog->close();
        });
        window->showSettingsDialog();
        return parent;
    };
    EXPECT_TRUE(waitFor([control] { return control->windowType() == Qt::Dialog; }));
    const QPoint place = control->pos();
    // topRight() is still in the last column of the primary screen, so 100 further lies on a
    // screen to its right, which the display must have.
    window->move(QGuiApplication::primaryScreen()->geometry().topRight() + QPoint(100, 0));
    // Changing the window flags of a widget hides it in Qt, so the control window must also have
    // been shown again.
    EXPECT_TRUE(waitFor([control] { return control->windowType() == Qt::Window && control->isVisible(); }));
    EXPECT_EQ(settingsOpenOver(), control);
    window->showControlWindow(false);
    EXPECT_EQ(settingsOpenOver(), nullptr);
    window->showControlWindow(true);
    window->move(0, 0);
    EXPECT_TRUE(waitFor([control] {
        QApplication::setActiveWindow(control); // the display may still take that back
        return control->windowType() == Qt::Dialog && control->isVisible();
    }));
    EXPECT_EQ(control->pos(), place);
    window->showControlWindow(false);
    EXPECT_EQ(settingsOpenOver(), window);
}

TEST_F(VendrelWindowTest, TheProjectorGoesOffWithoutDisturbingTheOperator)
{
    VendrelWindow *window = start();
    auto *control = find<HdControlDialog>();
    QWidget *active = control; // the display may still have another one in mind
    // Polls until the control window has the type, and sets the active window at every step
    // because the display may shift the focus. With null no window of this program is active, as
    // when the operator works in another one.
    const auto becomes = [&active, control](Qt::WindowType type, int ms) {
        const auto isSo = [&active, control, type] {
            QApplication::setActiveWindow(active);
            return control->windowType() == type;
        };
        return waitFor(isSo, ms);
    };
    window->move(QGuiApplication::primaryScreen()->geometry().topRight() + QPoint(100, 0));
    ASSERT_TRUE(becomes(Qt::Window, 10000));
    active = nullptr;
    window->move(0, 0);
    // A false result takes the full two seconds, in which the change has to be held back. It comes
    // once the control window is active again.
    EXPECT_FALSE(becomes(Qt::Dialog, 2000)) << "both would come before the program that he uses";
    active = control;
    EXPECT_TRUE(becomes(Qt::Dialog, 10000));
    auto *menu = control->findChild<QMenu *>();
    menu->popup(control->pos());
    window->move(QGuiApplication::primaryScreen()->geometry().topRight() + QPoint(100, 0));
    EXPECT_FALSE(becomes(Qt::Window, 2000)) << "the menu would close";
    menu->close();
    EXPECT_TRUE(becomes(Qt::Window, 10000));
}

TEST_F(VendrelWindowTest, AFullScreenStaysBeforeTheAudienceWhateverIsClickedInTheTaskBar)
{
    qunsetenv("XDG_CURRENT_DESKTOP"); // no window manager here is GNOME's
    VendrelWindow *window = start();
    bool shown = true;
    QObject::connect(window, &VendrelWindow::visibleChanged, [&shown](bool on) { shown = on; });
    const auto minimise = [window] { window->setWindowState(window->windowState() | Qt::WindowMinimized); };
    window->fullScreen(true);
    minimise();
    EXPECT_TRUE(window->isMinimized()) << "on the operator's screen it would be in his way";
    EXPECT_FALSE(shown);
    window->setWindowState(Qt::WindowNoState);
    window->move(QGuiApplication::primaryScreen()->geometry().topRight() + QPoint(100, 0));
    window->fullScreen(true);
    EXPECT_TRUE(shown);
    minimise();
    EXPECT_TRUE(shown) << "films would start anew";
    // Nothing in the test restores the window, so it has to undo the minimising by itself.
    EXPECT_TRUE(waitFor([window] { return !window->isMinimized(); }));
    EXPECT_TRUE(shown);
}

TEST_F(VendrelWindowTest, FilesThatAreToBeConvertedAreAskedAboutOnce)
{
    start();
    data.write("clip.mov", "media");
    int asked = 0, hidden = 0;
    const auto isOnTop = [](const QWidget *dialog) {
        return dialog->windowFlags().testFlag(Qt::WindowStaysOnTopHint);
    };
    // Plays the user: it fires every 10 ms within the event loops of the dialogs, while trigger()
    // below is still waiting for them.
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        auto *files = find<QFileDialog>();
        auto *targets = find<ConvertMediaDialog>();
        // The targets are looked at first, since the file dialog may still be there when they are
        // open. Closing them at once keeps one opening from being counted twice.
        if (targets && targets->isVisible()) {
            asked++;
            hidden += !isOnTop(targets);
            targets->close();
        } else if (files && files->isVisible()) {
            hidden += !isOnTop(files);
            files->selectFile(data.path("clip.mov"));
            // accept() is protected in QFileDialog, but as a slot it can be called by name.
            QMetaObject::invokeMethod(files, "accept");
        }
    });
    user.start(10);
    for (QAction *action : find<HdControlDialog>()->findChildren<QAction *>()) {
        if (action->text().startsWith("Convert &file"))
            action->trigger();
    }
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(hidden, 0) << "an output that stays on top covers a dialog";
}

TEST_F(VendrelWindowTest, AFullScreenShowsNothingButThePictureUntilAltIsHeld)
{
    VendrelWindow *window = start();
    auto *menu = window->findChild<QMenuBar *>(QString(), Qt::FindDirectChildrenOnly);
    window->showControlWindow(false);
    EXPECT_TRUE(menu->isVisible());
    window->fullScreen(true);
    QEvent enter(QEvent::Enter), leave(QEvent::Leave);
    const auto bare = [menu] { return menu->isHidden() && QApplication::overrideCursor(); };
    // The pointer need not be over the window, so its coming is sent by hand. The cursor is hidden
    // by an override that Leave takes back.
    QApplication::sendEvent(window, &enter);
    EXPECT_TRUE(bare());

    press(window, QEvent::KeyPress, Qt::Key_Alt, Qt::NoModifier); // X leaves out the key itself
    EXPECT_TRUE(menu->isVisible());
    EXPECT_FALSE(QApplication::overrideCursor());
    press(window, QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier);
    EXPECT_TRUE(bare());

    // An open menu gets the key's release, or the desktop does.
    press(window, QEvent::KeyPress, Qt::Key_Alt, Qt::NoModifier);
    QThread::msleep(150);
    QApplication::processEvents();
    EXPECT_FALSE(bare()) << "the letter that opens a menu comes late when the program is busy";
    QMenu *file = menu->actions().constFirst()->menu();
    file->popup({});
    // Windows of other tests on this display can close it.
    EXPECT_FALSE(waitFor([&] { return file->isVisible() && bare(); }, 500));
    file->close();
    EXPECT_TRUE(waitFor(bare));
    QApplication::sendEvent(window, &leave);
    EXPECT_FALSE(QApplication::overrideCursor());
    window->fullScreen(false);
    EXPECT_TRUE(menu->isVisible());
}

TEST_F(VendrelWindowTest, ADesktopFromRightToLeftLeavesItsWidthAlone)
{
    QApplication::setLayoutDirection(Qt::RightToLeft);
    VendrelWindow *window = start();
    window->showControlWindow(false); // the output has the menus then
    EXPECT_LT(window->minimumSizeHint().width(), window->width());
}

TEST_F(VendrelWindowTest, TheControlWindowHasAHeartForDmx)
{
    start();
    const auto labels = find<HdControlDialog>()->findChildren<QLabel *>();
    const auto beats = [&labels](bool on) {
        return std::any_of(labels.begin(), labels.end(), [on](const QLabel *label) {
            return on ? label->pixmap(Qt::ReturnByValue).size() == QSize(16, 16) : label->text() == "No DMX";
        });
    };
    EXPECT_TRUE(waitFor([&] { return beats(false); }));
    // An ArtDmx packet. The header needs its length of 18 given because it contains zeros, and its
    // last two bytes, 2 and 0, announce 2 * 256 = 512 levels.
    const QByteArray packet = QByteArray("Art-Net\0\0\x50\0\x0e\0\0\0\0\2\0", 18) + QByteArray(512, 1);
    const int desk = hosts.socketThere("10.77.0.2", 6454);
    EXPECT_TRUE(waitFor([&] {
        // Sent again at every poll, so the test doesn't depend on one datagram, which UDP may
        // lose.
        TwoHosts::send(desk, "10.77.0.1", 6454, packet.constData(), packet.size());
        return beats(true);
    }));
}
