// The harmless least of patch calls that aren't built yet.

#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/edit/programming.h"
#include "engine/patch/patching.h"

// Null until something sets it, so check it before following it.
Personality *chosen_personality;

int head_spread_elements_all(int)
{
    return 0;
}

// Opens no file and patches nothing; the answer is 0 whatever the arguments.
int patch_from_file(const char *, int, int, int, int, int, const char *)
{
    return 0;
}

int patch_wyg_head(int, int, int, const char *, int)
{
    return 0;
}

void patch_citp_head(int, int, int, const char *, const char *) {}

void patch_mark_universe_unpatched(int) {}

// Changes no head and answers 0.
int patch_morph_heads(int, int)
{
    return 0;
}
