// How the reader comes to its next line. Only for the sources of this folder.
#pragma once

#include <cstdio>

// The next line into rf_line, descrambled. At the end of the input sets rf_eof and returns false.
bool rf_take_line(FILE *file);

// For an input that ended inside a record: a file was cut, but a block of memory may end without its last
// ';'.
void rf_report_cut_record(FILE *file);

// While `out` is set, the reader writes every line that it leaves to it: the current one from `from` on.
struct PassThrough {
    FILE *out;
    int from;
    int written; // how much of the current line was written before: a line can hold several records
};
extern PassThrough rf_pass_through;
