/*
 * Checks file requests that run in the background, with the test itself playing the console that
 * serves them. A request connects to KFTP_PORT, sends the file's name and reads an 8-byte size
 * followed by the content. Results reach their callbacks through kftp_deliver_files(), so the
 * tests keep calling it while they wait. They cover new and unchanged files, a full disk, a
 * forgotten request and an impossible size.
 */
#include "engine/comms/file_requests.h"

#include "engine/comms/file_transfer.h"
#include "engine/foundation/wire/wire.h"
#include "tests/support/data_directory.h"
#include "tests/support/full_disk.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

namespace
{

class FileRequests : public testing::Test
{
protected:
    FileRequests() : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
    {
        sockaddr_in own = {};
        own.sin_family = AF_INET;
        own.sin_port = htons(KFTP_PORT);
        own.sin_addr.s_addr = htonl(INADDR_ANY);
        EXPECT_EQ(bind(listener, reinterpret_cast<const sockaddr *>(&own), sizeof own), 0);
        EXPECT_EQ(listen(listener, 5), 0);
    }
    ~FileRequests() override
    {
        // Requests are stopped while the listener, the data directory and the hosts still exist,
        // since the members go only after this body.
        kftp_stop_requests();
        close(listener);
    }

    // The callback keeps the pointer, so the vector must live until the result has been delivered
    // or the request forgotten.
    void request(std::vector<KftpResult> *told)
    {
        kftp_request_file("show/a.png", address("127.0.0.1"), data.path("got"),
                          [told](KftpResult result) { told->push_back(result); });
    }

    // Who asks for a file now.
    int caller() const
    {
        pollfd waiting = {listener, POLLIN, 0};
        // Results are delivered between the short waits, so waiting for a caller doesn't hold them
        // up.
        while (poll(&waiting, 1, 10) <= 0)
            kftp_deliver_files();
        return accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    }

    void answer(char content) const
    {
        const int fd = caller();
        // The size includes the terminating zero, which is sent along with the name.
        char name[sizeof "show/a.png"] = "";
        recv(fd, name, sizeof name, MSG_WAITALL); // closing with unread bytes would reset the connection
        EXPECT_STREQ(name, "show/a.png");
        // The size comes first as eight bytes, lowest first, so this announces one byte, and
        // file[8] is that byte.
        uint8_t file[9] = {1};
        file[8] = uint8_t(content);
        EXPECT_EQ(send(fd, file, sizeof file, 0), 9);
        close(fd);
    }

    TwoHosts hosts;
    DataDirectory data;
    int listener;
};

} // namespace

TEST_F(FileRequests, TellWhetherAFileIsNew)
{
    std::vector<KftpResult> told;
    for (const char content : {'a', 'a', 'b'}) {
        // Both requests are for the same file, and answer() serves a single connection. Three
        // rounds must give three results, not six, so a request that repeats a waiting one adds
        // none.
        const size_t before = told.size();
        request(&told);
        request(&told); // one will do
        answer(content);
        for (; told.size() == before; usleep(10000))
            kftp_deliver_files();
    }
    // The second round brings the same content as the saved file, and the third replaces it.
    EXPECT_EQ(told, std::vector({KFTP_NEW, KFTP_SAME, KFTP_NEW}));
    EXPECT_EQ(data.read("got"), "b");
}

TEST_F(FileRequests, TellWhenTheFileCannotBeSaved)
{
    // Stays in force until the test ends, so the save fails although the transfer itself succeeds.
    const FullDisk full;
    std::vector<KftpResult> told;
    request(&told);
    answer('a');
    for (; told.empty(); usleep(10000))
        kftp_deliver_files();
    EXPECT_EQ(told[0], KFTP_UNSAVED);
}

TEST_F(FileRequests, AreForgottenThoughTheConsoleIsSilent)
{
    std::vector<KftpResult> first, second;
    request(&first);
    // The connection is accepted but never answered, which leaves the first request waiting.
    const int silent = caller();
    kftp_forget_requests();
    request(&second);
    answer('a'); // the thread doesn't wait for the silent console any more
    for (; second.empty(); usleep(10000))
        kftp_deliver_files();
    // A forgotten request never calls back, not even with a failure.
    EXPECT_TRUE(first.empty());
    EXPECT_EQ(second, std::vector({KFTP_NEW}));
    close(silent);
}

TEST_F(FileRequests, AreGivenUpAtOnceWhenTheSizeIsAbsurd)
{
    const LogCapture log;
    std::vector<KftpResult> told;
    request(&told);
    const int fd = caller();
    // The seventh byte counts units of 2^48, so this announces 4 * 2^48 = 2^50 bytes.
    const uint8_t size[8] = {0, 0, 0, 0, 0, 0, 4, 0};
    send(fd, size, sizeof size, 0);
    // The connection stays open and no content follows, so the failure can only come from the
    // size.
    for (; told.empty(); usleep(1000))
        kftp_deliver_files();
    EXPECT_EQ(told[0], KFTP_FAILED);
    EXPECT_EQ(log.lines().filter("No room for").size(), 1);
    EXPECT_FALSE(data.has("got"));
    close(fd);
}
