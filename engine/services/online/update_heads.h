// Fetches the packed fixture library from the build server. One object serves one download.
#pragma once

#include <QObject>
#include <QPointer>

class FileDownloader;

class UpdateHeadsInternal : public QObject
{
    Q_OBJECT

public:
    explicit UpdateHeadsInternal(QObject *parent = nullptr) : QObject(parent) {}
    void init();
    void downloadHeadsLibrary(); // asks the user first

signals:
    void downloadReceived(QString filename);
    void finished(); // stored, failed or declined, or no server is set

private:
    QPointer<FileDownloader> downloader;
};
