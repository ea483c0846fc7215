#include "engine/show/settings/data_folders.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/plain_files.h"
#include "engine/show/settings/data_dir.h"

int make_data_folders()
{
    for (const char *folder : {"log", "show", "show/heads", "show/icons", "backuparchive"})
        if (!dir_probe_writable(folder))
            return 0;
    return file_probe_writable("show/heads/checkwrite") && file_probe_writable("show/icons/checkwrite");
}

int dir_probe_writable(const char *folder)
{
    return file_probe_writable(QByteArray(folder) + "/dummy");
}

int file_probe_writable(const char *path)
{
    const QString file = datadir_file_path(QString::fromUtf8(path));
    if (!fs_make_parent_dir(file))
        return 0;
    // When both programs start at once, one may remove the other's test file. It was written all the same.
    return file_recreate_empty(QFile::encodeName(file)) && (fs_remove_file(file) || !QFile::exists(file));
}
