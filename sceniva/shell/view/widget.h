// A pane with a 3D view, and the tools that steer its camera and choose what a click selects.
#pragma once

#include "sceniva/shell/view/view.h"
#include "sceniva/shell/view/window_child.h"

#include <memory>

class QActionGroup;

namespace Vis
{

class Widget : public WindowChild
{
    Q_OBJECT

public:
    // followSettings: see View::connectSettings.
    Widget(int roomSlot, std::shared_ptr<Settings> settings, bool followSettings, QWidget *parent = nullptr);
    ~Widget() override;

    View *view() const { return shown; }

public slots:
    void setProjection(Vis::ProjectionType projection); // what the tools show, not the view's

private:
    struct Tool {
        const char *icon, *text, *tip;
    };

    QAction *addTool(const Tool &tool, QActionGroup *group = nullptr);
    void addSelectTools();
    void addCameraTools();

    const std::shared_ptr<Settings> settings;
    const std::shared_ptr<Room> room;
    View *const shown;
    QActionGroup *const projections;
};

} // namespace Vis
