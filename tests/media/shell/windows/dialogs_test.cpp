/*
 * Drives the settings dialogs as a user would, through their child widgets, and checks the signals
 * and values that come out. The widgets are found by object name, by text or by current value, so
 * changing those in a dialog breaks the lookup here.
 */
#include <QApplication>
#include <QComboBox>
#include <QMouseEvent>
#include <QRadioButton>
#include <QScreen>
#include <QSpinBox>
#include <gtest/gtest.h>

#include "media/src/base/configuration.h"
#include "media/src/shell/windows/hd_settings_dialog.h"
#include "media/src/shell/windows/screen_layout_widget.h"
#include "media/src/shell/windows/window_size_dialog.h"

TEST(HdSettingsDialog, GoesOnShowingTheSameUniverse)
{
    HdSettingsDialog dialog;
    auto *shown = dialog.findChild<QSpinBox *>("universeSpinBox");
    int updates = 0;
    QObject::connect(&dialog, &HdSettingsDialog::liveUpdate, [&updates] { ++updates; });
    // sACN counts universes from 1, so 255 inside is shown as 256. DMX_DRAVIK can't keep 255 and
    // falls back to 0; the protocols after it go on from there, and sACN then shows 1.
    const struct {
        DmxProtocol protocol;
        int shown;
        unsigned universe;
    } steps[] = {
        {DMX_SACN, 256, 255}, {DMX_ARTNET, 255, 255}, {DMX_PATHPORT, 255, 255},
        {DMX_DRAVIK, 0, 0},   {DMX_SACN, 1, 0},       {DMX_ARTNET, 0, 0},
    };
    dialog.setUniverse(255);
    EXPECT_EQ(updates, 1);
    for (const auto &step : steps) {
        updates = 0;
        dialog.setProtocol(step.protocol);
        EXPECT_EQ(updates, 1); // no universe in between reaches the sockets
        EXPECT_EQ(shown->value(), step.shown);
        EXPECT_EQ(dialog.universe(), step.universe);
    }
    // An unknown protocol is ignored, and the last one of the steps stays.
    dialog.setProtocol(99);
    EXPECT_EQ(dialog.protocol(), unsigned(DMX_ARTNET));
}

// Else any other change could take the machine off the network.
TEST(HdSettingsDialog, TellsAnAddressOnlyWhenTheUserChoosesIt)
{
    HdSettingsDialog dialog;
    QStringList chosen;
    QObject::connect(&dialog, &HdSettingsDialog::addressChosen,
                     [&chosen](const QHostAddress &address, const QHostAddress &mask) {
                         chosen << address.toString() + '/' + mask.toString();
                     });
    auto *addresses = dialog.findChild<QComboBox *>("ipComboBox");
    const int stage = addresses->findText("stage0 10.77.0.1");
    // findText gives -1 when this machine has no such address, and the rest would then be
    // meaningless.
    ASSERT_GE(stage, 0);
    addresses->setCurrentIndex(-1);
    dialog.setProtocol(DMX_SACN);
    dialog.setUniverse(4);
    // QComboBox emits activated for a choice by the user, not for setCurrentIndex, so the test has
    // to emit it itself. Index -1 is no address and must tell nothing.
    emit addresses->activated(-1);
    EXPECT_EQ(chosen, QStringList());

    addresses->setCurrentIndex(stage);
    emit addresses->activated(stage);
    EXPECT_EQ(chosen, QStringList("10.77.0.1/255.255.255.0"));
}

TEST(WindowSizeDialog, NumbersAnchorsAndPictureAgree)
{
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    // The dialog gets and reports desktop coordinates, while its boxes count from the corner of
    // the screen: 100 and 90 here.
    WindowSizeDialog dialog(QRect(screen.topLeft() + QPoint(100, 90), QSize(800, 600)), nullptr);
    QRect rect;
    QObject::connect(&dialog, &WindowSizeDialog::windowGeometry, [&rect](const QRect &now) { rect = now; });
    const auto checked = [&dialog] {
        QStringList names;
        for (const QRadioButton *button : dialog.findChildren<QRadioButton *>()) {
            if (button->isChecked())
                names << button->text();
        }
        return names.join(' ');
    };
    // Finds a box by its number, so the four starting values have to differ, and the pointers must
    // be taken before any value changes.
    const auto spin_box = [&dialog](int value) {
        for (QSpinBox *box : dialog.findChildren<QSpinBox *>()) {
            if (box->value() == value)
                return box;
        }
        return static_cast<QSpinBox *>(nullptr);
    };
    EXPECT_EQ(checked(), "");
    QSpinBox *left = spin_box(100), *width = spin_box(800);
    ASSERT_TRUE(left && width && spin_box(90) && spin_box(600));
    left->setValue(0);
    EXPECT_EQ(checked(), "Left");
    EXPECT_EQ(rect, QRect(screen.topLeft() + QPoint(0, 90), QSize(800, 600)));

    for (QRadioButton *button : dialog.findChildren<QRadioButton *>()) {
        if (button->text() == "Right")
            button->click();
    }
    EXPECT_EQ(rect.right(), screen.right());
    // On a screen 1920 wide, the left edge goes to 1920 - 800 = 1120.
    EXPECT_EQ(left->value(), screen.width() - 800);
    // With the window held at the right edge, a smaller width has to move its left side instead.
    width->setValue(500); // it stays at its edge
    EXPECT_EQ(rect.right(), screen.right());
    EXPECT_EQ(checked(), "Right");

    auto *picture = dialog.findChild<ScreenLayoutWidget *>();
    const auto mouse = [picture](QEvent::Type type, const QPoint &position) {
        QMouseEvent event(type, position, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(picture, &event);
    };
    // The press must hit the window in the picture: it touches the right edge, and a third of the
    // way down lies within its height.
    const QPoint inside(picture->width() - 5, picture->height() / 3);
    mouse(QEvent::MouseButtonPress, inside);
    // Two picture heights up takes the window off the screen, which is allowed while the button is
    // down.
    mouse(QEvent::MouseMove, inside - QPoint(0, 2 * picture->height()));
    EXPECT_FALSE(screen.contains(rect));
    // Letting go brings the window back to the nearest edge, here the top. The release carries the
    // point of the press, yet the window doesn't return to where the drag began.
    mouse(QEvent::MouseButtonRelease, inside);
    EXPECT_EQ(rect.topRight(), screen.topRight());
    EXPECT_EQ(checked(), "Right Top");
}
