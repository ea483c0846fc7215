// How the conversion, on its own thread, hands lines of the index to the media manager. The manager takes
// them when the job reports its end.
#pragma once

#include <QMutex>
#include <QString>
#include <QStringList>

// New media: their lines gather in "index.csv.part" until the manager merges them. Call newMediaCanBeListed
// before a long conversion, and listNewMedia when the line is ready. The file is never held open in between,
// since the manager may remove it.
bool newMediaCanBeListed();
bool listNewMedia(const QString &indexLine);

// A new index of all media: "index.csv.tmp", which appears only once it is whole. Without lines there is
// none, and the old index stays.
bool writeRebuiltIndex(const QStringList &indexLines);

QString newMediaListPath();
QString rebuiltIndexPath();
extern QMutex newMediaListMutex; // held while that list is read and removed
