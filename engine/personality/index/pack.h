// Making a packed library, for builders.
#pragma once

// Packs every personality file of a folder into `library`, and its index also beside it as
// "libheadindex.csv". Returns the number of fixtures, -1 when the files can't be written. The head index
// holds the packed fixtures afterwards.
int headlib_pack(const char *folder, const char *library);
