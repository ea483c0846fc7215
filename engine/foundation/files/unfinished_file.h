// A file that is being written under a hidden name of its own, which no other thread or program can have. It
// is removed with the object unless it has been moved away. What a killed program left behind goes when the
// next one first writes into that folder.
//
// Most writers want ReplaceFile. This is for those that open the file several times or choose its name late.
#pragma once

#include <QByteArray>
#include <QString>
#include <cstdio>

class UnfinishedFile
{
public:
    // With an existing file of that disk, the name is a second one for that. Not all file systems have these.
    explicit UnfinishedFile(const QString &folder, const QString &existing = {});
    ~UnfinishedFile();
    UnfinishedFile(const UnfinishedFile &) = delete;
    UnfinishedFile &operator=(const UnfinishedFile &) = delete;

    // Empty when no file can be made in the folder.
    const QByteArray &path() const { return name; }
    // Writes on at its end; the caller closes it. Null when there is no file, or it has been removed.
    FILE *open() const;

private:
    QByteArray name;
    int descriptor = -1; // holds the lock that tells other programs that the writer lives
};

// Closes a file that was written. True when everything that went into it is on the disk.
bool file_close_synced(FILE *file);
