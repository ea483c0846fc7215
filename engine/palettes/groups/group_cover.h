#pragma once
// The search for groups that together hold exactly a given set of heads, each head once. Few large groups are
// found before many small ones.
//
//   GroupCover cover;
//   cover.add_head(head, slot); ...  // heads that share a slot need the same value
//   group_cover_candidates(cover, mode);
//   group_cover_slots(cover, mode);  // now the slots name their groups

#include <chrono>
#include <cstdint>
#include <unordered_map>
#include <vector>

struct Group;

enum CoverMode : uint32_t {
    COVER_PARTLY = 0x1,        // the best combination will do when there is no exact one
    COVER_SELECTED_ONLY = 0x2, // of the conversions: only selected heads take part
    COVER_SINGLE_HEADS = 0x4,  // groups of one head count too
};

struct GroupCover {
    struct Head {
        int slot;
        uint16_t covered_by = 0; // a group
    };
    struct Slot {
        uint16_t group = 0; // 0 = none was found
        uint32_t head_count = 0;
    };
    struct Row {
        const Group *group;
        std::vector<uint32_t> lamps; // the group's heads
        bool taken = false;
        bool best = false; // taken in the best combination so far
    };

    void add_head(uint32_t head, int slot);

    std::unordered_map<uint32_t, Head> heads; // by first channel
    std::vector<Slot> value_slots;
    std::vector<Row> candidates; // largest first

    // The search for one slot
    std::vector<Row> rows;
    uint32_t target = 0;
    uint32_t covered = 0;
    uint32_t best = 0;
    std::chrono::milliseconds budget{2000}; // the search is exponential
    std::chrono::steady_clock::time_point deadline;
};

void group_cover_candidates(GroupCover &cover, uint32_t mode);
// A slot that takes several groups gets a further slot for each but the first. 1 when all are covered.
int group_cover_slots(GroupCover &cover, uint32_t mode);

// The steps of the search
int group_cover_take(GroupCover &cover, int row); // 0 when one of the group's heads is covered already
void group_cover_release(GroupCover &cover, int row);
int group_cover_search(GroupCover &cover, int first_row); // 1 leaves the rows of the exact cover taken
int group_cover_search_timed(GroupCover &cover, int first_row);
