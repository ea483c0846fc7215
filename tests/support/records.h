// Show records in memory.
#pragma once

#include <string>
#include <vector>

#include "engine/foundation/records/record_file.h"

// What `write` (called with a null file) writes.
template <typename Write> std::string written(Write write)
{
    static char buffer[1 << 20];
    rf_open_memory_write(buffer, sizeof buffer);
    write(static_cast<FILE *>(nullptr));
    const size_t length = rf_memory_length();
    rf_open_memory_write(nullptr, 0);
    return {buffer, length};
}

// Starts to read records and gives the kind of the first. Its reader comes next, with a null file.
std::string begin_record(const std::string &text, int version = rf_format_version, int minor = 0);

// The record cut at many places, and with many of its fields in turn at their limits.
std::vector<std::string> damaged_records(const std::string &record);

// Line breaks in a record are layout only.
std::string without_lines(std::string text);
