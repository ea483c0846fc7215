// The menus of the output and of its control window, and the dialogs that they open.
#include "engine/foundation/host/maker.h"
#include "media/src/manager/media_manager.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/shell/player/player.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "media/src/shell/convert_media_dialog.h"
#include "media/src/shell/screens.h"
#include "media/src/base/window_log.h"
#include "media/src/shell/windows/app_icon.h"
#include "media/src/shell/windows/hd_control_dialog.h"
#include "media/src/shell/windows/hd_settings_dialog.h"
#include "media/src/shell/windows/vendrel_window.h"
#include "media/src/shell/windows/window_size_dialog.h"

#include <QActionGroup>
#include <QApplication>
#include <QDesktopServices>
#include <QMenuBar>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QUrl>

// Builds the menus, for the output and again for the control window. Connect nothing but their actions in
// here: any other connection would be made twice.
void VendrelWindow::buildMenus(QMenuBar *bar)
{
    buildFileMenu(bar);
    buildOutputMenu(bar);
    buildMediaMenu(bar);
    bar->setStyleSheet("QMenuBar, QLabel { background: qlineargradient(x1:0,x2:0,y1:0,y2:1,"
                       "stop:1 #555555, stop:0.4 black); color: white} "
                       "QMenuBar::item{ background-color: transparent; }");
    auto *web = new QPushButton(MAKER_WEB_ADDRESS, bar);
    web->setFlat(true);
    web->setFocusPolicy(Qt::NoFocus);
    connect(web, &QPushButton::clicked, this,
            [] { QDesktopServices::openUrl(QUrl(QString("https://") + MAKER_WEB_ADDRESS)); });
    bar->setCornerWidget(web);
}

void VendrelWindow::buildFileMenu(QMenuBar *bar)
{
    QMenu *menu = bar->addMenu(tr("&File"));
    const auto add = [menu](const QString &text, const QString &tip, QAction::MenuRole role) {
        QAction *action = menu->addAction(text);
        action->setStatusTip(tip);
        action->setMenuRole(role);
        return action;
    };
    QAction *settings = add(tr("&Settings"), tr("Change Vendrel settings"), QAction::PreferencesRole);
    settings->setShortcuts(QKeySequence::Preferences);
    connect(settings, &QAction::triggered, this, &VendrelWindow::showSettingsDialog);
    menu->addSeparator();
    QAction *about = add(tr("&About"), tr("About Vendrel"), QAction::AboutRole);
    connect(about, &QAction::triggered, this, &VendrelWindow::showAbout);
    menu->addSeparator();
    QAction *quit = add(tr("E&xit"), tr("Quit Vendrel"), QAction::QuitRole);
    quit->setShortcuts(QKeySequence::Quit);
    connect(quit, &QAction::triggered, this, &QWidget::close);
}

void VendrelWindow::buildOutputMenu(QMenuBar *bar)
{
    QMenu *menu = bar->addMenu(tr("&Output"));
    QAction *position = menu->addAction(tr("&Window position"));
    position->setStatusTip(tr("Control window size and appearance"));
    position->setShortcut(QKeySequence("ctrl+w"));
    connect(position, &QAction::triggered, this, &VendrelWindow::showWindowSizeDialog);
    QAction *control = menu->addAction(tr("&Show/hide control window"));
    control->setShortcut(QKeySequence("ctrl+o"));
    control->setCheckable(true);
    connect(control, &QAction::triggered, this, &VendrelWindow::showControlWindow);
    connect(this, &VendrelWindow::controlWindowOpen, control, &QAction::setChecked);
}

void VendrelWindow::buildMediaMenu(QMenuBar *bar)
{
    QMenu *menu = bar->addMenu(tr("&Media"));
    menu->addAction(tr("&Convert all media"), media, &MediaManager::restartConversion);
    menu->addAction(tr("Convert &file..."), this, [this] { media->convertFile(dialogParent()); });
    menu->addAction(tr("&Stop conversion"), media, &MediaManager::stopConversion);
    menu->addAction(tr("&Rebuild index"), media, &MediaManager::rebuildIndex);
    menu->addAction(tr("Rebuild &thumbnails"), media, &MediaManager::rebuildThumbnails);
}

// ---- The choice of a screen ------------------------------------------------------------------------------

QList<QAction *> VendrelWindow::screenActions()
{
    constexpr int mostScreens = 4;
    if (!screenGroup) {
        screenGroup = new QActionGroup(this);
        for (int i = 0; i < mostScreens; ++i) {
            QAction *action = screenGroup->addAction(QString());
            action->setCheckable(true);
            action->setData(i);
            connect(action, &QAction::triggered, this, &VendrelWindow::changeScreen);
        }
        updateScreenList();
    }
    return screenGroup->actions();
}

void VendrelWindow::updateScreenList()
{
    for (QAction *action : screenActions()) {
        const int index = action->data().toInt();
        const QScreen *listed = QGuiApplication::screens().value(index);
        action->setEnabled(listed);
        action->setChecked(listed && listed == screen());
        if (!listed) {
            action->setText(tr("&Screen %1:").arg(index + 1));
            continue;
        }
        const bool primary = listed == QGuiApplication::primaryScreen();
        const QString text = primary ? tr("&Screen %1: %2x%3 (Primary)") : tr("&Screen %1: %2x%3");
        action->setText(text.arg(index + 1).arg(listed->size().width()).arg(listed->size().height()));
    }
}

void VendrelWindow::changeScreen(bool checked)
{
    if (const auto *action = qobject_cast<QAction *>(sender()); action && checked)
        configuration->setScreenSetting(action->data().toUInt());
}

// ---- The control window ----------------------------------------------------------------------------------

void VendrelWindow::createControlWindow()
{
    log_windows("Creating control window");
    controlWindow = new HdControlDialog(this);
    controlWindow->installEventFilter(this);
    controlWindow->setWindowRole("control");
    // Don't take the keyboard from the operator's program.
    controlWindow->setAttribute(Qt::WA_ShowWithoutActivating);
    setAppIconAndTitle(controlWindow);
    controlWindow->setNameText(titleSuffix);
    buildMenus(controlWindow->menuBar);
    controlWindow->move(
        Screens::centredPosition(QGuiApplication::primaryScreen(), controlWindow->geometry()));
    connect(controlWindow, &QDialog::finished, this, &QWidget::close);
}

void VendrelWindow::showControlWindow(bool show)
{
    configuration->setOption(VO_OWN_MENU, !show);
    if (show && !controlWindow)
        createControlWindow();
    arrangeControlWindow(wantedOf(state()).isControlApart);
    if (controlWindow) {
        log_windows("%s control window", show ? "Showing" : "Hiding");
        controlWindow->setVisible(show);
    }
    if (show) { // the control window may lie under a full screen
        controlWindow->raise();
        controlWindow->activateWindow();
    }
    restoreWindowState();
    emit controlWindowOpen(show);
}

// True while the control window mustn't be hidden and shown anew. It would lose its open menu, or fall out of
// the hand that moves it by its title. With a picture on the operator's screen, both windows would also come
// before the program that he works with.
bool VendrelWindow::isControlInUse(bool apart) const
{
    const QPoint pointer = QCursor::pos();
    const bool isAtFrame =
        controlWindow->frameGeometry().contains(pointer) && !controlWindow->geometry().contains(pointer);
    return isAtFrame || QApplication::activePopupWidget() || (!apart && !QApplication::activeWindow());
}

// Makes the control window a window of its own, or a dialog of the output. A dialog stays before the output,
// but desktops also minimise both together, and keep the dialog before all other windows of its screen.
void VendrelWindow::arrangeControlWindow(bool apart)
{
    const Qt::WindowType type = apart ? Qt::Window : Qt::Dialog;
    if (!controlWindow || controlWindow->windowType() == type)
        return;
    if (controlWindow->isVisible() && isControlInUse(apart))
        return; // checkState tries again later
    Qt::WindowFlags flags = (controlWindow->windowFlags() & ~Qt::WindowType_Mask) | type;
    flags.setFlag(Qt::WindowMinimizeButtonHint, apart);
    const bool wasVisible = controlWindow->isVisible(), wasActive = controlWindow->isActiveWindow();
    controlWindow->hide(); // desktops read a window's type when the window appears
    controlWindow->overrideWindowFlags(flags);
    if (controlWindow->windowHandle())
        controlWindow->windowHandle()->setFlags(flags);
    controlWindow->setVisible(wasVisible);
    if (wasActive)
        controlWindow->activateWindow();
}

// The window that a dialog belongs to. It isn't the output while the operator has a screen of his own: the
// audience would see the dialog.
QWidget *VendrelWindow::dialogParent()
{
    if (controlWindow && controlWindow->isVisible())
        return controlWindow;
    return wantedOf(state()).isControlApart ? nullptr : this;
}

void VendrelWindow::placeBesideControlWindow(QWidget *dialog) const
{
    if (!controlWindow) {
        dialog->move(Screens::centredPosition(QGuiApplication::primaryScreen(), dialog->geometry()));
        return;
    }
    QRect rect = Screens::fitWindowRect({controlWindow->pos() + QPoint(100, 100), dialog->size()});
    constexpr int frame = 30; // the height of a window's frame with its title
    if (const QScreen *screen = Screens::screenForRect(rect)) {
        const QPoint room = screen->availableGeometry().bottomRight() - rect.bottomRight();
        rect.translate(std::min(0, room.x() - frame), std::min(0, room.y() - frame));
    }
    dialog->move(rect.topLeft());
}

// ---- Dialogs ---------------------------------------------------------------------------------------------

void VendrelWindow::showSettingsDialog()
{
    HdSettingsDialog dialog(dialogParent());
    dialog.setQuickMode(configuration->hasOption(VO_QUICK_MODE));
    dialog.setProtocol(configuration->dmxProtocol());
    dialog.setUniverse(configuration->dmxUniverse());
    dialog.setChannel(configuration->dmxChannel());
    dialog.setAudioDevice(configuration->audioDevice());
    if ((controlWindow && controlWindow->isVisible()) || !dialog.parentWidget())
        placeBesideControlWindow(&dialog);
    connect(&dialog, &HdSettingsDialog::liveUpdate, this, [&] { applySettings(dialog); });
    connect(&dialog, &HdSettingsDialog::addressChosen, configuration, &Configuration::setNetwork);
    connect(&dialog, &HdSettingsDialog::audioDeviceChosen, configuration, &Configuration::chooseAudioDevice);
    dialog.exec();
}

void VendrelWindow::applySettings(const HdSettingsDialog &dialog)
{
    configuration->setOption(VO_QUICK_MODE, dialog.quickMode()); // the player follows this setting
    configuration->setDmxProtocol(dialog.protocol());
    configuration->setDmxUniverse(dialog.universe());
    configuration->setDmxChannelOffset(dialog.channel());
}

void VendrelWindow::showWindowSizeDialog()
{
    // The stored place may be on a screen that is gone.
    WindowSizeDialog dialog(
        isFullScreen() || isMaximized() ? Screens::fitWindowRect(place.rect()) : geometry(), dialogParent());
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint);
    dialog.setNoBorder(configuration->hasOption(VO_FRAMELESS));
    // Shows how the output starts, not how it is just now.
    dialog.setFixedSize(configuration->hasOption(VO_WINDOWED));
    dialog.setAlwaysOnTop(configuration->hasOption(VO_ON_TOP));
    placeBesideControlWindow(&dialog);

    connect(&dialog, &WindowSizeDialog::border, this, [this](bool on) {
        learnPlace(); // keeps the window's place, which a new border may change
        configuration->setOption(VO_FRAMELESS, !on);
        restoreWindowState();
        rememberScreenGeometry();
    });
    connect(&dialog, &WindowSizeDialog::onTop, this, [this](bool on) {
        configuration->setOption(VO_ON_TOP, on);
        restoreWindowState();
    });
    connect(&dialog, &WindowSizeDialog::windowGeometry, this, &VendrelWindow::placeByUser);
    // The numbers follow a window that is moved by hand, but not what the desktop makes of a half typed one.
    QRect known = place.rect();
    connect(&dialog, &WindowSizeDialog::windowGeometry, [&known] { known = {}; });
    connect(&atRest, &QTimer::timeout, &dialog, [this, &dialog, &known] {
        if (known.isValid() && known != place.rect())
            dialog.follow(place.rect());
        known = place.rect();
    });
    connect(&dialog, &WindowSizeDialog::toggleScreen, this, &VendrelWindow::setWindowedMode);
    // When the user puts the output on top, the desktop raises the output and the control window. So this
    // dialog has to be raised again.
    connect(&dialog, &WindowSizeDialog::onTop, &dialog, &QWidget::raise);
    connect(&dialog, &WindowSizeDialog::toggleScreen, &dialog, &QWidget::raise);
    Thumbnail *preview = Player::instance()->createThumbnail(100, 100, 10);
    connect(preview, &Thumbnail::thumb, &dialog, &WindowSizeDialog::setImage);
    dialog.exec();
    preview->disconnect(&dialog);
    Player::instance()->removeThumbnail(preview);
}

void VendrelWindow::convertChosen(const QStringList &files)
{
    media->convertChosen(ConvertMediaDialog::chooseConversions(media->library, files));
}

void VendrelWindow::showAbout()
{
    QMessageBox box(QMessageBox::Information, tr("About Vendrel"), {}, QMessageBox::Ok, dialogParent());
    if (!box.parentWidget())
        placeBesideControlWindow(&box);
    box.setTextFormat(Qt::RichText);
    box.setText("<b>Vendrel Media Player</b><br/>" + Configuration::versionText() + "<br/><br/>" +
                QString("<table border=\"0\"><tr><td>OpenGL version&nbsp;</td><td>%1</td></tr></table>")
                    .arg(QString::fromUtf8(output->glVersionString()).toHtmlEscaped()));
    box.setInformativeText(MAKER_NAME);
    box.exec();
}
