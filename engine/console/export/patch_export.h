#pragma once
// The patch for other programs. Each gives 0 when its file couldn't be written whole; the old one then stays.

struct Personality;

int patch_export_csv(const char *path); // a list that patch_import reads

// "rktrack.csv" in the show folder: the network addresses of each light that a tracking system steers.
int exportTrackingCsv();

// For the LED mapper. The libraries go into the heads folder, the project beside the show file.
int led_mapper_library_one(const Personality *personality); // 0 too when the mapper can't show the type
bool led_mapper_library();
int led_mapper_project(int front_view); // the selected heads, else all; else seen from above
