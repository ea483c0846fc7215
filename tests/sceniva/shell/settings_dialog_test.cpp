/*
 * Drives the settings dialog through its child widgets and signals, and reads the console list
 * model by row and column. Consoles come from hearConsole, which hands the engine a record as if
 * it had been received, and click then chooses one in the table. The results are read back from
 * signals, cells and engine globals such as comms_target_ip, show_data_sync_ip and
 * net_sync_stopped. These globals last from step to step within a test, so the order of
 * assignments, clicks and checks matters.
 */
#include "sceniva/shell/settings_dialog.h"

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/universes.h"
#include "sceniva/shell/console_list_model.h"
#include "tests/support/two_hosts.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QMouseEvent>
#include <QSlider>
#include <QTabWidget>
#include <QTableView>
#include <QTcpSocket>
#include <gtest/gtest.h>
#include <sys/socket.h>

namespace
{

constexpr uint32_t CONNECTABLE = 0x03; // may be followed, remote access is on

// As it comes from a console.
void hearConsole(const char *ip, const char *name, uint32_t flags)
{
    // The address lies at byte 0, the flags at 4, the name at 20 and the show's path at 36. The
    // ten characters of the path are copied without a terminator, which the zeroed array supplies.
    uint8_t record[272] = {};
    put_le32(record, address(ip));
    put_le32(record + 4, flags);
    // A longer name is cut, since 20 + 16 = 36 is where the path begins. A name of 16 characters
    // fills its field and leaves no zero behind it.
    memcpy(record + 20, name, std::min<size_t>(strlen(name), 16));
    memcpy(record + 36, "show/a.shw", 10);
    comms_update_console_info(record);
}

void click(const SettingsDialog &dialog, int row)
{
    auto *view = dialog.findChild<QTableView *>("consoleView");
    // The click goes to where the view has laid out the cell, so the dialog has to be shown and
    // its events processed first.
    const QRect cell = view->visualRect(view->model()->index(row, 1));
    // The second value is what is still held after the event, hence nothing for the release.
    for (const auto &[type, buttons] : {std::pair(QEvent::MouseButtonPress, Qt::LeftButton),
                                        std::pair(QEvent::MouseButtonRelease, Qt::NoButton)}) {
        QMouseEvent event(type, cell.center(), Qt::LeftButton, buttons, {});
        QApplication::sendEvent(view->viewport(), &event);
    }
}

// No two sockets have the same, though their descriptors may.
uint64_t socketIdentity(int fd)
{
    // Stays 0 if the call fails.
    uint64_t cookie = 0;
    socklen_t length = sizeof cookie;
    getsockopt(fd, SOL_SOCKET, SO_COOKIE, &cookie, &length);
    return cookie;
}

} // namespace

TEST(SettingsDialog, ShowsAndReportsEachRenderOption)
{
    SettingsDialog dialog;
    QList<uint> reported;
    QObject::connect(&dialog, &SettingsDialog::renderOptionsChanged,
                     [&](Vis::RenderOptions options, Vis::RenderOptions mask) {
                         reported.append(uint(options));
                         // The twelve options tried below make 0x6F91D together; the mask has
                         // 0x400 besides.
                         EXPECT_EQ(uint(mask), 0x6FD1Du);
                     });
    for (uint option :
         {0x1, 0x4, 0x8, 0x10, 0x100, 0x800, 0x1000, 0x2000, 0x4000, 0x8000, 0x20000, 0x40000}) {
        // 0x400 goes in with each option and must not come out again, although the mask covers it.
        dialog.setRenderOptions(Vis::RenderOptions(option | 0x400));
        dialog.updateRenderOptions();
        EXPECT_EQ(reported.takeLast(), option);
    }
    for (auto *box : dialog.findChildren<QCheckBox *>())
        box->setChecked(box->objectName() != "hideAllBeams");
    EXPECT_TRUE(reported.isEmpty()); // only the user's clicks are reported
    dialog.updateRenderOptions();
    // That is 0x4000 + 0x2000 + 0x1. The other nine options are clear here, so a ticked box can't
    // simply be taken for a set bit.
    EXPECT_EQ(reported.takeLast(), 0x6001u);
}

TEST(SettingsDialog, OffersTheRenderersOptionsWhenItIsFilled)
{
    SettingsDialog dialog;
    auto *advanced = dialog.findChild<QWidget *>("openGl3OptionsBox");
    const auto boxes = advanced->findChildren<QCheckBox *>();
    ASSERT_FALSE(boxes.isEmpty());
    // A widget counts as disabled while its parent is, so the check at the end also needs the
    // group itself to be enabled again.
    advanced->setEnabled(false);
    for (auto *box : boxes)
        box->setEnabled(false);
    dialog.setRenderOptions({});
    for (auto *box : boxes) // drawing models isn't an option of the renderer
        EXPECT_EQ(box->isEnabled(), box->objectName() != "drawModels") << qPrintable(box->objectName());
}

TEST(SettingsDialog, KeepsBrightnessInPercent)
{
    SettingsDialog dialog;
    auto *beam = dialog.findChild<QSlider *>("beamBrightnessSlider");
    auto *room = dialog.findChild<QSlider *>("roomBrightnessSlider");
    QList<float> reported;
    QObject::connect(&dialog, &SettingsDialog::beamBrightnessChanged,
                     [&reported](float f) { reported.append(f); });
    for (int percent = 1; percent <= 100; ++percent) {
        // Hundredths aren't exact in a float; a conversion that cuts off instead of rounding could
        // show one percent less.
        dialog.setBeamBrightness(float(percent) / 100);
        EXPECT_EQ(beam->value(), percent);
    }
    reported.clear();
    beam->setValue(35);
    EXPECT_EQ(reported, QList<float>{0.35f});
    // Values beyond the slider end at its limits, 1 and 100. Infinity has no int value, so it must
    // be limited before it is converted.
    dialog.setBeamBrightness(0);
    dialog.setRoomBrightness(std::numeric_limits<float>::infinity());
    EXPECT_EQ(beam->value(), 1);
    EXPECT_EQ(room->value(), 100);

    reported.clear();
    dialog.setCameraEnabled(true);
    EXPECT_FALSE(beam->isEnabled() || room->isEnabled());
    EXPECT_TRUE(reported.isEmpty());
    dialog.setCameraEnabled(false);
    EXPECT_TRUE(beam->isEnabled() && room->isEnabled());
    // Giving the sliders back reports the beam brightness once more: the slider stands at 1, thus
    // 0.01.
    EXPECT_EQ(reported, QList<float>{0.01f});
}

TEST(SettingsDialog, ChoosingTheSamePortAgainOpensTheNetworkAnew)
{
    TwoHosts hosts;
    engine_set_universes(1);
    universe_flags[0] = UF_ENABLED | UF_ARTNET_IN;
    ASSERT_TRUE(artnet_open_socket());
    SettingsDialog dialog;
    dialog.refreshNetworkTab();
    auto *ports = dialog.findChild<QComboBox *>("ipAddrCombo");
    ASSERT_EQ(ports->currentText(), "stage0 10.77.0.1");
    const uint64_t before = socketIdentity(artnet_socket());
    // QComboBox emits activated also when the current entry is chosen again, whereas
    // currentIndexChanged would stay silent.
    emit ports->activated(ports->currentIndex());
    ASSERT_TRUE(artnet_socket());
    EXPECT_NE(socketIdentity(artnet_socket()), before);
}

TEST(SettingsDialog, FollowsTheConsoleThatIsClicked)
{
    TwoHosts hosts;
    hearConsole("10.77.0.2", "FOH", CONNECTABLE);
    hearConsole("10.77.0.3", "Monitors", CONNECTABLE);
    hearConsole("10.77.0.4", "Locked", CONNECTABLE | 0x10);
    hearConsole("10.77.0.5", "Private", 0x01);
    hearConsole("10.78.0.2", "Elsewhere", CONNECTABLE);
    hearConsole("2.0.0.2", "Of another rig", CONNECTABLE);
    EXPECT_EQ(comms_find_console_ip(), address("10.77.0.2"));
    SettingsDialog dialog;
    dialog.findChild<QTabWidget *>("tabWidget")->setCurrentIndex(2);
    dialog.show();
    QApplication::processEvents();

    comms_close_all(); // as for an opened show
    show_data_sync_ip = address("10.77.0.2");
    net_sync_stopped = 1;
    click(dialog, 0);
    // Neither the click on FOH nor those on Locked, Private and Elsewhere may lift
    // net_sync_stopped. The target stays with FOH.
    for (int row = 2; row < 5; ++row)
        click(dialog, row);
    EXPECT_EQ(comms_target_ip, address("10.77.0.2")); // it had only stood in
    EXPECT_EQ(net_sync_stopped, 1);

    click(dialog, 1);
    EXPECT_EQ(comms_target_ip, address("10.77.0.3"));
    EXPECT_EQ(show_data_sync_ip, 0u);
    EXPECT_EQ(net_sync_stopped, 0);
    comms_service();
    QTcpSocket console;
    // The connections were closed above, so this succeeds only if the port is listened on again
    // after the click and comms_service. The system completes the connection without waiting for
    // an accept.
    console.connectToHost("127.0.0.1", COMMS_TCP_PORT);
    EXPECT_TRUE(console.waitForConnected());
    comms_close_all();
}

TEST(ConsoleListModel, TellsWhatKeepsAConsoleFromBeingFollowed)
{
    TwoHosts hosts;
    // Without bit 0x02 the tip asks for Remote Access, as with 0x01 and 0x10. An address in
    // another network turns only the address red and leaves the path as the tip.
    const struct {
        const char *ip;
        uint32_t flags;
        bool nameIsRed, addressIsRed;
        QString tip;
    } consoles[] = {
        {"10.77.0.2", CONNECTABLE, false, false, "show/a.shw"},
        {"10.77.0.3", 0x01, true, false,
         "Enable 'Remote Access' on the console in order to connect to Sceniva."},
        {"10.77.0.4", 0x12, true, false,
         "Enable 'Remote Control' on the console in order to connect to Sceniva."},
        {"10.77.0.5", 0x10, true, false,
         "Enable 'Remote Control' and 'Remote Access' on the console in order to connect to Sceniva."},
        {"10.78.0.2", CONNECTABLE, false, true, "show/a.shw"},
    };
    for (const auto &console : consoles)
        hearConsole(console.ip, "ABCDEFGHIJKLMNOPQRS", console.flags);
    const ConsoleListModel model;
    ASSERT_EQ(model.rowCount(), 5);
    for (int row = 0; row < 5; ++row) {
        const auto cell = [&](int column, int role) { return model.index(row, column).data(role); };
        EXPECT_EQ(cell(1, Qt::DisplayRole).toString(), "ABCDEFGHIJKLMNOP");
        EXPECT_EQ(cell(2, Qt::DisplayRole).toString(), consoles[row].ip);
        // A cell without a colour of its own returns an invalid value. Which colour the others get
        // isn't checked.
        EXPECT_EQ(cell(1, Qt::ForegroundRole).isValid(), consoles[row].nameIsRed);
        EXPECT_EQ(cell(2, Qt::ForegroundRole).isValid(), consoles[row].addressIsRed);
        EXPECT_EQ(cell(1, Qt::ToolTipRole).toString(), consoles[row].tip);
    }
}

TEST(ConsoleListModel, MarksTheConsoleInUseAndKeepsItsRows)
{
    TwoHosts hosts;
    hearConsole("10.77.0.2", "FOH", CONNECTABLE);
    hearConsole("10.77.0.3", "Monitors", CONNECTABLE);
    ConsoleListModel model;
    // Joins the first column of both rows: "c " is a c in row 0 and a blank in row 1.
    const auto marks = [&model] {
        return model.index(0, 0).data().toString() + model.index(1, 0).data().toString();
    };
    EXPECT_EQ(marks(), "c "); // the one that would be picked
    int resets = 0;
    QObject::connect(&model, &QAbstractItemModel::modelReset, [&resets] { ++resets; });
    comms_target_ip = address("10.77.0.3");
    model.updateConsoleList();
    model.setConnectionState(Vis::CONNECTION_WAITING);
    EXPECT_EQ(marks(), " t");
    show_data_sync_ip = address("10.77.0.2");
    model.updateConsoleList();
    model.setConnectionState(Vis::CONNECTION_READY);
    // The console in show_data_sync_ip gets the mark, although comms_target_ip still names the
    // other one.
    EXPECT_EQ(marks(), "S ");
    show_data_sync_ip = address("10.77.0.9");
    model.updateConsoleList();
    // No console stands in for a show_data_sync_ip that isn't heard, unlike for such a target
    // below.
    EXPECT_EQ(marks(), "  ");
    show_data_sync_ip = 0;
    comms_target_ip = address("10.77.0.9");
    model.updateConsoleList();
    EXPECT_EQ(marks(), "S "); // it stands in for the one that isn't heard
    // A reset would make an attached view drop its selection, so updates have to change the rows
    // in place.
    EXPECT_EQ(resets, 0);

    model.refreshConsoleList();
    EXPECT_EQ(model.rowCount(), 0);
}
