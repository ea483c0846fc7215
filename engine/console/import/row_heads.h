#pragma once
// The patched heads that the rows of a list mean by their numbers. Several heads can share one: the dimmers
// of a channel, or a lamp and its scroller.

#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/console/import/csv_rows.h"

struct Personality;

class RowHeads
{
public:
    // With `any_type`, heads are about to get the rows' types.
    RowHeads(const std::vector<PatchImportRow> &rows, bool any_type);

    // The first channel of the row's head, 0 = none. `type` tells heads of one number apart; null = not
    // known. A head that belongs to another row is never given.
    int find(const PatchImportRow &row, const Personality *type);
    void claim(const PatchImportRow &row); // what is at its address now belongs to this row

    // "Head 7 made way, and is at 2-1 now", for heads that no row names. Any head can lose a further address.
    std::vector<std::string> displaced();

private:
    using HeadsByNumber = std::map<uint32_t, std::vector<int>>; // first channels

    using FurtherAddresses =
        std::set<std::pair<uint32_t, uint32_t>>; // the head's number, and where it is repeated

    static HeadsByNumber patched_heads();
    static FurtherAddresses further_addresses();
    bool belongs_to_other(const PatchImportRow &row, int head, bool same_type) const;
    const std::vector<int> &heads_numbered(uint32_t number);

    const bool any_type;
    const HeadsByNumber original;
    const FurtherAddresses original_further = further_addresses();
    HeadsByNumber heads;
    std::map<uint32_t, int> rows_with_number;
    // Places that rows have a claim to, by head number and first channel, with the type of the row. An empty
    // type = a row has already got the head there.
    std::map<std::pair<uint32_t, int>, QByteArray> claimed;
};
