// Finds what lies under a pixel of a 3D view: each frame leaves a texture with the ids of what it drew, and
// this reads one pixel of it. It has a context of its own on the thread "PrepareThread", so that neither the
// GUI nor the render thread waits.
//
// Set-up: hand it `context` (moved to its thread), call initialiseSurface on the GUI thread, request
// initialiseGL. Shut-down: deleteContext (wait for it), then deleteSurface on the GUI thread.
#pragma once

#include <QObject>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QPoint>
#include <QSize>
#include <memory>

class QOpenGLFunctions_3_3_Core;
class QThread;

namespace Vis
{

class SelectWorker : public QObject
{
    Q_OBJECT

public:
    explicit SelectWorker(QObject *parent = nullptr) : QObject(parent) {}
    ~SelectWorker() override; // complains when the shut-down was left out

    std::unique_ptr<QOpenGLContext> context; // shares its textures with the render worker's

    // GUI thread
    void initialiseSurface();
    void deleteSurface();

signals:
    void targetSelected(uint itemId, uint elementId);

public slots:
    void initialiseGL();
    void setSelectTexture(GLuint tex, QSize size);
    void selectTargetAtPos(QPoint pos); // from the top left corner
    void deleteContext(QThread *guiThread);

private:
    struct Target {
        uint32_t item = 0; // 0: nothing
        uint32_t element = 0;
    };

    QOpenGLFunctions_3_3_Core *functions();
    Target readSelectPixel(QPoint pos);

    std::unique_ptr<QOffscreenSurface> surface;
    uint32_t framebuffer = 0;
    uint32_t selectTexture = 0;
    QSize selectSize{-1, -1};
};

} // namespace Vis
