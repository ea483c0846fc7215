/*
 * Builds a pane around a View and keeps its tools, menus and labels in step with it. Clicks go to
 * the settings or the view, and the display follows from their signals. Of the two bars, toolbar
 * and status bar, one is shown at a time, and the projection and frame rate labels move between
 * them.
 */
#include "sceniva/shell/view/widget.h"

#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/grid_from_plane_dialog.h"

#include <QActionGroup>
#include <QComboBox>
#include <QLabel>
#include <QLayout>

namespace Vis
{

namespace
{

constexpr float LIGHT_ROOM = 1.0f, DARK_ROOM = 0.1f;

} // namespace

Widget::Widget(int roomSlot, std::shared_ptr<Settings> viewSettings, bool followSettings, bool followsSource,
               QWidget *parent)
    : WindowChild(parent), settings(std::move(viewSettings)), room(vis_room(roomSlot)),
      fixedOutput(!followsSource), shown(new View(room, this)), selectModes(new QActionGroup(this)),
      projections(new QActionGroup(this)), sources(new QActionGroup(this))
{
    shown->connectSettings(settings.get(), followSettings);
    shown->setFocusPolicy(Qt::StrongFocus);
    shown->setMinimumSize(120, 90);
    shown->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
    shown->installEventFilter(this);

    // The order matters: makeMenus adds actions that makeCameraTools creates, makeStatusBar places
    // the label from makeLabels, and fillToolbar creates the layout that showToolbar fills.
    makeSelectTools();
    makeCameraTools();
    makeMenus();
    makeLabels();
    makeStatusBar();
    fillToolbar();
    layout()->addWidget(shown);

    connect(shown, &View::projectionChanged, this, &Widget::setProjection);
    connect(settings.get(), &Settings::sourceChanged, this, &Widget::setSource);
    connect(settings.get(), &Settings::roomBrightnessChanged, this, &Widget::setViewIntensity);
    connect(settings.get(), &Settings::isBriskoChanged, this, &Widget::updateIsBrisko);
    connect(settings.get(), &Settings::connectionStateChanged, this, &Widget::onConnectionStateChange);
    // Signals report later changes only, so the present state is applied once by hand, after the
    // menus and the source box exist.
    setProjection(shown->projection());
    setSource(settings->source());
    setViewIntensity(settings->roomBrightness());
    updateIsBrisko(settings->isBrisko());
    onConnectionStateChange();
    showToolbar();
}

Widget::~Widget()
{
    // Left to the base class, it would go with the other children, after this class's members.
    delete shown; // while the settings and the room are there
}

// ---- What the tools and menus show -----------------------------------------------------------------------

// While a DMX camera steers the view there is nothing to choose.
void Widget::setProjection(ProjectionType projection)
{
    const QList<QAction *> actions = projections->actions();
    // projections holds five actions, so 0 to 4 checks one; a higher value disables them and
    // leaves the last choice checked.
    const bool chosen = projection < uint32_t(actions.size());
    projections->setEnabled(chosen);
    if (chosen) {
        actions[int(projection)]->setChecked(true);
    }
    const bool perspective = projection == PROJECTION_PERSPECTIVE || projection == PROJECTION_DMX_PERSPECTIVE;
    projectionLabel->setText(perspective ? tr("Pers") : tr("Orth"));
}

void Widget::setSource(Source source)
{
    // A fixed pane has neither source actions nor a source box.
    if (fixedOutput || int(source) >= sources->actions().size()) {
        return;
    }
    sources->actions()[source]->setChecked(true);
    // Setting the index by code doesn't emit activated, so this is not sent back to the settings.
    sourceBox->setCurrentIndex(sourceBox->findData(int(source)));
}

void Widget::setViewIntensity(float brightness)
{
    const bool light = brightness > 0.5f;
    // The action names what a click brings: at 1.0 it offers Dark.
    intensity->setText(light ? tr("Dark") : tr("Light"));
    intensity->setToolTip(light ? tr("Darken Room") : tr("Light up Room"));
}

// Only a console can send anything but its output.
void Widget::onConnectionStateChange()
{
    const bool connected = settings->connectionState() == CONNECTION_READY;
    sources->setEnabled(!fixedOutput && connected);
    if (sourceBox) {
        sourceBox->setEnabled(connected);
    }
}

void Widget::updateIsBrisko(bool isBrisko)
{
    menus = {viewMenu};
    if (sourceMenu) {
        sourceMenu->menuAction()->setVisible(!isBrisko); // the menu may stand in the menu bar now
        if (!isBrisko) {
            menus.push_back(sourceMenu);
        }
    }
}

void Widget::setOutputName(QString name)
{
    emit outputNameChanged(QString(" %1 ").arg(name));
}

// ---- What they do ----------------------------------------------------------------------------------------

void Widget::swapViewIntensity()
{
    settings->setRoomBrightness(settings->roomBrightness() < 0.5f ? LIGHT_ROOM : DARK_ROOM);
}

void Widget::resetView()
{
    if (shown->followsSettings()) {
        settings->resetVisualiser();
        return;
    }
    settings->resetSourceAndBrightness();
    shown->setProjection(PROJECTION_PERSPECTIVE);
    shown->resetCameraViews();
}

void Widget::gridFromPlaneDialog()
{
    auto *dialog = new GridFromPlaneDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->show();
}

// The labels go along to the bar that is shown.
void Widget::showToolbar()
{
    // fpsLabel has no parent until it is first placed in a bar, so the first call goes on even if
    // the toolbar shows already.
    if (!toolbar->isHidden() && fpsLabel->parent()) {
        return;
    }
    statusBar->hide();
    // toolbarLabels holds only a stretch here, so the indexes give projection, stretch, frame
    // rate. Inserting also takes a label out of the other bar's layout.
    toolbarLabels->insertWidget(0, projectionLabel);
    toolbarLabels->insertWidget(2, fpsLabel);
    toolbar->show();
}

void Widget::hideToolbar()
{
    if (toolbar->isHidden() && fpsLabel->parent()) {
        return;
    }
    toolbar->hide();
    // From name and stretch this makes name, projection, stretch, frame rate.
    statusLabels->insertWidget(1, projectionLabel);
    statusLabels->insertWidget(3, fpsLabel);
    statusBar->show();
}

} // namespace Vis
