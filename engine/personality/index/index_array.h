// The array behind the head index, for the code of the fixture library.
#pragma once

#include "engine/personality/index/index.h"

#include <cstring>
#include <memory>
#include <span>
#include <vector>

inline std::span<HeadIndexEntry> headidx_entries()
{
    return {head_index, size_t(head_index_count)};
}

using HeadIndexBlock = std::unique_ptr<HeadIndexEntry[]>;

// A block of empty entries; null when memory runs out.
HeadIndexBlock headidx_make_block(size_t count);

// Makes a block the index: sorted, with new hints.
void headidx_replace(HeadIndexBlock block, int count);

void headidx_clear_attributes(HeadIndexEntry *entry);

// Where the fixtures of a packed library begin, by its own index. None when that can't be read. The head
// index stays as it is.
std::vector<uint64_t> headidx_library_offsets(FILE *library, const char *path);

// Texts into the fixed fields of an entry, cut at the end of a character.
void headidx_set_text(char *field, size_t size, const char *text);
template <size_t size> void headidx_set_text(char (&field)[size], const char *text)
{
    headidx_set_text(field, size, text);
}

// File stems become paths below the heads folder, so they hold no folders.
void headidx_clean_stem(char *stem);

// "<show>/heads/<name>", and the folder itself without a name.
QByteArray headidx_folder_file(const char *name);
