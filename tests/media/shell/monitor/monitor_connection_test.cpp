/*
 * Checks the bytes a port sends to its chip, which status reports it accepts, and when it asks for
 * an EDID.
 */
#include "media/src/shell/monitor/monitor_connection.h"

#include <gtest/gtest.h>

#include "tests/support/log_capture.h"

TEST(MonitorConnection, SendsTheRegisterAsTheChipHasIt)
{
    MonitorConnection port(3);
    QByteArray sent;
    QObject::connect(&port, &MonitorConnection::sendVideoControl,
                     [&](MonitorConnection::StatusRegister status) {
                         sent = QByteArray(reinterpret_cast<const char *>(&status), sizeof status);
                     });
    // 0.5 becomes 0x80 and 2 is held at 0xff. The fourth scale and the fourth offset come together
    // after the other six.
    port.setScale(1, 0.5f, 0, 2);
    port.setOffset(0, 0, 1, 0.5f);
    port.setTestPattern(7, 9);
    port.setLossFallback(258);
    EXPECT_EQ(sent, QByteArray::fromHex("03 ff8000 0000ff ff 80 01 09 86 09 80 01000000 00000000"));
    port.setTestPattern(0, 4);
    port.setLossFallback(0);
    port.setHideBoot(true);
    port.setHideBoot(false);
    EXPECT_EQ(sent.mid(9), QByteArray::fromHex("00 04 86 04 80 01000000 00000000"));

    // The report of another chip is ignored, so the 255 set above stays.
    port.setStatus({.chip = 2});
    EXPECT_TRUE(!port.statusValid && port.status.scaleRed == 255);
    port.setStatus({.chip = 3});
    EXPECT_TRUE(port.statusValid && port.status.scaleRed == 0);
}

TEST(MonitorConnection, AsksForTheEdidOnceForEachConnection)
{
    const LogCapture log;
    MonitorConnection port(3);
    QString events;
    QObject::connect(&port, &MonitorConnection::readEdid, [&] { events += "read "; });
    QObject::connect(&port, &MonitorConnection::gone, [&] { events += "gone "; });
    // Port 3 is bit 2, value 4. The steps are: others only, connected without EDID, EDID there,
    // another port joins, port 3 leaves, port 3 returns. The ticks between them must neither
    // repeat a request nor the warning.
    for (const auto &[connected, edid] : {std::pair(0x03U, 0xFFU), {4, 0}, {4, 4}, {5, 5}, {1, 5}, {4, 4}}) {
        port.updateConnection(connected, edid);
        for (int i = 0; i < 12; ++i)
            port.tick();
    }
    EXPECT_EQ(events, "read gone read ");
    EXPECT_EQ(log.lines().filter("DVI 3 connected but no EDID").size(), 1);
}
