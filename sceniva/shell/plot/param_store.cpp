/*
 * Carries plot settings over from one scene and view to the next. Connecting first pushes the
 * stored values in, then follow() ties signals to the members they update, until disconnectPlot()
 * cuts these ties together.
 */
#include "sceniva/shell/plot/param_store.h"

#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/view.h"

#include <QScrollBar>

namespace Plot
{

template <typename Sender, typename Signal, typename Value>
void ParamStore::follow(const Sender *sender, Signal changed, Value &kept)
{
    // The lambda writes through a reference, so kept must live as long as this store, whose end
    // also ends the connection.
    connections.push_back(connect(sender, changed, this, [&kept](Value now) { kept = now; }));
}

void ParamStore::connectScene(Scene *scene)
{
    // Elevation goes above the low byte, which holds the filter: elevation 2 with filter 3 gives
    // 515.
    scene->setFilterAndElevation(uint16_t(elevation * 256 + filter));
    scene->setGroup(group);
    scene->setAttachObject(attachObject);
    scene->setSelectMode(selectMode, true);
    scene->setDisplayMode(displayMode);
    scene->setPlotRotation(plotRotation);

    // Following starts only now, else a signal from one setter could overwrite a stored value not
    // yet passed on.
    follow(scene, &Scene::elevationChanged, elevation);
    follow(scene, &Scene::filterChanged, filter);
    follow(scene, &Scene::groupChanged, group);
    follow(scene, &Scene::attachObjectChanged, attachObject);
    follow(scene, &Scene::displayModeChanged, displayMode);
    follow(scene, &Scene::selectModeChanged, selectMode);
    follow(scene, &Scene::plotRotationChanged, plotRotation);
}

void ParamStore::connectView(View *view)
{
    view->setScaleFactor(scaleFactor);
    view->setHScroll(hScroll);
    view->setVScroll(vScroll);

    follow(view, &View::scaleFactorChanged, scaleFactor);
    follow(view->horizontalScrollBar(), &QScrollBar::valueChanged, hScroll);
    follow(view->verticalScrollBar(), &QScrollBar::valueChanged, vScroll);
}

// Must come before the plot is torn down, or changes signalled while it empties would replace the
// stored values.
void ParamStore::disconnectPlot()
{
    for (const QMetaObject::Connection &connection : connections) {
        disconnect(connection);
    }
    connections.clear();
}

} // namespace Plot
