// The fields of one line of a table in the heads folder, taken one after another.
#pragma once

#include "engine/foundation/text/csv.h"

#include <cstddef>

class CsvRow
{
public:
    explicit CsvRow(const char *line) : line(line) {}

    // Cut to the field's size; empty behind the last.
    template <size_t size> CsvRow &operator>>(char (&field)[size])
    {
        position = csv_next_field(line, position, field, int(size));
        return *this;
    }

private:
    const char *line;
    int position = 0;
};
