// Mesa's software renderer (22.3 at least) looks through what all contexts use without a lock of its own, and
// crashes when another thread draws meanwhile. So without a GPU only one thread at a time calls OpenGL:
//
//   const GlTurn turn; // before makeCurrent
//
// Turns nest, and go round in the order in which they were asked for. With a GPU they do nothing.
#pragma once

#include <chrono>

class QOpenGLContext;

namespace Vis
{

// True when there is no GPU. The context must be current.
bool drawsOnProcessor(QOpenGLContext &context);

class GlTurn
{
public:
    // Makes turns necessary from now on. Called when a context is found to draw on the processor.
    static void require();

    GlTurn();
    explicit GlTurn(std::chrono::milliseconds longestWait);
    ~GlTurn();
    GlTurn(const GlTurn &) = delete;
    GlTurn &operator=(const GlTurn &) = delete;

    bool mayDraw() const { return !refused; } // false: the wait was too long
    static bool isAwaited();                  // this thread needs a turn to draw, and has none

    // Lets waiting threads draw first. Long work calls this between its steps, so that the window answers.
    static void letOthersIn();

private:
    bool counted = false;
    bool refused = false;
};

// Gives up this thread's turn for a while, to wait for a thread that may need one.
class GlPause
{
public:
    GlPause();
    ~GlPause();
    GlPause(const GlPause &) = delete;
    GlPause &operator=(const GlPause &) = delete;

private:
    const int depth;
};

} // namespace Vis
