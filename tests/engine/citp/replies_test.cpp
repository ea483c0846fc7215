/*
 * Builds reply packets and checks their finished bytes at fixed offsets. Both tests fill the one
 * shared packet, and finished() copies its bytes out, so a later build leaves an earlier message
 * alone.
 */
#include "engine/citp/replies.h"

#include <gtest/gtest.h>

#include "engine/foundation/wire/wire.h"

namespace
{
MsexPacket packet;

QByteArray finished()
{
    const auto message = msex_packet_finish(&packet);
    return QByteArray(reinterpret_cast<const char *>(message.data()), int(message.size()));
}
} // namespace

TEST(MsexReplies, EndAtTheBuffersEndWithACountThatMatches)
{
    // An element takes 34 bytes here: "Clip" with its terminator is 2 * 5 = 10 of them.
    constexpr int header = 26 + 4, count_size = 2, element_size = 1 + 4 + 2 + 2 * 5 + 8 + 4 + 4 + 1;
    const std::vector<MsexElementInfo> elements(40000, {1, 1, "Clip", 320, 240, 250, 25});
    msex_build_element_info(&packet, 2, 12, elements);
    const QByteArray message = finished();
    const int count = get_le16(reinterpret_cast<const uint8_t *>(message.data()) + header);
    EXPECT_EQ(count, (MSEX_PACKET_SIZE - header - count_size) / element_size);
    EXPECT_EQ(message.size(), header + count_size + count * element_size);

    // Version 1 counts in a single byte, so 256 elements are cut to 255.
    msex_build_element_info(&packet, 1, 12, {elements.begin(), elements.begin() + 256});
    EXPECT_EQ(uint8_t(finished()[header]), 255) << "256 would read as none";
}

TEST(MsexReplies, TellProgressAsAFraction)
{
    // Half of 0xFFFFFFFF is 2147483647.5, and the fraction is dropped; above 1 the value stays
    // full.
    const std::pair<double, uint32_t> cases[] = {
        {-1, 0}, {0, 0}, {0.5, 2147483647}, {1, 0xFFFFFFFF}, {7, 0xFFFFFFFF}};
    for (const auto &[progress, value] : cases) {
        msex_build_conversion_progress(&packet, 12, 7, progress);
        const QByteArray message = finished();
        EXPECT_EQ(message[32], char(progress < 0));
        EXPECT_EQ(get_le32(reinterpret_cast<const uint8_t *>(message.data()) + 33), value) << progress;
    }
}
