/*
 * Checks the rule that picks the console to follow, and that the list of heard consoles keeps room
 * for the ones that matter. The first test plays an evening in which each answer becomes the next
 * call's followed console. The second fills the list and then names a home that isn't in it.
 */
#include "engine/comms/following.h"

#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/foundation/wire/wire.h"

// Consoles that come and go, as Sceniva hears them. It follows the one that the rule names each time.
TEST(ConsoleToFollow, OthersOnlyStandInForTheHome)
{
    constexpr uint32_t home = 1, backup = 2, strange = 3;
    // found is the candidate among the other consoles, 0 if there is none. follows is the expected
    // answer.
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

TEST(ConsoleToFollow, TheHomeIsHeardInACrowd)
{
    const auto hear = [](uint8_t number) {
        // The record starts with the address 10.0.0.number.
        const uint8_t record[272] = {10, 0, 0, number, 1};
        comms_update_console_info(record);
        return comms_console_info(get_le32(record)) != nullptr;
    };
    // Fills every place, so the next unknown console is turned away.
    for (uint8_t number = 1; number <= CONSOLE_INFO_COUNT; ++number)
        EXPECT_TRUE(hear(number));
    EXPECT_FALSE(hear(99));
    show_data_sync_ip = console_info[0].ip;
    comms_home_ip = console_info[0].ip + (98u << 24);
    EXPECT_TRUE(hear(99));
    // Room for the home must not be made at the cost of the console being followed.
    EXPECT_TRUE(comms_console_info(show_data_sync_ip));
}
