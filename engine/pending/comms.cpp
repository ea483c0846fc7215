// The harmless least of calls between consoles that aren't built yet.

#include "engine/comms/comms.h"

int sync_item_changed(StageItem *)
{
    return 0;
}

int sync_item_removed(StageItem *)
{
    return 0;
}
