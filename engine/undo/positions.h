#pragma once
// Where the record of each object stands, as of one place in the undo journal.

#include <compare>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/undo/record_index.h"

// An offset in the base copy, or with this bit one in the journal. 0: there is no such object.
constexpr uint32_t UNDO_IN_JOURNAL = 0x80000000;

// They sort as a show file has them: what an object refers to comes before it.
struct UndoObject {
    int table;
    uint32_t id;

    char letter() const;
    int sync_kind() const; // 0: it has none
    auto operator<=>(const UndoObject &) const = default;
};

std::optional<UndoObject> undo_object_of(const UndoIndexEntry &entry); // none for what has no table

class UndoPositionTables
{
public:
    // To the end of the journal.
    void undo_fill_positions(const UndoIndex &base, const UndoIndex &journal);
    // To just before this entry of the journal, at the cost of the entries on the way.
    void move_to(const UndoIndex &journal, size_t entry);
    size_t place() const { return replaced.size(); }

    uint32_t undo_lookup_position(const UndoObject &object) const;

private:
    uint32_t exchange(const UndoIndexEntry &entry, uint32_t position);

    std::vector<std::vector<uint32_t>> tables; // each as long as its highest id needs
    std::vector<uint32_t> replaced;            // by each entry of the journal so far: the way back
};
