// The client of the maker's report service.
#pragma once

#include <QObject>

class ReportingAPI : public QObject
{
    Q_OBJECT

public:
    explicit ReportingAPI(QObject *parent = nullptr) : QObject(parent) {}
    void initNetwork();
    void connectSignals();
    int requestHeadsLibrary();

signals:
    void downloadReceived(const QString &file); // empty when nothing came
    void finished();
};
