// Remembers what has become of the files in the folder "convert" (film_source.h): so what came while no
// server ran is found at the next start, and a film that the user took out of the library doesn't come back.
// The dates of the files alone wouldn't tell, since file managers keep them.
//
// It reads no disk. Files have names within the folder, such as "014_Opera/001_intro.mov". The record has
// lines of time, size and name, and a second one with a "/" behind the name for what older servers don't
// know:
//
//   MADE      "12 34 name", with an unknown version "0 -1 name". To older servers that one still waits
//   FAILED    "12 34 name" and "0 -1 name/"
//   REPLACED  "12 34 name" and "12 34 name/"
//   AWAY      "12 34 name/"
//   WAITING   "0 -1 name/"
#pragma once

#include "media/src/manager/film_source.h"

#include <QByteArray>
#include <QHash>
#include <QStringList>

class ConvertedFiles
{
public:
    using Versions = QHash<QString, FileStamp>; // of files, by name

    // Times are those when the record is written, in nanoseconds.
    QByteArray record(qint64 now) const;
    void read(const QByteArray &record, qint64 written, const Versions &found);

    FilmSource source(const QString &name) const { return sources.value(name); }
    bool isReplaced(const QString &name) const; // by the film of a file that is here, too

    // A file comes or changes. It may be one of those that have gone, with another name: then it keeps its
    // state. Tell of these afterwards.
    void come(const QString &name, const FileStamp &version, const QStringList &gone);
    void go(const QString &name);

    void ask(const QString &name, const FoundSource &file); // for its conversion
    void finish(const QString &name, const FileStamp &version, bool succeeded);
    void keep(const QString &name, const FileStamp &version); // the library has its film

private:
    void takeDates(const Versions &found, bool areKept);
    void findOut(const Versions &found);
    void replaceOthers(const QString &name);
    bool follow(const QString &name, const FileStamp &version, const QStringList &gone);

    QHash<QString, FilmSource> sources;
};
