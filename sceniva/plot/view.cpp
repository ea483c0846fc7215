/*
 * Shows the plot at a zoom and scroll position that outlast changes of its size. baseScale fits
 * the whole plot into the viewport, and factor multiplies it; requestedFactor and scroll keep what
 * was asked for, so that readBaseScaleFactor can apply both again when the plot changes. Wheel,
 * gestures and buttons all end in setScaleFactor or scrollBy, which keep these values up to date.
 * Background and foreground are painted in viewport pixels, with the symbols drawn between them in
 * the plot's coordinates.
 */
#include "sceniva/plot/view.h"

#include <algorithm>

#include <QApplication>
#include <QGesture>
#include <QMouseEvent>
#include <QScrollBar>

#include "engine/show/settings/options.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

namespace
{

constexpr float SMALLEST_FACTOR = 0.2f;

// Pixels a step, more the nearer the pointer is to an end of the viewport.
int edgeScrollStep(int place, int length)
{
    constexpr int zone = 50, fastest = 5, pixels_per_step = zone / fastest;
    // At 0 or outside the viewport the step is -5, at 25 it is 2 - 5 = -3, at 45 it is -1. The
    // quarter keeps the middle of a small viewport still: at a length of 100 the zone ends at 25.
    if (place < zone && place < length / 4)
        return std::max(place, 0) / pixels_per_step - fastest;
    if (place > length - zone && place > length * 3 / 4)
        return fastest - std::max(length - place, 0) / pixels_per_step;
    return 0;
}

// Lets the painter draw in the viewport's pixels while it lives.
class InPixels
{
public:
    explicit InPixels(QPainter &painter) : painter(painter), world(painter.worldTransform())
    {
        painter.setWorldTransform({});
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    ~InPixels()
    {
        // The view doesn't save the painter's state, so the symbols would be drawn with the pixel
        // transform if it weren't put back here.
        painter.setWorldTransform(world);
        painter.setRenderHint(QPainter::Antialiasing);
    }

private:
    QPainter &painter;
    const QTransform world;
};

} // namespace

View::View(Scene *scene, QWidget *parent) : QGraphicsView(scene, parent), plot(scene)
{
    QFont font = QApplication::font();
    font.setFamily("Verdana");
    setFont(font);
    setViewportUpdateMode(FullViewportUpdate);
    setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    setTransformationAnchor(AnchorViewCenter);
    // Without a saved state, the clip that drawFrame leaves stays in force for the symbols, too.
    setOptimizationFlag(DontSavePainterState);

    if (const Vis::Room *room = plot->room())
        connect(room, &Vis::Room::newShowFile, this, &View::resetScaleFactor);
    connect(plot, &Scene::viewChanged, this, &View::readBaseScaleFactor); // also after the room was built
    connect(plot, &Scene::selectModeChanged, this, &View::setSelectMode);
    connect(this, &View::scaleFactorChanged, plot, &Scene::centreTextLabels);
    for (QScrollBar *bar : {horizontalScrollBar(), verticalScrollBar()})
        connect(bar, &QScrollBar::actionTriggered, this, [this] {
            // Qt emits this signal when the slider has its new position but the bar not yet its
            // new value. Changes of value that come from a new scale don't get here, so they can't
            // overwrite the user's position.
            scroll = {horizontalScrollBar()->sliderPosition(), verticalScrollBar()->sliderPosition()};
        });

    viewport()->grabGesture(Qt::PanGesture);
    viewport()->grabGesture(Qt::PinchGesture);
    viewport()->setAttribute(Qt::WA_AcceptTouchEvents, option_multi_touch != 0);
    updateScrollbarSizes();
}

void View::setSelectMode(SelectMode s)
{
    setDragMode(s == SELECT_ITEMS ? RubberBandDrag : NoDrag);
}

void View::updateScrollbarSizes()
{
    constexpr int wide = 2, extra_wide = 3;
    const int pixels = option_scroll_bars == wide ? 21 : option_scroll_bars == extra_wide ? 40 : 0;
    // One arg call fills both places of %1. An empty sheet leaves the bars at their normal width.
    const auto sheet = [pixels](const char *rule) { return pixels ? QString(rule).arg(pixels) : QString(); };
    horizontalScrollBar()->setStyleSheet(sheet("QScrollBar:horizontal {min-height: %1px;max-height: %1px;}"));
    verticalScrollBar()->setStyleSheet(sheet("QScrollBar:vertical {min-width: %1px;max-width: %1px;}"));
}

// ---- Zoom ------------------------------------------------------------------------------------------------

bool View::roomIsBuilt() const
{
    return plot->room() && plot->room()->isBuilt();
}

void View::applyScale()
{
    // The request itself stays unclamped: a wish for 20 that is cut to 12.5 is met once the plot
    // has grown enough. The limits can't cross, since readBaseScaleFactor keeps the upper one at
    // 1.5 or more.
    factor = std::clamp(requestedFactor, SMALLEST_FACTOR, largestFactor);
    setTransform(QTransform::fromScale(factor * baseScale, factor * baseScale));
    if (roomIsBuilt())
        emit scaleFactorChanged(factor);
    viewport()->update();
}

void View::setScaleFactor(float f, bool force)
{
    if (f == 0 || std::isnan(f))
        f = 1;
    if (f == requestedFactor && !force)
        return;
    requestedFactor = f;
    applyScale();
    // The new transform has moved the bars to keep the centre in view, so their values are the
    // position to remember.
    scroll = {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

void View::resetScaleFactor()
{
    setScaleFactor(1, true);
}

void View::adjustScaleFactor(int i)
{
    // 500 units double the scale, so a usual wheel notch of 120 gives 2^0.24, about 1.18. Starting
    // from the clamped factor lets the zoom turn back from a limit at once.
    setScaleFactor(factor * std::exp2(float(i) / 500));
}

void View::bumpScaleFactor(bool b)
{
    // Goes to the next power of two: from 3 up to 4 or down to 2, and from exactly 2 to 4 or 1.
    const float exponent = std::log2(factor);
    setScaleFactor(std::exp2(b ? std::floor(exponent) + 1 : std::ceil(exponent) - 1));
}

void View::readBaseScaleFactor()
{
    constexpr int margin = 2; // pixels on each side, lest rounding brings scroll bars
    plot->resetSceneRect();   // items may have been moved out of it
    // This size leaves out the scroll bars, so the fit doesn't depend on whether they are showing.
    const QSizeF space = maximumViewportSize().shrunkBy({margin, margin, margin, margin});
    const QSizeF content = plot->sceneRect().size();
    if (!roomIsBuilt() || space.isEmpty() || content.isEmpty())
        return;
    baseScale = std::min(space.width() / content.width(), space.height() / content.height());
    // A plot of 20 by 15 metres has a diagonal of 25 and can be enlarged 12.5 times, which leaves
    // about 2 metres of it in view.
    largestFactor = std::max(float(std::hypot(content.width(), content.height()) / 2), 1.5f);
    applyScale();
    setHScroll(scroll.x());
    setVScroll(scroll.y());
}

void View::readScaleFactor()
{
    setScaleFactor(float(transform().m11() / baseScale), true);
}

void View::fitToSelected()
{
    const QRectF selected = plot->sceneRectSelected();
    if (selected.isEmpty())
        return;
    fitInView(selected, Qt::KeepAspectRatio);
    // fitInView has set the transform past our own factor. This reads it back and clamps it, which
    // can shift the view, so the centring comes afterwards and the empty scroll then records where
    // the bars ended up.
    readScaleFactor();
    centerOn(selected.center());
    scrollBy({});
    plot->stopRubberBanding();
}

// ---- Scrolling -------------------------------------------------------------------------------------------

void View::setHScroll(int v)
{
    // Kept even if the bar's present range cuts it short, for the next readBaseScaleFactor.
    scroll.setX(v);
    horizontalScrollBar()->setValue(v);
}

void View::setVScroll(int v)
{
    scroll.setY(v);
    verticalScrollBar()->setValue(v);
}

void View::scrollBy(const QPoint &pixels)
{
    // Counts from where the bar really is, so that scrolling on at an end doesn't pile up a
    // distance to be undone.
    setHScroll(horizontalScrollBar()->value() + pixels.x());
    setVScroll(verticalScrollBar()->value() + pixels.y());
}

void View::scrollTime()
{
    scrollBy(autoScrollStep);
}

void View::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == autoScrollTimer.timerId())
        scrollTime();
    else
        QGraphicsView::timerEvent(event);
}

void View::wheelEvent(QWheelEvent *event)
{
    constexpr int angle_per_pixel = 5;
    if (event->modifiers() & Qt::ShiftModifier)
        adjustScaleFactor(event->angleDelta().y());
    else
        scrollBy(-event->angleDelta() / angle_per_pixel);
}

void View::mouseMoveEvent(QMouseEvent *event)
{
    constexpr int step_ms = 16;
    autoScrollStep = {};
    if (event->buttons() & Qt::LeftButton) {
        if (horizontalScrollBar()->isVisible())
            autoScrollStep.setX(edgeScrollStep(event->x(), viewport()->width()));
        if (verticalScrollBar()->isVisible())
            autoScrollStep.setY(edgeScrollStep(event->y(), viewport()->height()));
    }
    // The timer goes on scrolling while the pointer rests near an edge. A running one isn't
    // started again, or quick moves would keep putting off its next step.
    if (autoScrollStep.isNull())
        autoScrollTimer.stop();
    else if (!autoScrollTimer.isActive())
        autoScrollTimer.start(step_ms, this);
    QGraphicsView::mouseMoveEvent(event);
}

// The scene gets releases also while the console is locked, to end a drag or rubber band that was begun
// before.
void View::mouseReleaseEvent(QMouseEvent *event)
{
    autoScrollTimer.stop();
    QGraphicsView::mouseReleaseEvent(event);
}

bool View::viewportEvent(QEvent *event)
{
    if (event->type() != QEvent::Gesture)
        return QGraphicsView::viewportEvent(event);
    followGestures(*static_cast<QGestureEvent *>(event));
    return true;
}

// Pan and pinch gestures end the rubber band that their first finger has begun.
void View::followGestures(const QGestureEvent &event)
{
    if (const auto *pan = static_cast<QPanGesture *>(event.gesture(Qt::PanGesture))) {
        scrollBy(-pan->delta().toPoint());
        plot->stopRubberBanding();
    }
    if (const auto *pinch = static_cast<QPinchGesture *>(event.gesture(Qt::PinchGesture))) {
        // A pinch of 1.3 gives 3.3 / 3 = 1.1.
        setScaleFactor(factor * float(pinch->scaleFactor() + 2) / 3); // a third of the change
        plot->stopRubberBanding();
    }
}

// ---- Painting --------------------------------------------------------------------------------------------

DrawingArea View::visibleArea() const
{
    const QRectF pixels = viewport()->rect();
    return {pixels, viewportTransform().inverted().mapRect(pixels)};
}

void View::drawBackground(QPainter *painter, const QRectF &)
{
    const InPixels inPixels(*painter);
    const DrawingArea area = visibleArea();
    painter->fillRect(area.device, plot->plotStyle().backgroundColour());
    if (plot->frameWidth() <= 0)
        return;
    painter->setClipRect(viewport()->rect());
    plot->drawFrame(*painter, area);
    plot->drawReferences(*painter, area);
}

void View::drawForeground(QPainter *painter, const QRectF &)
{
    const InPixels inPixels(*painter);
    // The painter has lost its transform to InPixels, so the labels need the view's own to find
    // their places.
    plot->drawTextLabels(*painter, viewportTransform());
    plot->drawDatum(*painter, visibleArea());
    if (!plot->isRubberBanding())
        return;
    painter->setPen(atScale(hairline(Qt::yellow), *painter));
    painter->setBrush(Qt::NoBrush);
    // Mapped to pixels, the band keeps a thin line at any zoom.
    painter->drawRect(viewportTransform().mapRect(plot->rubberBandRect()).toRect());
}

} // namespace Plot
