// Saves small files on a thread of its own, as a disk can take half a second while the caller draws. Content
// that is replaced before its turn comes is never written.
#pragma once

#include <QByteArray>
#include <QMutex>
#include <QString>
#include <QThreadPool>
#include <functional>
#include <optional>

class FileSaver
{
public:
    FileSaver() { writer.setMaxThreadCount(1); }
    ~FileSaver() { writer.waitForDone(); } // waits until the last content is on the disk

    void save(const QString &path, const QByteArray &content);

    // Called on the saving thread. Set both functions before the first save.
    std::function<void(const QString &path)> onFailure;
    std::function<void()> onSuccess;

private:
    struct File {
        QString path;
        QByteArray content;
    };
    void write();

    QMutex mutex;
    std::optional<File> next;
    QThreadPool writer;
};
