// A window of Sceniva. The first one is the main window: it remembers its place, opens the others and closes
// them.
//
//   vis_window.cpp          the window itself          vis_window_shows.cpp    opening shows
//   vis_window_private.h    what it shows
#pragma once

#include "sceniva/scene/engine/view_options.h"

#include <QTimer>
#include <QWidget>

namespace Vis
{
class VisWindowPrivate;
}

class VisWindow : public QWidget
{
    Q_OBJECT

public:
    explicit VisWindow(QWidget *parent = nullptr); // the main window
    VisWindow(bool isMainWindow, int mode, QWidget *parent);
    VisWindow(int consoleNumber, QWidget *parent); // for training: shows another console, 1 to 3
    ~VisWindow() override;

public slots:
    void loadShow();
    void loadShowQuad();       // for four consoles that train with the same show
    void loadShowMC(bool tri); // for several that run it together
    void openReportDialog();
    void setSettings();
    void about();
    void updateTitle(Vis::ConnectionState state, const QString &text);
    void checkTitle(); // whether a console that is heard answered in time
    void setFullScreen(bool on);
    void closeOnce();
    void resetGeometry(); // to where the main window stood
    void setMode(int mode);

protected:
    void moveEvent(QMoveEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    VisWindow(bool isMainWindow, int mode, int consoleNumber, QWidget *parent);
    void rememberGeometry();
    void checkNetwork();
    QString roomReport() const;

    // Shows
    bool chooseShow();
    void loadForConsoles(const QString &tooBig, int mode);
    void workFromShow(unsigned universesOfLinkedConsoles);
    void reportLoad(int result);

    Vis::VisWindowPrivate *const d;
    QString connectingTitle;
    bool consoleWasHeard = false;
    QTimer connectTimer;
    QTimer geometryTimer;
    QTimer networkTimer;
    QString networkTrouble; // as the title shows it
    bool showIsUnsaved = false;
    bool closing = false;
};
