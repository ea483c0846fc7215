// Position palettes and the focus line.
#include <gmock/gmock.h>

#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_recording.h"
#include "engine/palettes/palette_xyz.h"
#include "engine/show/programmer/programmer.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "tests/support/rig.h"

TEST(FocusTarget, IsRecordedShownAgainAndSpreadOverTheHeads)
{
    constexpr int id = PALETTE_REF | PALETTE_POSITION;
    Rig rig;
    const Rig::Heads spots = rig.patch("Moving Spot_31ch", 3);
    Rig::select(spots);
    prog_locate();
    Vis::FocusLineData &line = *vis_focus_line_data();
    line.setIsLine(true);
    line.setEndpoints({-2, 0, 1}, {2, 0, 1}, true);
    line.setActive(true);
    ASSERT_TRUE(pal_record_entry(id, attrib_mask_position, 0));
    // The focus line was active as a line while recording, so the palette has to hold a target of
    // that kind.
    EXPECT_EQ(pal_by_id(id)->flags & PALETTE_TARGETS, PALETTE_TARGET_LINE);

    // Turns the line into a point elsewhere, so that applying the palette has to bring both the
    // kind and the end points back.
    line.setIsLine(false);
    line.setPosition({5, 5, 5});
    ASSERT_TRUE(pal_apply_to_selection(id, ALL_ATTRIBUTES, 0, nullptr, 0));
    EXPECT_TRUE(line.isLine());
    EXPECT_EQ(line.endPoint2(), QVector3D(2, 0, 1));

    host_palette_value_lookup = [](int, float *, float *, int, int, int) {
        return 1;
    }; // it can aim the heads
    ASSERT_TRUE(pal_convert_to_xyz(id) && pal_record_entry(id, attrib_mask_position, 0));
    std::vector<int> metres;
    // The line from x = -2 to 2 is shared among three heads, which gives them -2, 0 and 2, all
    // with z = 1. Pan carries x and tilt carries z, counted from 128, so the first head has 126
    // and 129.
    for (int head : spots)
        for (int attribute : {ATTRIB_PAN, ATTRIB_TILT})
            metres.push_back(Rig::level(head, attribute) - 128);
    EXPECT_THAT(metres, testing::ElementsAre(-2, 1, 0, 1, 2, 1));
}
