// The least of the personality library that isn't built yet.

#include "engine/personality/library/library.h"

Personality *head_editor_person;
