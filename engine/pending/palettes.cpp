// The harmless least of palettes and groups that aren't built yet.

#include "engine/palettes/grids.h"
#include "engine/palettes/groups.h"
#include "engine/palettes/palettes.h"

int grids_changed;

void group_update_all_attr_masks() {}

int group_make_person_groups_for(Personality *)
{
    return 0;
}

int pal_remove_head_all(int)
{
    return 0;
}
