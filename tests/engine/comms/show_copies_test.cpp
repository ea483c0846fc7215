/*
 * Checks, for each combination of the two flags, which files are lent: without the same rig none
 * are, and with it the other console decides between all files and the lent ones.
 */
#include "engine/comms/show_copies.h"

#include <gtest/gtest.h>

TEST(ShowCopies, LendTheirFilesToTheSameShowAlone)
{
    struct Case {
        const char *what;
        bool other_console, same_rig;
        Lent files;
    };
    const Case cases[] = {
        {"the backup goes on without the models", true, true, Lent::all},
        {"a guest has another show", true, false, Lent::none},
        {"the backup saves the show under another name", false, true, Lent::lent_ones},
        {"a console opens another show", false, false, Lent::none},
    };
    for (const Case &now : cases)
        EXPECT_EQ(files_to_lend(now.other_console, now.same_rig), now.files) << now.what;
}
