// Commands that a slave may not run itself, so it asks its master to run them.

#include <cstring>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/kinds.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/command_line.h"
#include "engine/showfile/show_file.h"

namespace
{

// Seven values of 4 bytes fill 16 to 43, so the first text starts at 44. Sender and receiver both
// rely on this layout.
constexpr int VALUES_AT = 16, TEXTS_AT = 44;
constexpr int UNDO_TEXT_AT = 28, UNDO_TEXT_SIZE = 200;
constexpr int COMMAND_UNDO = 11, COMMAND_REDO = 12;

// Puts the sender's text on the command line just for the call, so that whatever this console's
// user has typed comes back afterwards.
template <typename Run> int with_command_line(const char *text, Run run)
{
    cmd_push_clear();
    cmd_set_text(text);
    const int result = run();
    cmd_pop();
    return result;
}

int run_forwarded_command(const CommsMessage &message, const char *text1, const char *text2)
{
    const auto value = [&message](int n) { return int(message.u32(VALUES_AT + 4 * n)); };
    const int kind = message.u16(12);
    if (kind == COMMAND_UNDO || kind == COMMAND_REDO)
        return undo_all(kind == COMMAND_REDO);
    if (kind == PATCH_COMMAND_PATCH) // the fixture comes from this console's own library
        return patch_from_file(fs_safe_name(QString::fromUtf8(text1)).toUtf8(), value(0), value(1), value(2),
                               value(3), value(4), text2);
    // The commands below act on the head in the first value, which has to be patched here. Undo,
    // redo and patching are dealt with above because they don't name an existing head.
    if (!head_patched_record(value(0)))
        return 0;
    switch (kind) {
    case PATCH_COMMAND_UNPATCH: {
        const int result = patch_unpatch_head(value(0), value(1));
        patch_rebuild_if_changed();
        return result;
    }
    case PATCH_COMMAND_ADD_VDIM:
        return with_command_line(text1, [&] { return patch_add_vdim(value(0), value(1)); });
    case PATCH_COMMAND_REMOVE_VDIMS:
        return with_command_line(text1, [&] { return patch_remove_vdims(value(0)); });
    case PATCH_COMMAND_INDEPENDENT:
        return patch_resend_head(value(0), value(1));
    default:
        return 0;
    }
}

} // namespace

int comms_forward_command(int flags, int, int kind, int32_t a, int32_t b, int32_t c, int32_t d, int32_t e,
                          int32_t f, const char *text1, const char *text2, int32_t id)
{
    constexpr int oldest_version = 18;
    const int link = comms_followed_link();
    // A result of 0 means that nothing was sent. The link is tested for being negative before it
    // serves as an index into comms_links.
    if (!(flags & SYNC_TO_MASTER) || !is_slave || link < 0 || comms_links[link].peer_version < oldest_version)
        return 0;
    CommsDraft draft(COMMS_REMOTE_COMMAND, VALUES_AT);
    draft.u16(10, flags).u16(12, kind);
    // Each value is appended at the current end, so a lands at 16, e at 32, f at 36 and id at 40.
    // The receiver's value(0) to value(4) are therefore a to e.
    for (int32_t value : {a, b, c, d, e, f, id})
        draft.u32(draft.length(), uint32_t(value));
    // Both texts are sent even if null, as the receiver refuses a message that lacks the second
    // one.
    for (const char *text : {text1, text2})
        draft.text(draft.length(), text ? text : "");
    return draft.send(link);
}

int comms_run_remote_command(int, const CommsMessage &message)
{
    const char *text1 = message.text(TEXTS_AT);
    // The second text follows the first one's final zero: with "abc" at 44 it starts at 48.
    const char *text2 = text1 ? message.text(TEXTS_AT + int(strlen(text1)) + 1) : nullptr;
    if (!text2)
        return 0;
    const int result = run_forwarded_command(message, text1, text2);
    if (!result)
        host_error_message("Failed command on Master");
    return result;
}

// The message has a fixed size, with 200 bytes for the text. Longer texts are cut to 199 bytes so
// that the final zero fits, and comms_receive_undo_step refuses anything longer.
int comms_send_undo_step_to_master(int flags, uint32_t kind, uint32_t number, const char *text)
{
    return CommsDraft(COMMS_UNDO_STEP, UNDO_TEXT_AT + UNDO_TEXT_SIZE)
        .u16(16, flags)
        .u32(20, kind)
        .u32(24, number)
        .text(UNDO_TEXT_AT, {text, strnlen(text, UNDO_TEXT_SIZE - 1)})
        .send(comms_followed_link());
}

int comms_receive_undo_step(int link, const CommsMessage &message)
{
    const char *text = message.text(UNDO_TEXT_AT);
    // Only a master takes undo steps. The address of the slave goes along with the step, taken
    // from the link and not from the message.
    if (!master_active || !text || strlen(text) >= UNDO_TEXT_SIZE)
        return 0;
    return undo_close_step_with(message.u16(16), message.u32(20), message.u32(24), text,
                                comms_links[link].peer_ip);
}

int comms_send_save_request(int flags, uint32_t excluded_ip)
{
    return CommsDraft(COMMS_SAVE_SHOW)
        .u16(10, flags)
        .text(16, show_file_name)
        .send_where([excluded_ip](int link) {
            // Leaving out the link whose message is being handled keeps a save request from going
            // straight back to the console that sent it.
            return link != comms_current_link && comms_links[link].peer_ip != excluded_ip;
        });
}
