/*
 * Looks a name up in the file, read anew at each call: the first line with the name wins, its
 * value may itself contain "=", and a missing file or name gives an empty string.
 */
#include "engine/services/online/service_settings.h"

#include <QFile>
#include <QStringList>

#include "engine/show/settings/data_dir.h"

QString service_setting(const char *name)
{
    QFile file(datadir_file_path("servers.txt"));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n'))
        if (line.section('=', 0, 0).trimmed() == name)
            return line.section('=', 1).trimmed();
    return {};
}
