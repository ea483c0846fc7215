#include <QComboBox>
#include <QSpinBox>
#include <gtest/gtest.h>

#include "media/src/shell/configuration.h"
#include "media/src/shell/windows/hd_settings_dialog.h"

TEST(HdSettingsDialog, GoesOnShowingTheSameUniverse)
{
    HdSettingsDialog dialog;
    auto *shown = dialog.findChild<QSpinBox *>("universeSpinBox");
    int updates = 0;
    QObject::connect(&dialog, &HdSettingsDialog::liveUpdate, [&updates] { ++updates; });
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
    ASSERT_GE(stage, 0);
    addresses->setCurrentIndex(-1);
    dialog.setProtocol(DMX_SACN);
    dialog.setUniverse(4);
    emit addresses->activated(-1);
    EXPECT_EQ(chosen, QStringList());

    addresses->setCurrentIndex(stage);
    emit addresses->activated(stage);
    EXPECT_EQ(chosen, QStringList("10.77.0.1/255.255.255.0"));
}
