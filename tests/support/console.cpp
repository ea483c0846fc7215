/*
 * Patches a row of equal heads and enters command lines as a user would.
 */
#include "tests/support/console.h"

#include "engine/patch/patching.h"
#include "engine/show/programmer/command_line.h"

Console::Console(int heads, const std::vector<TestChannel> &channels, uint32_t options)
    : person(make_personality("Acme", "Spot", channels, options))
{
    // With 3 channels the heads start at 1, 4 and 7.
    for (int head = 1; head <= heads; ++head)
        patch_place_head(channel(head), person, head);
    rebuildDmxMap();
}

int type(const char *line)
{
    cmd_set_text(line);
    return cmd_enter_selection();
}
