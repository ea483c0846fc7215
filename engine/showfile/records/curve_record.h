// The 'U' record: one dimmer curve of the user.
#pragma once

#include <cstdio>

struct Curve;

Curve *show_read_curve(FILE *file, int replace);
int show_write_curve(FILE *file, int id); // built-in curves aren't written
void show_write_curve_body(FILE *file, int id);
int show_write_curves(FILE *file);
