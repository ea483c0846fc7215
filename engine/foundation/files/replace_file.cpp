#include "engine/foundation/files/replace_file.h"

#include "engine/foundation/files/files.h"

#include <QFile>
#include <QFileInfo>
#include <cerrno>
#include <unistd.h>

ReplaceFile::ReplaceFile(const QString &target) : target(target)
{
    fs_make_parent_dir(target);
    // Both programs may write here at once, and each draws the same random names.
    do {
        temporary = fs_temp_file_path(QFileInfo(target).path(), "tmp");
        file = fopen(QFile::encodeName(temporary).constData(), "wbx");
    } while (!file && errno == EEXIST);
    if (file && QFile::exists(target))
        QFile::setPermissions(temporary, QFile::permissions(target));
}

ReplaceFile::~ReplaceFile()
{
    if (file) {
        fclose(file);
        QFile::remove(temporary);
    }
}

bool ReplaceFile::finish()
{
    if (!file)
        return false;
    // On the disk before it takes the old file's place, or a power cut leaves neither.
    const bool written = !ferror(file) && fflush(file) == 0 && fsync(fileno(file)) == 0;
    const bool closed = fclose(file) == 0; // the last bytes may fail only here
    file = nullptr;
    if (written && closed && fs_move_file_overwrite(temporary, target, true))
        return true;
    QFile::remove(temporary);
    return false;
}
