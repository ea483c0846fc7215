/*
 * Checks the EDID parser against the edid-decode program, and the getter that collects a block
 * piece by piece. A fixed block and random variations of it go to both readers; what the parser
 * found is then written in the program's wording and looked up in its output. The remaining tests
 * feed in blocks and pieces that must be refused. The edid-decode program has to be installed for
 * the comparison.
 */
#include <QProcess>
#include <QRandomGenerator>
#include <gtest/gtest.h>

#include "media/src/shell/monitor/edid_getter.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

namespace
{
// Takes the present checksum off the last byte, so that all 128 bytes add up to 0 modulo 256, as
// EDID demands. It works whatever the last byte held: with a sum of 0x103, 3 is taken off.
QByteArray with_checksum(QByteArray block)
{
    block[EDID_SIZE - 1] = char(block[EDID_SIZE - 1] - Edid::checksum(block));
    return block;
}

// The two texts are 13 bytes each, ended by a newline and filled up with spaces, as EDID has them.
// The last of the two zero bytes at the end is the place of the checksum.
QByteArray projector_block()
{
    return with_checksum(QByteArray::fromHex("00ffffffffffff00 4e87 3412 78563412 0c 21 0103"
                                             "80 35 1e 78 ea  ee91a3544c99260f5054  210000"
                                             "d1c0 8180 8100 0101 0101 0101 0101 0101"
                                             "023a801871382d40582c4500132b2100001e"
                                             "000000fd00 324c1e5311000a202020202020"
                                             "000000fc00") +
                         "Stage wall\n  " + QByteArray::fromHex("000000ff00") + "SN-0042\n     " +
                         QByteArray(2, 0));
}

// Anything in the fields that hold numbers.
QByteArray random_block(QRandomGenerator &random)
{
    QByteArray block = projector_block();
    // Both ends belong to a range, and the values run from 1 to 254. Bytes 54 and 55 stay as they
    // are: they are the pixel clock, and a clock of 0 would mean that no timing follows.
    for (const auto &[first, last] : {std::pair(10, 15), {21, 36}, {56, 68}}) {
        for (int i = first; i <= last; ++i)
            block[i] = char(random.bounded(1, 255));
    }
    // These are the eight standard timings of two bytes each. The values start at 2 because the
    // pair 01 01 marks an unused entry.
    for (int i = 38; i < 54; ++i)
        block[i] = char(random.bounded(2, 256));
    return with_checksum(block);
}

QString decoded_by_peer(const QByteArray &block)
{
    QProcess peer;
    peer.start("edid-decode", {"--skip-hex-dump"});
    peer.write(block);
    // The peer reads its input to the end, so without this it would wait for more, and the wait
    // below has no time limit.
    peer.closeWriteChannel();
    peer.waitForFinished(-1);
    // Runs of spaces and line breaks become one space, so a phrase needn't know how the peer
    // aligns its columns.
    return QString::fromUtf8(peer.readAllStandardOutput()).simplified();
}

// What we read, in the peer's words.
QStringList phrases_of(const Edid &e)
{
    // Cuts the digits off instead of rounding: 1/1024 = 0.00098 gives 0.0009. The blank after
    // "Red", "Blue" is what remains of the peer's padding.
    const auto point = [](const char *name, float x, float y) {
        return QString::asprintf("%s: 0.%04d, 0.%04d", name, int(double(x) * 10000), int(double(y) * 10000));
    };
    // The back porch isn't stored but is what remains of the blanking: 280 less an offset of 88
    // and a width of 44 leaves 148. The blank after the size of DTD 1 keeps a height of 108 from
    // being found in 1080.
    QStringList phrases{QString::asprintf("Manufacturer: %s Model: %d Serial Number: %u", e.manufacturer,
                                          e.productCode, e.serialNumber),
                        QString::asprintf("Made in: week %d of %d", e.week, e.year),
                        QString::asprintf("Maximum image size: %d cm x %d cm", e.maxWidthCm, e.maxHeightCm),
                        QString::asprintf("Gamma: %.2f", double(e.gamma)),
                        point("Red ", e.redX, e.redY),
                        point("Green", e.greenX, e.greenY),
                        point("Blue ", e.blueX, e.blueY),
                        point("White", e.whiteX, e.whiteY),
                        QString::asprintf("DTD 1: %dx%d ", e.hActive, e.vActive),
                        QString::asprintf("%d mm x %d mm", e.widthMm, e.heightMm),
                        QString::asprintf("Hfront %d Hsync %d Hback %d", e.hSyncOffset, e.hSyncWidth,
                                          e.hBlank - e.hSyncOffset - e.hSyncWidth),
                        QString::asprintf("Vfront %d Vsync %d Vback %d", e.vSyncOffset, e.vSyncWidth,
                                          e.vBlank - e.vSyncOffset - e.vSyncWidth),
                        QString::asprintf("%d-%d Hz V, %d-%d kHz H, max dotclock %d MHz", e.minVRate,
                                          e.maxVRate, e.minHRate, e.maxHRate, e.maxPixelClockMHz),
                        "Name: '" + e.monitorName + "'",
                        "Serial Number: '" + e.serialText + "'"};
    for (const TimingMode &mode : e.modes)
        phrases += QString(": %1x%2").arg(mode.width).arg(mode.height);
    return phrases;
}
} // namespace

TEST(Edid, AgreesWithEdidDecode)
{
    // The seed is fixed, so a failure comes again with the same blocks.
    QRandomGenerator random(1);
    for (int i = 0; i < 20; ++i) {
        const QByteArray block = i == 0 ? projector_block() : random_block(random);
        const QString expected = decoded_by_peer(block);
        Edid edid;
        edid.parse(block);
        ASSERT_TRUE(edid.valid);
        for (const QString &phrase : phrases_of(edid))
            ASSERT_TRUE(expected.contains(phrase)) << qPrintable(phrase + "\nis not in\n" + expected);
    }
}

TEST(Edid, ABadBlockLeavesNothing)
{
    const QByteArray good = projector_block();
    // Wrong lengths come first, then a changed byte with the old checksum, and last a broken
    // header whose checksum is right, so that only the header can give it away.
    for (const QByteArray &bad : {good.left(127), good.left(8), QByteArray(), good + '\0',
                                  QByteArray(good).replace(40, 1, "x"), with_checksum("x" + good.mid(1))}) {
        const LogCapture log;
        Edid edid;
        // The good block fills the fields first, so the bad one has something to clear.
        edid.parse(good);
        edid.parse(bad);
        EXPECT_TRUE(!edid.valid && edid.modes.isEmpty() && edid.monitorName.isEmpty());
        EXPECT_EQ(log.lines().filter("EDID invalid").size(), 1);
    }
}

TEST(EdidGetter, CollectsTheBlockAndSortsItsModes)
{
    EdidGetter getter(2);
    int requests = 0;
    bool complete = false;
    QObject::connect(&getter, &EdidGetter::dataRequest, [&](uint, uint offset) {
        ++requests;
        // The answer arrives while the request is still being emitted, so the getter has to bear a
        // call from within its own signal. Pieces of 16 bytes make 128 / 16 = 8 requests.
        getter.receiveData(offset, projector_block().mid(int(offset), 16));
    });
    QObject::connect(&getter, &EdidGetter::complete, [&] { complete = true; });
    getter.restart();
    ASSERT_TRUE(waitFor([&] { return complete; }));
    EXPECT_EQ(requests, 8);
    EXPECT_TRUE(getter.hasValidHeader());
    EXPECT_EQ(getter.modes,
              (QList<TimingMode>{
                  {1920, 1080, 60}, {1280, 1024, 60}, {1280, 800, 60}, {800, 600, 60}, {640, 480, 60}}));
}

TEST(EdidGetter, StopsAtAnAnswerBeyondTheBlock)
{
    const LogCapture log;
    EdidGetter getter(1);
    // 120 + 16 = 136 is past the 128 bytes. 0xFFFFFFF8 + 16 wraps around to 8 in 32 bits, so a
    // check of the sum alone would let it in.
    for (const uint offset : {120U, 0xFFFFFFF8U})
        getter.receiveData(offset, QByteArray(16, 1));
    EXPECT_EQ(log.lines().filter("EDID data overflow port 1").size(), 2);
}
