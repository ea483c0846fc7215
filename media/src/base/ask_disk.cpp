/*
 * Finds out on detached threads whether files can be read. A folder is in the map as long as a
 * thread asks it; further questions queue there, and each thread starts the next one or removes
 * the folder before it reports. One mutex guards the map and its queues, but isn't held while
 * reading or calling back, so `then` may ask again.
 */
#include "media/src/base/ask_disk.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <thread>

namespace
{

struct Question {
    QString path;
    const void *asker;
    std::function<void(bool)> then;
};

using Clock = std::chrono::steady_clock;

// A folder that is being asked.
struct Folder {
    Clock::time_point since = Clock::now();
    std::deque<Question> waiting;
};

// The folders are never deleted: a thread that hangs outlives the program's end.
struct Folders {
    std::mutex mutex;
    std::map<QString, Folder> asked;
};

Folders &folders()
{
    static auto *const all = new Folders;
    return *all;
}

QString folder_of(const QString &path)
{
    return QFileInfo(path).path();
}

void ask(const Question &question);

void ask_next(const QString &folder)
{
    Folders &all = folders();
    const std::lock_guard lock(all.mutex);
    // The folder is sure to be found: only this function erases it, once its queue is empty.
    const auto asked = all.asked.find(folder);
    std::deque<Question> &waiting = asked->second.waiting;
    if (waiting.empty()) {
        all.asked.erase(asked);
        return;
    }
    asked->second.since = Clock::now();
    // The thread gets its own copy of the question before the original is popped.
    std::thread(ask, waiting.front()).detach();
    waiting.pop_front();
}

// Reads a byte of the file, and then calls `then`. The folder's next question doesn't wait for that call,
// which may take long: it may decode a large picture.
void ask(const Question &question)
{
    QFile file(question.path);
    char first = 0;
    // An empty file reads 0 bytes and counts as there; an error gives -1.
    const bool is_there = file.open(QIODevice::ReadOnly) && file.read(&first, 1) >= 0;
    file.close();
    ask_next(folder_of(question.path));
    question.then(is_there);
}

} // namespace

void askDisk(const QString &path, const void *asker, std::function<void(bool isThere)> then)
{
    Folders &all = folders();
    const std::lock_guard lock(all.mutex);
    const Question question{path, asker, std::move(then)};
    const auto [asked, is_first] = all.asked.try_emplace(folder_of(path));
    if (is_first) {
        std::thread(ask, question).detach();
        return;
    }
    std::deque<Question> &waiting = asked->second.waiting;
    // A question already being asked is no longer in the queue, so its asker still gets that
    // answer too.
    std::erase_if(waiting, [asker](const Question &older) { return older.asker == asker; });
    waiting.push_back(question);
}

bool allDisksAnswer()
{
    static constexpr std::chrono::milliseconds soon(200);
    Folders &all = folders();
    const std::lock_guard lock(all.mutex);
    return std::all_of(all.asked.begin(), all.asked.end(),
                       [now = Clock::now()](const auto &folder) { return now - folder.second.since < soon; });
}

void callBack(const QPointer<QObject> &object, std::function<void()> call)
{
    if (QCoreApplication *program = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            program,
            [=] {
                // The check runs on the program's thread, just before the call.
                if (object)
                    call();
            },
            Qt::QueuedConnection);
}
