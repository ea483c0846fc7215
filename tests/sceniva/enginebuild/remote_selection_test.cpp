#include <gmock/gmock.h>

#include "engine/programmer/selection.h"
#include "tests/support/console.h"

TEST(RemoteSelection, IsThisProgramsOwnWhileNoConsoleIsLinked)
{
    const Console console(4, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    const auto selected = [] {
        std::vector<uint32_t> heads;
        for (const HeadRecord *record = sel_iter_first(0); record; record = sel_iter_next())
            if (record->head_offset == 0)
                heads.push_back(record->head_number);
        return heads;
    };
    const uint32_t heads[] = {7, 1, 5};
    sel_heads_from_remote(heads, 3, 0);
    EXPECT_THAT(selected(), testing::ElementsAre(4, 1, 3));
    sel_toggle_head_from_remote(1);
    EXPECT_THAT(selected(), testing::ElementsAre(4, 3));
    sel_only_head_from_remote(3);
    EXPECT_THAT(selected(), testing::ElementsAre(2));
}
