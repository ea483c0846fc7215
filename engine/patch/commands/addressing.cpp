/*
 * Turns the address on the command line into DMX places for heads. The line is read into a cursor
 * of patch_next_address, patch_offset and patch_relative; each placement uses it and steps it on,
 * so a later call can continue without reading the line again. A list of heads is first checked
 * for overlaps, then moved one by one inside a PatchBatch. Further addresses of a head go into its
 * extra slots, through the cursor or from a list. A result of 1 means done, 0 refused; other
 * numbers are answers passed up from the move or its question.
 */
#include "engine/patch/commands/addressing.h"

#include <QScopedValueRollback>
#include <cstring>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <strings.h>

#include "engine/comms/sync.h"
#include "engine/patch/address_text.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/head_records.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/programmer/command_line.h"
#include "engine/showfile/show_file.h"

// The next address to give out while patch_relative is 0.
int patch_next_address;
// With patch_relative the distance that each head moves, else the step from one start to the next.
// A step of 0 follows the size of the head, or is 1 for extra addresses.
int patch_offset;
int patch_relative;
int patch_universe_on;
// Counts from 0, since it is multiplied by the size of a universe. It is added only to an address
// typed without a universe, while patch_universe_on is set.
int patch_universe;

namespace
{

// Gives 0, so that a caller can report and fail in one return.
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
    // A result of 0 means that no space was found. The cursor is written only below, so a refused
    // line leaves it as it was.
    if (find_space && !(start = patch_find_space(start, type)))
        return refuse_address("No space at/after this address");
    patch_relative = relative;
    // A head at 10 that is sent to 50 gives an offset of 40, and a head at 20 then goes to 60.
    // Without patch_relative the step is kept, cut to the size of the patch.
    patch_offset = relative ? start - first : std::min(step, channel_count);
    if (!relative)
        patch_next_address = start;
    return true;
}

int cursor_address(int first)
{
    return patch_relative ? first + patch_offset : patch_next_address;
}

int first_allowed_start(int start, const Personality &type)
{
    // Walks upwards to the first start that the type permits. A start that is out of range already
    // gives 0 at once.
    while (chan_valid(start) && !patch_start_allowed(type, start))
        ++start;
    return chan_valid(start) ? start : 0;
}

// Whatever stands there makes way: heads, and further addresses that were given before.
int take_for_extra_address(int address, int last)
{
    if (!patch_move_all_aside(address, last - address + 1, address, last, 0))
        return refuse_address("Destination contains patched channels");
    for (int i = address; i <= last; ++i)
        patch_release_extra_slot(i);
    return 1;
}

int last_of_extra_address(const HeadRecord &head, int address)
{
    // Cut at the end of the patch: with 1000 channels, 4 slots from 998 end at 999.
    return std::min(address + patch_extra_size(head.personality), channel_count) - 1;
}

// 1 when the slots are free, else 0 or the user's answer.
int clear_for_extra_address(const HeadRecord &head, int address)
{
    const int last = last_of_extra_address(head, address);
    int asked = 0;
    for (int i = address; i <= last; ++i) {
        const int other = head_start_index(i);
        if (other == head_start_index(int(head.index)))
            return refuse_address("Destination contains patched channels");
        // Neighbouring slots of one head put a single question, because its start is remembered in
        // `asked`.
        if (!other || std::exchange(asked, other) == other)
            continue;
        if (const int answer = patch_confirm_move_aside(head_table[i]); answer != 1)
            return answer;
    }
    // The heads move only after every question was answered with 1.
    return take_for_extra_address(address, last);
}

// Asks nobody: only heads without output, such as virtual dimmers, make way.
int clear_unasked(const HeadRecord &head, int address)
{
    const int last = last_of_extra_address(head, address);
    const int own = head_start_index(int(head.index));
    // The head's own channels refuse the address even when they have no output.
    for (int i = address; i <= last; ++i)
        if (head_table[i].personality &&
            (!(head_table[i].chan_type & CHAN_UNPATCHED) || head_start_index(i) == own))
            return refuse_address("Destination contains patched channels");
    return take_for_extra_address(address, last);
}

// A relative move counts from `origin`, where the head stood before others pushed it aside.
int move_head_by_cursor(const HeadRecord *head, int origin, int parse, int keep)
{
    const int first = head_start_index(int(head->index));
    if (line_unpatches())
        return head_mark_unpatched(first);
    if (line_is("P"))
        return head_mark_moved(first);
    Personality *type = head_main_personality(first);
    // "y" answers a question about a cursor that was read before, so it isn't parsed as an
    // address. A leading "+" is read anew for each head, even without `parse`.
    if (!line_is("y") && (parse || cmd_line[0] == '+') && !read_cursor(first, type))
        return 0;
    const int start = first_allowed_start(cursor_address(origin), *type);
    if (!start)
        return refuse_address("DMX chan out of range");

    // Taken before the move, after which `head` may no longer point at this head's record.
    const int number = int(head->head_number);
    const int size = std::max<int>(head_channel_count(first), type->patch_footprint);
    highlight_suspend();
    const int result = patch_move_head(first, start, keep);
    highlight_resume();
    if (result != 1)
        return result;
    snprintf(load_progress_text, sizeof load_progress_text, "Moved head %i to DMX %i-%i", number,
             address_universe(start), address_channel(start));
    // The cursor steps on only after a successful move. From 101 a head of 12 channels leads to
    // 113, or to 121 with a step of 20.
    if (!patch_relative)
        patch_next_address = start + (patch_offset ? patch_offset : size);
    patch_refresh_links_of_head(start);
    sync_patch_edited();
    return 1;
}

// True when some of the heads would stand on one another, because the step is too small.
bool heads_would_overlap(const std::vector<int> &origins)
{
    // The rehearsal below steps the cursor as the real moves would; this puts it back at the end.
    const QScopedValueRollback cursor(patch_next_address);
    std::map<int, int> taken; // the end of each head by its start
    for (int origin : origins) {
        const Personality *type = head_main_personality(origin);
        const int start = first_allowed_start(cursor_address(origin), *type);
        const int size = head_channel_count(origin);
        const auto next = taken.lower_bound(start);
        // Ends are exclusive. Two heads of 10 channels with a step of 5 start at 1 and 6: the
        // first ends at 11, beyond 6, so they overlap. A start of 0 is no overlap; the move itself
        // refuses it.
        if (start && ((next != taken.end() && next->first < start + size) ||
                      (next != taken.begin() && std::prev(next)->second > start)))
            return true;
        taken[start] = start + size;
        if (!patch_relative)
            patch_next_address =
                start + (patch_offset ? patch_offset : std::max<int>(size, type->patch_footprint));
    }
    return false;
}

} // namespace

int moveHead(HeadRecord *head, int parse, int keep)
{
    return head && head->personality
               ? move_head_by_cursor(head, head_start_index(int(head->index)), parse, keep)
               : 0;
}

int patch_move_heads(const std::vector<uint32_t> &numbers, int keep)
{
    // The elements of a head have numbers of their own, and the head moves once for all of them.
    std::vector<int> origins;
    std::set<int> listed;
    moving_heads.clear();
    for (uint32_t number : numbers) {
        const int head = head_index_of(number);
        // Elements share the start of their head, so only the first of them gets it into the list.
        // Unknown numbers are skipped.
        if (!head || !listed.insert(head_start_index(head)).second)
            continue;
        origins.push_back(head_start_index(head));
        moving_heads.push_back(head_table[head_main_index(head)].head_number);
    }
    // A "+" has each head look for room of its own.
    const bool one_cursor = !line_unpatches() && !line_is("P") && cmd_line[0] != '+';
    if (one_cursor && !origins.empty()) {
        // The first head sets the cursor for all. After a "y" the cursor from before goes on.
        if (!line_is("y") && !read_cursor(origins[0], head_main_personality(origins[0])))
            return 0;
        if (heads_would_overlap(origins))
            return refuse_address("The heads need a larger step");
    }
    const PatchBatch batch;
    int result = 0;
    // Stops at the first head that doesn't move; the ones before it keep their new places. An
    // empty list gives 0.
    for (size_t i = 0; i < origins.size() && (!i || result == 1); ++i) {
        // Looked up by number, because an earlier move may have pushed the head aside. A relative
        // move still counts from origins[i]: heads at 1 and 11 with an offset of 10 go to 11 and
        // 21, wherever the second stood in between.
        const HeadRecord *head = head_patched_record(head_index_of(moving_heads.front()));
        result = head ? move_head_by_cursor(head, origins[i], !one_cursor && i == 0, keep) : 0;
        moving_heads.erase(moving_heads.begin()); // from its new place nobody pushes it without a question
    }
    moving_heads.clear();
    return result;
}

// Reads a head number, "@" and a list of addresses, as in "12 @ 2-17 + 3-1". The first address
// moves the head, the others replace all its extra addresses.
int repatch_command()
{
    // A copy, since `at` is used again after the move.
    const std::string text = cmd_line;
    const char *at = text.c_str();
    const auto number = uint32_t(scan_number(at));
    HeadRecord *head =
        number && number <= HEAD_NUMBER_MAX ? head_patched_record(head_index_of(number)) : nullptr;
    if (!head)
        return refuse_address("Invalid head no");
    skip_blanks(at);
    // The whole list is read before anything moves, so a bad further address is refused while the
    // head still stands in its old place.
    const std::optional<std::vector<int>> addresses =
        *at == '@' ? read_address_list(at + 1) : std::optional<std::vector<int>>();
    if (!addresses || !chan_valid(addresses->front()))
        return refuse_address("Invalid DMX channel");

    moving_heads.clear();
    // moveHead is called without parsing, so the cursor has to be set by hand.
    patch_relative = 0;
    patch_next_address = addresses->front();
    const int moved = moveHead(head, 0, MOVE_ASK);
    patch_next_address = 0;
    if (moved != 1)
        return refuse_address("Repatch main DMX chan failed");
    cmd_clear_message();
    // The move may have changed the index, so the number is looked up again.
    const int index = head_index_of(number);
    for (int slot = 0; slot < HEAD_EXTRA_ADDRESSES; ++slot)
        patch_set_extra_address(head_table[index], slot, 0);
    const char *further = strchr(at, '+');
    const int result = further ? patch_multi_address(index, further + 1) : 1;
    patch_refresh_links();
    return result;
}

int patch_place_extra_address(HeadRecord *head, int slot, int parse)
{
    if (!head || !head->personality || slot < 0 || slot >= HEAD_EXTRA_ADDRESSES)
        return 0;
    // Back to the first record of the head, which holds the extra addresses for all of it.
    head -= head->head_offset;
    int address = 0;
    if (!line_unpatches()) {
        if (parse && (!cmd_line[0] || (!line_is("y") && !read_cursor(int(head->index), head->personality))))
            return 0;
        // A relative move below 0 ends at 0, which takes no slots and leaves the extra address as
        // it was.
        address = std::max(cursor_address(int(head->index)), 0);
        if (address >= channel_count)
            return refuse_address("DMX chan out of range");
        if (const int answer = address ? clear_for_extra_address(*head, address) : 1; answer != 1)
            return answer;
        if (!patch_relative)
            patch_next_address = address + (patch_offset ? patch_offset : 1);
    }
    // Only "U" or "0" stores a 0 and so empties the slot.
    if (address || line_unpatches())
        patch_set_extra_address(*head, slot, address);
    return patch_refresh_links();
}

int patch_multi_address(int index, const char *text)
{
    HeadRecord *head = head_patched_record(index);
    if (!head)
        return 0;
    const std::optional<std::vector<int>> addresses = read_address_list(text);
    if (!addresses)
        return refuse_address("Invalid DMX channel");
    head -= head->head_offset;
    int slot = 0;
    for (int address : *addresses) {
        // Skipped addresses use up no slot.
        if (!chan_valid(address))
            continue;
        // Addresses stored before a refusal stay.
        if (slot == HEAD_EXTRA_ADDRESSES)
            return refuse_address("Max 6 DMX addresses");
        if (!clear_unasked(*head, address))
            return 0;
        patch_set_extra_address(*head, slot++, address);
    }
    return 1;
}
