// One copy. It grows beside its destination and takes that name only when it is whole.
#include "engine/services/files/file_operator.h"

#include <QElapsedTimer>
#include <QProcess>
#include <QScopeGuard>
#include <algorithm>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"

void FileOperator::copyFile(const QString &dest, const QString &src)
{
    const QFileInfo to(dest);
    const QString srcName = QFileInfo(src).fileName();
    const Copy copy = {src, dest + ".inprogress", srcName,
                       to.fileName() == srcName ? to.path() + QDir::separator() : to.fileName()};
    QFile source(src), target(copy.temporary);
    if (!source.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        fail(tr("Could not read %1 - %2").arg(srcName, src));
        return;
    }
    if (!target.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
        host_log_debug("File copy: Attempting to write to %s", qUtf8Printable(copy.temporary));
        fail(tr("Could not write to %1").arg(copy.destName));
        return;
    }
    // What is left of a failed copy would keep a full disk full.
    const auto removeRest = qScopeGuard([&target] { target.remove(); });
    QCryptographicHash hash(hashAlgorithm);
    if (!writeCopy(copy, source, target, hash) || (checkSum && !verifyCopy(copy, hash.result())))
        return;
    if (!fs_move_file_overwrite(copy.temporary, dest, true)) {
        fail(tr("Failed to rename %1 => %2").arg(copy.temporary, dest));
        return;
    }
    synchronise();
    report(completeFormat, copy, 1);
}

bool FileOperator::writeCopy(const Copy &copy, QFile &source, QFile &target, QCryptographicHash &hash)
{
    const QString failed = tr("Copy %1 -> %2 failed").arg(copy.srcName, copy.destName);
    QByteArray block(int(blockSize), Qt::Uninitialized);
    QElapsedTimer sinceReport;
    const qint64 size = source.size();
    for (qint64 copied = 0; copied < size; copied += blockSize) {
        reportWhenDue(copyFormat, copy, copied, size, sinceReport);
        if (cancelled)
            return false;
        const qint64 length = std::min(blockSize, size - copied);
        if (source.read(block.data(), length) != length)
            return fail(failed);
        if (checkSum)
            hash.addData(block.constData(), int(length));
        if (sinceReport.hasExpired(writeTimeout))
            return fail(tr("Copy %1 -> %2 timed out").arg(copy.srcName, copy.destName));
        if (target.write(block.constData(), length) != length)
            return fail(failed);
    }
    target.close(); // a network drive may tell only now that it is full
    return target.error() == QFileDevice::NoError || fail(failed);
}

bool FileOperator::verifyCopy(const Copy &copy, const QByteArray &expected)
{
    synchronise();
    QFile file(copy.temporary);
    if (!file.open(QIODevice::ReadOnly))
        return fail(tr("Could not checksum %1 - %2").arg(copy.temporary, copy.src));
    QCryptographicHash hash(hashAlgorithm);
    QElapsedTimer sinceReport;
    const qint64 size = file.size();
    for (qint64 checked = 0; checked < size; checked += blockSize) {
        reportWhenDue(checksumFormat, copy, checked, size, sinceReport);
        if (cancelled)
            return false;
        hash.addData(file.read(blockSize));
    }
    return hash.result() == expected ||
           fail(tr("Checksum failed on %1.  %2 has not been copied.").arg(copy.temporary, copy.srcName));
}

void FileOperator::reportWhenDue(const QString &format, const Copy &copy, qint64 bytes, qint64 size,
                                 QElapsedTimer &sinceReport)
{
    if (bytes > 0 && !sinceReport.hasExpired(progressInterval))
        return;
    report(format, copy, double(bytes) / double(size));
    sinceReport.start();
}

void FileOperator::report(QString format, const Copy &copy, double fraction)
{
    format.replace("@src", copy.srcName)
        .replace("@dst", copy.destName)
        .replace("@pc", QString::number(int(fraction * 100)) + '%')
        .replace("@fn", QString::number(fileNumber))
        .replace("@tot", QString::number(total));
    emit progressMessage(format, float(fraction), screenID);
}

// People pull a memory stick as soon as they read that the copy is done.
void FileOperator::synchronise()
{
    emit progressMessage(tr("Synchronising filesystems"), 0, screenID);
    QProcess::execute("sync", {});
}
