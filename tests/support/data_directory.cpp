/*
 * Puts a test's files into a temporary folder and points the engine there. The constructor
 * redirects the home and XDG variables first, then makes the folders and finally names the data
 * directory; the other methods build their paths from the same root.
 */
#include "tests/support/data_directory.h"

#include "engine/show/settings/data_dir.h"

#include <QFile>
#include <QFileInfo>

DataDirectory::DataDirectory()
{
    // What the engine finds by the user's home must not be the builder's own.
    qputenv("HOME", folder.path().toUtf8());
    for (const char *name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(name, folder.filePath(name).toUtf8());
    for (const char *name : {"log", "show/heads", "show/icons", "backuparchive"})
        QDir().mkpath(path(name));
    // Comes last, so that the engine finds its folders already made.
    datadir_set(path());
}

QString DataDirectory::path(const QString &name) const
{
    const QString data = folder.filePath("data");
    return name.isEmpty() ? data : data + '/' + name;
}

void DataDirectory::write(const QString &name, const QByteArray &content) const
{
    QDir().mkpath(QFileInfo(path(name)).path());
    QFile file(path(name));
    // A short write counts as a failure too, and qFatal() ends the program.
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        qFatal("%s can't be written", qPrintable(path(name)));
}

QByteArray DataDirectory::read(const QString &name) const
{
    QFile file(path(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool DataDirectory::has(const QString &name) const
{
    return QFileInfo::exists(path(name));
}
