// Which folder each library number means. Several names can begin with one number: a backup beside a library,
// or a folder that is to replace it.
#pragma once

#include <QFileInfo>
#include <QList>
#include <QString>

// The folders of all libraries, by number from 1 to 255. A library keeps the folder that it has used. While
// that is missing, another folder with the same number stands in, and after a minute becomes the library's
// own. Where several could, it is the one with most films of the index, then the youngest.
QList<QFileInfo> libraryFolders(const QString &mediaFolder);
bool isOwnFolder(const QFileInfo &folder); // false for a folder that only stands in
