// An engine with nothing patched, and a copy of the fixtures that a new data directory starts with.
#pragma once

#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/settings/data_dir.h"
#include "tests/support/patch.h"
#include "tests/support/source_tree.h"

#include <gmock/gmock.h>

class ShippedLibrary : public testing::Test
{
protected:
    ShippedLibrary()
    {
        // As the first start of a program does it.
        datadir_copy_tree(data().path("show/heads"), source_path("data/user/show/heads"), false, false);
        headidx_generate(0);
    }

    const DataDirectory &data() const { return patch.data; }
    QStringList files() const { return QDir(data().path("show/heads")).entryList({"*.hed"}); }
    QByteArray path_of(const QString &file) const { return data().path("show/heads/" + file).toUtf8(); }

    static Personality *load(const char *stem)
    {
        char path[160];
        return pers_locate_hed_file(stem, path, sizeof path) ? pers_load_file(path) : nullptr;
    }

    EmptyPatch patch{3};
};
