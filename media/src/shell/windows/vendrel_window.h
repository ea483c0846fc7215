// The frame of the output: full screen, or a window with or without border. It has the menus. The control
// window has the same menus, for an output that shows nothing but the picture.
//
// Each time that the window has come to rest, its state is compared with what OutputPlace wants, and the
// desktop is asked for the difference.
#pragma once

#include "media/src/shell/output_place.h"
#include "media/src/shell/windows/desktops.h"
#include "media/src/shell/windows/hidden_pointer.h"
#include "media/src/shell/windows/menu_key.h"

#include <QPointer>
#include <QRect>
#include <QTimer>
#include <QWidget>

class Configuration;
class HdControlDialog;
class HdSettingsDialog;
class MediaManager;
class QActionGroup;
class QMenuBar;
class VideoWindow;

class VendrelWindow : public QWidget
{
    Q_OBJECT

public:
    enum class Start { FULL_SCREEN, WINDOWED };

    // The arguments have to live for as long as the window is shown.
    VendrelWindow(VideoWindow *output, Configuration *configuration, MediaManager *media, Start start);

    void restoreWindowState();
    void toggleFullscreen();
    void fullScreen(bool on);
    void setWindowedMode(bool on); // keeps the choice for the next start, too

    QList<QAction *> screenActions(); // a choice of the output's screen, which no menu offers at present

    void setTitleText(const QString &text);
    void setStatusText(const QString &text, bool error);

public slots:
    void dmxReceived(bool changed);
    void showControlWindow(bool show);
    void showSettingsDialog();
    void showWindowSizeDialog();
    void showAbout();
    void updateScreenList();
    void screensChanged();
    void moveBack();                 // moves the window to where it was before its last move
    void changeScreen(bool checked); // for one of screenActions()

signals:
    void closing();
    void fullScreenChanged(bool on);
    void controlWindowOpen(bool open);
    void visibleChanged(bool visible);

protected:
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void buildMenus(QMenuBar *bar);
    void buildFileMenu(QMenuBar *bar);
    void buildOutputMenu(QMenuBar *bar);
    void buildMediaMenu(QMenuBar *bar);
    void createControlWindow();
    void applySettings(const HdSettingsDialog &dialog);
    void convertChosen(const QStringList &files);
    bool isControlInUse(bool apart) const;
    void arrangeControlWindow(bool apart);
    QWidget *dialogParent();
    void placeBesideControlWindow(QWidget *dialog) const;

    void setBorderAndMenu(bool border, bool onTop);
    void stateChange();
    void applyStoredGeometry();
    void rememberScreenGeometry();
    void placeByUser(const QRect &rect);
    bool keepScreen(); // false when the settings have the output's screen already
    void storePlace();

    OutputState state() const;
    OutputState wantedOf(const OutputState &is) const;
    void learnPlace();
    void checkState();
    void goTo(const OutputState &wanted);
    void bringBack();
    void arrangeWorkspaces(const OutputState &is, const OutputState &wanted);

    VideoWindow *output;
    Configuration *configuration;
    MediaManager *media;
    QMenuBar *menuBar;
    QPointer<HdControlDialog> controlWindow; // made when first shown
    QString titleSuffix;

    OutputPlace place;
    Desktops desktops;
    QTimer atRest; // ends when the output has been left alone for a while
    HiddenPointer pointer;
    MenuKey menuKey;
    QActionGroup *screenGroup = nullptr;
    bool fullScreenOnFirstShow;
    bool firstShow = true;
    bool firstExposure = true;
};
