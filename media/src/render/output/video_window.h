// The output: a window that shows what all layers draw, in step with the frame clock. It owns the OpenGL
// context of everything that draws.
//
// The clock asks for a frame some time before it is due (renderLayers), and the window draws it into its back
// buffer. When it is due the clock asks for it to be shown (renderRequest), and buffersSwapped tells when it
// was.
#pragma once

#include "media/src/base/layer_context.h"
#include "media/src/base/time_source.h"
#include "media/src/render/gl/enableable_flag.h"
#include "media/src/render/output/frame_buffer_layer.h"
#include "media/src/render/layer/layer_geometry.h"
#include "media/src/render/layer/mask.h"
#include "media/src/render/output/pixmap_user.h"
#include "media/src/render/output/render_target.h"

#include <QElapsedTimer>
#include <QWindow>
#include <array>
#include <atomic>
#include <vector>

class Configuration;
class PixmapSheet;
class Thumbnail;

class VideoWindow : public QWindow,
                    public RenderTarget,
                    public PixmapUser,
                    public PixmapImageSource,
                    public EnableableFlag
{
    Q_OBJECT
    Q_INTERFACES(RenderTarget PixmapUser PixmapImageSource EnableableFlag)

public:
    VideoWindow(QObject *owner, const Configuration &configuration, TimeSource *timeSource,
                QWindow *parent = nullptr);
    ~VideoWindow() override;

    // Makes what the window draws with. Null, and a text for the user, when OpenGL is too old.
    QSharedPointer<QOpenGLContext> initialiseGLContext(QString &error, QOpenGLContext *shared = nullptr);
    bool makeCurrent();
    QByteArray glVersionString();

    // The player keeps the window from drawing until the program's start is over.
    void setShown(bool on) { shown = on; }
    bool isShown() const { return shown; }

    // Put the layers' picture and the mask into the output when playing starts, and take them out when it
    // ends.
    void attachOutput();
    void detachOutput();
    // The layer is drawn into the pixel map's areas, too.
    void addLayer(const std::shared_ptr<Renderable> &layer);
    void detachLayers();                        // removes the layer that was added last
    void connectOverlay(const Shader *overlay); // drawn over the finished picture
    void disconnectOverlay(const Shader *overlay);
    void addThumbnail(Thumbnail *thumbnail);
    void removeThumbnail(Thumbnail *thumbnail);

    void setOutputIntensity(float value);
    void setVolumeFactor(float value);
    void setOutputColour(int effect, int param1, int param2, int param3, float red, float green, float blue);
    void setPhysicalEffect(int effect, int p1, int p2, int p3);
    void updateGeometry(); // puts the picture back to where it is without DMX

    // The next picture and its thumbnail, into the data directory.
    void saveOutputImage(const QString &imageName, const QString &thumbnailName);
    int takeRenderCount(); // frames shown since the last call

    void prepare() override;
    void finish() override;
    const LayerContext &context() const override { return layer; }
    void setPixmaps(const QList<PixmapArea> &areas) override;
    QImage pixmapImage(const PixmapArea &area) override;
    bool isEnabled() const override { return outputEnabled; } // false: the window stays black
    virtual void setEnabled(bool on) { outputEnabled = on; }

    // For the controller of the output layer.
    LayerGeometry outputGeometry;
    QMatrix4x4 outputMatrix;
    // The mask and both frame buffers are made with the OpenGL context.
    std::shared_ptr<Mask> cutoutMask;
    std::shared_ptr<FrameBufferLayer> layersFrameBuffer;
    std::shared_ptr<FrameBufferLayer> outputFrameBuffer;
    bool pixmapPreview = false; // the areas are shown on the output as fixtures see them

public slots:
    void renderLayers(SequenceNumber sequence); // on the clock's thread
    void renderRequest(SequenceNumber sequence);
    void updateSize();

signals:
    void windowExposed(bool exposed);
    void outputSizeChanged(const QSize &size);
    void renderLayersSignal();
    void masterVolumeChanged(float volume);
    void renderOverlays(const QMatrix4x4 &matrix, SequenceNumber sequence);
    void buffersSwapped(TimeSource::TimeMs time);

protected:
    bool event(QEvent *event) override;
    void exposeEvent(QExposeEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    void showEvent(QShowEvent *event) override;

private slots:
    void forceShow(); // hides and shows the window, once in its life

private:
    void renderLayersToFrameBuffer();
    void renderTarget(RenderTarget &target, const QMatrix4x4 &matrix, SequenceNumber sequence);
    void renderPixmaps(SequenceNumber sequence);
    void drawWindow(SequenceNumber sequence);
    void renderNow();
    void present();
    void requestUpdate();
    QSize pixelSize() const;

    LayerContext layer;
    TimeSource *timeSource;
    QSharedPointer<QOpenGLContext> glContext;
    bool shown = true;
    bool contextBroken = false;
    bool outputEnabled = false;

    bool attached = false;
    // The clock's thread sets these two.
    std::atomic<bool> renderPending = false;
    std::atomic<SequenceNumber> pendingSequence = 0;
    bool drawnAhead = false; // the back buffer holds a frame that wasn't shown yet
    QElapsedTimer frameTimer;
    int renderCount = 0;

    bool updatePending = false;
    bool firstExposure = true;
    bool exposeInProgress = false;
    int dontSignalExposeCount = 0;

    std::vector<std::unique_ptr<PixmapSheet>> pixmapSheets;
    std::array<QList<Thumbnail *>, LAYER_OUTPUT + 1> thumbnails; // by layer
    float volumeFactor = 1;
    float outputIntensity = 0;
};
