/*
 * Walks a folder tree by recursion, and renames files into folders that may not exist yet, which
 * rename() alone would refuse.
 */
#include "sceniva/enginebuild/folders.h"

#include <cstdio>

#include "engine/foundation/files/files.h"

QStringList fs_list_dirs_deep(const QString &folder)
{
    const QDir dir(folder);
    QStringList folders;
    for (const QString &name :
         dir.entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Name))
        folders += fs_list_dirs_deep(dir.filePath(name));
    return folders << folder;
}

bool fs_rename_make_dir(const QString &from, const QString &to)
{
    fs_make_parent_dir(to);
    // Also false when the two paths are on different file systems.
    return rename(QFile::encodeName(from), QFile::encodeName(to)) == 0;
}
