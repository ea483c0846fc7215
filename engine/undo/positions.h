#pragma once
// Tables of where each object's record is stored, for a chosen place in the undo journal.

#include <compare>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/undo/record_index.h"

// A position is an offset in the base copy, or with this bit in the journal. 0: there is no such object.
constexpr uint32_t UNDO_IN_JOURNAL = 0x80000000;

// Objects sort in the order of a show file: what an object refers to comes before it.
struct UndoObject {
    int table;
    uint32_t id;

    char letter() const;
    int sync_kind() const; // 0: the object has none
    auto operator<=>(const UndoObject &) const = default;
};

// None for records of objects without a table.
std::optional<UndoObject> undo_object_of(const UndoIndexEntry &entry);

class UndoPositionTables
{
public:
    // Sets the tables to the end of the journal.
    void undo_fill_positions(const UndoIndex &base, const UndoIndex &journal);
    // Moves the tables to just before this entry of the journal. Each entry on the way takes time.
    void move_to(const UndoIndex &journal, size_t entry);
    size_t place() const { return replaced.size(); }

    uint32_t undo_lookup_position(const UndoObject &object) const;

private:
    uint32_t exchange(const UndoIndexEntry &entry, uint32_t position);

    std::vector<std::vector<uint32_t>> tables; // each as long as its highest id needs
    std::vector<uint32_t> replaced; // the position that each journal entry so far replaced, for the way back
};
