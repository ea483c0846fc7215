/*
 * Turns typed DMX addresses into moves of heads and into their further addresses. Moves by cursor
 * first work out a place for each head, then hand them all to patch_move_together, so a head
 * without room stops the command before anything moves. The cursor is kept in the globals below,
 * so a later call can go on from it without parsing or with "y". repatch_command and
 * patch_multi_address take written address lists instead and check all the slots before they
 * change the patch. A result of 1 means done; anything else is a refusal or the answer to a
 * question.
 */
#include "engine/console/commands/addressing.h"

#include <cstring>
#include <set>
#include <string>
#include <strings.h>

#include "engine/patch/edit/highlight.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/address_text.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/showfile/show_file.h"

// The absolute start for the next head; not used while patch_relative is set.
int patch_next_address;
// Has two meanings: with patch_relative the distance that a head moves, otherwise the step from
// one head to the next, where 0 means that the head's size decides.
int patch_offset;
int patch_relative;
// When set, patch_universe, counted from 0, is added to typed addresses that name no universe.
int patch_universe_on;
int patch_universe;

namespace
{

// The 0 also serves as false, so functions of either result type can return it directly.
int refuse_address(const char *reason)
{
    cmd_report(reason, 1);
    return 0;
}

bool line_is(const char *text)
{
    return !strcasecmp(cmd_line, text);
}

bool line_unpatches()
{
    return line_is("U") || line_is("0");
}

// Sets the cursor from the command line, for the head that starts at `first`.
bool read_cursor(int first, Personality *type)
{
    int start, step, relative, find_space, has_step, no_universe;
    if (!cmd_parse_patch_address(&start, &step, &relative, &find_space, &has_step, &no_universe))
        return refuse_address("Invalid DMX channel");
    if (no_universe && patch_universe_on)
        start += patch_universe * CHANNELS_IN_UNIVERSE;
    // The universe must be added before this search, which starts from the full address and
    // replaces it; 0 means no space.
    if (find_space && !(start = patch_find_space(start, type)))
        return refuse_address("No space at/after this address");
    patch_relative = relative;
    // A relative entry is stored as a distance so that it suits later heads too: a head at 100
    // sent to 110 stores 10, and a head at 200 then goes to 210.
    patch_offset = relative ? start - first : std::min(step, channel_count);
    if (!relative)
        patch_next_address = start;
    return true;
}

int cursor_address(int first)
{
    return patch_relative ? first + patch_offset : patch_next_address;
}

// Walks upwards to the first start that the type permits. 0 means that the address was invalid or
// the channels ran out.
int first_allowed_start(int start, const Personality &type)
{
    while (chan_valid(start) && !patch_start_allowed(type, start))
        ++start;
    return chan_valid(start) ? start : 0;
}

// Clears these slots for a further address: heads move aside, and other further addresses in them end.
int take_for_extra_address(int address, int last)
{
    // Moving comes first because it can fail, and then no further address has been released yet.
    if (!patch_move_all_aside(address, last - address + 1, address, last))
        return refuse_address("Destination contains patched channels");
    for (int i = address; i <= last; ++i)
        patch_release_extra_slot(i);
    return 1;
}

// The last slot, inclusive, cut at the end of the channels: address 10 with a size of 3 gives 12.
int last_of_extra_address(const HeadRecord &head, int address)
{
    return std::min(address + patch_extra_size(head.personality), channel_count) - 1;
}

// 1 when the slots are free, else 0 or the user's answer.
int clear_for_extra_address(const HeadRecord &head, int address)
{
    const int last = last_of_extra_address(head, address), own = head_start_index(int(head.index));
    // Holds the heads that need no more questions, so a head that covers several of the slots is
    // asked about once.
    std::set<int> asked = {own};
    for (int i = address; i <= last; ++i) {
        // A further address may not lie on the head's own main slots.
        if (head_start_index(i) == own)
            return refuse_address("Destination contains patched channels");
        const HeadRecord *user = patch_slot_user(i);
        if (!user || !asked.insert(head_start_index(int(user->index))).second)
            continue;
        // All questions come before the first change, so a refusal leaves the patch as it was.
        if (const int answer = patch_confirm_move_aside(*user); answer != 1)
            return answer;
    }
    return take_for_extra_address(address, last);
}

// ---- Further addresses that are listed ----

using Addresses = std::vector<int>;

std::vector<SlotRun> further_runs(const HeadRecord &head, const Addresses &addresses)
{
    std::vector<SlotRun> runs;
    for (const int address : addresses)
        runs.push_back({address, last_of_extra_address(head, address) - address + 1});
    return runs;
}

// Whether these slots are free for further addresses of `head`. Only heads without output, such as virtual
// dimmers, make way, and without a question. `head` itself may be in them now: it moves to `taken`.
bool runs_are_open(const HeadRecord &head, const std::vector<SlotRun> &runs, SlotRun taken)
{
    const int own = head_start_index(int(head.index));
    SlotRuns known;
    // With the main place entered first, the loop refuses further addresses that overlap it as
    // well as those that overlap each other.
    known.add(taken);
    for (const SlotRun &run : runs) {
        if (known.meet(run))
            return false;
        known.add(run);
        for (int i = run.first; i < run.end(); ++i)
            if (const HeadRecord *user = patch_slot_user(i);
                user && head_start_index(int(user->index)) != own)
                return false;
    }
    return true;
}

// Fills the slots from 0 on and leaves those beyond the list as they are, which is why
// repatch_command clears them all beforehand.
void set_further_addresses(HeadRecord &head, const Addresses &addresses)
{
    int slot = 0;
    for (const int address : addresses)
        patch_set_extra_address(head, slot++, address);
}

// ---- Moves ----

// Works out the place of one more head. False, with a message, when there is none.
bool add_place(std::vector<HeadMove> &moves, int head, bool parse)
{
    Personality *type = head_main_personality(head);
    const int size = head_channel_count(head);
    const bool searches = cmd_line[0] == '+'; // "+" puts each head behind the one before
    int start = 0;
    // The first head has none before it, so even with "+" its place comes from the cursor.
    if (searches && !moves.empty()) {
        start = patch_find_space(moves.back().destination + head_channel_count(moves.back().head), type);
        if (!start)
            return refuse_address("No space at/after this address");
    } else {
        // "y" accepts the cursor as it stands, so it is never parsed as an address.
        if (!line_is("y") && (parse || searches) && !read_cursor(head, type))
            return false;
        start = first_allowed_start(cursor_address(head), *type);
        if (!start)
            return refuse_address("DMX chan out of range");
    }
    moves.push_back({head, start});
    // Without a step the next head goes behind this one, by the larger of size and footprint: 10
    // channels with a footprint of 12 at address 1 lead to 13. A step of 20 would lead to 21.
    if (!patch_relative)
        patch_next_address =
            start + (patch_offset ? patch_offset : std::max<int>(size, type->patch_footprint));
    return true;
}

// Works out the new addresses of all heads. False when a head has no room, or when the step from one address
// to the next is so small that two of the heads would overlap.
bool find_places(const std::vector<int> &heads, bool parse, std::vector<HeadMove> &moves)
{
    SlotRuns taken;
    for (const int head : heads) {
        // Only the first head reads the command line; the others follow the cursor that it set.
        if (!add_place(moves, head, parse && moves.empty()))
            return false;
        const SlotRun place = {moves.back().destination, head_channel_count(head)};
        // A step of 5 for heads of 10 channels would put them at 1 and 6, which is refused here.
        if (taken.meet(place))
            return refuse_address("The heads need a larger step");
        taken.add(place);
    }
    return true;
}

// The highlight is suspended for the whole move and resumed whatever the result.
int move_highlighted(const std::vector<HeadMove> &moves, int keep,
                     const std::vector<SlotRun> &also_clear = {})
{
    highlight_suspend();
    const int result = patch_move_together(moves, keep, also_clear);
    highlight_resume();
    return result;
}

// The heads are named by their first channels.
int move_by_cursor(const std::vector<int> &heads, bool parse, int keep)
{
    // These entries hold no address, so they only mark the heads and leave the cursor alone.
    if (line_unpatches() || line_is("P")) {
        for (const int head : heads)
            line_is("P") ? head_mark_moved(head) : head_mark_unpatched(head);
        return !heads.empty();
    }
    std::vector<HeadMove> moves;
    int result = find_places(heads, parse, moves);
    // Not even the first head found a place, so there is no move to report and no start to return
    // the cursor to.
    if (moves.empty())
        return 0;
    const HeadMove last = moves.back();
    // Looked up before the move, while the head still has its old index.
    const int number = int(head_table[head_main_index(last.head)].head_number);
    if (result)
        result = move_highlighted(moves, keep);
    // Working out the places has already advanced an absolute cursor, so after a failure it goes
    // back to the first head's destination.
    if (result == 1)
        snprintf(load_progress_text, sizeof load_progress_text, "Moved head %i to DMX %i-%i", number,
                 address_universe(last.destination), address_channel(last.destination));
    else if (!patch_relative)
        patch_next_address = moves[0].destination; // a "y" may follow
    return result;
}

} // namespace

// With `parse` 0 the head goes where the cursor already points. An element stands for its whole
// head.
int moveHead(HeadRecord *head, int parse, int keep)
{
    return head && head->personality ? move_by_cursor({head_start_index(int(head->index))}, parse, keep) : 0;
}

int patch_move_heads(const std::vector<uint32_t> &numbers, int keep)
{
    // The elements of a head have numbers of their own, and the head moves once for all of them.
    std::vector<int> heads;
    // Drops repeated heads while `heads` keeps the order of the numbers, which is the order in
    // which addresses are given out.
    std::set<int> listed;
    for (const uint32_t number : numbers)
        if (const int head = head_start_index(head_index_of(number)); head && listed.insert(head).second)
            heads.push_back(head);
    return move_by_cursor(heads, true, keep);
}

// Reads a head number, "@" and a list of addresses: the first becomes the main address, the rest
// replace all further ones.
int repatch_command()
{
    const std::string text = cmd_line;
    const char *at = text.c_str();
    const auto number = uint32_t(scan_number(at));
    HeadRecord *head =
        number && number <= HEAD_NUMBER_MAX ? head_patched_record(head_index_of(number)) : nullptr;
    if (!head)
        return refuse_address("Invalid head no");
    skip_blanks(at);
    // Without the "@" the list stays empty as an optional, which the next test refuses.
    std::optional<Addresses> addresses = *at == '@' ? read_address_list(at + 1) : std::optional<Addresses>();
    if (!addresses || !std::ranges::all_of(*addresses, chan_valid))
        return refuse_address("Invalid DMX channel");
    const int first = head_start_index(int(head->index));
    const int start = first_allowed_start(addresses->front(), *head_main_personality(first));
    addresses->erase(addresses->begin());
    if (addresses->size() > HEAD_EXTRA_ADDRESSES)
        return refuse_address("Max 6 DMX addresses");

    const std::vector<SlotRun> further = further_runs(*head, *addresses);
    // The further slots are checked against the new main place, not the old one, and are cleared
    // in the same move, so a refusal comes before any further address is changed.
    if (!start || !runs_are_open(*head, further, {start, head_channel_count(first)}) ||
        move_highlighted({{first, start}}, MOVE_ASK, further) != 1)
        return refuse_address("Repatch main DMX chan failed");
    cmd_clear_message();
    // The record moves along with its head, so the pointer must shift by the same distance: from
    // 100 to 120 it goes 20 records on.
    head += start - first;
    for (int slot = 0; slot < HEAD_EXTRA_ADDRESSES; ++slot)
        patch_set_extra_address(*head, slot, 0);
    set_further_addresses(*head, *addresses);
    return patch_refresh_links();
}

int patch_place_extra_address(HeadRecord *head, int slot, int parse)
{
    if (!head || !head->personality || slot < 0 || slot >= HEAD_EXTRA_ADDRESSES)
        return 0;
    // Steps back from an element to the first record of its head, whose index the cursor and the
    // slot tests below need.
    head -= head->head_offset;
    int address = 0;
    if (!line_unpatches()) {
        if (parse && (!cmd_line[0] || (!line_is("y") && !read_cursor(int(head->index), head->personality))))
            return 0;
        // A relative move below 0 ends at 0, which clears nothing and leaves the slot unchanged.
        address = std::max(cursor_address(int(head->index)), 0);
        if (address >= channel_count)
            return refuse_address("DMX chan out of range");
        if (const int answer = address ? clear_for_extra_address(*head, address) : 1; answer != 1)
            return answer;
        // Without a step the next further address comes one channel later, whatever the size.
        if (!patch_relative)
            patch_next_address = address + (patch_offset ? patch_offset : 1);
    }
    // An address of 0 is written only on an explicit unpatch, where it ends the further address.
    if (address || line_unpatches())
        patch_set_extra_address(*head, slot, address);
    return patch_refresh_links();
}

// Replaces further addresses without moving the head itself. Returns 0 with a message when the
// list was too long, although the addresses that fit have then been set.
int patch_multi_address(int index, const char *text)
{
    HeadRecord *head = head_patched_record(index);
    if (!head)
        return 0;
    std::optional<Addresses> addresses = read_address_list(text);
    if (!addresses)
        return refuse_address("Invalid DMX channel");
    head -= head->head_offset;
    // Invalid addresses are left out silently here, and before the count, so they don't use up the
    // limit.
    std::erase_if(*addresses, [](int address) { return !chan_valid(address); });
    const bool too_many = addresses->size() > HEAD_EXTRA_ADDRESSES;
    if (too_many)
        addresses->resize(HEAD_EXTRA_ADDRESSES);
    const std::vector<SlotRun> further = further_runs(*head, *addresses);
    const int own = head_start_index(int(head->index));
    if (!runs_are_open(*head, further, {own, head_channel_count(own)}))
        return refuse_address("Destination contains patched channels");
    // The empty list of moves means that only the further slots are cleared.
    if (patch_move_together({}, MOVE_ASIDE, further) != 1)
        return 0;
    set_further_addresses(*head, *addresses);
    return too_many ? refuse_address("Max 6 DMX addresses") : 1;
}
