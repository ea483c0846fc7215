// The harmless least of fixture-library calls that aren't built yet.

#include "engine/personality/icons/head_icons.h"
#include "engine/personality/match/used_heads.h"
#include "engine/personality/match/user_tags.h"

void used_heads_recheck() {}

int headidx_read_user_tags(const char *)
{
    return 0;
}

uint32_t head_auto_icon(int)
{
    return 0;
}
