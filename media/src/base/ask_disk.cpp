#include "media/src/base/ask_disk.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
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

// What waits for each folder that is being asked. It is never deleted: a thread that hangs outlives the
// program's end.
struct Folders {
    std::mutex mutex;
    std::map<QString, std::deque<Question>> waiting;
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
    const auto line = all.waiting.find(folder);
    if (line->second.empty()) {
        all.waiting.erase(line);
        return;
    }
    std::thread(ask, line->second.front()).detach();
    line->second.pop_front();
}

// What follows may take long, too: a large picture is decoded. The next question doesn't wait for that.
void ask(const Question &question)
{
    QFile file(question.path);
    char first = 0;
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
    const auto [line, is_first] = all.waiting.try_emplace(folder_of(path));
    if (is_first) {
        std::thread(ask, question).detach();
        return;
    }
    std::erase_if(line->second, [asker](const Question &older) { return older.asker == asker; });
    line->second.push_back(question);
}

void callBack(const QPointer<QObject> &object, std::function<void()> call)
{
    if (QCoreApplication *program = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            program,
            [=] {
                if (object)
                    call();
            },
            Qt::QueuedConnection);
}
