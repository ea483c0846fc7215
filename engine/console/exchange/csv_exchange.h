// The palettes, ranges and macros of a personality as CSV files, to be edited in a spreadsheet. Channels
// count from 1 in these files.
//
//   palettes  type, name, entry count, icon, then channel and value of each entry
//   ranges    channel, name, low, high, flags, icon, linked channel offset, linked value
//   macros    name, channel count, ten channels, step count, then seconds and values of each step
#pragma once

struct Personality;

// Beside the head editor's file, as "<name>_pal.csv", "<name>_rge.csv" and "<name>_mac.csv". 0 when the file
// can't be written.
int pers_palettes_export(const Personality *personality);
int pers_ranges_export(const Personality *personality);
int pers_macros_export(const Personality *personality);

// From the file that the command line names, else from "<name>.csv" beside the head editor's file. The lines
// are inserted from a position on. A missing file adds nothing. A damaged one changes nothing either, and
// gives 0 and a message that says why.
int pers_palettes_import(Personality *personality, int first_position);
int pers_ranges_import(Personality *personality, int first_position);
int pers_macros_import(Personality *personality, int first_position);

constexpr int CSV_MACRO_CHANNELS = 10;
const char *csv_palette_type_word(unsigned options);
