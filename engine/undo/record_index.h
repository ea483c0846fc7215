#pragma once
// An index of the records in a show file or in the undo journal.

#include <cstdint>
#include <cstdio>
#include <vector>

struct UndoIndexEntry {
    // The record's letter in the low byte. A step ('v') has its object kind in the next byte and its flags in
    // the upper half, a removal ('x') its SyncKind in the upper half.
    uint32_t key;
    uint32_t id;     // a cell of an execute grid ('N'): cell * 65536 + grid
    uint32_t offset; // the end of the record before this one

    char letter() const { return char(key); }
    int step_kind() const { return key >> 8 & 0xFF; }
    int upper_half() const { return int(key >> 16); }
};
using UndoIndex = std::vector<UndoIndexEntry>;

// Makes the index and gives the number of entries. The file's position stays; rf_was_cut tells whether the
// last record is whole.
int record_file_index(FILE *file, UndoIndex &index);
int record_file_index_open(FILE *file, UndoIndex &index);       // the file may be null
int record_file_index_path(const char *path, UndoIndex &index); // always gives 0

// Begins to read the record at an offset. Gives its letter, 0 when there is none.
char record_file_read_at(FILE *file, uint32_t offset);
