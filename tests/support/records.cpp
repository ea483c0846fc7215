/*
 * Feeds show records to the record reader from memory and makes damaged variants of them.
 */
#include "tests/support/records.h"

std::string begin_record(const std::string &text, int version, int minor)
{
    // Static storage keeps the text alive for the reader that runs after this returns.
    static std::string read;
    read = text;
    rf_clear_errors();
    rf_open_memory_read(read.data(), read.size(), version, minor);
    rf_begin_read(nullptr, nullptr);
    char kind[rf_field_size];
    rf_read_token(nullptr, kind);
    return kind;
}

std::vector<std::string> damaged_records(const std::string &record)
{
    // Long records repeat the same fields.
    const size_t step = 1 + record.size() / 500;
    std::vector<std::string> damaged;
    const size_t body = record.find(',') + 1;
    // With 1200 characters step is 3, so the record is cut at every third position.
    for (size_t end = body; end < record.size(); end += step)
        damaged.push_back(record.substr(0, end));
    size_t field = 0;
    for (size_t from = body, to; (to = record.find(',', from)) != std::string::npos; from = to + 1) {
        // The first 51 fields are all tried, later ones only when their count is a multiple of
        // step.
        if (field++ > 50 && field % step)
            continue;
        for (const char *value : {"", "0", "1", "7fff", "ffff", "7fffffff", "ffffffff", "-1", "text"})
            damaged.push_back(record.substr(0, from) + value + record.substr(to));
    }
    return damaged;
}

std::string without_lines(std::string text)
{
    std::erase(text, '\n');
    return text;
}
