/*
 * Calls host hooks while nothing has set them, then puts a lambda into one and expects its answer
 * instead of the default.
 */
#include <gtest/gtest.h>

#include "engine/foundation/host/host.h"

namespace
{

TEST(Host, AnswersByDefaultUnlessTheProgramDoes)
{
    EXPECT_EQ(host_confirm(0, "Are you sure?"), 0);
    host_confirm = [](int, const char *) { return 1; };
    EXPECT_EQ(host_confirm(0, "Are you sure?"), 1);
    EXPECT_EQ(host_universe_dirty(5), 1);
    EXPECT_EQ(host_any_universe_dirty(), 0);
    EXPECT_EQ(host_autom_alloc_id(), -1);
    EXPECT_EQ(host_cue_source_head(), 1);
    EXPECT_STREQ(host_undo_step_name(3), "");
}

} // namespace
