// Lets the maker's support staff reach this machine: an ssh client leads a port of their host to our port 22.
#pragma once

#include <QObject>
#include <QTemporaryFile>

class QProcess;

class RemoteAssistance : public QObject
{
    Q_OBJECT

public:
    explicit RemoteAssistance(QObject *parent = nullptr) : QObject(parent) {}
    ~RemoteAssistance() override { stop(); }

    uint32_t start(uint32_t number); // asks the report service for a key; gives the number back
    // Replaces a tunnel that is open. Only to a host whose key stands in the file of
    // SETTING_SUPPORT_KNOWN_HOSTS.
    void openTunnel(const QString &key, const QString &userName, const QString &hostName);
    void stop();
    bool isRunning() const { return process; }

private:
    bool writeKey(const QString &key);
    void onEnded();
    void release();

    QProcess *process = nullptr;
    QTemporaryFile keyFile; // only its owner can read it
};
