#include "engine/comms/following.h"

#include <gtest/gtest.h>

// Consoles that come and go, as Sceniva hears them. It follows the one that the rule names each time.
TEST(ConsoleToFollow, OthersOnlyStandInForTheHome)
{
    constexpr uint32_t home = 1, backup = 2, strange = 3;
    struct Step {
        const char *what;
        bool home_is_heard;
        uint32_t found, follows;
    };
    const Step evening[] = {
        {"nobody is on yet", false, 0, home}, // it may hear calls without telling of itself
        {"a stranger comes", false, strange, strange},
        {"a lower address comes", false, backup, strange},
        {"the home comes", true, backup, home},
        {"the home restarts", false, backup, backup},
        {"the stranger is the lower one now", false, strange, backup},
        {"the home is back", true, strange, home},
    };
    uint32_t followed = 0;
    for (const Step &step : evening) {
        if (!step.home_is_heard && followed == home)
            followed = 0; // its link is gone
        const uint32_t next = console_to_follow({home, step.home_is_heard, false, followed, step.found});
        EXPECT_EQ(next, step.follows) << step.what;
        followed = next;
    }
    EXPECT_EQ(console_to_follow({home, true, true, 0, backup}), backup) << "the home doesn't answer";
    EXPECT_EQ(console_to_follow({home, true, true, backup, backup}), home) << "and is called on";
    EXPECT_EQ(console_to_follow({0, false, false, 0, strange}), strange) << "the first one ever";
    EXPECT_EQ(console_to_follow({0, false, false, 0, 0}), 0u);
}
