// Tells one version of a file from another.
#pragma once

#include <QMetaType>
#include <QString>

struct FileStamp {
    static FileStamp of(const QString &path);
    bool exists() const { return size >= 0; }
    bool isSettled() const; // for a new file: nobody is writing it any more
    bool operator==(const FileStamp &) const = default;

    qint64 time = 0; // of its last change, in nanoseconds
    qint64 size = -1;
};
Q_DECLARE_METATYPE(FileStamp)
