#pragma once
// Room for a head among the slots of the patch.

#include "engine/show/heads/addresses.h"
#include "engine/show/heads/heads.h"

// The first run of free slots from `from` to `to` that lies in one universe; 0 = there is none.
// `is_barred(index)` rules out further slots.
template <typename IsBarred> int free_run_find(int from, int to, int count, IsBarred is_barred)
{
    int start = from;
    for (int i = from; i <= to; ++i) {
        if (head_table[i].personality || (head_table[i].chan_type & CHAN_EXTRA_CHAN) || is_barred(i))
            start = i + 1;
        else if (i - start + 1 == count && address_splits_head(start, count))
            start = int(address_index(address_universe(i), 1));
        else if (i - start + 1 == count)
            return start;
    }
    return 0;
}
