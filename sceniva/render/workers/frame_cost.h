// Measures how long frames take, with what the GPU does after the render thread is through.
#pragma once

#include <QElapsedTimer>
#include <cstdint>

class QOpenGLFunctions_3_3_Core;

namespace Vis
{

// Its OpenGL calls belong to the render thread with its context current.
class FrameCost
{
public:
    void begin(QOpenGLFunctions_3_3_Core *gl);
    void end(QOpenGLFunctions_3_3_Core *gl);
    void measure(QOpenGLFunctions_3_3_Core *gl); // looks whether the GPU is through, without waiting for it
    void forget(QOpenGLFunctions_3_3_Core *gl);

    bool isKnown() const { return known; }
    int64_t milliseconds() const { return cost; }
    int64_t sinceEnd() const { return timer.elapsed() - cost; }

private:
    QElapsedTimer timer;   // since the frame began
    void *drawn = nullptr; // a GLsync behind it
    bool known = false;
    int64_t cost = 0;
};

} // namespace Vis
