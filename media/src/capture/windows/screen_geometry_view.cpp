#include "media/src/capture/windows/screen_geometry_view.h"

#include "media/src/capture/windows/screen_geometry_scene.h"

#include <QGLWidget>

ScreenGeometryView::ScreenGeometryView(ScreenGeometryScene *chooser, QWidget *parent)
    : QGraphicsView(chooser, parent), chooser(chooser)
{
    if (QGLFormat::hasOpenGL())
        setViewport(new QGLWidget);
    // OpenGL keeps nothing of the last picture, so all of it is drawn.
    setViewportUpdateMode(FullViewportUpdate);
    setMinimumSize(160, 120);
    // The view's own wish is ignored: it would be the size of the screen.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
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
