/*
 * Lays out a dimmed screenshot, the feed's picture and the draggable frame in one coordinate
 * system. A drag only emits areaChanged; the items move when setArea brings an area back.
 * Screenshots are renewed by a timer, and each one also renews the scene's rectangle, whose change
 * makes the view fit itself again and so sets the handle size.
 */
#include "media/src/capture/windows/screen_geometry_scene.h"

#include "media/src/capture/feeds/desktop.h"
#include "media/src/capture/windows/screen_geometry_handle.h"

ScreenGeometryScene::ScreenGeometryScene(QObject *parent)
    : QGraphicsScene(parent), screenshot(addPixmap({})), preview(addPixmap({})),
      frame(new ScreenGeometryHandle(0))
{
    constexpr int screenshotInterval = 250;
    screenshot->setOpacity(0.5);
    // The negative values keep both pictures beneath the frame, with the feed's output over the
    // screenshot.
    screenshot->setZValue(-2);
    screenshot->setTransformationMode(Qt::SmoothTransformation);
    preview->setZValue(-1);
    addItem(frame);
    for (int i = 1; i < ScreenGeometryHandle::COUNT; ++i)
        handles.push_back(new ScreenGeometryHandle(i, frame));
    grabScreenShot();
    startTimer(screenshotInterval, Qt::CoarseTimer);
}

void ScreenGeometryScene::timerEvent(QTimerEvent *)
{
    grabScreenShot();
}

void ScreenGeometryScene::setScreen(uint index)
{
    if (!ScreenCapture::screenAt(int(index)))
        return;
    screen = int(index);
    grabScreenShot();
}

void ScreenGeometryScene::grabScreenShot()
{
    QScreen *shown = ScreenCapture::screenAt(screen);
    screenshot->setPixmap(shown ? ScreenCapture::grabDesktop(shown, {{}, ScreenCapture::pixelSize(shown)})
                                : QPixmap());
    updateSizes();
}

void ScreenGeometryScene::setArea(const QRect &accepted)
{
    // The new area is stored before the comparison; an equal one needs no new layout.
    if (std::exchange(area, accepted) == accepted)
        return;
    updateSizes();
    positionItems();
}

void ScreenGeometryScene::adjustArea(int left, int top, int right, int bottom)
{
    if (left || top || right || bottom)
        emit areaChanged(area.adjusted(left, top, right, bottom));
}

void ScreenGeometryScene::setPixmap(const QPixmap &pixmap)
{
    preview->setPixmap(pixmap);
    positionItems();
}

void ScreenGeometryScene::setHandleSize(float sz)
{
    if (std::exchange(handleSize, sz) != sz)
        positionItems();
}

// Fits the screen into the view. An area that lies off the screen has to be visible too, so that it can be
// dragged back.
float ScreenGeometryScene::setViewport(const QSizeF &sz)
{
    constexpr float handleViewSize = 6;
    if (sceneRect().isEmpty() || sz.isEmpty())
        return 1;
    // The smaller ratio lets both directions fit. A scene of 1920 x 1080 in a view of 960 x 600
    // gives 0.5, so handles become 12 units wide and still look 6 pixels wide.
    const auto scale = float(std::min(sz.height() / height(), sz.width() / width()));
    setHandleSize(handleViewSize / scale);
    return scale;
}

void ScreenGeometryScene::updateSizes()
{
    // A negative size, like that of a default QSize, becomes empty and adds nothing to the area.
    const QSize size = ScreenCapture::pixelSize(ScreenCapture::screenAt(screen));
    setSceneRect(area.united(QRect({}, size.expandedTo({0, 0}))));
}

void ScreenGeometryScene::positionItems()
{
    // At least 1 x 1, because the divisions below would fail while there is no picture.
    const QSizeF picture = preview->pixmap().size().expandedTo({1, 1});
    preview->setPos(area.topLeft());
    preview->setTransform(
        QTransform::fromScale(area.width() / picture.width(), area.height() / picture.height()));
    // The handles are children of the frame and move with it, so they need only the area's size.
    frame->setPos(area.topLeft());
    frame->setRect({QPointF(), area.size()});
    for (ScreenGeometryHandle *handle : handles)
        handle->place(area.size(), double(handleSize));
}
