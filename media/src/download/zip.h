// Whole files as one zlib stream each. Despite the name these are no zip archives.
#pragma once

#include <QString>
#include <cstdint>
#include <cstdio>

// `def` compresses and `inf` decompresses. Both return a result code of zlib: 0 when all went well.
int def(FILE *source, FILE *dest, int level);
int inf(FILE *source, FILE *dest, int64_t most = INT64_MAX); // no more than `most` bytes come out
void zip_report_error(int code, FILE *source, FILE *dest);   // into the log

// The output appears only when it is whole, and its folder is made.
bool zip_compress_file(const QString &input, const QString &output);
bool zip_decompress_file(const QString &input, const QString &output);
// Decompresses a file and then deletes the input. When that fails, the input stays and `problem` tells the
// user why.
bool zip_unpack_file(const QString &input, const QString &output, int64_t most = INT64_MAX,
                     QString *problem = nullptr);
