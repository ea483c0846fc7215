// For tools that run Sceniva's engine: it writes into its data directory, so it works in a copy.
#pragma once

#include "engine/show/settings/data_dir.h"

#include <QDir>
#include <QTemporaryDir>

class Installation
{
public:
    // `data` is a data directory to begin with, or empty.
    explicit Installation(const QString &data)
    {
        for (const char *name : {"user/firmware", "data/log", "data/show/heads"})
            QDir(folder.path()).mkpath(name);
        if (!data.isEmpty())
            datadir_copy_tree(folder.filePath("data"), data, false, false);
        QDir::setCurrent(folder.path());
        datadir_use(folder.filePath("data"));
    }

private:
    QTemporaryDir folder;
};
