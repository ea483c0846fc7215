// Lists of fields of which a reader takes only some. See foundation/records/field_codec.h for how a list
// runs.
//
//     fields.in(SETUP_NETWORK);              // what follows belongs to this group
//     fields.hex(option_ip);                 // dropped by a reader that wasn't asked for the group
//     fields.hex_or(option_osc_tx_port, 9000);
//
// A record that ends early leaves the rest as it is.
#pragma once

#include "engine/foundation/records/field_codec.h"

constexpr uint32_t EVERY_GROUP = 0xFFFFFFFF;
constexpr uint32_t NO_GROUP = 0;

class ChosenWriter : public FieldWriter
{
public:
    using FieldWriter::FieldWriter;

    void in(uint32_t) {}
    static constexpr bool taking() { return true; }

    // Several fields of a width that fits each.
    template <typename... T> void words(const T &...values) { (hex(values), ...); }
    template <typename T> void hex_or(const T &value, int, int digits = 2 * sizeof(T)) { hex(value, digits); }
    template <typename T, typename Mend> void mended(const T &value, Mend, int digits = 2 * sizeof(T))
    {
        hex(value, digits);
    }
    // Secrets live elsewhere: see engine/showfile/safe/secrets.h.
    template <size_t size> void secret(const char (&)[size]) { put("\"\","); }
    template <size_t size> void secret_bytes(const uint8_t (&)[size])
    {
        for (size_t i = 0; i < size; ++i)
            hex(uint8_t(0));
    }
    // Fields that every reader skips.
    void unused(int digits, uint32_t value = 0) { hex(value, digits); }
};

class ChosenReader : public FieldReader
{
public:
    ChosenReader(FILE *file, uint32_t groups) : FieldReader(file), groups(groups) {}

    void in(uint32_t group) { take = groups & group; }
    bool taking() const { return take; }

    template <typename T> void hex(T &value, int = 0)
    {
        read(value, [this](T &stored) { FieldReader::hex(stored); });
    }
    template <typename T> void shortest_hex(T &value) { hex(value); }
    template <typename T> void number(T &value)
    {
        read(value, [this](T &stored) { FieldReader::number(stored); });
    }
    template <size_t size> void text(char (&text)[size], int = 0)
    {
        char stored[size] = {};
        FieldReader::text(stored);
        if (take && (stored[0] || more()))
            memcpy(text, stored, size);
    }

    template <typename... T> void words(T &...values) { (hex(values), ...); }
    // A stored 0 stands for the default.
    template <typename T> void hex_or(T &value, int otherwise, int = 0)
    {
        mended(value, [otherwise](T stored) { return stored ? stored : T(otherwise); });
    }
    // Stored values that are out of date or were never valid are replaced by `mend`.
    template <typename T, typename Mend> void mended(T &value, Mend mend, int = 0)
    {
        hex(value);
        if (take)
            value = T(mend(value));
    }
    // Secrets come only from old files. An empty field doesn't replace the present secret.
    template <size_t size> void secret(char (&text)[size])
    {
        char stored[size] = {};
        FieldReader::text(stored);
        had_secrets |= stored[0] != 0;
        if (take && stored[0])
            memcpy(text, stored, size);
    }
    template <size_t size> void secret_bytes(uint8_t (&bytes)[size])
    {
        uint8_t stored[size] = {};
        for (uint8_t &byte : stored)
            FieldReader::hex(byte);
        const bool any = std::any_of(stored, stored + size, [](uint8_t byte) { return byte; });
        had_secrets |= any;
        if (take && any)
            memcpy(bytes, stored, size);
    }
    void unused(int, uint32_t = 0) { skip(); }

    bool had_secrets = false;

private:
    // A record may end with an empty field, which reads as 0. That 0 isn't taken as a value.
    template <typename T, typename Read> void read(T &value, Read read_field)
    {
        if (!more())
            return;
        T stored = {};
        read_field(stored);
        if (take && (stored != T() || more()))
            value = stored;
    }

    uint32_t groups;
    bool take = true;
};

// An array with `count` entries in the record. Entries that don't fit the array are dropped.
template <typename Fields, typename Array, typename Each>
void list_fields(Fields &fields, uint32_t count, Array &array, Each each)
{
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        std::remove_cv_t<std::remove_extent_t<Array>> dropped = {};
        each(i < std::size(array) ? array[i] : dropped);
    }
}
