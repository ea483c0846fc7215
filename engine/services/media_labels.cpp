// What the bank and image channels of a media server's layers select.

#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/services/media_index.h"
#include "engine/services/media_servers.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/range_links.h"

namespace
{

// Finds the list of named ranges behind the bank or image channel of a media server's layer.
// media_value_label looks up the server whose layers include the head, takes the bank from the
// sibling channel's level, and has the names read into media_index when the server or the bank has
// changed. On the way, refresh_thumbnails may ask the task for that bank's pictures. The offset
// functions only tell where a head has such channels.
constexpr int BANK_ATTRIBUTE = ATTRIB_GOBO2;
constexpr int IMAGE_ATTRIBUTE = ATTRIB_GOBO1;

int media_offset(int index, int attribute)
{
    const HeadRecord *record = head_patched_record(index);
    const int offset = record ? record->personality->attribute_channels[attribute] : PERSON_NO_CHANNEL;
    return offset == PERSON_NO_CHANNEL ? 0 : offset;
}

// -1 when the head is a layer of none.
int server_of_head(uint32_t number)
{
    // With first_head 101 and layer_count 4 this holds for heads 101 to 104. The first comparison
    // keeps the unsigned subtraction from wrapping.
    const auto holds = [number](int server) {
        const MediaServerEntry &entry = media_servers[server];
        return entry.first_head && number >= entry.first_head &&
               number - entry.first_head < entry.layer_count;
    };
    const std::lock_guard lock(media_preview_lock);
    // The server asked for last goes first, so it wins when several entries cover the same head.
    // Its number counts from 1 there, hence the - 1.
    if (media_index.server && holds(media_index.server - 1))
        return media_index.server - 1;
    for (int server = 0; server < MEDIA_SERVERS; ++server)
        if (holds(server))
            return server;
    return -1;
}

void refresh_thumbnails(int server, int bank, bool request)
{
    constexpr double stale_ticks = 3333.33;
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    if (bank == entry.current_bank && double(engine_tick - entry.last_request) <= stale_ticks)
        return;
    // A pending MEDIA_BANK_ALL survives a plain lookup of labels; only an explicit request
    // replaces it.
    if (request || entry.current_bank != MEDIA_BANK_ALL)
        entry.current_bank = int16_t(bank);
    if (!entry.has(MEDIA_ENABLED) || !(request || entry.has(MEDIA_MAY_REFRESH)))
        return;
    entry.flags |= MEDIA_REQUEST_IN_PROGRESS;
    if (request)
        entry.flags |= MEDIA_REFRESH_REQUESTED;
    entry.last_request = engine_tick;
    media_request_task();
}

} // namespace

int media_chan_offset_a(int index)
{
    return media_offset(index, ATTRIB_GOBO3);
}

int media_bank_chan_offset(int index)
{
    return media_offset(index, BANK_ATTRIBUTE);
}

int media_image_chan_offset(int index)
{
    return media_offset(index, IMAGE_ATTRIBUTE);
}

const PersonRange *media_value_label(int index, int *count, int request, int value)
{
    *count = 0;
    const HeadRecord *record = head_patched_record(index);
    if (!value || !record)
        return nullptr;
    if (pers_is_generic_bitmap(record->personality)) {
        // With 0 here the next lookup for a media server can't match, and reads its index again.
        media_index.server = 0;
        return media_value_short_label(index, count);
    }
    const uint16_t *offsets = record->personality->attribute_channels;
    const bool is_bank = record->head_offset == offsets[BANK_ATTRIBUTE];
    if (!is_bank && record->head_offset != offsets[IMAGE_ATTRIBUTE])
        return nullptr;
    const int server = server_of_head(record->head_number);
    if (server < 0)
        return nullptr;

    const HeadRecord *bank_channel = offsets[BANK_ATTRIBUTE] == PERSON_NO_CHANNEL
                                         ? nullptr
                                         : head_sibling(record, offsets[BANK_ATTRIBUTE]);
    const int bank = bank_channel ? head_level_now(bank_channel) : 0;
    // This must come before refresh_thumbnails, which stores the new bank in the entry: after it,
    // a changed bank would look as if its names were loaded already.
    if (media_index.server != server + 1 || bank != media_server_copy(server).current_bank)
        media_read_index_csv(server, bank);
    media_index.server = server + 1;
    refresh_thumbnails(server, bank, request);
    *count = is_bank ? media_index.bank_count : media_index.image_count;
    return is_bank ? media_index.banks() : media_index.images();
}
