// Without a room there is nobody to tell about groups.
#include "engine/foundation/host/variants.h"
#include "engine/show/palettes/groups.h"

int vis_group_changed(int)
{
    return 0;
}

int vis_group_removed(int)
{
    return 0;
}
