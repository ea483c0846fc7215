/*
 * Checks two decisions about the home console: when another one takes over its role, and which
 * show remains the one to go on with while consoles change. The first is a table of independent
 * cases. The second is a sequence in which each step builds on the state that the previous ones
 * left in the globals.
 */
#include "engine/comms/home.h"

#include <gtest/gtest.h>

#include "engine/showfile/show_file.h"

TEST(Home, IsWhoGoesOnWithItsShowOnceItIsSilent)
{
    struct Case {
        const char *who;
        StandIn other;
        bool becomes_home;
    };
    // The expected answers fit one rule: the home must be silent and the rig the same, and the
    // console must be on the same network unless the home was never met here. That exception lets
    // a home whose address has changed be recognised.
    const Case cases[] = {
        {"the backup of a console that has died",
         {.home_is_heard = false, .home_was_met = true, .same_network = true, .same_rig = true},
         true},
        {"the backup of one that is on, but doesn't answer",
         {.home_is_heard = true, .home_was_met = true, .same_network = true, .same_rig = true},
         false},
        {"a guest's",
         {.home_is_heard = false, .home_was_met = true, .same_network = true, .same_rig = false},
         false},
        {"the home by Wi-Fi while its cable is out",
         {.home_is_heard = false, .home_was_met = true, .same_network = false, .same_rig = true},
         false},
        {"the home with the next venue's address",
         {.home_is_heard = false, .home_was_met = false, .same_network = false, .same_rig = true},
         true},
        {"the next venue's own",
         {.home_is_heard = false, .home_was_met = false, .same_network = false, .same_rig = false},
         false},
    };
    for (const Case &now : cases)
        EXPECT_EQ(becomes_home(now.other), now.becomes_home) << now.who;
}

// Whose models and pictures the next console may lack.
TEST(Home, ItsLastShowIsTheOneThatOthersGoOnWith)
{
    constexpr uint32_t home = 1, backup = 2, guest = 3;
    // chosen is the user's choice, 0 for none, and console is the one whose show is taken next.
    // file is what it then loads, and goes_on the show expected to be kept on leaving the present
    // one.
    struct Step {
        const char *what;
        uint32_t chosen, console;
        const char *file, *goes_on;
    };
    // Shows of consoles that merely stand in don't replace the home's: after the guest and the
    // backup the answer is still "house". A chosen console counts like the home, so once the guest
    // is chosen, leaving it for the backup gives "guest".
    const Step evening[] = {
        {"a start shows what the home had", 0, home, "house", "at the start"},
        {"a guest's is followed", 0, guest, "guest", "house"},
        {"it opens another one", 0, guest, "guest 2", "guest"},
        {"the backup comes instead", 0, backup, "backup", "house"},
        {"the home is back, and changes its show", 0, home, "house 2", "house"},
        {"the user chooses the guest's", guest, guest, "guest", "house 2"},
        {"that is switched off", guest, backup, "backup", "guest"},
    };
    comms_note_followed(home);
    snprintf(last_loaded_show, sizeof last_loaded_show, "at the start");
    for (const Step &step : evening) {
        comms_target_ip = step.chosen;
        // Has to be asked before last_loaded_show is overwritten, as it is about the show being
        // left. comms_note_show_taken() follows once the new one is in place.
        EXPECT_EQ(comms_leave_show_for(step.console).file, step.goes_on) << step.what;
        snprintf(last_loaded_show, sizeof last_loaded_show, "%s", step.file);
        comms_note_show_taken(step.console);
    }
}
