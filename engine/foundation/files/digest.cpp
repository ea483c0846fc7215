/*
 * Hashes a file through QCryptographicHash's own reading of the device, and turns an MD5 digest
 * into hex text.
 */
#include "engine/foundation/files/digest.h"

#include <QFile>

#include "engine/foundation/files/files.h"

QByteArray fs_file_digest(const QString &path, QCryptographicHash::Algorithm algorithm)
{
    QFile file(path);
    QCryptographicHash hash(algorithm);
    // An empty file still has a digest, so an empty result can only mean failure.
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) ? hash.result() : QByteArray();
}

QString fs_file_md5(const QString &path)
{
    const QByteArray digest = fs_file_digest(path, QCryptographicHash::Md5);
    return digest.isEmpty() ? QString() : QString::fromLatin1(digest.toHex());
}
