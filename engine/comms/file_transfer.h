#pragma once
// Files for other consoles. A caller sends the name of a file within the data directory with its zero, and
// gets the length (64 bits) and the content, or ~0 when it may not have the file.

#include <QMutex>
#include <QString>
#include <QThread>
#include <atomic>
#include <cstdint>
#include <vector>

constexpr int KFTP_PORT = 4914;
constexpr int KFTP_NAME_SIZE = 160;
constexpr uint64_t KFTP_REFUSED = ~uint64_t(0);

// The server.
class KFTPThread : public QThread
{
public:
    KFTPThread();

    void setCallers(std::vector<uint32_t> ips); // who may have files: linked consoles
    void stop();

protected:
    void run() override;

private:
    bool isCaller(uint32_t ip);
    void setConnection(int fd);
    void serve(int fd);

    std::atomic<bool> stopping{false};
    QMutex mutex; // guards what follows
    std::vector<uint32_t> callers;
    int connection = 0; // to the caller that is served
};

void kftp_keep_running(); // every tick: starts the server when it doesn't run
