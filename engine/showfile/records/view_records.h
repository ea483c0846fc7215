// What a console's desk shows: views ('Z'), scene zones ('z'), texts ('A'), pages ('B'), the pages on the
// wings ('Q') and automations ('D').
#pragma once

#include <cstdio>

struct Automation;

int show_read_view(FILE *file, int replace);
int show_write_view(FILE *file, int id);
int show_write_views(FILE *file);

int show_read_scene_zone(FILE *file, int replace);
int show_write_scene_zone(FILE *file, int zone);
int show_write_scene_zones(FILE *file);

int show_read_text(FILE *file);
int show_write_text(FILE *file, int number);
int show_write_texts(FILE *file);

// With `notify` a playback whose cue stack changes is released first.
int show_read_page(FILE *file, int notify);
int show_write_page(FILE *file, int page);
int show_write_pages(FILE *file);

int show_read_playback_maps(FILE *file);
int show_write_playback_maps(FILE *file);

// Without `by_number` the host gives a free number.
int show_read_autom(FILE *file, int by_number, int replace);
int show_write_autom(FILE *file, const Automation *automation);
int show_write_automs(FILE *file);
