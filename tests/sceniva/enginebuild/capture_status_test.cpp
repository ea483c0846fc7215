/*
 * Reads a status file, writes its network line back and checks that the other lines leave no trace
 * in what is written; a missing file gives 0.
 */
#include "sceniva/enginebuild/capture_status.h"

#include <gtest/gtest.h>

#include "engine/show/settings/interfaces.h"
#include "tests/support/data_directory.h"

TEST(CaptureStatus, OnlyTheNetworkIsTakenAndWritten)
{
    const DataDirectory data;
    EXPECT_EQ(capture_status_read(data.path("capture.dat").toUtf8()), 0);
    data.write("capture.dat", "\\ Status\nV,0099,\"Ardova 1\";\n"
                              "ef,01,0,0,640,480,0,0,64,48,02,\"a;en,1,2\",03;\n"
                              "en,0200000a,000000ff;\n"
                              "ef,02,0,0,640,480,0,0,64,48,02,\"\",03;\nzz,1;\n");
    // The quoted text holds a semicolon and an en of its own, which must not pass for a network
    // line.
    EXPECT_EQ(capture_status_read(data.path("capture.dat").toUtf8()), 1);
    EXPECT_EQ(net_iface_table[NET_IFACE_PRIMARY].address, 0x0200000au);

    FILE *file = fopen(data.path("written.dat").toUtf8(), "wb");
    capture_status_write_net(file);
    fclose(file);
    EXPECT_EQ(data.read("written.dat"), "en,0200000a,000000ff;\n");
}
