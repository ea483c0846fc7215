// Whole files as one zlib stream each. Despite the name these are no zip archives.
#pragma once

#include <QString>
#include <cstdio>

// Both give a result code of zlib: 0 when all went well.
int def(FILE *source, FILE *dest, int level);
int inf(FILE *source, FILE *dest);
void zip_report_error(int code, FILE *source, FILE *dest); // into the log

// The output appears only when it is whole, and its folder is made.
bool zip_compress_file(const QString &input, const QString &output);
bool zip_decompress_file(const QString &input, const QString &output);
bool zip_unpack_file(const QString &input, const QString &output); // and deletes the input when that worked
