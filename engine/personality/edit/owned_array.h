// The arrays that a personality owns, each with a 16-bit count. Without rows there is no array. All return
// false, with nothing changed, for a row that isn't there and when memory runs out.
#pragma once

#include <algorithm>
#include <cstdint>

template <class Row, class Allocate, class Free>
bool array_resize(Row *&rows, uint16_t &count, int new_count, Allocate allocate, Free release)
{
    if (new_count < 0 || new_count > UINT16_MAX)
        return false;
    Row *resized = new_count ? allocate(new_count) : nullptr;
    if (new_count && !resized)
        return false;
    if (rows) {
        std::copy_n(rows, std::min<int>(count, new_count), resized);
        release(rows);
    }
    rows = resized;
    count = uint16_t(new_count);
    return true;
}

// Puts a new row at `at`, and those from there on behind it.
template <class Row, class Allocate, class Free>
bool array_open(Row *&rows, uint16_t &count, int at, Allocate allocate, Free release)
{
    if (at < 0 || at > count || !array_resize(rows, count, count + 1, allocate, release))
        return false;
    std::rotate(rows + at, rows + count - 1, rows + count);
    return true;
}

template <class Row, class Free> bool array_remove(Row *&rows, uint16_t &count, int at, Free release)
{
    if (at < 0 || at >= count)
        return false;
    std::copy(rows + at + 1, rows + count, rows + at);
    if (--count == 0) {
        release(rows);
        rows = nullptr;
    }
    return true;
}

template <class Row> bool array_copy_row(Row *rows, uint16_t count, int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= count)
        return false;
    rows[to] = rows[from];
    return true;
}
