#pragma once
// Shows a plot's scene: zoom, scrolling, and what is painted under and over the symbols. The zoom is a factor
// on the scale at which the whole scene fits, so it outlasts rebuilds and changes of the window's size.

#include <QBasicTimer>
#include <QGraphicsView>

#include "sceniva/plot/vocabulary.h"

class QGestureEvent;

namespace Plot
{

class Scene;
struct DrawingArea;

class View : public QGraphicsView
{
    Q_OBJECT

public:
    explicit View(Scene *scene, QWidget *parent = nullptr);

    float scaleFactor() const { return factor; } // 1 = the whole plot

signals:
    void scaleFactorChanged(float scaleFactor);

public slots:
    void resetScaleFactor();
    void setScaleFactor(float f, bool force = false);
    void adjustScaleFactor(int i); // 500 doubles it
    void bumpScaleFactor(bool b);  // to the next power of two, up or down
    void fitToSelected();
    void readBaseScaleFactor(); // after the scene or the view changed its size
    void readScaleFactor();     // after Qt changed the zoom
    void setHScroll(int v);
    void setVScroll(int v);
    void scrollTime(); // one step of scrolling while something is dragged near an edge
    void setSelectMode(Plot::SelectMode s);
    void updateScrollbarSizes();

protected:
    void timerEvent(QTimerEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void drawBackground(QPainter *painter, const QRectF &rect) override;
    void drawForeground(QPainter *painter, const QRectF &rect) override;

private:
    bool roomIsBuilt() const;
    void applyScale();
    void scrollBy(const QPoint &pixels);
    void followGestures(const QGestureEvent &event);
    DrawingArea visibleArea() const;

    Scene *const plot;
    float factor = 1, requestedFactor = 1, largestFactor = 1;
    qreal baseScale = 1;
    QPoint scroll; // what the scroll bars go back to after the scene was fitted anew
    QBasicTimer autoScrollTimer;
    QPoint autoScrollStep;
};

} // namespace Plot
