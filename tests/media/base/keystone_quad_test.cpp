#include "media/src/base/keystone_quad.h"
#include "media/src/playback/dmx/layer_groups.h"

#include <array>
#include <gtest/gtest.h>

TEST(KeystoneQuadTest, FindsTheCornersThatTurnTheWrongWay)
{
    struct Case {
        QPointF p0, p1, p2, p3;
        std::array<bool, 4> valid;
    };
    const Case cases[] = {
        {{0, 1}, {1, 1}, {1, 0}, {0, 0}, {true, true, true, true}},
        {{1, 1}, {0, 1}, {1, 0}, {0, 0}, {false, false, true, true}}, // crossed
        {{0, 1}, {0, 1}, {1, 0}, {0, 0}, {false, false, true, true}}, // two corners in one place
    };
    for (const Case &c : cases) {
        const KeystoneQuad quad(c.p0, c.p1, c.p2, c.p3);
        const std::array<bool, 4> valid = {quad.corner0Valid(), quad.corner1Valid(), quad.corner2Valid(),
                                           quad.corner3Valid()};
        EXPECT_EQ(valid, c.valid);
        EXPECT_EQ(quad.anglesValid(), (valid == std::array<bool, 4>{true, true, true, true}));
    }
}

TEST(KeystoneQuadTest, KnowsChannelsOfAnOldShow)
{
    KeystoneGroup keystone;
    const auto outOfDate = [&](QByteArray levels) {
        auto cursor = reinterpret_cast<const IDMXValue::channel *>(levels.constData());
        keystone.decode(&cursor);
        return keystone.isOutOfDate();
    };
    EXPECT_TRUE(outOfDate(QByteArray(4, 7) + QByteArray(12, char(128))));
    EXPECT_FALSE(outOfDate(QByteArray(15, char(128)) + '\0'));
}
