// A 3D view of a room. It has no frame timer: a frame is asked for when the one before is on the screen, on
// every engine tick and when the camera moves. It is drawn only if it would show something new. Two renderers
// take turns, so that one frame is drawn while the other is shown.
//
//   view.cpp         set-up, OpenGL, end         view_frames.cpp      one frame after the other
//   view_camera.cpp  the camera and the mouse    view_parameters.cpp  what a frame is drawn with
//
// Destroy it before vis_shutdown, and never while holding the room's mutex: it waits for its workers.
#pragma once

#include "sceniva/shell/view/orbit_camera.h"
#include "sceniva/shell/view/view_workers.h"

#include <QElapsedTimer>
#include <QMutexLocker>
#include <QOpenGLWidget>
#include <QPoint>
#include <QRecursiveMutex>
#include <QTimer>
#include <memory>

namespace Vis
{

class Room;
class Settings;

enum class SelectMode : uint8_t {
    Navigate = 0,
    Fixtures = 1, // a click selects a whole fixture
    Elements = 2, // or one element of it
};

class View : public QOpenGLWidget
{
    Q_OBJECT

public:
    explicit View(std::shared_ptr<Room> room, QWidget *parent = nullptr);
    ~View() override;

    // followSettings: the projection and the camera's reset are those of all views.
    void connectSettings(Settings *settings, bool followSettings);
    bool followsSettings() const { return followed; }

    static QString sourceName(Source source);

    const OrbitCamera &camera() const { return orbit; }
    ProjectionType projection() const { return shownProjection; }
    SelectMode selectMode() const { return mode; }
    const RenderData &frameData() const { return frame; }
    const QString &openGlReport() const { return reportText; } // for the About box

signals:
    void finishedInitialising();
    void fpsChanged(int fps);
    void sourceNameChanged(QString name);
    void selectModeChanged(Vis::SelectMode selectMode);
    void projectionChanged(Vis::ProjectionType projection, bool updateKes);
    void azimuthChanged(float a);
    void elevationChanged(float e);
    void distanceChanged(float d);
    void targetXChanged(float x);
    void targetYChanged(float y);
    void targetZChanged(float z);
    void zoomChanged(float z);
    void DMXCameraEnabled(Vis::ProjectionType projection);
    void DMXCameraDisabled();
    void resetReduceGPUQueue();

    // To the workers
    void prepareRenderGL3(Vis::RoomRenderer *renderer, Vis::RenderData *renderData, bool hasRoomReset);
    void requestSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> renderer, Vis::RenderData *renderData,
                            bool hasRoomReset, SnapshotData snapshotData);
    void requestSelectItemAtPos(QPoint pos); // in device pixels

public slots:
    // ---- Frames ----
    void startPreparingNextFrame(); // if it can be seen, and no frame is being prepared or slowly drawn
    void requestSnapshot(uint iconId, Vis::SnapshotOptions options);
    void setSlowGUIThread(); // keep the GPU free for the window, for some frames

    // ---- What they show ----
    void setRenderOptions(Vis::RenderOptions options);
    void setRoomBrightness(float brightness) { roomBrightness = brightness; }
    void setBeamBrightness(float brightness) { beamBrightness = brightness; }
    void setSource(Vis::Source source);
    void loadDimensions();
    void setRoomDatum(QVector3D datum);
    void setViewportChanged() { viewportChanged = true; }
    void setFocusLineActive(bool active);
    void setFocusLineData(QVector3D pos, float yRot, float zRot, float length, bool isLine);
    void setCalibrationRectangleActive(bool active);
    void setCalibrationRectangleData(QVector3D pos, float xRot, float yRot, float zRot, float length,
                                     float width);

    // ---- Camera ----
    void setAzimuth(float a) { adjustAzimuth(a - orbit.azimuth); }
    void setElevation(float e) { adjustElevation(e - orbit.elevation); }
    void setDistance(float d) { adjustDistance(d - orbit.distance); }
    void setTargetX(float x) { adjustTargetX(x - orbit.target.x()); }
    void setTargetY(float y) { adjustTargetY(y - orbit.target.y()); }
    void setTargetZ(float z) { adjustTargetZ(z - orbit.target.z()); }
    void setZoom(float z) { adjustZoom(z - orbit.zoom); }
    void adjustAzimuth(float a);
    void adjustElevation(float e);
    void adjustDistance(float d);
    void adjustTargetX(float x) { adjustTarget(0, x, &View::targetXChanged); }
    void adjustTargetY(float y) { adjustTarget(1, y, &View::targetYChanged); }
    void adjustTargetZ(float z) { adjustTarget(2, z, &View::targetZChanged); }
    void adjustZoom(float z);
    void setCameraParams(float x, float y, float z, float a, float e, float d, float zoom);
    void signalCameraValues();
    void setProjection(Vis::ProjectionType projection);
    void resetCameraViews(); // the whole room
    void cameraTargetItem(int itemID);
    void setSelectMode(Vis::SelectMode selectMode);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void initializeGL() override;
    void paintGL() override;

private:
    using CameraSignal = void (View::*)(float);
    struct Brightness {
        float beams, room;
    };

    // Set-up
    void setFormatAndAttributes();
    void followLines();
    void connectRoom();
    void connectWorkers();
    bool startWorkers();
    void finishGLInitialisation();
    void showRendererError();
    void checkOpenGl();
    void report(const QString &text);
    void releaseBlitFramebuffer();

    // Frames
    Brightness followDmxCamera();
    void showDmxCamera(const CameraParams &chosen);
    void copyFrameParameters(const Brightness &brightness);
    void renderBegun(uint rendererId);
    void renderDone(uint rendererId);
    void renderSkipped(uint rendererId);
    void askForFrame();
    void checkSlowGUIThread();
    bool attachForCopy(QOpenGLFunctions_3_3_Core *gl, const RoomRenderer &shown);
    void itemClicked(uint itemID, uint elementID);

    // Parameters
    bool followed = false; // the settings
    template <class Write> void change(RenderData &data, Write write)
    {
        QMutexLocker lock(data.mutex);
        write();
        data.generation++;
    }
    void updateViewSize();
    void setUpSnapshots();
    void fitSnapshots();

    // Camera
    void refreshCamera();
    OrbitCamera entryCamera(ProjectionType projection) const;
    QVector3D roomSize();
    void adjustTarget(int axis, float by, CameraSignal changed);
    bool canNavigate() const;
    void leavePreset();
    void drag(Qt::MouseButton button, Qt::KeyboardModifiers modifiers, QPoint by);

    const std::shared_ptr<Room> room;
    QString reportText;

    // Camera
    SelectMode mode = SelectMode::Navigate;
    ProjectionType shownProjection = PROJECTION_PERSPECTIVE;
    ProjectionType beforeDmxCamera = PROJECTION_PERSPECTIVE; // where the settings don't remember it
    OrbitCamera orbit;
    OrbitCamera savedPerspective, savedFree; // while another projection is shown
    CameraParams cameraParams;               // of the next frame
    QPoint lastMousePos;
    QVector3D roomDatum;

    // Parameters
    bool viewportChanged = true; // the next frame takes the camera
    float beamBrightness = 0.5f;
    float roomBrightness = 0.5f;
    Source source = SOURCE_OUTPUT;
    QRecursiveMutex frameMutex, snapshotMutex;
    RenderData frame, snapshot;

    // Frames
    RoomRenderer renderers[2];
    uint32_t nextRenderer = 0; // draws the next frame
    uint32_t lastRenderer = 0; // has drawn the last frame
    bool preparing = false;
    QElapsedTimer drawing; // valid while a frame is drawn
    bool lastFrameWasSlow = false;
    QTimer nextFrame;      // starts the next frame, after a repaint that is due
    bool roomReset = true; // the next frame treats the room as new
    int slowFrames = 0;    // how many more are drawn in small steps
    uint32_t blitFramebuffer = 0;
    int framebufferAttempts = 0;

    bool initialised = false;
    QMetaObject::Connection contextConnection;
    ViewWorkers workers;
};

} // namespace Vis

Q_DECLARE_METATYPE(Vis::SelectMode)
