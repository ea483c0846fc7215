// Show records in memory.
#pragma once

#include <string>
#include <vector>

#include "engine/foundation/records/record_file.h"

// What `write` (called with a null file) writes.
template <typename Write> std::string written(Write write)
{
    std::string text(1 << 20, 0);
    rf_open_memory_write(text.data(), text.size());
    write(static_cast<FILE *>(nullptr));
    text.resize(rf_memory_length());
    rf_open_memory_write(nullptr, 0);
    return text;
}

// Starts to read records and gives the kind of the first. Its reader comes next, with a null file.
std::string begin_record(const std::string &text, int version = rf_format_version, int minor = 0);

// The record cut at every place, and with each of its fields in turn at its limits.
std::vector<std::string> damaged_records(const std::string &record);
