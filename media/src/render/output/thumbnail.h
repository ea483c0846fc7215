#pragma once

#include "media/src/render/gl/enableable.h"
#include "media/src/render/output/framebuffer_pixmap.h"

#include <QElapsedTimer>
#include <QObject>

// A small live picture of a layer, for consoles and the HUD. The output window updates it after each frame.
class Thumbnail : public QObject, public RenderTarget
{
    Q_OBJECT
    Q_INTERFACES(RenderTarget)

public:
    // `source` draws the layer that `activity` tells about. Both have to outlive the thumbnail's updates.
    Thumbnail(const LayerContext &context, int width, int height, const Enableable &activity,
              Renderable &source);
    ~Thumbnail() override; // tells everybody with an empty picture

    void setSize(int width, int height);       // from the next picture on. 0 draws none
    void setFrameRate(unsigned fps);           // 0 draws no more
    void postpone(int ms);                     // so that not all thumbnails are drawn at once
    void setSaveFile(const QString &fileName); // of the next picture alone

    void update(const QElapsedTimer &frameTimer, SequenceNumber sequence);

    void prepare() override;
    void finish() override { target.release(); }
    const LayerContext &context() const override { return layer; }
    FramebufferPixmap &pixmap() { return target; }
    bool isIdle() const { return idle; } // the layer plays nothing

signals:
    void thumb(const QImage &image, LayerIndex layer); // black once when the layer stops

private:
    void draw(const QElapsedTimer &frameTimer, SequenceNumber sequence);
    void save();

    FramebufferPixmap target;
    const LayerContext layer;
    const Enableable &activity;
    Renderable &source;
    bool enabled = true;
    qint64 interval = 200;
    qint64 due = 200;
    QElapsedTimer timer;
    bool idle = true; // a black picture has gone out since the layer stopped
    QImage image;
    QSize requestedSize;
    bool resizePending = false;
    QString saveFile;
    bool savePending = false;
};
