// Keeps the camera and the select mode of one place in the main window, whose views come and go with the
// window's mode.
#pragma once

#include "sceniva/shell/view/view.h"

#include <QObject>
#include <vector>

namespace Vis
{

class WidgetParamStore : public QObject
{
    Q_OBJECT

public slots:
    void connectWidget(Vis::View *widget); // the view takes the stored values, then the store follows it
    void initWidget(Vis::View *widget);    // a store without values takes those of the view
    void disconnectVis();                  // the values stay
    void forgetCamera();                   // for a new show, whose room is another; a view does so itself

private:
    QVector3D target;
    float azimuth = 0, elevation = 0, distance = 0;
    float zoom = 0; // 0: there is no camera of this show
    bool hadView = false;
    ProjectionType projection = PROJECTION_PERSPECTIVE;
    SelectMode selectMode = SelectMode::Navigate;
    std::vector<QMetaObject::Connection> connections;
};

} // namespace Vis
