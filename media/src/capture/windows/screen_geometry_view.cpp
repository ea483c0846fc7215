#include "media/src/capture/windows/screen_geometry_view.h"

#include "media/src/capture/windows/screen_geometry_scene.h"

#include <QGLWidget>

ScreenGeometryView::ScreenGeometryView(ScreenGeometryScene *chooser, QWidget *parent)
    : QGraphicsView(chooser, parent), chooser(chooser)
{
    if (QGLFormat::hasOpenGL())
        setViewport(new QGLWidget);
    setViewportUpdateMode(FullViewportUpdate); // OpenGL keeps nothing of the last picture
    setMinimumSize(160, 120);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored); // or it asks for the size of the screen
    setAlignment(Qt::AlignCenter);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setBackgroundRole(QPalette::Dark);
    setBackgroundBrush(palette().dark());
    connect(chooser, &QGraphicsScene::sceneRectChanged, this, &ScreenGeometryView::fit);
}

void ScreenGeometryView::fit()
{
    const auto scale = double(chooser->setViewport(viewport()->size()));
    setTransform(QTransform::fromScale(scale, scale));
}

void ScreenGeometryView::resizeEvent(QResizeEvent *event)
{
    fit();
    QGraphicsView::resizeEvent(event);
}
