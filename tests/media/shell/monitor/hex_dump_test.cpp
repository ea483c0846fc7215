/*
 * Checks the layout and the limits of both hex dumps.
 */
#include "media/src/shell/monitor/hex_dump.h"

#include <gtest/gtest.h>

TEST(HexDump, ATableHasItsColumnsAndALimit)
{
    EXPECT_EQ(hexDumpToString(QByteArray("A\0\x7f\xe4", 4)).toStdString(),
              "|offs|-------------------- bytes --------------------|----- ascii-----|\n"
              "|0000|41 00 7f e4                                    |A...            |\n");
    EXPECT_EQ(hexDumpToString({}).count('\n'), 1);
    // The last row starts at 0x3e0 = 992 and has 8 bytes, so the limit is 1000.
    EXPECT_TRUE(
        hexDumpToString(QByteArray(1200, 'x'))
            .endsWith("|03e0|78 78 78 78 78 78 78 78                        |xxxxxxxx        |\n...\n"));
}

TEST(HexDump, RowsHoldAtMostSixteenBytes)
{
    EXPECT_EQ(hexRowsToString("abc", 2), "61 62\n63\n");
    // 99 is cut to 16: eight rows of 16 * 3 characters.
    EXPECT_EQ(hexRowsToString(QByteArray(128, 0), 99).size(), 8 * 48);
    EXPECT_EQ(hexRowsToString({}, 16), "");
}
