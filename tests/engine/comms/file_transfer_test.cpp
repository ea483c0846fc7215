/*
 * Runs the file server and its client in one process and checks which files are given to whom.
 * kftp_keep_running() is called again after each change to the links, since the server depends on
 * them. A faked link stands for a console that has said hello. The test then tries names that must
 * be refused, a client that stalls, good transfers, and stopping.
 */
#include "engine/comms/file_transfer.h"

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/dmxnet/sockets.h"
#include "tests/support/data_directory.h"
#include "tests/support/two_hosts.h"

#include <gtest/gtest.h>
#include <unistd.h>

TEST(FileTransfer, ServesTheShowsFilesToLinkedConsoles)
{
    TwoHosts hosts;
    DataDirectory data;
    const QByteArray content(200000, 'x');
    data.write("show/a.shw", content);
    data.write("show/empty.shw", {});
    data.write("models/tree.obj", "v");
    data.write("log/secret.log", "s");
    data.write("show2/a.shw", "s");
    // The link lies inside the show directory but leads out of it, so it must be refused.
    QFile::link(data.path("log/secret.log"), data.path("show/link.shw"));
    // Known content in the target shows later that a refused transfer leaves it untouched.
    data.write("got", "before");
    const uint32_t server = address("10.77.0.1");

    kftp_keep_running();
    // No link has this address yet, so nothing is served.
    EXPECT_FALSE(kftp_get_file(data.path("show/a.shw"), server, data.path("got")));
    // The entry is filled in by hand and 1000 is no socket of this test. It is cleared at the end
    // so that later tests don't find it.
    comms_links[3].socket = 1000; // as if it called itself
    comms_links[3].peer_ip = server;
    comms_links[3].is_new = true;
    kftp_keep_running();
    EXPECT_FALSE(kftp_get_file("show/a.shw", server, data.path("got"))) << "it hasn't said hello";
    comms_links[3].is_new = false;
    kftp_keep_running();
    while (!kftp_get_file("show/a.shw", server, data.path("first")))
        usleep(10000); // it begins to listen soon
    // These are a directory that isn't shared, one that merely begins like a shared one, the
    // symbolic link, a way out through "..", an absolute path elsewhere, a directory, an empty
    // name and a file that doesn't exist.
    for (const char *name : {"log/secret.log", "show2/a.shw", "show/link.shw", "show/../log/secret.log",
                             "/etc/hostname", "show", "", "show/missing.shw"})
        EXPECT_FALSE(kftp_get_file(name, server, data.path("got"))) << name;
    EXPECT_EQ(data.read("got"), "before");

    // One that stops in the middle of its name holds up nobody, and is still served afterwards.
    int slow = sock_open(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in port = sock_address(server, KFTP_PORT);
    ASSERT_EQ(connect(slow, reinterpret_cast<const sockaddr *>(&port), sizeof port), 0);
    send(slow, "show/", 5, 0);
    EXPECT_TRUE(kftp_get_file("show/empty.shw", server, data.path("first")));
    // Ten bytes are the nine letters and the terminating zero that ends the name.
    send(slow, "empty.shw", 10, MSG_NOSIGNAL);
    // Starts at 1, so that a 0 afterwards must have come from the server.
    uint64_t size = 1;
    EXPECT_EQ(recv(slow, &size, sizeof size, MSG_WAITALL), 8);
    EXPECT_EQ(size, 0u);
    sock_close(&slow);

    // A full path is accepted too if it leads into a shared directory.
    EXPECT_TRUE(kftp_get_file(data.path("models/tree.obj"), server, data.path("got")));
    EXPECT_EQ(data.read("got"), "v");
    EXPECT_TRUE(kftp_get_file("show/a.shw", server, data.path("got")));
    EXPECT_EQ(data.read("got"), content);
    // An empty file is a success and empties the target, unlike a refusal.
    EXPECT_TRUE(kftp_get_file("show/empty.shw", server, data.path("got")));
    EXPECT_EQ(data.read("got"), "");

    kftp_stop();
    EXPECT_FALSE(kftp_get_file("show/a.shw", server, data.path("got")));
    // Stopping a second time finds nothing running.
    kftp_stop();
    comms_links[3] = {};
}
