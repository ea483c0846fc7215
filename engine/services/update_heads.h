// Fetches the packed fixture library from the build server.
#pragma once

#include <QObject>

class UpdateHeadsInternal : public QObject
{
    Q_OBJECT

public:
    explicit UpdateHeadsInternal(QObject *parent = nullptr) : QObject(parent) {}
    void init();
    void downloadHeadsLibrary();

signals:
    void downloadReceived(const QString &file);
    void finished();
};
