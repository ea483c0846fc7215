#include "sceniva/shell/view/widget.h"

#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

#include <QActionGroup>
#include <QLayout>

namespace Vis
{

Widget::Widget(int roomSlot, std::shared_ptr<Settings> viewSettings, bool followSettings, QWidget *parent)
    : WindowChild(parent), settings(std::move(viewSettings)), room(vis_room(roomSlot)),
      shown(new View(room, this)), projections(new QActionGroup(this))
{
    shown->connectSettings(settings.get(), followSettings);
    shown->setFocusPolicy(Qt::StrongFocus);
    shown->setMinimumSize(120, 90);
    shown->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
    shown->installEventFilter(this);
    layout()->addWidget(shown);

    addSelectTools();
    toolbar->addSeparator();
    addCameraTools();
    toolbar->addSeparator();
    connect(addTool({"deselect", "Deselect\r\nHeads", "deselect"}), &QAction::triggered, room.get(),
            &Room::deselectAll);
}

Widget::~Widget()
{
    delete shown; // while the settings and the room are there
}

QAction *Widget::addTool(const Tool &tool, QActionGroup *group)
{
    QAction *action = toolbar->addAction(makeToolIcon(tool.icon), tr(tool.text));
    action->setToolTip(tr(tool.tip));
    action->setCheckable(group);
    action->setActionGroup(group);
    return action;
}

void Widget::addSelectTools()
{
    static constexpr Tool tools[] = {
        {"MoveCamera", "&Move\r\nCamera", "Use the mouse to move the camera around the scene"},
        {"SelectFixtures", "Select\r\n&Fixtures", "Select whole fixtures and their elements"},
        {"SelectElements", "Select\r\n&Elements", "Select individual elements of fixtures"},
    };
    auto *group = new QActionGroup(this);
    for (const SelectMode mode : {SelectMode::Navigate, SelectMode::Fixtures, SelectMode::Elements}) {
        QAction *action = addTool(tools[int(mode)], group);
        action->setChecked(mode == shown->selectMode());
        connect(action, &QAction::triggered, shown, [this, mode] { shown->setSelectMode(mode); });
        connect(shown, &View::selectModeChanged, action, [action, mode](SelectMode now) {
            if (now == mode) {
                action->setChecked(true);
            }
        });
    }
}

void Widget::addCameraTools()
{
    static constexpr Tool tools[] = {
        // in the order of ProjectionType
        {"ProjPers", "&Per\r\nView", "Switch to Perspective view"},
        {"ProjTop", "&Top\r\nView", "Switch to top view"},
        {"ProjFront", "&Front\r\nView", "Switch to front view"},
        {"ProjSide", "&Side\r\nView", "Switch to side view"},
        {"ProjFree", "&Free\r\nView", "Switch to free view"},
    };
    connect(addTool({"WholePlot", "&Fit to\r\nwhole room", "View the whole room."}), &QAction::triggered,
            shown, &View::resetCameraViews);
    for (uint32_t i = 0; i < std::size(tools); i++) {
        connect(addTool(tools[i], projections), &QAction::triggered, shown,
                [this, i] { shown->setProjection(ProjectionType(i)); });
    }
    setProjection(shown->projection());
    connect(shown, &View::projectionChanged, this, &Widget::setProjection);
}

// While a DMX camera steers the view there is nothing to choose.
void Widget::setProjection(ProjectionType projection)
{
    const QList<QAction *> actions = projections->actions();
    const bool chosen = projection < uint32_t(actions.size());
    projections->setEnabled(chosen);
    if (chosen) {
        actions[int(projection)]->setChecked(true);
    }
}

} // namespace Vis
