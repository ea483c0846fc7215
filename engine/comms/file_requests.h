#pragma once
// Files of other consoles, fetched one after the other on a thread of its own, so that a silent console holds
// up nobody.

#include <QString>
#include <cstdint>
#include <functional>

enum KftpResult {
    KFTP_FAILED,
    KFTP_UNSAVED, // the disk is full or read-only
    KFTP_SAME,    // the target was there and hasn't changed
    KFTP_NEW,
};
using KftpDone = std::function<void(KftpResult result)>;

// A target that is already waited for isn't asked for again.
void kftp_request_file(const QString &path, uint32_t console_ip, const QString &target, KftpDone done);
void kftp_deliver_files();   // every tick: tells those who asked
void kftp_forget_requests(); // nobody is told any more
void kftp_stop_requests();   // and the thread has ended
