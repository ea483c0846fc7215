// The inner half of a window: its views, which come and go with the window's mode, and its menus.
//
//   vis_window_private.cpp    modes, the active pane, the console's state
//   window_layout.cpp         the views of each mode
//   window_menus.cpp          "File" and "Window"; the active pane's menus stand between them
#pragma once

#include "sceniva/scene/engine/view_options.h"
#include "sceniva/shell/plot/param_store.h"
#include "sceniva/shell/plot/widget.h"
#include "sceniva/shell/view/widget.h"
#include "sceniva/shell/view/widget_param_store.h"
#include "sceniva/shell/window/window_mode.h"

#include <QPointer>
#include <array>
#include <map>

class QFrame;
class QGridLayout;
class QMenuBar;
class QSplitter;
class QVBoxLayout;
class VisWindow;

namespace Vis
{

class VisWindowPrivate : public QObject
{
    Q_OBJECT

public:
    VisWindowPrivate(bool isMainWindow, int mode, int consoleNumber, VisWindow *parent);

    QVBoxLayout *windowLayout() const { return layout; }
    int windowMode() const { return mode; }
    Widget *view(int slot) const { return views[size_t(slot)]; }
    Plot::Widget *plot() const { return plotWidget; }
    void useConsoleInputs(bool used);
    void deleteViews(); // and the plot. Their cameras and settings are kept

    const bool isMainWindow;
    const int consoleNumber; // 1 to 3 in training windows
    QAction *fullScreenAction = nullptr;

signals:
    void hideToolbars();
    void showToolbars();

public slots:
    void setMode(int mode);
    void setTempSplitPreview(bool on); // asked for by the console
    void livePreviewEnabledHasChanged(bool enabled);
    void setActiveWidget(Vis::WindowChild *w);
    void updateRenderOptions(Vis::RenderOptions options);
    void updateIsBrisko(bool otherFamily);
    void updateConnectionState(int state);
    void startSync();
    void stopSync();
    void openNewWindow();
    void openNewTrainingWindow();
    void openWeb();

protected:
    void timerEvent(QTimerEvent *event) override; // names the consoles of a multi-console mode

private:
    // Modes
    int possibleMode(int requested) const;
    void updateModeActions();
    void followConsoles(bool on);

    // Layout
    void rebuildLayout();
    void buildSplitter(std::initializer_list<int> viewSlots);
    void buildGrid();
    Widget *createView(int slot, bool only = false);
    Plot::Widget *createPlot(bool only);
    void adoptPane(WindowChild *pane, bool only);

    // Menus
    void buildMenus();
    void buildFileMenu();
    void buildWindowMenu();
    void addModes(QMenu *menu);
    void addWebButton();
    void setVerticalSplit(bool on);

    VisWindow *const window;
    const std::shared_ptr<Settings> settings;
    int mode;
    std::array<QPointer<Widget>, 5> views; // 0 to 3 one for each console, 4 what all of them put out
    std::array<WidgetParamStore, 5> viewParams;
    QPointer<Plot::Widget> plotWidget;
    Plot::ParamStore plotParams;

    QVBoxLayout *layout;
    QPointer<QFrame> container; // of the grid
    QPointer<QSplitter> splitter;
    QPointer<WindowChild> activeWidget;
    std::vector<QPointer<QMenu>> widgetMenus; // of the active pane, now in the menu bar

    QMenuBar *menuBar;
    QMenu *windowMenu = nullptr;
    std::map<int, QAction *> modeActions;
    QAction *startSyncAction = nullptr, *stopSyncAction = nullptr, *trainingAction = nullptr;
    QAction *verticalSplitAction = nullptr;

    bool usesConsoleInputs = false;
    bool toolbarsHidden;
    bool tempSplitPreview = false; // the console asked for the live/preview view, not the user
    int consoleLabelTimer = 0;
    int nextTrainingConsole = 1, trainingConsoleCount = 1;
};

} // namespace Vis
