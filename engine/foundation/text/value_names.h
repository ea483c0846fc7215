// Words for the values of a field.
#pragma once

#include <cstddef>
#include <cstdint>

class QTextStream;

struct ValueName {
    int32_t value;
    char name[40];
};

// These functions return the value's row in the table. A value without a row gives 0, too, and its number as
// the text.
int value_index(const ValueName *table, int count, int value);
int value_name_lookup(char *buffer, size_t size, const ValueName *table, int count, int value);
int value_name_lookup_into(char *destination, const ValueName *table, int count,
                           int value); // room for a name

QTextStream &attribute_name_stream(QTextStream &stream, int attribute);
