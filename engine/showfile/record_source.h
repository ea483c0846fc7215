// A record file that is being read, from its first record to its last:
//
//   RecordSource source(path);
//   if (!source)
//       return 0;
//   while (source.next())
//       if (source.is("t1"))
//           level = rf_read_hex16(source.file());
//
// Only one can be open at a time.
#pragma once

#include <cstdio>

#include "engine/foundation/records/record_file.h"

class RecordSource
{
public:
    explicit RecordSource(const char *path);
    ~RecordSource();
    RecordSource(const RecordSource &) = delete;
    RecordSource &operator=(const RecordSource &) = delete;

    explicit operator bool() const { return stream; }
    FILE *file() const { return stream; }

    // Goes to the next record, and reads its version when it is the file's 'V' record.
    bool next();
    const char *kind() const { return token; }
    bool is(const char *whole_kind) const;
    bool is_version() const { return token[0] == 'V'; }

private:
    FILE *stream;
    char token[rf_field_size] = "";
};
