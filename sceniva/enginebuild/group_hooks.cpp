// What Sceniva's room does when a group changes.
#include "engine/palettes/groups.h"

int vis_group_changed(int)
{
    return 0;
}

int vis_group_removed(int)
{
    return 0;
}
