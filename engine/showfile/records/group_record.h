// The 'G' and 'g' records: one group. The heads have to be there before it is read.
#pragma once

#include <cstdio>

struct Group;

Group *show_read_group(FILE *file, int replace);
int show_write_group(FILE *file, const Group *group);
int show_write_groups(FILE *file);
