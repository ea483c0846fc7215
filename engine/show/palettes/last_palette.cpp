// The palette that was applied last.
#include "engine/show/palettes/palettes.h"

// Holds the palette applied last and one saved copy; saving again overwrites the copy, restoring
// leaves it intact.
LastPalette pal_last_applied;
static LastPalette saved_last_applied;

void pal_forget_last_applied()
{
    pal_last_applied = {};
}

void pal_save_last_applied()
{
    saved_last_applied = pal_last_applied;
}

void pal_restore_last_applied()
{
    pal_last_applied = saved_last_applied;
}
