// Where heads are to go, others make way. All questions are asked and all places found before the first head
// moves, so that a move that can't be done leaves the patch as it was.

#include <algorithm>
#include <cstdio>
#include <set>

#include "engine/foundation/host/host.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/free_run.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"

namespace
{

int move_aside_cursor = 1;

int head_size(int head)
{
    return int(head_all_records(head).size());
}

int refuse_move(const char *reason)
{
    cmd_report(reason, 1);
    return 0;
}

// ---- Room ----

int find_room(int from, int count, const SlotRuns &barred)
{
    return free_run_find(from, channel_count - 1, count, [&](int i) { return barred.meet({i, 1}); });
}

int find_room_aside(int cursor, int count, const SlotRuns &barred)
{
    const int room = find_room(chan_valid(cursor) ? cursor : 1, count, barred);
    return room ? room : find_room(1, count, barred);
}

int move_to_room(int head, int room)
{
    move_aside_cursor = room;
    const PatchBatch batch;
    if (!patch_move_head_records(head, room))
        return 0;
    if (option_unpatch_moved_aside)
        head_mark_unpatched(room);
    return 1;
}

// Free slots outside the barred ones, each given away once.
class Rooms
{
public:
    void bar(SlotRun run) { barred.add(run); }

    int take(int count) // 0 = none is left
    {
        const int room = find_room_aside(cursor, count, barred);
        if (room)
            barred.add({cursor = room, count});
        return room;
    }

private:
    SlotRuns barred;
    int cursor = move_aside_cursor;
};

// Finds rooms for the heads in some slots, but those that stay.
class HeadsAside
{
public:
    HeadsAside(Rooms &rooms, const std::set<int> &staying) : rooms(rooms), known(staying) {}

    bool find_rooms(SlotRun run)
    {
        for (int i = run.first; i < run.end(); ++i) {
            const int head = head_start_index(i);
            if (!head || !known.insert(head).second)
                continue;
            const int room = rooms.take(head_size(head));
            if (!room)
                return false;
            moves.push_back({head, room});
        }
        return true;
    }

    bool move() const
    {
        return std::ranges::all_of(moves,
                                   [](HeadMove move) { return move_to_room(move.head, move.destination); });
    }

private:
    Rooms &rooms;
    std::set<int> known;
    std::vector<HeadMove> moves;
};

// ---- Questions ----

// May the head that has the record leave the slot? 1 = yes, else the result of the move.
int ask_to_clear(const HeadRecord &record, bool has_output, int mode)
{
    if (mode == MOVE_KEEP_KNOWN && has_output && !head_table[head_start_index(int(record.index))].rdm_uid)
        return 0;
    if (record.chan_type & CHAN_USER_BLOCKED)
        return refuse_move("Destination channels can not be moved by current User");
    if (has_output && mode == MOVE_REFUSE)
        return refuse_move("Destination channels in use");
    return has_output && mode == MOVE_ASK ? patch_confirm_move_aside(record) : 1;
}

// Asks, once for each head, whether the heads in these slots may leave. Heads in `asked` need no question.
int ask_to_clear_run(SlotRun run, int mode, std::set<int> &asked)
{
    for (int i = run.first; i < run.end(); ++i) {
        // A slot may be a further address of a head that stands elsewhere, also where one without output
        // stands.
        const HeadRecord *standing = head_patched_record(i), *user = patch_slot_user(i);
        for (const HeadRecord *holder : {standing, user == standing ? nullptr : user}) {
            if (!holder)
                continue;
            const bool is_new = asked.insert(head_start_index(int(holder->index))).second;
            if (!is_new && !(holder->chan_type & CHAN_USER_BLOCKED))
                continue;
            if (const int answer = ask_to_clear(*holder, holder == user, mode); answer != 1)
                return answer;
        }
    }
    return 1;
}

// ---- The order of the moves ----

// The order in which heads move: a head leaves before another one takes its place. Of heads that take one
// another's places in a ring, one waits in free slots aside.
class MoveOrder
{
public:
    explicit MoveOrder(const std::vector<HeadMove> &moves)
        : moves(moves), waiting(moves.size()), blocks(moves.size())
    {
        std::map<int, size_t> standing;
        for (size_t i = 0; i < moves.size(); ++i)
            standing[moves[i].head] = i;
        for (size_t i = 0; i < moves.size(); ++i) {
            const SlotRun goal = {moves[i].destination, head_size(moves[i].head)};
            auto other = standing.upper_bound(goal.first);
            if (other != standing.begin() && !ends_before(std::prev(other)->first, goal.first))
                --other;
            for (; other != standing.end() && other->first < goal.end(); ++other)
                if (other->second != i) {
                    waiting[other->second].push_back(i);
                    ++blocks[i];
                }
        }
    }

    // Fills `steps`. False when no slots are free for a head to wait in.
    bool find_steps(Rooms &rooms)
    {
        std::vector<int> places;
        std::vector<size_t> ready;
        for (size_t i = 0; i < moves.size(); ++i) {
            places.push_back(moves[i].head);
            if (!blocks[i])
                ready.push_back(i);
        }
        const auto leave = [&](size_t i, int destination) {
            steps.push_back({std::exchange(places[i], destination), destination});
            for (const size_t other : std::exchange(waiting[i], {}))
                if (--blocks[other] == 0)
                    ready.push_back(other);
        };
        size_t next_in_ring = 0;
        for (size_t done = 0; done < moves.size();) {
            if (done < ready.size()) {
                const size_t i = ready[done++];
                leave(i, moves[i].destination);
                continue;
            }
            while (!blocks[next_in_ring])
                ++next_in_ring;
            const int room = rooms.take(head_size(moves[next_in_ring].head));
            if (!room)
                return false;
            leave(next_in_ring++, room);
        }
        return true;
    }

    std::vector<HeadMove> steps;

private:
    static bool ends_before(int head, int slot) { return head + head_size(head) <= slot; }

    const std::vector<HeadMove> &moves;
    std::vector<std::vector<size_t>> waiting; // for each head, the heads that need its place
    std::vector<int> blocks;                  // for each head, how many others are in its way
};

// Takes a head out of the programmer, and gives it its output back. A virtual dimmer never has any.
void prepare_to_move(int head)
{
    if (!prog_is_empty())
        prog_clear_head(head);
    for (HeadRecord &record : head_all_records(head))
        if (!(record.state & STATE_VIRTUAL)) {
            record.chan_type &= ~CHAN_UNPATCHED;
            record.state &= ~STATE_SILENCED;
        }
}

int move_step(HeadMove step)
{
    if (step.head != step.destination)
        return patch_move_head_records(step.head, step.destination);
    patch_rebuild_soon();
    return head_mark_moved(step.head);
}

} // namespace

int patch_confirm_move_aside(const HeadRecord &record)
{
    constexpr int yes_or_no = 3;
    cue_entries_apply(); // the show may run on while the question stands
    char question[200];
    snprintf(question, sizeof question,
             option_unpatch_moved_aside ? "Unpatch head(s) %s no %i at this address?  Are you sure?"
                                        : "Move aside head(s) %s no %i at this address?  Are you sure?",
             record.name, int(record.head_number));
    return host_confirm(yes_or_no, question);
}

int patch_move_together(const std::vector<HeadMove> &moves, int mode, const std::vector<SlotRun> &also_clear)
{
    if (!moves.empty() && !sync_may_edit())
        return refuse_move("Not supported in Slave mode");
    std::vector<SlotRun> goals;
    std::set<int> moving;
    for (const HeadMove &move : moves) {
        goals.push_back({move.destination, head_size(move.head)});
        if (!chan_valid(move.destination) || !chan_valid(int64_t(goals.back().end()) - 1))
            return refuse_move("DMX chan out of range");
        moving.insert(move.head);
    }

    const PatchBatch batch;
    std::set<int> asked = moving;
    for (const SlotRun &goal : goals)
        if (const int answer = ask_to_clear_run(goal, mode, asked); answer != 1)
            return answer;
    for (const SlotRun &run : also_clear)
        if (!ask_to_clear_run(run, MOVE_ASIDE, asked))
            return 0;

    goals.insert(goals.end(), also_clear.begin(), also_clear.end());
    Rooms rooms;
    for (const SlotRun &goal : goals)
        rooms.bar(goal);
    HeadsAside others(rooms, moving);
    MoveOrder order(moves);
    if (!std::ranges::all_of(goals, [&](SlotRun goal) { return others.find_rooms(goal); }) ||
        !order.find_steps(rooms))
        return refuse_move("Destination contains patched channels");

    for (const SlotRun &goal : goals)
        for (int i = goal.first; i < goal.end(); ++i)
            patch_release_extra_slot(i);
    others.move();
    for (const HeadMove &move : moves)
        prepare_to_move(move.head);
    return std::ranges::all_of(order.steps, move_step);
}

int patch_move_head(int channel, int destination, int mode)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int part = channel - record->head_offset;
    const int start = head_start_index(part);
    return patch_move_together({{start, chan_valid(destination) ? destination + start - part : 0}}, mode);
}

int patch_move_all_aside(int start, int count, int first, int last)
{
    Rooms rooms;
    rooms.bar({first, last - first + 1});
    HeadsAside heads(rooms, {});
    if (!heads.find_rooms({start, count}))
        return 0;
    const PatchBatch batch;
    return heads.move();
}

int patch_move_aside(int channel, int first, int last, int start)
{
    if (!head_patched_record(channel))
        return 0;
    const int head = head_start_index(channel);
    SlotRuns barred;
    barred.add({first, last - first + 1});
    const int room = find_room_aside(start ? start : move_aside_cursor, head_size(head), barred);
    return room && move_to_room(head, room) ? room + channel - head : 0;
}
