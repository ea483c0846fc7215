/*
 * Finds groups that together cover the heads of each slot without overlap. Heads are entered with
 * their slots, the usable groups are collected once as candidates, and group_cover_slots then
 * takes the slots one at a time. For each slot a backtracking search takes and releases rows,
 * keeping the head marks and the covered count in step. It remembers the largest combination seen
 * and gives up at a deadline, so a partial cover can still be used. The taken rows finally become
 * the slots' groups, with further slots added where one slot needs several.
 */
#include "engine/palettes/groups/group_cover.h"

#include <algorithm>
#include <functional>
#include <string>
#include <unordered_set>

#include "engine/foundation/host/host.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"

// A head that is entered twice keeps its first slot and is counted once.
void GroupCover::add_head(uint32_t head, int slot)
{
    if (!heads.insert({head, {slot}}).second)
        return;
    if (value_slots.size() <= size_t(slot))
        value_slots.resize(size_t(slot) + 1);
    ++value_slots[size_t(slot)].head_count;
}

// ---- The groups that can help ----

// A value of such a group reaches its heads as a whole.
static bool is_plain_group(const Group &group)
{
    return !(group.flags & (GROUP_SELECT_ADDS | GROUP_SUBSELECTS | GROUP_TYPE_FILTER)) &&
           !group.element_selection_count && !group.element_count;
}

// Needs at least one head. The first head may itself be unknown, but then the loop ends on it
// before first is used. A head listed twice rules the group out, since group_cover_take counts the
// length of the list.
static bool lies_in_one_slot(const GroupCover &cover, const std::vector<uint32_t> &lamps)
{
    const auto first = cover.heads.find(lamps[0]);
    std::unordered_set<uint32_t> seen;
    for (uint32_t head : lamps) {
        const auto found = cover.heads.find(head);
        if (found == cover.heads.end() || found->second.slot != first->second.slot ||
            !seen.insert(head).second)
            return false;
    }
    return true;
}

void group_cover_candidates(GroupCover &cover, uint32_t mode)
{
    const uint32_t smallest = mode & COVER_SINGLE_HEADS ? 1 : 2;
    cover.candidates.clear();
    // The size is tested twice because group_lamps can give fewer heads than the record's
    // head_count.
    for (const Group *group : group_table)
        if (group && group->head_count >= smallest && is_plain_group(*group))
            if (auto lamps = group_lamps(group); lamps.size() >= smallest && lies_in_one_slot(cover, lamps))
                cover.candidates.push_back({group, std::move(lamps)});
    // Largest first makes the search try few large groups before many small ones; groups of equal
    // size stay in table order.
    std::ranges::stable_sort(cover.candidates, std::greater(),
                             [](const GroupCover::Row &row) { return row.lamps.size(); });
}

// ---- The search ----

int group_cover_take(GroupCover &cover, int row)
{
    GroupCover::Row &taken = cover.rows[size_t(row)];
    // All heads are tested before the first is marked, so a refused group leaves nothing to undo.
    if (std::ranges::any_of(taken.lamps, [&](uint32_t head) { return cover.heads.at(head).covered_by; }))
        return 0;
    for (uint32_t head : taken.lamps)
        cover.heads.at(head).covered_by = taken.group->id;
    taken.taken = true;
    cover.covered += uint32_t(taken.lamps.size());
    if (cover.covered > cover.target)
        cmd_report("Error too many heads from groups", 1);
    return 1;
}

// Only for a row that is taken: the marks are cleared without a look at whose they are. The count
// stops at 0 instead of wrapping round.
void group_cover_release(GroupCover &cover, int row)
{
    GroupCover::Row &released = cover.rows[size_t(row)];
    for (uint32_t head : released.lamps)
        cover.heads.at(head).covered_by = 0;
    released.taken = false;
    const auto heads = uint32_t(released.lamps.size());
    if (cover.covered < heads)
        cmd_report("Error neg heads", 1);
    cover.covered -= std::min(cover.covered, heads);
}

// By the clock: the engine's tick stands still while the search runs on its thread.
static bool out_of_time(const GroupCover &cover)
{
    return std::chrono::steady_clock::now() > cover.deadline;
}

// Takes a row, tries to complete it with later rows, and releases it if that fails. For heads 1 to
// 4 with rows {1, 2, 3}, {1, 2} and {3, 4}, the first row blocks both others and is noted as best
// with 3; after its release the second and third reach 4. When it returns 0, each row that it took
// is released again.
int group_cover_search(GroupCover &cover, int first_row)
{
    for (int row = first_row; row < int(cover.rows.size()); ++row) {
        if (!group_cover_take(cover, row))
            continue;
        if (cover.covered == cover.target)
            return 1;
        if (cover.covered > cover.best) {
            cover.best = cover.covered;
            for (GroupCover::Row &each : cover.rows)
                each.best = each.taken;
        }
        if (group_cover_search_timed(cover, row + 1))
            return 1;
        group_cover_release(cover, row);
        if (out_of_time(cover))
            break;
    }
    return 0;
}

// Running out of time gives 0, just like finding no exact cover.
int group_cover_search_timed(GroupCover &cover, int first_row)
{
    return !out_of_time(cover) && group_cover_search(cover, first_row);
}

// ---- Slot by slot ----

namespace
{

// A head that is in no group is no part of the target: the search would try every combination for it in vain.
void start_search(GroupCover &cover, int slot)
{
    // The rows are fresh copies, so no taken or best mark is left from the slot before. One head
    // is enough to tell a candidate's slot, as all its heads share it.
    cover.rows.clear();
    for (const GroupCover::Row &candidate : cover.candidates)
        if (cover.heads.at(candidate.lamps[0]).slot == slot)
            cover.rows.push_back(candidate);
    std::unordered_set<uint32_t> reached;
    for (const GroupCover::Row &row : cover.rows)
        reached.insert(row.lamps.begin(), row.lamps.end());
    cover.target = uint32_t(reached.size());
    cover.covered = cover.best = 0;
    // Each slot gets the whole budget anew, so the total time grows with the number of slots.
    cover.deadline = std::chrono::steady_clock::now() + cover.budget;
}

// Relies on the failed search having released its rows. The best ones didn't overlap when they
// were noted, so all can be taken again.
void take_best_rows(GroupCover &cover)
{
    for (int row = 0; row < int(cover.rows.size()); ++row)
        if (cover.rows[size_t(row)].best)
            group_cover_take(cover, row);
}

void log_partial_cover(const GroupCover &cover, uint32_t heads)
{
    std::string groups;
    for (const GroupCover::Row &row : cover.rows)
        if (row.taken)
            groups += 'G' + std::to_string(row.group->id) + " " + row.group->name + " (" +
                      std::to_string(row.lamps.size()) + "),";
    host_log_debug("Used [%i of %i] %s", int(cover.covered), int(heads), groups.c_str());
}

// The first taken row fills the slot itself, the others go to the end: if slot 0 of two needs two
// groups, the second becomes slot 2. Slots are reached by index because emplace_back can move the
// vector.
void give_slots_to_taken_rows(GroupCover &cover, int slot)
{
    for (const GroupCover::Row &row : cover.rows) {
        if (!row.taken)
            continue;
        if (cover.value_slots[size_t(slot)].group) {
            slot = int(cover.value_slots.size());
            cover.value_slots.emplace_back();
        }
        cover.value_slots[size_t(slot)] = {row.group->id, uint32_t(row.lamps.size())};
        for (uint32_t head : row.lamps)
            cover.heads.at(head).slot = slot;
    }
}

} // namespace

int group_cover_slots(GroupCover &cover, uint32_t mode)
{
    bool all = true;
    // The size is read each time round, as the loop body adds slots. Those already have a group
    // and are passed over.
    for (int slot = 0; slot < int(cover.value_slots.size()); ++slot) {
        if (cover.value_slots[size_t(slot)].group)
            continue;
        start_search(cover, slot);
        const uint32_t heads = cover.value_slots[size_t(slot)].head_count;
        // When some heads are in no candidate, an exact cover is impossible and the search is
        // spared. Slots that were done before keep their groups.
        if (!(mode & COVER_PARTLY) && (cover.target < heads || !group_cover_search(cover, 0)))
            return 0;
        if ((mode & COVER_PARTLY) && !group_cover_search(cover, 0))
            take_best_rows(cover);
        if (cover.covered < heads) {
            log_partial_cover(cover, heads);
            all = false;
        }
        give_slots_to_taken_rows(cover, slot);
    }
    return all;
}
