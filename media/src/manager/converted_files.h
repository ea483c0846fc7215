// Remembers what has become of the files in the folder "convert" (film_source.h): so what came while no
// server ran is found at the next start, and a film that the user took out of the library doesn't come back.
// The dates of the files alone wouldn't tell, since file managers keep them.
//
// This class reads no disk. Files have names within the folder, such as "014_Opera/001_intro.mov". Each line
// of the record has a time, a size and a name. Lines with a "/" behind the name tell what older servers don't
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
    using Versions = QHash<QString, FileStamp>; // the versions of files, by name

    // `now` and `written` are the time when the record is written, in nanoseconds.
    QByteArray record(qint64 now) const;
    void read(const QByteArray &record, qint64 written, const Versions &found);

    FilmSource source(const QString &name) const { return sources.value(name); }
    bool isReplaced(const QString &name) const; // the film of another file in the folder has taken its place

    // A file has come or changed. It may be a file from `gone` under another name: then it keeps its state.
    // Call go() for those files afterwards.
    void come(const QString &name, const FileStamp &version, const QStringList &gone);
    void go(const QString &name);

    void ask(const QString &name, const FoundSource &file); // notes that the file's conversion was asked for
    void finish(const QString &name, const FileStamp &version, bool succeeded);
    void keep(const QString &name, const FileStamp &version); // notes that the library has the file's film

private:
    void takeDates(const Versions &found, bool areKept);
    void findOut(const Versions &found);
    void replaceOthers(const QString &name);
    bool follow(const QString &name, const FileStamp &version, const QStringList &gone);

    QHash<QString, FilmSource> sources;
};
