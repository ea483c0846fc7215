// Words for the values of a field.
#pragma once

#include <cstddef>
#include <cstdint>

class QTextStream;

struct ValueName {
    int32_t value;
    char name[40];
};

// All three return the value's row, and 0 also when it has none. Then the text is the number.
int value_index(const ValueName *table, int count, int value);
int value_name_lookup(char *buffer, size_t size, const ValueName *table, int count, int value);
int value_name_lookup_into(char *destination, const ValueName *table, int count,
                           int value); // room for a name

QTextStream &attribute_name_stream(QTextStream &stream, int attribute);
