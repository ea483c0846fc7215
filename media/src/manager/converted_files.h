// Remembers which files of the folder "convert" have been dealt with: what came while no server ran is found
// at the next start, and a film that the user took out of the library doesn't come back. The dates of the
// files alone wouldn't tell, since file managers keep them. Of files that it doesn't know, as after a night
// with an older server or on a computer that got a copy, the library tells what has become of them.
#pragma once

#include "media/src/library/file_stamp.h"

#include <QFileInfo>
#include <QHash>
#include <QList>

class ConvertedFiles
{
public:
    explicit ConvertedFiles(const QString &folder); // reads nothing yet

    bool isThere() const; // the folder. It may be a link to a disk that comes later, or falls out
    // Those of the folder that came, or have changed, since the last run. Without a record of one, all are
    // known if a server has run here.
    QList<QFileInfo> arrivedSinceLastRun(bool hasRunBefore);
    bool knows(const QString &file) const; // in this version
    void await(const QString &file);       // it is to be converted: by the next run, if this one ends before
    // It had gone, and is back as it was; or another show's film has taken the place of its own.
    bool needsNothing(const QString &file);
    void add(const QStringList &files, bool haveFailed = false); // then the library has the film of before
    void forget(const QString &file);                            // it has gone, and not with its disk
    void write();                                                // unless nothing has changed

private:
    static bool mayBeOfAnother(const QHash<QString, FileStamp> &files, const QString &name,
                               const FileStamp &version);

    const QString folder;
    const QString record;
    QHash<QString, FileStamp> known; // by their paths within the folder
    bool unsaved = false;
};
