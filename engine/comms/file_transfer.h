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
constexpr int KFTP_PART_SIZE = 0x10000;
constexpr int KFTP_SILENCE_MS = 5000;
constexpr int KFTP_STOP_CHECK_MS = 200;
constexpr uint64_t KFTP_REFUSED = ~uint64_t(0);

constexpr uint64_t KFTP_LARGEST_FILE = 1 << 30; // far above any show or model

// The server. It serves its callers side by side, so a slow one holds up only itself.
class KFTPThread : public QThread
{
public:
    KFTPThread();

    void setCallers(std::vector<uint32_t> ips); // linked consoles, which may have files
    void stop();

protected:
    void run() override;

private:
    bool isCaller(uint32_t ip);

    std::atomic<bool> stopping{false};
    QMutex mutex; // guards what follows
    std::vector<uint32_t> callers;
};

void kftp_keep_running(); // call this every tick: it starts the server when that doesn't run
void kftp_note_callers(); // callers are the linked consoles that have said hello
