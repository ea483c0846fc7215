/*
 * Finds the patched head that a row means, although several heads can share a number and earlier
 * rows may already have moved them. Construction takes a snapshot of the patch and notes the
 * places that rows with an address claim, so it has to come before the first move. find then
 * scores the heads of a number and skips those that other rows claim. A claim whose type has been
 * blanked, by find or by claim, counts as used up. displaced compares the snapshots with the patch
 * at the time of the call.
 */
#include "engine/console/import/row_heads.h"

#include <algorithm>

#include "engine/show/heads/addresses.h"
#include "engine/show/heads/heads.h"

namespace
{

bool is_head(int start, uint32_t number)
{
    // The number is read from the main channel, which need not be the first one.
    return head_patched_record(start) && head_start_index(start) == start &&
           head_table[head_main_index(start)].head_number == number;
}

bool dims_another(const HeadRecord &head)
{
    return head.state & STATE_VDIM_RECORD;
}

} // namespace

RowHeads::RowHeads(const std::vector<PatchImportRow> &rows, bool any_type)
    : any_type(any_type), original(patched_heads()), heads(original)
{
    for (const PatchImportRow &row : rows) {
        ++rows_with_number[row.head_number];
        if (row.address > 0)
            claimed[{row.head_number, row.address}] = row.type;
    }
}

// All heads by their numbers, without virtual dimmers and without the elements of larger heads, which have
// numbers too. A real dimmer that dims another head is included, since it has its own row.
RowHeads::HeadsByNumber RowHeads::patched_heads()
{
    HeadsByNumber found;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (!record->head_offset && !(record->state & STATE_VIRTUAL) &&
            head_main_index(int(record->index)) == int(record->index))
            found[record->head_number].push_back(head_start_index(int(record->index)));
    return found;
}

RowHeads::FurtherAddresses RowHeads::further_addresses()
{
    FurtherAddresses found;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        for (const uint32_t address : record->extra_address)
            if (address && !record->head_offset)
                found.emplace(record->head_number, address);
    return found;
}

const std::vector<int> &RowHeads::heads_numbered(uint32_t number)
{
    // Heads may have moved since `heads` was filled, because of other rows. head_number_index follows each
    // move, but knows only one head for a number.
    const auto is_gone = [number](int start) { return !is_head(start, number); };
    std::vector<int> &known = heads[number];
    if (known.size() == 1 && is_gone(known[0]))
        known[0] = head_start_index(int(head_number_index[number]));
    // One stale entry refills the whole map. That destroys the vector behind `known`, so the
    // number is looked up again for the return.
    if (std::ranges::any_of(known, is_gone))
        heads = patched_heads();
    return heads[number];
}

// A lamp may stand where its scroller is to go: then only the lamp's own row wants it.
bool RowHeads::belongs_to_other(const PatchImportRow &row, int head, bool same_type) const
{
    // Say a lamp stands at 10, its row sends it to 20, and a scroller's row wants 10. The lamp's
    // row may still take it: the claim on 10 names another type, and the head has the type of the
    // lamp's row.
    const auto claim = claimed.find({row.head_number, head});
    return claim != claimed.end() && (claim->second.isEmpty() || claim->second == row.type || !same_type);
}

int RowHeads::find(const PatchImportRow &row, const Personality *type)
{
    // A row that is alone with its number may take a head of another type. Types have to agree
    // only when several rows share the heads out.
    const bool needs_type = type && !any_type && rows_with_number[row.head_number] > 1;
    int best = 0, best_score = -1;
    for (const int head : heads_numbered(row.head_number)) {
        const bool in_place = head == row.address, same_type = head_main_personality(head) == type;
        if (!in_place && (belongs_to_other(row, head, same_type) || (needs_type && !same_type)))
            continue;
        // Type outweighs place: a head of the right type elsewhere scores at least 4, one of
        // another type at the right address at most 3. On equal scores the earlier head stays.
        const int score = 4 * same_type + 2 * in_place + !dims_another(head_table[head]);
        if (score > best_score)
            best = head;
        best_score = std::max(best_score, score);
    }
    // A row without an address has claimed nothing so far. Marking its head as taken makes the
    // next such row with this number get another one.
    if (best && row.address <= 0)
        claimed[{row.head_number, best}].clear();
    return best;
}

void RowHeads::claim(const PatchImportRow &row)
{
    claimed[{row.head_number, row.address}].clear();
}

static std::string address_words(int index)
{
    return std::to_string(address_universe(index)) + '-' + std::to_string(address_channel(index));
}

std::vector<std::string> RowHeads::displaced()
{
    std::vector<std::string> texts;
    const FurtherAddresses further = further_addresses();
    for (const auto &place : original_further)
        if (!further.contains(place))
            texts.push_back("Head " + std::to_string(place.first) + " made way, and isn't repeated at " +
                            address_words(int(place.second)) + " any more");
    for (const auto &[number, starts] : original) {
        if (rows_with_number.count(number))
            continue;
        for (const int start : heads_numbered(number)) {
            // Only places that are new to the number are told, so two of its heads that swapped
            // places go unmentioned.
            if (std::ranges::count(starts, start))
                continue;
            const bool has_output = !(head_table[start].chan_type & CHAN_UNPATCHED);
            texts.push_back("Head " + std::to_string(number) + " made way, and " +
                            (has_output ? "is at " + address_words(start) + " now" : "has no output now"));
        }
    }
    return texts;
}
