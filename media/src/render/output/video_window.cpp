/*
 * Sets up the window with its OpenGL context, keeps the lists of what is drawn, and passes on the
 * values that DMX sets. Layers are drawn into layersFrameBuffer, and that picture goes with the
 * cutout mask into outputFrameBuffer. initialiseGLContext has to succeed first, since it makes the
 * mask and both frame buffers that the other methods work on.
 */
#include "media/src/render/output/video_window.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "engine/show/settings/data_dir.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/gl/gl_version.h"
#include "media/src/render/output/pixmap_sheet.h"
#include "media/src/base/configuration.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>

VideoWindow::VideoWindow(QObject *owner, const Configuration &configuration, TimeSource *timeSource,
                         QWindow *parent)
    : QWindow(parent), outputGeometry(SCREEN_SPACE, timeSource, LAYER_NONE), layer(LAYER_OUTPUT, "screen"),
      timeSource(timeSource)
{
    qRegisterMetaType<TimeSource::TimeMs>("TimeSource::TimeMs");
    // QWindow takes only another window as its parent. Without one, the owner becomes the parent
    // by way of QObject, and deletes the window with its other children.
    if (!parent)
        QObject::setParent(owner);
    setSurfaceType(OpenGLSurface);
    setGeometry(configuration.windowRect());
    QSurfaceFormat format;
    format.setVersion(3, 2);
    format.setProfile(QSurfaceFormat::CoreProfile);
    setFormat(format);
    frameTimer.start();
    // The signal comes queued when the clock's thread emits it.
    connect(this, &VideoWindow::renderLayersSignal, this, &VideoWindow::renderLayersToFrameBuffer);
}

VideoWindow::~VideoWindow()
{
    // The members are destroyed after this body, and OpenGL objects can be freed only while a
    // context is current.
    makeCurrent();
}

QSharedPointer<QOpenGLContext> VideoWindow::initialiseGLContext(QString &error, QOpenGLContext *shared)
{
    // Others share the context, so it is no child of the window.
    glContext = QSharedPointer<QOpenGLContext>::create();
    glContext->setFormat(requestedFormat());
    glContext->setShareContext(shared);
    glContext->create();
    create(); // the window needs a surface, though it isn't shown yet
    // This also makes the new context current, which the OpenGL calls further down rely on.
    const QString version = glVersionString();
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "OpenGL: %s", version.toUtf8().constData());
    if (!isOpenGlVersionSufficient(version, error)) {
        glContext.reset();
        return {};
    }

    // Starts from the present limit, which stays if the query writes nothing.
    GLint largest = largestTexture;
    glContext->functions()->glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    largestTexture = largest;
    // Has to be set before the mask and the frame buffers are made: they get their OpenGL context
    // through `layer`.
    layer.renderContext = QSharedPointer<RenderContext>::create(RenderContext{glContext, this});
    cutoutMask = std::make_shared<Mask>(LayerContext::copyNamed(layer, "cutout"), TEXTURE_RGBA, false);
    layersFrameBuffer = std::make_shared<FrameBufferLayer>(layer, pixelSize());
    outputFrameBuffer = std::make_shared<FrameBufferLayer>(layer, pixelSize());
    layersFrameBuffer->setEnabled(true);
    outputFrameBuffer->setEnabled(true);
    glCheckError(__FILE__, __LINE__, 140);
    QOpenGLFunctions *gl = glContext->functions();
    gl->glEnable(GL_BLEND);
    // Drawing mixes by the alpha of what is drawn: at 0.25, a pixel becomes a quarter of the new
    // colour and three quarters of what was there.
    gl->glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glCheckError(__FILE__, __LINE__, 150);
    return glContext;
}

bool VideoWindow::makeCurrent()
{
    // The window lets go of a context that has become invalid. From then on this gives false,
    // until initialiseGLContext makes another.
    if (glContext && !glContext->isValid())
        glContext.reset();
    return glContext && glContext->makeCurrent(this);
}

QByteArray VideoWindow::glVersionString()
{
    if (!makeCurrent())
        return {};
    return reinterpret_cast<const char *>(glContext->functions()->glGetString(GL_VERSION));
}

QSize VideoWindow::pixelSize() const
{
    // Qt's window size is in logical pixels, the frame buffers need those of the screen: 1280 x
    // 720 at a ratio of 1.5 gives 1920 x 1080.
    return {qRound(width() * devicePixelRatio()), qRound(height() * devicePixelRatio())};
}

// ---- What is drawn ---------------------------------------------------------------------------------------

void VideoWindow::attachOutput()
{
    attached = true;
    for (const auto &frameBuffer : {layersFrameBuffer, outputFrameBuffer})
        connect(this, &VideoWindow::buffersSwapped, frameBuffer.get(), &FrameBufferLayer::tickPhysicalEffect);
    outputFrameBuffer->addChild(layersFrameBuffer);
    // Added second so that the mask lies over the layers' picture.
    outputFrameBuffer->addChild(cutoutMask);
}

void VideoWindow::detachOutput()
{
    attached = false;
    // The two rounds also take off the two children that attachOutput added, the mask first.
    // Whatever is added to the output after them has to be gone by now, or it would be removed in
    // their place.
    for (const auto &frameBuffer : {layersFrameBuffer, outputFrameBuffer}) {
        disconnect(this, nullptr, frameBuffer.get(), nullptr);
        outputFrameBuffer->removeLastChild();
    }
}

void VideoWindow::addLayer(const std::shared_ptr<Renderable> &added)
{
    layersFrameBuffer->addChild(added);
    for (const auto &sheet : pixmapSheets)
        sheet->addChild(added);
}

void VideoWindow::detachLayers()
{
    layersFrameBuffer->removeLastChild();
    for (const auto &sheet : pixmapSheets)
        sheet->removeLastChild();
}

void VideoWindow::connectOverlay(const Shader *overlay)
{
    connect(this, &VideoWindow::renderOverlays, overlay, &Shader::render);
}

void VideoWindow::disconnectOverlay(const Shader *overlay)
{
    disconnect(this, &VideoWindow::renderOverlays, overlay, nullptr);
}

// The lists hold bare pointers and each frame calls update on them, so a thumbnail has to be
// removed before it is destroyed. One whose index is outside 0 to LAYER_OUTPUT isn't listed and
// gets no updates from here.
void VideoWindow::addThumbnail(Thumbnail *thumbnail)
{
    const int index = thumbnail->context().index;
    if (index >= 0 && index < int(thumbnails.size()))
        thumbnails[size_t(index)].append(thumbnail);
}

void VideoWindow::removeThumbnail(Thumbnail *thumbnail)
{
    for (QList<Thumbnail *> &list : thumbnails) {
        if (list.removeOne(thumbnail))
            return;
    }
}

void VideoWindow::setPixmaps(const QList<PixmapArea> &areas)
{
    // Assigning the new sheets destroys the old ones with their frame buffers, which needs the
    // context.
    makeCurrent();
    // The sheets get only the PixmapGeometry part of each area. The universe and channel fields
    // are cut off in this conversion.
    pixmapSheets = PixmapSheet::sheetsFor(layer, {areas.begin(), areas.end()});
}

QImage VideoWindow::pixmapImage(const PixmapArea &area)
{
    for (const auto &sheet : pixmapSheets) {
        // A sheet gives null for an area it doesn't hold, so the search goes on to the next one.
        if (const QImage image = sheet->areaImage(area); !image.isNull())
            return image;
    }
    return {};
}

void VideoWindow::saveOutputImage(const QString &imageName, const QString &thumbnailName)
{
    if (!outputFrameBuffer) {
        log_printf(LEVEL_ERROR, "No output layer to save!");
        return;
    }
    const QString folder = datadir_file_path("");
    outputFrameBuffer->saveNextImage(fs_join2(folder, imageName));
    // Only the first thumbnail of the output gets the file name. If there is none, no thumbnail is
    // saved.
    if (!thumbnails[LAYER_OUTPUT].isEmpty())
        thumbnails[LAYER_OUTPUT].first()->setSaveFile(fs_join2(folder, thumbnailName));
}

// ---- What DMX sets ---------------------------------------------------------------------------------------

void VideoWindow::setOutputIntensity(float value)
{
    outputIntensity = value;
    outputFrameBuffer->setOutputIntensity(value);
    emit masterVolumeChanged(outputIntensity * volumeFactor);
}

// The master volume is the product of both values: intensity 0.5 and factor 0.8 give 0.4. The
// intensity starts at 0, so the volume is signalled as 0 until an intensity is set.
void VideoWindow::setVolumeFactor(float value)
{
    volumeFactor = value;
    emit masterVolumeChanged(outputIntensity * volumeFactor);
}

void VideoWindow::setOutputColour(int effect, int param1, int param2, int param3, float red, float green,
                                  float blue)
{
    outputFrameBuffer->setColourEffect(effect, param1, param2, param3, red, green, blue);
}

void VideoWindow::setPhysicalEffect(int effect, int p1, int p2, int p3)
{
    // Set on the layers' frame buffer alone: the mask is drawn into the output later and is no
    // part of that picture.
    layersFrameBuffer->setPhysicalEffect(effect, p1, p2, p3);
}

void VideoWindow::updateGeometry()
{
    outputGeometry.reset();
    // Drawing uses this copy, so it has to be fetched again after each change to outputGeometry.
    outputMatrix = outputGeometry.matrix();
}
