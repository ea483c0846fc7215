// Marker sets ('k') and what the show knows of its audio files ('m').
#pragma once

#include <cstdio>

#include "engine/show/cues/markers.h"

MarkerSet *show_read_marker_set(FILE *file, int replace);
int show_read_markers(FILE *file, MarkerSet *set);
int show_write_marker_set(FILE *file, const MarkerSet *set);
int show_write_markers(FILE *file, const QMap<uint16_t, Marker> &markers);
int show_write_marker_sets(FILE *file);

class AudioMetadata;
int show_read_metadata(FILE *file); // skips the record's contents
int show_write_metadata(FILE *file, const AudioMetadata &item);
int show_write_metadata_all(FILE *file);
