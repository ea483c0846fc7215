// What the console does with the messages of its followers.

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/check.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/settings_record.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"

namespace
{

struct ObjectIds {
    SyncKind kind;
    uint32_t first, count;
};

// The kinds whose counts a check pass doesn't tell, each behind what it refers to.
constexpr ObjectIds uncounted[] = {
    {SYNC_KIND_VIEW, 1, VIEW_MAX},
    {SYNC_KIND_KEY_MACRO, 1, KEY_MACRO_MAX},
    {SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_INTENSITY, PALETTE_SLOTS},
    {SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_POSITION, PALETTE_SLOTS},
    {SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_COLOUR, PALETTE_SLOTS},
    {SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_BEAM, PALETTE_SLOTS},
    {SYNC_KIND_GROUP, 1, GROUP_MAX},
    {SYNC_KIND_WAVE, 1, WAVE_MAX},
    {SYNC_KIND_CUE, 1, CUE_MAX},
    {SYNC_KIND_FX, 1, FX_MAX},
    {SYNC_KIND_STACK, 1, STACK_MAX},
    {SYNC_KIND_TEXT, 1, TEXT_MAX},
    {SYNC_KIND_PAGE, 0, PAGE_MAX + 1},
    {SYNC_KIND_GRID, 1, GRID_MAX},
    {SYNC_KIND_EXEC_GRID, 1, EXEC_GRID_MAX},
    {SYNC_KIND_AUTOMATION, 1, AUTOMATION_MAX},
    {SYNC_KIND_MARKER_SET, 1, MARKER_SET_MAX},
};

// With those that there are none of: the saved file may still hold them.
void send_ids(int link, const ObjectIds &ids)
{
    for (uint32_t id = ids.first; id < ids.first + ids.count; ++id)
        sync_send_state_to(link, *sync_kind_info(ids.kind), id, SYNC_TO_SLAVES);
}

// A follower's first check pass comes after it has loaded the saved show. The console answers it in one bulk,
// and adds what the counts of the pass can't tell: which fixture has which id now, and all objects of the
// other kinds.
int answer_check(int link, const CommsMessage &message)
{
    const bool first_pass = !comms_links[link].show_taken;
    if (first_pass && sync_run_begins_pass(message)) {
        sync_end_edit();
        comms_send_bulk(link, COMMS_BULK_BEGIN);
        for (const Personality *personality = personalities; personality; personality = personality->next)
            send_ids(link, {SYNC_KIND_PERSONALITY, personality->id, 1});
    }
    const int answered = comms_on_change_counts(link, message);
    if (first_pass && sync_run_ends_pass(message)) {
        for (const ObjectIds &ids : uncounted)
            send_ids(link, ids);
        sync_send_record(show_write_settings, 0, 0, SYNC_TO_SLAVES, "settings");
        comms_send_bulk(link, COMMS_BULK_END);
        comms_links[link].show_taken = true;
        comms_send_selection_list(link, comms_selected_heads());
    }
    return answered;
}

// clang-format off
const ConsoleMessages master_messages({
    {COMMS_CHANNEL_REQUEST, 14, CommsSender::anyone,   comms_on_channel_request},
    {COMMS_SYNC_DATA,       39, CommsSender::follower, sync_apply_data_message},
    {COMMS_CHANGE_COUNTS,   20, CommsSender::follower, answer_check},
    {COMMS_SYNC_REMOVE,     28, CommsSender::follower, sync_apply_remove_message},
    {COMMS_HEAD_SELECT,     20, CommsSender::follower, comms_on_head_select},
    {COMMS_HEAD_LIST,       12, CommsSender::follower, comms_on_head_list},
    {COMMS_ITEM_MOVE,       28, CommsSender::follower, comms_on_item_move},
    {COMMS_PROGRAMMER,      10, CommsSender::follower, comms_on_programmer_data},
    {COMMS_REMOTE_COMMAND,  46, CommsSender::follower, comms_run_remote_command},
    {COMMS_UNDO_STEP,       29, CommsSender::follower, comms_receive_undo_step},
});
// clang-format on

} // namespace

int comms_dispatch(int link, bool *answered, const uint8_t *message, int length)
{
    // A follower takes the answer to its hello for the end of all that it has caused.
    if (CommsMessage{message, length}.type() == COMMS_HELLO) {
        sync_end_edit();
        console_send_selection();
    }
    return comms_dispatch_by(console_handlers(), CommsSender::follower, link, answered, {message, length});
}
