// The 's' record: one cue without the values that repeat from head to head.
#pragma once

#include <cstdio>

struct Scene;

Scene *show_read_cue_reduced(FILE *file, int replace);
int show_write_cue_reduced(FILE *file, Scene *scene);
int show_write_cue_reduced_checked(FILE *file, Scene *scene);
