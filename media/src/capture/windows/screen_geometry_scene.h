// The chooser of a capture area: a live picture of the screen with a frame to drag. Its units are the
// screen's device pixels. It only asks for changes; the area that the feed accepts comes back by setArea.
#pragma once

#include <QGraphicsScene>
#include <vector>

class ScreenGeometryHandle;

class ScreenGeometryScene : public QGraphicsScene
{
    Q_OBJECT

public:
    explicit ScreenGeometryScene(QObject *parent = nullptr);

signals:
    void areaChanged(const QRect &area);

public slots:
    void setScreen(uint index); // ignores the number of a missing screen
    void setArea(const QRect &accepted);
    void adjustArea(int left, int top, int right, int bottom);
    void setPixmap(const QPixmap &pixmap); // the feed's output, shown over the area
    void setHandleSize(float sz);
    void grabScreenShot();
    float setViewport(const QSizeF &sz); // gives the scale at which the screen fits
    void updateSizes();
    void positionItems();

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    QGraphicsPixmapItem *screenshot;
    QGraphicsPixmapItem *preview;
    ScreenGeometryHandle *frame;
    std::vector<ScreenGeometryHandle *> handles;
    float handleSize = 1;
    int screen = 0;
    QRect area;
};
