/*
 * Checks which file is used when a show may bring its own version of it. own_files_use names the
 * show, and file_in_use then gives the file from that show's ".console" folder if it is there,
 * otherwise the path asked for. The choice stays until the next own_files_use, so the order of the
 * steps matters.
 */
#include "engine/showfile/own_files.h"

#include <gtest/gtest.h>

#include "tests/support/data_directory.h"

TEST(OwnFiles, GoBeforeOthersOnlyWhileTheirShowIsUsed)
{
    const DataDirectory data;
    for (const char *name : {"show/models/a.vmo", "show/models/b.vmo", "models/c.vmo",
                             "show/v1.2.console/models/a.vmo", "show/v1.2.console/models/c.vmo"})
        data.write(name, "");
    const auto in_use = [&data](const char *name) { return file_in_use(data.path(name)); };
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/models/a.vmo"));
    // Only the last ending is replaced: v1.2.shw has its files in v1.2.console.
    own_files_use(data.path("show/v1.2.shw"));
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/v1.2.console/models/a.vmo"));
    EXPECT_EQ(in_use("show/models/b.vmo"), data.path("show/models/b.vmo"));
    EXPECT_EQ(in_use("models/c.vmo"), data.path("show/v1.2.console/models/c.vmo"));
    own_files_use(data.path("show/v1.1.shw"));
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/models/a.vmo"));

    // Paths that leave the data directory, also by "..", and Qt resources have no own file, so the
    // answer is an empty string.
    for (const QString &outside : {data.path("../a.vmo"), data.path("show/../../a.vmo"), QString(":/a.vmo")})
        EXPECT_EQ(own_file(outside), QString()) << qPrintable(outside);
}
