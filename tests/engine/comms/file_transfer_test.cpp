#include "engine/comms/file_transfer.h"

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/foundation/time/engine_tick.h"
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
    QFile::link(data.path("log/secret.log"), data.path("show/link.shw"));
    data.write("got", "before");
    const uint32_t server = address("10.77.0.1");

    engine_tick = 334;
    kftp_keep_running();
    EXPECT_FALSE(kftp_get_file(data.path("show/a.shw"), server, data.path("got")));
    comms_links[3].socket = 1000; // as if it called itself
    comms_links[3].peer_ip = server;
    kftp_keep_running();
    while (!kftp_get_file("show/a.shw", server, data.path("first")))
        usleep(10000); // it begins to listen soon
    for (const char *name : {"log/secret.log", "show/link.shw", "show/../log/secret.log", "/etc/hostname",
                             "show", "", "show/missing.shw"})
        EXPECT_FALSE(kftp_get_file(name, server, data.path("got"))) << name;
    EXPECT_EQ(data.read("got"), "before");

    EXPECT_TRUE(kftp_get_file(data.path("models/tree.obj"), server, data.path("got")));
    EXPECT_EQ(data.read("got"), "v");
    EXPECT_TRUE(kftp_get_file("show/a.shw", server, data.path("got")));
    EXPECT_EQ(data.read("got"), content);
    EXPECT_TRUE(kftp_get_file("show/empty.shw", server, data.path("got")));
    EXPECT_EQ(data.read("got"), "");

    kftp_stop();
    EXPECT_FALSE(kftp_get_file("show/a.shw", server, data.path("got")));
    kftp_stop();
    comms_links[3] = {};
}
