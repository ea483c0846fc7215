/*
 * Sets up a view, starts its OpenGL and takes it down again. The constructor only makes
 * connections and default values; the workers get their contexts when Qt first calls
 * initializeGL(). From there startWorkers() hands the shared set-up to the render worker, whose
 * answer leads to finishGLInitialisation(), which has both renderers initialised. Failures on this
 * way end in showRendererError(). The destructor stops the workers while the renderers they use
 * still exist, and OpenGL work done here on the GUI thread is done within a GlTurn.
 */
#include "sceniva/shell/view/view.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/view/opengl_report.h"
#include "sceniva/shell/view/painting_in_turn.h"

#include <QMessageBox>
#include <QOpenGLFunctions>
#include <QOpenGLFunctions_3_3_Core>

namespace Vis
{

View::View(std::shared_ptr<Room> shownRoom, QWidget *parent)
    : QOpenGLWidget(parent), room(std::move(shownRoom))
{
    // The mutexes are attached before anything else, because change() locks whatever `data.mutex`
    // points to.
    frame.mutex = &frameMutex;
    snapshot.mutex = &snapshotMutex;
    renderers[1].rendererId = 1;
    nextFrame.setSingleShot(true);
    nextFrame.callOnTimeout(this, &View::startPreparingNextFrame);
    setFormatAndAttributes();
    followLines();
    if (room) {
        connectRoom();
    } else {
        host_log_file_error("Creating Visualiser Widget with no Visualiser Room");
    }
    connectWorkers();
    loadDimensions();
    updateViewSize();
    setUpSnapshots();
    resetCameraViews();
}

// The context is destroyed by the base class, when the View part is already gone. Its signal must
// not reach releaseBlitFramebuffer() then, so it is disconnected and the framebuffer released
// here. `renderers` are members and outlive the shutdown that still uses them.
View::~View()
{
    disconnect(contextConnection);
    releaseBlitFramebuffer();
    for (RoomRenderer &renderer : renderers) {
        renderer.presenting = false; // the render thread needn't wait for another paint
    }
    workers.shutdown(renderers[0], renderers[1]);
    // The base class deletes OpenGL objects after this, and needs a turn for that. The connection holds the
    // turn until the view is destroyed.
    connect(this, &QObject::destroyed, [turn = std::make_shared<GlTurn>()] {});
}

// Qt takes the format when it creates the context, so this has to run before the view is first
// shown. With NoPartialUpdate the old picture isn't kept between paints, and the opaque attributes
// stop Qt from filling the background, so paintGL has to cover the whole view.
void View::setFormatAndAttributes()
{
    setUpdateBehavior(NoPartialUpdate);
    setAttribute(Qt::WA_TranslucentBackground, false);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_NoSystemBackground);
    QSurfaceFormat format;
    format.setVersion(3, 3);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setDepthBufferSize(24);
    format.setSamples(0);
    setFormat(format);
    reportText = requestedFormatReport(this->format());
    host_log_file_error("Visualiser View created: %s", qPrintable(QString(reportText).remove('\n')));
}

// ---- Connections -----------------------------------------------------------------------------------------

void View::followLines()
{
    // The signals only tell of later changes, so a rectangle or line that is active already is
    // fetched by hand. Its data goes in before it is switched on, else it would be active with old
    // values.
    const CalibrationRectangleData *rectangle = vis_calibration_rectangle_data();
    connect(rectangle, &CalibrationRectangleData::activeChanged, this, &View::setCalibrationRectangleActive);
    connect(rectangle, &CalibrationRectangleData::allChanged, this, &View::setCalibrationRectangleData);
    if (rectangle->isActive()) {
        setCalibrationRectangleData(rectangle->position(), rectangle->xRotation(), rectangle->yRotation(),
                                    rectangle->zRotation(), rectangle->length(), rectangle->width());
        setCalibrationRectangleActive(true);
    }
    const FocusLineData *line = vis_focus_line_data();
    connect(line, &FocusLineData::activeChanged, this, &View::setFocusLineActive);
    connect(line, &FocusLineData::allChanged, this, &View::setFocusLineData);
    if (line->isActive()) {
        setFocusLineData(line->position(), line->yRotation(), line->zRotation(), line->length(),
                         line->isLine());
        setFocusLineActive(true);
    }
}

void View::connectRoom()
{
    workers.prepare->room = room;
    connect(room.get(), &Room::datumChanged, this, &View::setRoomDatum);
    connect(room.get(), &Room::dimensionsChanged, this, &View::setViewportChanged);
    connect(room.get(), &Room::snapshotRequested, this, &View::requestSnapshot);
    connect(room.get(), &Room::roomHasBeenCreated, this, &View::loadDimensions);
    connect(room.get(), &Room::roomHasBeenUpdated, this, &View::startPreparingNextFrame);
    connect(room.get(), &Room::newShowFile, this, &View::resetCameraViews);
    connect(room.get(), &Room::objectTargeted, this, &View::cameraTargetItem);
    connect(room.get(), &Room::mainThreadTick, workers.prepare, &PrepareWorker::mainThreadTick);
    connect(workers.render, &RenderWorker::snapshotComplete, room.get(), &Room::snapshotComplete);
}

void View::connectWorkers()
{
    // A frame goes round in a circle: the view asks the prepare worker, which passes on to the
    // render worker, which reports to the view either that it began and finished or that there was
    // nothing new.
    const auto &[render, prepare, select] = workers;
    connect(this, &View::prepareRenderGL3, prepare, &PrepareWorker::prepareForRenderGL3);
    connect(prepare, &PrepareWorker::donePreparingForRenderGL3, render, &RenderWorker::renderNewsGL3);
    connect(render, &RenderWorker::beginningRender, this, &View::renderBegun);
    connect(render, &RenderWorker::doneRendering, this, &View::renderDone);
    connect(render, &RenderWorker::nothingNew, this, &View::renderSkipped);
    connect(render, &RenderWorker::fpsChanged, this, &View::fpsChanged);
    connect(render, &RenderWorker::doneInitialiseSharedData, this, &View::finishGLInitialisation);

    // A snapshot starts at the render worker instead, goes to the prepare worker and comes back to
    // be drawn.
    connect(this, &View::requestSnapshotGL3, render, &RenderWorker::initialiseSnapshotGL3);
    connect(render, &RenderWorker::requestPrepareSnapshotGL3, prepare, &PrepareWorker::prepareForSnapshotGL3);
    connect(prepare, &PrepareWorker::donePreparingForSnapshotGL3, render, &RenderWorker::doSnapshotGL3);

    // A click is answered by the select worker, from the texture that the render worker last
    // announced to it.
    connect(render, &RenderWorker::selectTextureChanged, select, &SelectWorker::setSelectTexture);
    connect(this, &View::requestSelectItemAtPos, select, &SelectWorker::selectTargetAtPos);
    connect(select, &SelectWorker::targetSelected, this, &View::itemClicked);
}

// Current values are taken over first, then their changes are followed. Call it once for each
// Settings, as every call would add the connections again. Without settings the view keeps its
// defaults.
void View::connectSettings(Settings *settings, bool followSettings)
{
    if (!settings) {
        return;
    }
    setRenderOptions(settings->renderOptions());
    setBeamBrightness(settings->beamBrightness());
    setRoomBrightness(settings->roomBrightness());
    setSource(settings->source());
    connect(settings, &Settings::renderOptionsChanged, this, &View::setRenderOptions);
    connect(settings, &Settings::beamBrightnessChanged, this, &View::setBeamBrightness);
    connect(settings, &Settings::roomBrightnessChanged, this, &View::setRoomBrightness);
    connect(workers.prepare, &PrepareWorker::requestSlowGUIThread, settings, &Settings::setReduceGPUQueue);
    connect(settings, &Settings::startReducedGPUQueue, this, &View::setSlowGUIThread);
    connect(this, &View::resetReduceGPUQueue, settings, &Settings::resetReduceGPUQueue);
    connect(settings, &Settings::sourceChanged, this, &View::setSource);
    followed = followSettings;
    if (!followSettings) {
        // This view keeps its projection to itself, so it has to remember where to return: a view
        // from the top stores PROJECTION_TOP, shows the DMX camera and goes back to the top when
        // that is disabled.
        connect(this, &View::DMXCameraEnabled, this, [this](ProjectionType projection) {
            beforeDmxCamera = shownProjection;
            setProjection(projection);
        });
        connect(this, &View::DMXCameraDisabled, this, [this] { setProjection(beforeDmxCamera); });
        return;
    }
    connect(settings, &Settings::projectionChanged, this, &View::setProjection);
    connect(settings, &Settings::resetCamera, this, &View::resetCameraViews);
    settings->DMXCameraOff();              // a DMX camera that is on takes over again with the first frame
    setProjection(settings->projection()); // a new view must not change it for the others
    // The projection now goes both ways. This doesn't run in circles, because setProjection()
    // stores the new projection before it signals and returns at once when the same one comes
    // back.
    connect(this, &View::projectionChanged, settings, &Settings::setProjection);
    connect(this, &View::DMXCameraEnabled, settings, &Settings::DMXCameraOn);
    connect(this, &View::DMXCameraDisabled, settings, &Settings::DMXCameraOff);
}

// ---- OpenGL ----------------------------------------------------------------------------------------------

// Called again when the widget gets a new context, in another window.
void View::initializeGL()
{
    // The mark is put on the window, not on the view, so a view that has moved to another window
    // has to mark that one too.
    if (drawsOnProcessor(*context())) {
        PaintingInTurn::start();
        PaintingInTurn::addWindowOf(*this);
    }
    // Held to the end of the method, so it also covers the contexts and queries of startWorkers().
    const GlTurn turn;
    // The workers are started for the first context only. The flag is set before the attempt, so a
    // failed start isn't repeated and its message appears once.
    if (!initialised) {
        initialised = true;
        if (!startWorkers()) {
            // A message box runs events: not while the window is being painted.
            QMetaObject::invokeMethod(this, &View::showRendererError, Qt::QueuedConnection);
        }
    }
    // A framebuffer belongs to the context it was made in, so each new context needs this
    // connection. It is direct because the deletion must happen before the signal returns and the
    // context goes.
    contextConnection = connect(context(), &QOpenGLContext::aboutToBeDestroyed, this,
                                &View::releaseBlitFramebuffer, Qt::DirectConnection);
}

bool View::startWorkers()
{
    report(surfaceReport(context()->format()));
    // Pairs compare by the major number first: 3.2 is refused, while 4.0 passes although its minor
    // number is smaller.
    if (context()->format().version() < qMakePair(3, 3)) {
        host_log_file_error("OpenGL version is not sufficient.");
        return false;
    }
    if (!workers.createContexts(context())) {
        return false;
    }
    loadDimensions();
    resetCameraViews();

    auto *gl = context()->versionFunctions<QOpenGLFunctions_3_3_Core>();
    if (!gl || !gl->initializeOpenGLFunctions()) {
        host_log_file_error(
            "%s", gl ? "Failed to initialise OpenGL functions.  Possible graphics driver issue, try "
                       "updating drivers."
                     : "Could not create OpenGL functions.");
        host_log_file_error("Could not create OpenGL function pointers.  Probable driver issue.");
        return false;
    }
    report(contextReport(gl));
    report(limitsReport(gl));
    reportText += waitTimeoutReport(gl);
    host_log_file_error("Visualiser View init GL3:%s", qPrintable(waitTimeoutReport(gl).remove('\n')));
    // Both calls go to the same object, so the logger is ready before the shared data is set up.
    // The outcome comes later through doneInitialiseSharedData; `true` here only means that the
    // work was handed over.
    QMetaObject::invokeMethod(workers.render, &RenderWorker::initialiseLogger);
    QMetaObject::invokeMethod(workers.render, &RenderWorker::initialiseSharedDataGL3);
    return true;
}

void View::report(const QString &text)
{
    // The About box keeps the line breaks, while the log gets one line. remove() changes a string
    // in place, hence the copy below.
    reportText += text;
    host_log_file_error("Visualiser View init:%s", qPrintable(QString(text).remove('\n')));
}

void View::finishGLInitialisation()
{
    for (RoomRenderer &renderer : renderers) {
        // With the worker as context object, Qt runs the lambda in the worker's thread. The
        // reference stays good because `renderers` is a member and the destructor shuts the
        // workers down first.
        QMetaObject::invokeMethod(workers.render, [render = workers.render, &renderer] {
            render->initialiseRendererGL3(&renderer);
        });
    }
    emit finishedInitialising();
    signalCameraValues();
    // The signal that leads here doesn't tell success from failure, so the worker is asked.
    if (!workers.render->isInitialised()) {
        showRendererError();
    }
}

// Without a context initializeGL never comes, and Qt paints nothing of the window.
void View::checkOpenGl()
{
    // Qt creates a context only for a view that is shown and has a size; before that, an invalid
    // view is no error. `initialised` keeps the message from coming twice.
    if (isVisible() && !size().isEmpty() && !isValid() && !initialised) {
        initialised = true;
        host_log_file_error("This display has no OpenGL: the window stays black.");
        showRendererError();
    }
}

void View::showRendererError()
{
    const QString reason =
        isValid() ? QString() : tr("This display has no OpenGL, so the window stays black.") + '\n';
    QMessageBox::critical(nullptr, tr("Could not start renderer"),
                          reason + tr("You may need to update your graphics drivers."));
    // The message box blocks, so the option is switched off after the user has closed it.
    vis_settings()->setRenderOption(UseOpenGl3, false);
}

void View::releaseBlitFramebuffer()
{
    // Zero means that there is nothing to delete. This also covers a view that never got a
    // context, where context() below would be null, and a second call after the context has gone.
    if (!blitFramebuffer) {
        return;
    }
    const GlTurn turn;
    makeCurrent();
    context()->functions()->glDeleteFramebuffers(1, &blitFramebuffer);
    blitFramebuffer = 0;
    doneCurrent();
}

} // namespace Vis
