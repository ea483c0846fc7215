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

// A request is dropped while another one for the same target waits.
void kftp_request_file(const QString &path, uint32_t console_ip, const QString &target, KftpDone done);
void kftp_deliver_files();   // call this every tick: it calls `done` of the requests that are over
void kftp_forget_requests(); // drops all requests, without calling their `done`
void kftp_stop_requests();   // drops all requests and waits until the thread has ended
