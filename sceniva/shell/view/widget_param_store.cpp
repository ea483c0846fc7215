/*
 * Carries camera, projection and select mode from one view to the next. connectWidget first brings
 * the view and the stored values into line and then records later changes by signal; disconnectVis
 * ends that but keeps the values for the next view.
 */
#include "sceniva/shell/view/widget_param_store.h"

namespace Vis
{

void WidgetParamStore::initWidget(View *widget)
{
    if (hadView) {
        if (!widget->followsSettings()) {
            widget->setProjection(projection); // first: it brings a camera of its own
        }
        widget->setSelectMode(selectMode);
    }
    // A view that follows the settings keeps its own projection; a camera stored for another one
    // is then not applied.
    if (zoom > 0 && widget->projection() == projection) {
        widget->setTargetX(target.x());
        widget->setTargetY(target.y());
        widget->setTargetZ(target.z());
        widget->setAzimuth(azimuth);
        widget->setElevation(elevation);
        widget->setDistance(distance);
        widget->setZoom(zoom);
    }
    const OrbitCamera &camera = widget->camera();
    target = camera.target;
    azimuth = camera.azimuth;
    elevation = camera.elevation;
    distance = camera.distance;
    zoom = camera.zoom;
    projection = widget->projection();
    selectMode = widget->selectMode();
    hadView = true;
}

void WidgetParamStore::forgetCamera()
{
    if (connections.empty()) {
        zoom = 0;
    }
}

void WidgetParamStore::connectWidget(View *widget)
{
    // Before the signals are connected: the camera that setProjection brings would otherwise
    // overwrite the stored one before it is applied.
    initWidget(widget);
    const auto follow = [&](auto signal, auto store) {
        connections.push_back(connect(widget, signal, this, store));
    };
    follow(&View::targetXChanged, [this](float x) { target.setX(x); });
    follow(&View::targetYChanged, [this](float y) { target.setY(y); });
    follow(&View::targetZChanged, [this](float z) { target.setZ(z); });
    follow(&View::azimuthChanged, [this](float a) { azimuth = a; });
    follow(&View::elevationChanged, [this](float e) { elevation = e; });
    follow(&View::distanceChanged, [this](float d) { distance = d; });
    follow(&View::zoomChanged, [this](float z) { zoom = z; });
    follow(&View::projectionChanged, [this](ProjectionType now) {
        if (!(now & PROJECTION_DMX_CAMERA)) {
            projection = now;
        }
    });
    follow(&View::selectModeChanged, [this](SelectMode mode) { selectMode = mode; });
}

void WidgetParamStore::disconnectVis()
{
    for (const QMetaObject::Connection &connection : connections) {
        disconnect(connection);
    }
    // forgetCamera takes an empty list to mean that no view is followed.
    connections.clear();
}

} // namespace Vis
