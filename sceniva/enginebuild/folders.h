// File helpers that only Sceniva has.
#pragma once

#include <QStringList>

// Every folder of the tree by name, each behind those that it holds. Links aren't followed.
QStringList fs_list_dirs_deep(const QString &folder);
bool fs_rename_make_dir(const QString &from, const QString &to); // makes the folder of `to` first
