/*
 * Keeps an offscreen picture that is filled between prepare and finish, and then drawn as a
 * texture with effects, blending and output intensity. createFramebuffer replaces the buffer and
 * its texture together, so both have the same size and name. A request to save an image is only
 * noted, and carried out by the next finish.
 */
#include "media/src/render/output/frame_buffer_layer.h"

#include "media/src/base/image_saving.h"
#include "media/src/base/layer_log.h"
#include "media/src/render/gl/render_context.h"

#include <QImage>
#include <QOpenGLFramebufferObject>

FrameBufferLayer::FrameBufferLayer(const LayerContext &context, QSize size)
    : Shader(context, "fbo", ":/glsl/FrameBufferLayer.vert", ":/glsl/FrameBufferLayer.frag"),
      effects(program), outputIntensity(program, "outputIntensity", 1), proj(program, "proj")
{
    program->release();
    buildMeshes(program->attributeLocation("in_Position"), program->attributeLocation("in_Texture"), 1);
    createFramebuffer(size);
}

FrameBufferLayer::~FrameBufferLayer()
{
    // The members that own OpenGL objects are destroyed after this body, and need the context to
    // be current by then.
    makeContextCurrent(layer);
}

void FrameBufferLayer::createFramebuffer(QSize size)
{
    makeContextCurrent(layer);
    // The old frame buffer and its Texture delete the same OpenGL texture when they go. No other texture may
    // be made in between: it could get the same name, and be lost.
    const auto oldTexture = std::move(frameTexture);
    const auto oldFrameBuffer = std::move(frameBuffer);
    frameBuffer = std::make_unique<QOpenGLFramebufferObject>(size, GL_TEXTURE_2D);
    // A new frame buffer has undefined contents, so it is cleared to black before it can be shown.
    prepare();
    frameBuffer->release();
    if (oldFrameBuffer) // a window that is resized keeps its picture until the next frame
        QOpenGLFramebufferObject::blitFramebuffer(frameBuffer.get(), oldFrameBuffer.get());
    program->bind();
    frameTexture =
        std::make_unique<Texture>(layer, "tex", frameBuffer->texture(), true, true, program, "tex", 0);
    program->release();
}

void FrameBufferLayer::prepare()
{
    if (!frameBuffer)
        return;
    frameBuffer->bind();
    glViewport(0, 0, frameBuffer->width(), frameBuffer->height());
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

void FrameBufferLayer::finish()
{
    if (!frameBuffer)
        return;
    // Saved here because the picture is now complete. Of two requests before the same finish, only
    // the later path is used.
    if (snapshotPending)
        saveImage();
    frameBuffer->release();
}

void FrameBufferLayer::saveNextImage(const QString &path)
{
    snapshotPath = path;
    snapshotPending = true;
}

void FrameBufferLayer::saveImage()
{
    snapshotPending = false;
    // The callback has its own copy of the path, as snapshotPath may have changed by the time it
    // is called.
    saveImageBesides(frameBuffer->toImage(), snapshotPath, [name = snapshotPath.toUtf8()](bool saved) {
        const LogLevel level = saved ? LEVEL_DEBUG : LEVEL_ERROR;
        if (Logger::isEnabled(level))
            log_printf(level, "FrameBufferLayer save(%s)%s", name.constData(), saved ? "" : " failed");
    });
}

void FrameBufferLayer::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    // Both sides are converted first, since integer division would make 1920 by 1080 a ratio of 1.
    const float aspect = float(frameBuffer->width()) / float(frameBuffer->height());
    Shader::render(matrix * effects.physicalEffect.matrix(aspect), sequence);
}

void FrameBufferLayer::setUniforms()
{
    frameTexture->bind();
    pushUniforms(outputIntensity, proj);
    effects.push();
    blend.apply();
}

void FrameBufferLayer::tickPhysicalEffect(TimeSource::TimeMs)
{
    effects.physicalEffect.update();
}

void FrameBufferLayer::setColourEffect(int effect, int param1, int param2, int param3, float red, float green,
                                       float blue)
{
    effects.setColourEffect(effect, param1, param2, param3, red, green, blue);
}

void FrameBufferLayer::setPhysicalEffect(int effect, int p1, int p2, int p3)
{
    effects.setPhysicalEffect(effect, p1, p2, p3);
}

void FrameBufferLayer::setOutputIntensity(float value)
{
    outputIntensity = value;
    emit playbackStatus(LayerIndex(layer.index), {}, value);
}
