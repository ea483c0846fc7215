#pragma once
// For the fuzz targets that read files: a small show with the shipped fixtures.

#include <QDir>
#include <QTemporaryDir>
#include <cstdlib>

#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/source_tree.h"

// Gives the bytes to `reader` as a file.
template <typename Reader> int read_bytes(const uint8_t *data, size_t size, Reader reader)
{
    static const QTemporaryDir folder;
    if (!head_table) {
        datadir_use(folder.path());
        datadir_copy_tree(folder.filePath("show/heads"), source_path("data/user/show/heads"), false, false);
        engine_set_universes(4);
        prog_memory_init();
        headidx_generate(0);
        show_new(0);
    }
    const QString working_folder = QDir::currentPath();
    QDir::setCurrent(folder.path());
    QFile file("input");
    file.open(QIODevice::WriteOnly);
    file.write(reinterpret_cast<const char *>(data), qint64(size));
    file.close();
    reader("input");
    QDir::setCurrent(working_folder);
    return 0;
}

// Whatever an importer is given, the patch has to be sound afterwards.
template <typename Import> int import_bytes(const uint8_t *data, size_t size, Import import)
{
    read_bytes(data, size, import);
    if (!checkPatch())
        abort();
    show_new(0);
    return 0;
}
