// The harmless least of palettes and groups that aren't built yet.

#include "engine/palettes/grids.h"
#include "engine/palettes/group_programming.h"
#include "engine/palettes/groups.h"
#include "engine/palettes/palettes.h"

int grids_changed;

void group_update_all_attr_masks() {}

int group_make_person_groups_for(Personality *)
{
    return 0;
}

int pal_head_values(int, int, int *)
{
    return 0;
}

int pal_remove_head_all(int)
{
    return 0;
}

uint16_t first_selected_group;

void group_clear_selection() {}

int group_select_subgroups(int, int)
{
    return 0;
}

int group_is_selected(int)
{
    return 0;
}

int group_selected_list(uint16_t *, int)
{
    return 0;
}

int group_head_lookup(int, int)
{
    return 0;
}

void gcue_clear(Scene *) {}

void gcue_clear_programmer() {}

GroupScene *gcue_copy(const GroupScene *)
{
    return nullptr;
}

int gcue_append(Scene *, GroupScene *)
{
    return 0;
}

int gcue_clear_all_times(Scene *, GroupScene *)
{
    return 0;
}

int gcue_merge(Scene *, Scene *, int, int, int)
{
    return 0;
}

int gcue_set_text(Scene *, int, int, const char *)
{
    return 0;
}

Scene *gcue_expand(const Scene *, int, int)
{
    return nullptr;
}

void pal_add_cue_refs(int) {}

void pal_forget_last_applied() {}
