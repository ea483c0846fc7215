// A pane with a 3D view: the tools and menus that steer its camera, choose what a click selects and what of
// the console it shows.
//
//   widget.cpp          set-up, and what the pane does      widget_tools.cpp    its tools, menus and labels
#pragma once

#include "sceniva/shell/view/view.h"
#include "sceniva/shell/view/window_child.h"

#include <memory>

class QActionGroup;
class QComboBox;
class QHBoxLayout;
class QLabel;
class QVBoxLayout;

namespace Vis
{

class Widget : public WindowChild
{
    Q_OBJECT

public:
    // followSettings: see View::connectSettings. followsSource: the user picks what the pane shows; else it
    // always shows one output, whose name it carries.
    Widget(int roomSlot, std::shared_ptr<Settings> settings, bool followSettings, bool followsSource,
           QWidget *parent = nullptr);
    ~Widget() override;

    View *view() const { return shown; }

signals:
    void outputNameChanged(QString newName);

public slots:
    // What the tools and menus show
    void setProjection(Vis::ProjectionType projection);
    void setSource(Vis::Source source);
    void setViewIntensity(float intensity);
    void onConnectionStateChange();
    void updateIsBrisko(bool isBrisko);
    void setOutputName(QString name); // of a pane that doesn't follow the source

    void swapViewIntensity(); // between a light and a dark room
    void resetView();
    void gridFromPlaneDialog();
    void showToolbar() override;
    void hideToolbar() override; // a thin bar with the pane's labels takes its place

private:
    struct Tool {
        const char *icon, *text, *tip;
    };

    // Tools and menus
    QAction *makeAction(const Tool &tool, QActionGroup *group = nullptr);
    void makeSelectTools();
    void makeCameraTools();
    void makeMenus();
    void makeSourceMenu();
    void fillToolbar();
    QWidget *makeSourceBox();
    QLabel *makeOutputLabel();

    // Labels
    void makeLabels();
    void makeStatusBar();

    const std::shared_ptr<Settings> settings;
    const std::shared_ptr<Room> room;
    const bool fixedOutput;
    View *const shown;

    QActionGroup *const selectModes, *const projections, *const sources;
    QAction *fitToRoom, *deselectHeads, *resetVisualiser, *intensity;
    QMenu *viewMenu, *sourceMenu = nullptr;
    QComboBox *sourceBox = nullptr;

    QLabel *fpsLabel, *projectionLabel, *nameLabel;
    QVBoxLayout *toolbarLabels;
    QFrame *statusBar;
    QHBoxLayout *statusLabels;
};

} // namespace Vis
