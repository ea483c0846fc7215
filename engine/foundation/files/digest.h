#pragma once

#include <QCryptographicHash>
#include <QString>

// The digest of the whole file; empty when the file can't be read.
QByteArray fs_file_digest(const QString &path, QCryptographicHash::Algorithm algorithm);
