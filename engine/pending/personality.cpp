// The harmless least of fixture-library calls that aren't built yet.

#include "engine/personality/library/library.h"
#include "engine/personality/match/used_heads.h"
#include "engine/personality/match/user_tags.h"

Personality *head_editor_person;

void used_heads_recheck() {}

int headidx_read_user_tags(const char *)
{
    return 0;
}
