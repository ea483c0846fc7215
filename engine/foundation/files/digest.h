#pragma once

#include <QCryptographicHash>
#include <QString>

// Of the whole file; empty when it can't be read.
QByteArray fs_file_digest(const QString &path, QCryptographicHash::Algorithm algorithm);
