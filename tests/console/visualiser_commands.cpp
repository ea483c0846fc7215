// What the console asks of a visualiser's views, and what it hears of them.

#include <QFileInfo>
#include <array>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/personality/icons/icons.h"
#include "tests/console/commands.h"

namespace
{

// Holds the focus line last heard or last set: hear_focus_line and set_focus_line both write it,
// so "focus" tells whichever came later. The values are x, y, z, yaw, roll and length.
struct {
    uint32_t active;
    int flags;
    std::array<float, 6> values;
} heard_line;

std::vector<QString> fetched_pictures;

// The fields lie at fixed bytes of the message. The last is two bytes at 42, which is why
// visualiser_messages asks for 44.
int hear_view_state(int, const CommsMessage &message)
{
    vis_projection = message.u32(12);
    vis_view_flags = message.u16(40);
    vis_source = message.u16(42);
    return 1;
}

int hear_focus_line(int, const CommsMessage &message)
{
    heard_line = {message.u32(12), message.u16(10), {}};
    // Six floats of four bytes from byte 16 on: the last begins at 36 and ends at 40, the size
    // given in the table below.
    for (size_t i = 0; i < heard_line.values.size(); ++i)
        heard_line.values[i] = message.real(16 + 4 * int(i));
    // What one follower sends is passed on to the others, so that all show the same line.
    return CommsDraft(message).send_to_others();
}

int fetch_picture(int link, const CommsMessage &message)
{
    const QString file = icon_file_name(message.u32(12));
    // The transfer ends later, so the callback holds its own copy of the file name. The file is
    // listed only if it came, and again each time that it is fetched.
    kftp_request_file(file, comms_links[link].peer_ip, file, [file](KftpResult result) {
        if (result != KFTP_FAILED)
            fetched_pictures.push_back(file);
    });
    return 1;
}

// Each number is the size that its handler needs; a handler that reads further into the message
// needs a larger one here.
const ConsoleMessages visualiser_messages({
    {COMMS_VIEW_STATE, 44, CommsSender::follower, hear_view_state},
    {COMMS_FILE_CHANGED, 16, CommsSender::follower, fetch_picture},
    {COMMS_FOCUS_LINE, 40, CommsSender::follower, hear_focus_line},
});

bool set_view(Words &words)
{
    if (!has_more(words))
        return printf("%u %u %u\n", vis_projection, vis_source, vis_view_flags);
    words >> vis_projection >> vis_source >> vis_view_flags;
    return comms_send_view_state();
}

bool set_focus_line(Words &words)
{
    // These names refer to the fields of heard_line itself, so reading words into them changes
    // what is kept.
    auto &[active, flags, v] = heard_line;
    if (!has_more(words)) {
        printf("%u %i", active, flags);
        for (float value : v)
            printf(" %.2f", double(value));
        return printf("\n");
    }
    // Everything is cleared first, so that values left out on the line are sent as 0 and not as
    // what was heard before.
    heard_line = {};
    words >> active >> flags >> v[0] >> v[1] >> v[2] >> v[3] >> v[4] >> v[5];
    return comms_send_type44_all(active, uint16_t(flags), v[0], v[1], v[2], v[3], v[4], v[5]);
}

bool ask_for_snapshot(Words &words)
{
    int options = 0;
    words >> options;
    // The id is chosen on this side and goes out with the request. The picture comes later through
    // fetch_picture, and the printed id tells which one it is.
    const uint32_t icon = icon_alloc_user_id();
    const int link = comms_link_to(comms_master_ip());
    return comms_send_snapshot_request(link, icon, options) ? printf("%08x\n", icon)
                                                            : refuse("No visualiser");
}

bool list_pictures(Words &)
{
    // Sizes are read from the disk at the time of listing, not when the file was fetched.
    for (const QString &file : fetched_pictures)
        printf("%s %lli\n", qUtf8Printable(file), QFileInfo(file).size());
    return true;
}

const ConsoleCommands visualiser_commands({
    {"view", "[PROJECTION SOURCE FLAGS]", "sets the views, or tells what was heard of them", set_view},
    {"focus", "[ON FLAGS X Y Z YAW ROLL LENGTH]", "sets the focus line, or tells where it is",
     set_focus_line},
    {"snapshot", "[OPTIONS]", "asks for a picture of the stage and tells its icon id", ask_for_snapshot},
    {"snapshots", "", "those that were fetched, with their sizes", list_pictures},
});

} // namespace
