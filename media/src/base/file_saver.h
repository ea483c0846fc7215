// Saves a small file on a thread of its own: a disk can take half a second, and the caller draws. What is
// replaced before its turn comes is never written.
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
    ~FileSaver() { writer.waitForDone(); } // the last content is on the disk then

    void save(const QString &path, const QByteArray &content);

    std::function<void(const QString &path)> onFailure; // on that thread. Set both before the first save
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
