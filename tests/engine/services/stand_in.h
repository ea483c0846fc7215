#pragma once

#include "tests/support/data_directory.h"

#include <QFile>

// Puts a shell script on PATH in place of a program.
inline void putOnPath(const DataDirectory &data, const QString &program, const QByteArray &script)
{
    data.write("bin/" + program, "#!/bin/sh\n" + script + '\n');
    QFile::setPermissions(data.path("bin/" + program), QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", data.path("bin").toUtf8() + ':' + qgetenv("PATH"));
}
