/*
 * Gives threads the right to draw one after another, once require() has been called. The first
 * thread in turnQueue has the turn, and turnDepth counts the nested turns of the current thread,
 * so that only the outermost GlTurn enters and leaves the queue. Each GlTurn remembers in
 * `counted` whether it raised that depth, so one begun before require() doesn't lower it. GlPause
 * sets the depth aside, leaves, and queues again at the back before it restores the depth.
 */
#include "sceniva/render/gl_turn.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <atomic>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace Vis
{

namespace
{

// A plain mutex would go straight back to the render thread, which asks again at once.
class TurnQueue
{
public:
    bool enter(std::optional<std::chrono::milliseconds> longestWait = {})
    {
        const std::thread::id self = std::this_thread::get_id();
        const auto isFirst = [&] { return threads.front() == self; };
        std::unique_lock lock(mutex);
        threads.push_back(self);
        if (!longestWait) {
            moved.wait(lock, isFirst);
        } else if (!moved.wait_for(lock, *longestWait, isFirst)) {
            // wait_for tests the condition once more when time runs out, so this thread isn't the
            // first here. Removing it gives nobody the turn, and nobody has to be woken.
            std::erase(threads, self);
            return false;
        }
        return true;
    }

    void leave()
    {
        const std::lock_guard lock(mutex);
        threads.erase(threads.begin());
        // Only the new first thread can go on, and notify_one might wake another, which would just
        // sleep again.
        moved.notify_all();
    }

private:
    std::mutex mutex;
    std::condition_variable moved;
    std::vector<std::thread::id> threads; // the first has the turn
};

TurnQueue turnQueue;
std::atomic<bool> turnsRequired;
thread_local int turnDepth;

} // namespace

bool drawsOnProcessor(QOpenGLContext &context)
{
    const auto *name = reinterpret_cast<const char *>(context.functions()->glGetString(GL_RENDERER));
    return name && (strstr(name, "llvmpipe") || strstr(name, "softpipe"));
}

void GlTurn::require()
{
    turnsRequired = true;
}

bool GlTurn::isAwaited()
{
    return turnsRequired && turnDepth == 0;
}

GlTurn::GlTurn() : counted(turnsRequired)
{
    if (counted && turnDepth++ == 0) {
        turnQueue.enter();
    }
}

GlTurn::GlTurn(std::chrono::milliseconds longestWait) : counted(turnsRequired)
{
    refused = counted && turnDepth == 0 && !turnQueue.enter(longestWait);
    counted = counted && !refused;
    turnDepth += counted;
}

GlTurn::~GlTurn()
{
    if (counted && --turnDepth == 0) {
        turnQueue.leave();
    }
}

void GlTurn::letOthersIn()
{
    const GlPause pause;
}

GlPause::GlPause() : depth(std::exchange(turnDepth, 0))
{
    if (depth) {
        turnQueue.leave();
    }
}

GlPause::~GlPause()
{
    if (depth) {
        turnQueue.enter();
    }
    turnDepth = depth;
}

} // namespace Vis
