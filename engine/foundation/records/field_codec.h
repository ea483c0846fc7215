// The fields of a record, written down once for both directions.
//
// Fields are known by their place, so a writer and a reader apart from each other would drift apart. A
// function template names them, and runs with a FieldWriter or with a FieldReader:
//
//     template <typename Fields, typename Thing> void thing_fields(Fields &fields, Thing &thing)
//     {
//         fields.text(thing.name);
//         fields.hex(thing.flags);
//         if (fields.since(FV_KESTO_ICONS))
//             fields.hex(thing.icon);
//         fields.line_end();
//     }
//
// The writer formats numbers itself, since a large show holds millions of them.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iterator>
#include <type_traits>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/tables/block.h"

// While a FieldWriter lives, the file is written through it alone.
class FieldWriter
{
public:
    static constexpr bool reading = false;

    explicit FieldWriter(FILE *file) : file(file) {}
    ~FieldWriter() { flush(); }
    FieldWriter(const FieldWriter &) = delete;
    FieldWriter &operator=(const FieldWriter &) = delete;

    bool since(int) const { return true; }
    bool more() const { return true; }

    // Writes at least `digits` digits.
    template <typename T> void hex(T value, int digits = 2 * sizeof(T))
    {
        put_hex(std::make_unsigned_t<T>(value), digits, 'a');
    }
    template <typename T> void shortest_hex(T value) { hex(value, 1); }
    void word_hex(uint32_t value) { hex(value, 4); }
    void flag(bool value) { put_number(int(value)); }
    void id(uint64_t value) { put_hex(value, 16, 'A'); }
    void number(int32_t value) { put_number(value); }
    void number(float value) { put_number(double(value), std::chars_format::fixed, 6); }

    template <size_t size> void text(const char (&text)[size], int longest = size - 1)
    {
        text_block(text, longest);
    }
    void text_block(const char *text, int longest = rf_field_size - 1)
    {
        put("\"", 1);
        put(rf_quote_text(text, longest));
        put("\",", 2);
    }

    void skip(int) {}
    void line_end() { put("\n", 1); }
    void put(const char *text) { put(text, strlen(text)); }
    void end_record() { put(";\n\n", 3); }
    // Ends a record whose last field has no comma behind it.
    void end_record_at_field()
    {
        buffer[used - 1] = ';';
        line_end();
    }

    void flush()
    {
        buffer[used] = 0;
        if (used)
            rf_write_text(file, buffer);
        used = 0;
    }

private:
    static constexpr size_t longest_number = 64;

    char *room(size_t size)
    {
        if (used + size >= sizeof buffer)
            flush();
        return buffer + used;
    }

    void put(const char *text, size_t length)
    {
        memcpy(room(length), text, length);
        used += length;
    }

    void put_hex(uint64_t value, int digits, char ten)
    {
        char *to = room(longest_number);
        while (digits < 16 && value >> (4 * digits))
            ++digits;
        for (int i = digits - 1; i >= 0; --i, value >>= 4)
            to[i] = char((value & 15) < 10 ? '0' + (value & 15) : ten + (value & 15) - 10);
        to[digits] = ',';
        used += size_t(digits) + 1;
    }

    template <typename... Value> void put_number(Value... value)
    {
        char *to = room(longest_number);
        char *end = std::to_chars(to, to + longest_number - 1, value...).ptr;
        *end++ = ',';
        used += size_t(end - to);
    }

    FILE *file;
    size_t used = 0;
    char buffer[4000];
};

class FieldReader
{
public:
    static constexpr bool reading = true;

    explicit FieldReader(FILE *file) : file(file) {}

    // Whether the file is of a version that has the field. A field that the file lacks keeps its value.
    bool since(int version) const { return show_file_version >= version; }
    // False when the record is over: a loop over a count from the file ends there.
    bool more() const { return !rf_record_ended && !rf_eof; }

    template <typename T> void hex(T &value, int = 0)
    {
        if constexpr (sizeof(T) == 1)
            value = T(rf_read_hex8(file));
        else if constexpr (sizeof(T) == 2)
            value = T(rf_read_hex16(file));
        else if constexpr (sizeof(T) == 4)
            value = T(rf_read_hex32(file));
        else
            value = T(rf_read_hex64(file));
    }
    template <typename T> void shortest_hex(T &value) { hex(value); }
    template <typename T> void word_hex(T &value) { hex(value); }
    void flag(bool &value) { value = rf_read_int(file) != 0; }
    void id(uint64_t &value) { value = rf_read_hex64(file); }
    void number(int32_t &value) { value = rf_read_int(file); }
    void number(float &value) { value = rf_read_float(file); }

    template <size_t size> void text(char (&text)[size], int = 0) { rf_read_text(file, text, size); }
    // An allocated text, null when it is empty. The one that was there is freed.
    void text_block(char *&text)
    {
        char read[rf_field_size];
        rf_read_text(file, read, sizeof read);
        free_text(text);
        text = read[0] ? alloc_text(read) : nullptr;
    }
    void skip(int64_t count = 1)
    {
        for (; count > 0 && more(); --count)
            rf_read_text(file, nullptr, 0);
    }

    void line_end() {}

protected:
    FILE *file;
};

// `count` entries, each on a line. Gives how many there are: a record can end before.
template <typename Fields, typename Entry, typename Each>
int array_fields(Fields &fields, Entry *entries, int count, Each each)
{
    int done = 0;
    for (; done < count && fields.more(); ++done) {
        each(entries[done]);
        fields.line_end();
    }
    return done;
}

// An array behind the count of its entries. Of a longer one in the file the surplus is dropped.
template <typename Fields, typename Array, typename Each>
void counted_fields(Fields &fields, Array &array, int count_digits, Each each)
{
    constexpr size_t size = std::extent_v<Array>;
    uint16_t count = size;
    fields.hex(count, count_digits);
    for (size_t i = 0; i < count && fields.more(); ++i) {
        if (i < size) {
            each(array[i]);
        } else {
            std::remove_cv_t<std::remove_extent_t<Array>> dropped = {};
            each(dropped);
        }
    }
}

// Counts the fields of an entry that says how many it has: a reader passes over fields that it doesn't know.
// Call next before each field; it tells whether the field is there.
class FieldCount
{
public:
    explicit FieldCount(int count) : left(count) {}
    bool next() { return left-- > 0; }
    template <typename Fields> void skip_rest(Fields &fields)
    {
        if constexpr (Fields::reading)
            fields.skip(left);
    }

private:
    int left;
};
