/*
 * Draws a layer into a small frame buffer at a limited rate and emits each result as a QImage. The
 * setters for size and file only note what is wanted: prepare takes up the size and draw the file
 * name, so both wait for the next picture. On each call, update either draws, does nothing, or
 * sends one black picture for a layer that has stopped.
 */
#include "media/src/render/output/thumbnail.h"

#include "media/src/base/image_saving.h"
#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"

Thumbnail::Thumbnail(const LayerContext &context, int width, int height, const Enableable &activity,
                     Renderable &source)
    : target(context, width, height, 0, 0, 1, 1), layer(LayerContext::copyNamed(context, "thumb")),
      activity(activity), source(source)
{
    qRegisterMetaType<LayerIndex>("LayerIndex");
    timer.start();
}

Thumbnail::~Thumbnail()
{
    emit thumb({}, LayerIndex(layer.index));
}

void Thumbnail::setSize(int width, int height)
{
    requestedSize = {width, height};
    resizePending = true;
}

void Thumbnail::setFrameRate(unsigned fps)
{
    enabled = fps != 0;
    // Whole milliseconds from picture to picture: 30 fps gives 33, and a rate above 1000 gives 1,
    // not 0. At 0 fps there is no division and the old interval stays.
    if (enabled)
        interval = std::max(1000 / fps, 1u);
}

void Thumbnail::postpone(int ms)
{
    due += ms;
}

void Thumbnail::setSaveFile(const QString &fileName)
{
    saveFile = fileName;
    savePending = true;
}

void Thumbnail::prepare()
{
    if (resizePending) {
        resizePending = false;
        if (requestedSize.isEmpty())
            target.deleteFramebuffer();
        else
            target.setSize(requestedSize.width(), requestedSize.height());
    }
    target.bindAndClear();
}

void Thumbnail::update(const QElapsedTimer &frameTimer, SequenceNumber sequence)
{
    if (activity.isEnabled()) {
        if (enabled && timer.elapsed() > due)
            draw(frameTimer, sequence);
        return;
    }
    due = std::max(due, timer.elapsed()); // pictures that fell due in an idle layer aren't made up for
    if (!idle) {
        idle = true;
        image.fill(Qt::black);
        emit thumb(image, LayerIndex(layer.index));
    }
}

void Thumbnail::draw(const QElapsedTimer &frameTimer, SequenceNumber sequence)
{
    renderStart(frameTimer);
    prepare();
    if (target.hasFramebuffer()) // without a frame buffer, the layer would be drawn into the window
        source.render({}, sequence);
    finish();
    // Counted from the time the picture was due, not from now, so that a late one doesn't delay
    // the rest: due at 200 and drawn at 230, the next is due at 400 with an interval of 200.
    due += interval;
    idle = false;
    image = target.toImage();
    emit thumb(image, LayerIndex(layer.index));
    renderEnd(frameTimer);
    glCheckError(__FILE__, __LINE__, 300);
    if (savePending)
        save();
}

void Thumbnail::save()
{
    savePending = false;
    saveImageBesides(image, saveFile, [id = layer.id, name = saveFile.toUtf8()](bool saved) {
        const LogLevel level = saved ? LEVEL_DEBUG : LEVEL_ERROR;
        if (Logger::isEnabled(level))
            logPrintf(level, id, saved ? "saved thumb to %s" : "save thumb to %s failed", name.constData());
    });
}
