// Which folder each library number means. Several can begin with one number: a backup beside a library, or
// one that is to replace it.
#pragma once

#include <QFileInfo>
#include <QList>
#include <QString>

// By number from 1 to 255. A library keeps its own folder for as long as that is there. While it is away,
// another one with its number stands in for it, and becomes its own when it doesn't come back. Of several,
// that is the one with most films of the index, or the youngest.
QList<QFileInfo> libraryFolders(const QString &mediaFolder);
bool isOwnFolder(const QFileInfo &folder); // and not one that stands in
