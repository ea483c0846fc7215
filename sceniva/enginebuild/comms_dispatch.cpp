// What Sceniva does with the messages of consoles. Whatever changes the show, the views, the inputs or a
// file, or is passed on to the console, is taken only from the console that is followed.
#include "engine/comms/dispatch.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/applying.h"
#include "engine/foundation/host/variants.h"
#include "sceniva/enginebuild/comms_handlers.h"

// Fits comms_rx_file_changed() into the table: that one wants the icon's id, not a link and a
// message. The link plays no part.
static int on_file_changed(int, const CommsMessage &message)
{
    // The id takes bytes 12 to 15, the last four of the 16 that the table gives for this message.
    return comms_rx_file_changed(message.u32(12));
}

// clang-format off
static constexpr CommsHandler sceniva_handlers[] = {
    {COMMS_CHANNEL_REQUEST, 14, CommsSender::anyone,   comms_on_channel_request},
    {COMMS_CHANNEL_DATA,    16, CommsSender::anyone,   comms_on_channel_data},
    {COMMS_SYNC_DATA,       39, CommsSender::followed, comms_on_sync_data},
    {COMMS_TAKEN_BACK,      16, CommsSender::anyone,   comms_on_channels_taken_back},
    {COMMS_CHANGE_COUNTS,   24, CommsSender::followed, comms_on_master_patch_changed},
    {COMMS_SYNC_REMOVE,     28, CommsSender::followed, comms_on_sync_remove},
    {COMMS_VIEW_STATE,      44, CommsSender::followed, comms_on_view_state},
    {COMMS_UNIVERSES,       12, CommsSender::followed, comms_on_type36},
    {COMMS_SNAPSHOT,        18, CommsSender::followed, comms_on_snapshot_request},
    {COMMS_FILE_CHANGED,    16, CommsSender::followed, on_file_changed},
    {COMMS_HEAD_SELECT,     20, CommsSender::followed, comms_on_head_select},
    {COMMS_SELECTION,       12, CommsSender::followed, comms_on_selection_list},
    {COMMS_HEAD_LIST,       12, CommsSender::followed, comms_on_head_list},
    {COMMS_ITEM_MOVE,       28, CommsSender::followed, comms_on_item_move},
    {COMMS_FOCUS_LINE,      40, CommsSender::followed, comms_on_focus_line},
    {COMMS_PROGRAMMER,      10, CommsSender::followed, comms_on_programmer_data},
    {COMMS_BULK,            12, CommsSender::followed, comms_on_bulk},
    {COMMS_TEST,            12, CommsSender::anyone,   comms_on_test_message},
    {COMMS_SAVE_SHOW,       17, CommsSender::followed, comms_on_save_show},
    {COMMS_REMOTE_COMMAND,  46, CommsSender::followed, comms_run_remote_command},
    {COMMS_USER_SETTINGS,   20, CommsSender::anyone,   comms_on_user_settings_request},
    {COMMS_CHANNEL_LIST,    12, CommsSender::anyone,   comms_on_type59},
    {COMMS_UNDO_STEP,       29, CommsSender::follower, comms_receive_undo_step},
    {COMMS_OWNER_REQUEST,   16, CommsSender::anyone,   comms_on_type61},
    {COMMS_CHANNEL_VALUES,  12, CommsSender::anyone,   comms_on_channel_values},
    {COMMS_USER_FLAGS,      20, CommsSender::anyone,   comms_on_type63},
};
// clang-format on

int comms_dispatch(int link, bool *answered, const uint8_t *message, int length)
{
    // The number in each row of the table goes with the fixed fields that the handler reads.
    // COMMS_VIEW_STATE has 44, as its last field is the two bytes at 42; COMMS_SNAPSHOT has 18 for
    // the two bytes at 16. A handler that starts to read a field further on needs a larger number
    // in its row. Text of no fixed length isn't covered by it: COMMS_SAVE_SHOW has 17, just the
    // first byte of a name that starts at 16, so its handler checks the name itself.
    return comms_dispatch_by(sceniva_handlers, CommsSender::followed, link, answered, {message, length});
}
