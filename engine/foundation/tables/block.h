// One block of memory for a record and its arrays: what the constructors of the show's records are made of.
//
// A constructor (alloc_...) stands with its record. It gives a zero-filled record but for what its comment
// says, or null when there is no memory or a count is beyond all sense. Counts can come straight from a file.
// The record's arrays lie in the same block, so the record's own destructor (free_...) frees them; what a
// destructor frees besides is said there. A destructor does nothing for null.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <type_traits>

// No record is larger. Counts come from files: without a limit, the system may promise more memory than it
// has for a wrong one.
constexpr size_t largest_block = size_t(256) << 20;

// Null when there is no memory, after a message that names the kind of record.
void *new_block(size_t size, const char *kind);

// Everything in a block starts at a multiple of 8.
constexpr size_t block_part(size_t entry_size, uint64_t count)
{
    return count > largest_block ? largest_block + 1 : (entry_size * count + 7) & ~size_t(7);
}

template <typename Entry> Entry *new_array(uint64_t count, const char *kind)
{
    static_assert(std::is_trivially_copyable_v<Entry> && alignof(Entry) <= 8);
    return static_cast<Entry *>(new_block(block_part(sizeof(Entry), count), kind));
}

// The record, with as many bytes behind it as its arrays take.
template <typename Record> Record *new_record(const char *kind, size_t array_bytes = 0)
{
    static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) <= 8);
    return static_cast<Record *>(new_block(block_part(sizeof(Record), 1) + array_bytes, kind));
}

// Hands out the arrays behind a record one after another.
class BlockArrays
{
public:
    template <typename Record>
    explicit BlockArrays(Record *record)
        : next(reinterpret_cast<char *>(record) + block_part(sizeof(Record), 1))
    {
    }

    // Null for an empty array.
    template <typename Entry> Entry *take(uint64_t count)
    {
        auto *array = reinterpret_cast<Entry *>(next);
        next += block_part(sizeof(Entry), count);
        return count ? array : nullptr;
    }

private:
    char *next;
};

template <typename Entry> constexpr size_t array_bytes(uint64_t count)
{
    return block_part(sizeof(Entry), count);
}

// ---- Texts and plain blocks ----

char *alloc_text(const char *text);
void free_text(char *text);

void *mem_alloc(size_t size); // not zero-filled
void *mem_alloc_logged(size_t size, const char *label, const char *owner);
void mem_free(void *block);
void mem_free_node(void *node);
