// The output window's frames: drawn ahead when the clock asks for one, shown when it is due.
#include "media/src/render/output/thumbnail.h"
#include "media/src/base/layer_log.h"
#include "media/src/base/window_log.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/output/pixmap_sheet.h"
#include "media/src/render/output/video_window.h"

#include <QCoreApplication>
#include <QExposeEvent>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>

// Declared apart from its body because GCC doesn't take an attribute behind the parameter list of
// a definition. The attribute lets the compiler check the arguments against the format.
static void trace(const char *format, ...) __attribute__((format(printf, 1, 2)));
static void trace(const char *format, ...)
{
    // The line appears when either level is on, and goes out as LEVEL_RENDER if both are.
    const LogLevel level = Logger::isEnabled(LEVEL_RENDER) ? LEVEL_RENDER : LEVEL_FRAME_CLOCK;
    if (!Logger::isEnabled(level))
        return;
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(level, format, arguments);
    va_end(arguments);
}

// ---- Drawing ---------------------------------------------------------------------------------------------

// The clock never waits for the GUI thread: it leaves the number of the frame. Requests that pile up there
// become one drawing of the newest.
void VideoWindow::renderLayers(SequenceNumber sequence)
{
    // The number is stored before the flag is set. The GUI thread clears the flag first and then
    // reads the number, so it finds the number of that request or a newer one.
    pendingSequence = sequence;
    renderPending = true;
    emit renderLayersSignal();
}

void VideoWindow::renderLayersToFrameBuffer()
{
    // The exchange takes the request and clears it in one step. If frames 7 and 8 are asked for
    // before this runs, the first signal draws 8 and the second finds nothing pending.
    if (!renderPending.exchange(false) || !attached) // the request may come after the end
        return;
    const SequenceNumber sequence = pendingSequence;
    trace("VideoWindow::renderLayersToFrameBuffer() start ~%lld", (long long)sequence);
    frameTimer.restart();
    if (!outputFrameBuffer)
        return;
    // Found out anew for each frame that is drawn. While it is set, renderNow swaps nothing but
    // still emits buffersSwapped.
    contextBroken = !makeCurrent() || glContextBroken();
    if (contextBroken) {
        if (Logger::isEnabled(LEVEL_WARNING))
            log_printf(LEVEL_WARNING, "OpenGL context broken - stopping rendering");
        emit windowExposed(false);
        return;
    }
    if (isShown()) {
        // The order matters: the output pass draws the layers' picture as its child, and a preview
        // of the areas has to be copied onto the finished output before drawWindow puts that into
        // the window.
        renderTarget(*layersFrameBuffer, {}, sequence);
        // The position of the output comes in here, once. The layers before and the window after
        // are drawn with the identity matrix.
        renderTarget(*outputFrameBuffer, outputMatrix, sequence);
        renderPixmaps(sequence);
        glCheckError(__FILE__, __LINE__, 166);
        drawWindow(sequence);
    }
    // Outside the test above, so thumbnails stay live while the window isn't shown.
    for (const QList<Thumbnail *> &list : thumbnails) {
        for (Thumbnail *thumbnail : list)
            thumbnail->update(frameTimer, sequence);
    }
    glContext->doneCurrent();
    trace("VideoWindow::renderLayersToFrameBuffer() end %d", int(frameTimer.elapsed()));
}

void VideoWindow::renderTarget(RenderTarget &target, const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    target.renderStart(frameTimer);
    target.prepare();
    target.renderChildren(matrix, sequence);
    target.finish();
    glCheckError(__FILE__, __LINE__, 160);
    target.renderEnd(frameTimer);
}

void VideoWindow::renderPixmaps(SequenceNumber sequence)
{
    for (const auto &sheet : pixmapSheets) {
        sheet->renderStart(frameTimer);
        // With the same matrix as the output pass, so that the areas follow the picture when it is
        // moved.
        sheet->render(outputMatrix, sequence);
        sheet->renderEnd(frameTimer);
    }
    if (!pixmapPreview)
        return;
    for (const auto &sheet : pixmapSheets)
        sheet->blitTo(outputFrameBuffer->framebuffer());
}

void VideoWindow::drawWindow(SequenceNumber sequence)
{
    renderStart(frameTimer);
    prepare();
    // A disabled output has still been cleared by prepare, so it shows black and not an old frame.
    if (isEnabled()) {
        outputFrameBuffer->render({}, sequence);
        emit renderOverlays({}, sequence);
    }
    // Hands the commands to the graphics card now, so that it can work on them in the time left
    // until the swap.
    glContext->functions()->glFlush();
    drawnAhead = true;
}

void VideoWindow::prepare()
{
    if (!makeCurrent())
        return;
    QOpenGLFunctions *gl = glContext->functions();
    gl->glViewport(0, 0, int(width() * devicePixelRatio()), int(height() * devicePixelRatio()));
    gl->glClearColor(0, 0, 0, 1);
    gl->glClear(GL_COLOR_BUFFER_BIT);
}

// ---- Showing ---------------------------------------------------------------------------------------------

void VideoWindow::renderRequest(SequenceNumber sequence)
{
    if (Logger::isEnabled(LEVEL_RENDER))
        log_printf(LEVEL_RENDER, "VideoWindow::renderRequest() ~%lld", (long long)sequence);
    // The number serves only the log. What gets shown is the frame in the back buffer, whichever
    // that is.
    renderNow();
}

// Whatever happens here, the clock hears of a swap. It stands still until then.
void VideoWindow::renderNow()
{
    ++renderCount;
    if ((isExposed() || isShown()) && outputFrameBuffer && !contextBroken) {
        trace("VideoWindow::renderNow()");
        frameTimer.restart();
        // This frame also serves an update that is still queued: event() then finds the flag
        // cleared and doesn't swap a second time. Clearing it before present() lets a request made
        // meanwhile count.
        updatePending = false;
        try {
            present();
        } catch (...) {
            log_printf(LEVEL_FATAL, "Video window render exception");
        }
        trace("VideoWindow::renderNow() end %d", int(frameTimer.elapsed()));
    }
    emit buffersSwapped(timeSource->time());
}

void VideoWindow::present()
{
    if (!makeCurrent())
        return;
    renderStart(frameTimer);
    // A swap leaves nothing certain in the back buffer. When the window system asks for another one before
    // the next frame is drawn, the last frame is laid there again.
    if (!drawnAhead && isShown())
        drawWindow(pendingSequence);
    finish();
    renderEnd(frameTimer);
    glCheckError(__FILE__, __LINE__, 170);
    glContext->doneCurrent();
}

void VideoWindow::finish()
{
    // Returning here leaves drawnAhead as it is, so a frame that couldn't be shown is kept for the
    // next try and not drawn again.
    if (!isShown() || !isExposed() || !glContext || !glContext->isValid())
        return;
    glContext->swapBuffers(this);
    drawnAhead = false;
}

int VideoWindow::takeRenderCount()
{
    return std::exchange(renderCount, 0);
}

// ---- Window system ---------------------------------------------------------------------------------------

void VideoWindow::updateSize()
{
    const QSize pixels = pixelSize();
    // makeCurrent comes last in the condition, so the context is touched only when the size in
    // pixels has really changed.
    if (outputFrameBuffer && outputFrameBuffer->framebuffer()->size() != pixels && makeCurrent()) {
        layersFrameBuffer->createFramebuffer(pixels);
        outputFrameBuffer->createFramebuffer(pixels);
    }
    if (isExposed())
        requestUpdate();
    // The geometry and the signal use the logical size, unlike the frame buffers: 1280 x 720 here
    // may be 1920 x 1080 there.
    outputGeometry.setScreenSize(size());
    outputMatrix = outputGeometry.matrix();
    emit outputSizeChanged(size());
}

void VideoWindow::requestUpdate()
{
    if (updatePending)
        return;
    updatePending = true;
    // Posted, so that the drawing runs from the event loop and not inside the handler that asked
    // for it. Further requests until then are covered by this one. The event queue deletes the
    // event.
    QCoreApplication::postEvent(this, new QEvent(QEvent::UpdateRequest));
}

bool VideoWindow::event(QEvent *event)
{
    if (event->type() != QEvent::UpdateRequest)
        return QWindow::event(event);
    // If a frame from the clock was shown since the request, the flag is cleared and the event is
    // dropped.
    if (updatePending)
        renderNow();
    return true;
}

void VideoWindow::exposeEvent(QExposeEvent *)
{
    // Keeps out an expose event that arrives while the receivers of windowExposed are still at
    // work below.
    if (exposeInProgress) {
        log_windows("VideoWindow::exposeEvent() ignoring - one pending");
        return;
    }
    log_windows("VideoWindow::exposeEvent() %s", isExposed() ? "true" : "false");
    exposeInProgress = true;
    if (isExposed()) {
        if (firstExposure)
            log_windows("First exposure");
        firstExposure = false;
        requestUpdate();
    }
    emit windowExposed(isExposed());
    exposeInProgress = false;
}

void VideoWindow::forceShow()
{
    // The count is never set back, so each call after the first ends here.
    if (dontSignalExposeCount) {
        log_windows("VideoWindow::forceShow - count set - already pending");
        return;
    }
    log_windows("VideoWindow::forceShow - dontSignalExposeCount = 1, hide()");
    dontSignalExposeCount = 1;
    hide();
    log_windows("VideoWindow::forceShow - show()");
    show();
    log_windows("VideoWindow::forceShow - done");
}

void VideoWindow::showEvent(QShowEvent *event)
{
    log_windows("VideoWindow::showEvent()");
    // A request left over from before would keep requestUpdate from posting, and the newly shown
    // window would stay without a picture.
    updatePending = false;
    updateSize();
    // updateSize asks for an update only if the window is already exposed. If it did, the flag
    // keeps this call from posting a second one.
    requestUpdate();
    QWindow::showEvent(event);
}

void VideoWindow::resizeEvent(QResizeEvent *event)
{
    log_windows("VideoWindow::resizeEvent() %dx%d", width(), height());
    updateSize();
    QWindow::resizeEvent(event);
}

void VideoWindow::moveEvent(QMoveEvent *event)
{
    log_windows("VideoWindow::moveEvent() frame: %d,%d geometry: %d,%d", framePosition().x(),
                framePosition().y(), position().x(), position().y());
    QWindow::moveEvent(event);
}
