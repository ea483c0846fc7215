#include "engine/personality/fixture_stem.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"

constexpr char extension[] = ".hed";

FixtureStem::FixtureStem(const QByteArray &file) : stem(file)
{
    path_file_name(stem.data());
    stem.resize(int(qstrlen(stem)));
    constexpr int length = sizeof extension - 1;
    if (!qstricmp(stem.right(length), extension))
        stem.chop(length);
}

FixtureStem::FixtureStem(const char *manufacturer, const char *short_name, const char *mode)
{
    QByteArray names = QByteArray(manufacturer) + '_' + short_name;
    if (*mode)
        names += QByteArray("_") + mode;
    stem = fs_safe_name(QString::fromUtf8(names)).toUtf8();
}

QByteArray FixtureStem::file_name() const
{
    return stem.isEmpty() ? stem : stem + extension;
}
