// The harmless least of the personality library that isn't built yet.

#include "engine/personality/icons/head_icons.h"
#include "engine/personality/library/library.h"

Personality *head_editor_person;

uint32_t head_auto_icon(int)
{
    return 0;
}
