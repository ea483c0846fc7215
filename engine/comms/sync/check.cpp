/*
 * Compares the change counts of follower and master, never the contents. On the follower,
 * check_pass keeps the place between calls, and each sync_slave_check_step sends one run of ids
 * from the current row of check_stages. When the rows are used up, it notes the tick and rests
 * until the next pass. The master answers each run on its own and keeps no place; the begin and
 * end of a pass are recognised from the message alone.
 */
#include "engine/comms/sync/check.h"

#include <algorithm>
#include <vector>

#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/curves.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"

namespace
{

constexpr double PASS_TICKS = 1999.998; // from the end of one pass to the next
constexpr int COUNTS_AT = 20;
// Also sizes the master's array of counts, so no run in check_stages may be longer.
constexpr int LONGEST_RUN = 202;

// Covers the ids from first to last() inclusive, in steps of run. last is a function because
// channel_count is read anew at each step.
struct CheckStage {
    SyncKind kind;
    uint32_t first;
    int run;
    uint32_t (*last)();
};

// The order matters: sync_run_begins_pass expects personalities in the first row and
// sync_run_ends_pass expects heads in the last.
constexpr CheckStage check_stages[] = {
    {SYNC_KIND_PERSONALITY, 1, LONGEST_RUN, [] { return uint32_t(LONGEST_RUN); }},
    {SYNC_KIND_ITEM, 0, 100, [] { return ITEM_MAX_ID; }},
    {SYNC_KIND_CURVE, 1, USER_CURVES, [] { return uint32_t(USER_CURVES); }},
    {SYNC_KIND_HEAD, 1, 100, [] { return uint32_t(channel_count - 1); }},
};

struct {
    size_t stage = std::size(check_stages); // no pass is under way
    uint32_t next_id = 0;
    uint64_t ended = 0;
} check_pass;

void enter_stage(size_t stage)
{
    check_pass.stage = stage;
    if (stage < std::size(check_stages))
        check_pass.next_id = check_stages[stage].first;
    else
        check_pass.ended = engine_tick;
}

} // namespace

bool sync_is_compared(int kind)
{
    return std::ranges::any_of(check_stages, [kind](const CheckStage &stage) { return stage.kind == kind; });
}

// ---- The follower ----------------------------------------------------------------------------------------

int comms_send_patch_change(int count, int flags, int kind, uint32_t start)
{
    const SyncKindInfo *info = sync_kind_info(kind);
    if (!info)
        return 0;
    std::vector<uint32_t> counts(static_cast<size_t>(count));
    sync_change_counts(*info, start, count, counts.data());
    CommsDraft draft(COMMS_CHANGE_COUNTS, COUNTS_AT + 4 * count);
    draft.u16(10, flags).u16(12, kind).u16(14, count).u32(16, start);
    // Counts of 0 aren't written, which relies on the draft starting out zeroed.
    for (int i = 0; i < count; ++i)
        if (counts[size_t(i)])
            draft.u32(COUNTS_AT + 4 * i, counts[size_t(i)]);
    return draft.send(comms_followed_link());
}

void sync_check_restart()
{
    enter_stage(0);
}

int sync_slave_check_step()
{
    if (check_pass.stage == std::size(check_stages)) {
        if (double(engine_tick) < double(check_pass.ended) + PASS_TICKS)
            return 0;
        sync_check_restart();
    }
    const CheckStage &stage = check_stages[check_pass.stage];
    comms_send_patch_change(stage.run, SYNC_TO_MASTER, stage.kind, check_pass.next_id);
    check_pass.next_id += uint32_t(stage.run);
    // The last run may reach past the end. With channel_count at 513, last() is 512: the run from
    // 501 covers 501 to 600, next_id becomes 601 and the stage ends.
    if (check_pass.next_id > stage.last())
        enter_stage(check_pass.stage + 1);
    return check_pass.stage < std::size(check_stages);
}

// ---- The master ------------------------------------------------------------------------------------------

int comms_on_change_counts(int link, const CommsMessage &message)
{
    const SyncKindInfo *kind = sync_kind_info(message.u16(12));
    const int count = message.u16(14);
    const uint32_t start = message.u32(16);
    // The limit on count keeps the loop below within counts, as a 16-bit field could ask for up to
    // 65535.
    if (!kind || message.u16(10) & SYNC_PATCH_CHANGED || count > LONGEST_RUN ||
        !message.holds(COUNTS_AT + 4 * count))
        return 0;
    sync_end_edit(); // the end of an edit raises change counts
    uint32_t counts[LONGEST_RUN];
    sync_change_counts(*kind, start, count, counts);
    // Any difference counts, so a follower with a higher count is also sent the master's state.
    for (int i = 0; i < count; ++i)
        if (counts[i] != message.u32(COUNTS_AT + 4 * i))
            sync_send_state_to(link, *kind, start + uint32_t(i), SYNC_TO_SLAVES);
    return 1;
}

bool sync_run_begins_pass(const CommsMessage &message)
{
    // The kind is enough, because all personality ids, 1 to 202, fit in a single run.
    return message.u16(12) == SYNC_KIND_PERSONALITY;
}

bool sync_run_ends_pass(const CommsMessage &message)
{
    // Looks at the first id after the run: start 501 with count 100 asks about 601. The sum is
    // 64-bit, so a large start can't wrap round to a valid channel.
    return message.u16(12) == SYNC_KIND_HEAD && !chan_valid(int64_t(message.u32(16)) + message.u16(14));
}
