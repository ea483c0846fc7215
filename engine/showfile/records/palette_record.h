// The 'F' and 'f' records: one palette, whole or without the values that repeat from head to head.
#pragma once

#include <cstdio>

struct Palette;

int show_read_palette(FILE *file, int replace);         // 'F'
int show_read_palette_checked(FILE *file, int replace); // 'F'; refuses the oldest files
int show_read_palette_merge(FILE *file, int replace);   // 'f'

int show_write_palette_full(FILE *file, const Palette *palette);
int show_write_palette_reduced(FILE *file, const Palette *palette);
int show_write_palette(FILE *file, const Palette *palette); // in the form that shows are saved in

int show_write_intensity_palettes(FILE *file);
int show_write_position_palettes(FILE *file);
int show_write_colour_palettes(FILE *file);
int show_write_beam_palettes(FILE *file);
