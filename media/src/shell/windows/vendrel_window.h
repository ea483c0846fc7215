// The frame of the output: full screen, or a window with or without border. It remembers where the user puts
// it, hides the pointer over a full screen, and has the menus. The control window has the same menus, for an
// output that shows nothing but the picture.
#pragma once

#include "media/src/shell/output_place.h"

#include <QPoint>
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

    // Its arguments have to live as long as it is shown.
    VendrelWindow(VideoWindow *output, Configuration *configuration, MediaManager *media, Start start);
    ~VendrelWindow() override;

    void restoreWindowState();
    void toggleFullscreen();
    void fullScreen(bool on);
    void setWindowedMode(bool on); // also for the next start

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
    void moveBack();                 // to where it was before its last move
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
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void enterEvent(QEvent *event) override;
    void leaveEvent(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private slots:
    void desktopShown(bool shown);

private:
    static constexpr int NO_KEY = 0x1FFFFFF;

    void buildMenus(QMenuBar *bar);
    void buildFileMenu(QMenuBar *bar);
    void buildOutputMenu(QMenuBar *bar);
    void buildMediaMenu(QMenuBar *bar);
    void createControlWindow();
    void applySettings(const HdSettingsDialog &dialog);
    void convertChosen(const QStringList &files);
    bool isControlApart() const;
    bool isControlInUse(bool apart) const;
    void arrangeControlWindow();
    QWidget *dialogParent();
    void placeBesideControlWindow(QWidget *dialog) const;

    void setBorderAndMenu(bool border, bool onTop);
    void stateChange();
    bool isTakenFromAudience() const;
    void stayBeforeAudience();
    void activateAlone();
    void applyStoredGeometry();
    void rememberScreenGeometry();
    bool keepScreen(); // false when it is known
    void storePlace();
    bool fillsScreen() const;
    void placeByUser(const QRect &rect);
    void placeAgain(const QRect &rect); // when its border has changed
    void returnToPlace();
    void goTo(const QRect &rect);
    bool isOn(const QRect &rect) const;
    void hideCursor();
    void restoreCursor();
    void hideMenuAgain();
    void checkMenuKey();

    VideoWindow *output;
    Configuration *configuration;
    MediaManager *media;
    QMenuBar *menuBar;
    QPointer<HdControlDialog> controlWindow; // made when it is first shown
    QTimer arranging;                        // runs until that and the output have come to rest
    QString titleSuffix;

    OutputPlace place;
    QTimer settling; // runs while the desktop may still arrange its windows after a change of screens
    QActionGroup *screenGroup = nullptr;
    bool fullScreenOnFirstShow;
    bool firstShow = true;
    bool firstExposure = true;
    bool frameIsDue = false; // since the last full screen
    bool onAllDesktops = false;
    bool cursorHidden = false;
    bool mouseInside = false;
    int menuKey = NO_KEY;    // shows the menu bar while it is held
    QTimer menuCheck;        // meanwhile
    bool menuIsUsed = false; // as it last saw
    bool windowDragging = false;
    QPoint dragLast;
};
