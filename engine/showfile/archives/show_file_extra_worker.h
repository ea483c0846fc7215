#pragma once
// Packs and unpacks a show's extra files, on the caller's thread.

#include <QObject>
#include <QStringList>
#include <cstdint>
#include <functional>

class ShowFileExtraWorker : public QObject
{
    Q_OBJECT

public:
    static ShowFileExtraWorker *instance();

signals:
    void loaded();
    void saved();
    void directoriesCleaned();

public slots:
    void cleanDirectories(); // deletes the user icons
    // The archive's icons take the place of all user icons. Gives the names of the files that were too large.
    // `loaded` tells whether all of it came out; an archive that can't be read to its end changes nothing.
    QStringList load(QString filename, int64_t fileSizeLimit, bool *loaded = nullptr);
    // Only files in the show folder are taken. False when the archive couldn't be written.
    bool save(QString filename, QStringList filesToArchive, std::function<void()> callBack);
    void changed() { ++changeCount; }

private:
    QString archiveName; // the last one saved or loaded
    int32_t savedChangeCount = 0;
    int32_t changeCount = 0;
};
