// Takes the messages of media servers from their connections, and does what they say.

#include <poll.h>

#include "engine/citp/dmx_source.h"
#include "engine/citp/engine_view.h"
#include "engine/citp/log.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/text/identifiers.h"
#include "sceniva/scene/msex/client.h"
#include "sceniva/scene/msex/library_import.h"
#include "sceniva/scene/msex/media_worker.h"

namespace
{

void take_libraries(int slot, const std::vector<MsexLibrary> &libraries)
{
    msex_slot(slot).libraries = libraries;
}

void take_elements(int slot, const MsexElementList &list)
{
    msex_slot(slot).elements = list.elements;
    qCDebug(log_category_citp_verbose)
        << "rcvd MEIN from" << slot << "library:" << list.library << "elements:" << list.elements.size();
}

void take_thumbnail(int slot, const MsexThumbnail &thumbnail)
{
    if (!msex_save_thumbnail(slot, thumbnail))
        host_log_debug("Failed to write thumbnail file for %i %i-%i", slot, thumbnail.library,
                       thumbnail.element);
}

// A server may list its sources again and again: a picture that is there stays.
void make_room_for_picture(int slot, int layer)
{
    const MediaServerEntry entry = media_server_copy(slot);
    if (!(layer == MEDIA_OUTPUT ? entry.preview : entry.layers[layer].thumbnail))
        media_preview_buffer(slot, layer);
}

void set_main_source(int slot, uint16_t id)
{
    msex_slot(slot).main_source = id;
    make_room_for_picture(slot, MEDIA_OUTPUT);
}

void take_output_sources(int slot, uint32_t address, const std::vector<MsexSource> &sources)
{
    const std::vector<int> outputs = msex_output_slots(address);
    for (const MsexSource &source : sources) {
        if (source.id < outputs.size())
            set_main_source(outputs[source.id], source.id);
        if (!source.id && source.layer < MEDIA_LAYERS)
            make_room_for_picture(slot, source.layer);
    }
}

void take_sources(int slot, const std::vector<MsexSource> &sources)
{
    const MediaServerEntry entry = media_server_copy(slot);
    if (entry.type == MEDIA_TYPE_ONE_OUTPUT)
        return take_output_sources(slot, entry.address, sources);
    bool has_output = false;
    for (const MsexSource &source : sources) {
        if (source.is_output && !std::exchange(has_output, true)) {
            set_main_source(slot, source.id);
        } else if (source.layer < std::min<int>(entry.layer_count, MSEX_LAYER_SOURCES)) {
            msex_slot(slot).layer_sources[source.layer] = source.id;
            make_room_for_picture(slot, source.layer);
        }
    }
}

void take_layer_status(int slot, const std::vector<MsexLayerStatus> &layers)
{
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[slot];
    for (const MsexLayerStatus &status : layers) {
        if (status.layer < std::min<int>(entry.layer_count, MEDIA_LAYERS)) {
            entry.layers[status.layer].value_a = status.position;
            entry.layers[status.layer].value_b = status.length;
        }
    }
}

void take_dmx_source(int slot, const char *text)
{
    MsexDmxSource source;
    const DmxSourceMode mode = msex_parse_dmx_source(text, &source);
    if (mode == DmxSourceMode::NONE)
        return;
    ++msex_slot(slot).server_infos;
    qCDebug(log_category_citp_verbose) << "Received sdmx_sxsr - uni:" << source.universe
                                       << "chan:" << source.channel << "prot" << source.protocol;
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[slot];
    if (entry.address != msex_slot(slot).address)
        return; // another show was opened meanwhile
    entry.type = mode == DmxSourceMode::QUICK ? MEDIA_TYPE_VENDREL_QUICK : MEDIA_TYPE_VENDREL;
    entry.dmx_protocol = source.protocol;
    entry.dmx_port_address = uint32_t(source.universe);
    entry.dmx_channel = uint32_t(source.channel);
}

void take_server_info(int slot, const MsexServerDescription &description)
{
    qCDebug(log_category_citp_verbose) << "Received MSEX/SInf for server:" << slot;
    if (description.uuid) {
        uuid_to_bytes(*description.uuid, msex_slot(slot).uuid);
        qCDebug(log_category_citp_verbose) << " -> UUID" << *description.uuid;
    }
    take_dmx_source(slot, description.first_layer_source);
    media_worker_tell_change();
}

// False when the message is broken.
bool take_message(int slot, const CitpMessage &message)
{
    const auto give = [slot](const auto &content, const auto &take) {
        if (content)
            take(slot, *content);
        return content.has_value();
    };
    switch (message.type) {
    case citp_code("ELIn"):
        return give(msex_read_libraries(message), take_libraries);
    case citp_code("MEIn"):
        return give(msex_read_elements(message), take_elements);
    case citp_code("EThn"):
        return give(msex_read_thumbnail(message), take_thumbnail);
    case citp_code("VSrc"):
        return give(msex_read_sources(message), take_sources);
    case citp_code("LSta"):
        return give(msex_read_layer_status(message), take_layer_status);
    case citp_code("SInf"):
        return give(msex_read_server_info(message), take_server_info);
    case citp_code("StFr"):
        return give(msex_read_frame(message),
                    [&](int, const MsexFrame &frame) { msex_take_frame(slot, message.version, frame); });
    }
    return true;
}

// The type of the next message, 0 when there is none.
uint32_t handle_next_message(int slot)
{
    const std::span<const uint8_t> bytes = msex_read_socket(slot);
    if (bytes.empty())
        return 0;
    const uint32_t type = msex_handle_message(slot, bytes);
    if (!type) {
        media_log(slot, "sent a broken message");
        msex_close_socket(slot);
    }
    return type;
}

// Waits by the clock, since the engine's ticks stand still while its thread waits for this one.
bool wait_for_message(int slot, uint32_t type, int seconds)
{
    constexpr int look_again_ms = 50;
    const QDeadlineTimer deadline(seconds * 1000);
    while (msex_slot(slot).link.socket && !deadline.hasExpired()) {
        media_touch_activity();
        const uint32_t handled = handle_next_message(slot);
        if (handled == type)
            return true;
        pollfd waiting = {msex_slot(slot).link.socket, POLLIN | POLLRDHUP, 0};
        if (!handled && waiting.fd && poll(&waiting, 1, look_again_ms) > 0 && waiting.revents & POLLRDHUP) {
            while (const uint32_t last = handle_next_message(slot))
                if (last == type)
                    return true;
            msex_close_socket(slot);
        }
    }
    return false;
}

} // namespace

uint32_t msex_handle_message(int slot, std::span<const uint8_t> bytes)
{
    constexpr uint32_t unknown = citp_code("????");
    const std::lock_guard lock(media_mutex);
    CitpMessage message;
    const bool whole = citp_open_message(bytes, &message);
    if (message.layer == CITP_MSEX && !(whole && take_message(slot, message)))
        return 0;
    return message.type ? message.type : unknown;
}

std::span<const uint8_t> msex_read_socket(int slot)
{
    CitpConnection *link = &msex_slot(slot).link;
    std::span<const uint8_t> bytes;
    if (link->socket &&
        (!msex_send_rest(link) || msex_read_message(link, engine_view().tick, &bytes) == CitpRead::FAILED))
        msex_close_socket(slot);
    return bytes;
}

int msex_poll_messages(int slot)
{
    // Limits in messages and milliseconds, so that no server keeps the thread busy for long.
    constexpr int messages = 255;
    const QDeadlineTimer turn(20);
    for (int i = 0; i < messages && handle_next_message(slot) && !turn.hasExpired(); ++i) {
    }
    return 1;
}

int msex_request_update(int slot)
{
    return msex_poll_messages(slot);
}

int msex_wait_for(int slot, uint32_t type, int seconds)
{
    const bool came = wait_for_message(slot, type, seconds);
    media_set_idle();
    if (!came && msex_slot(slot).link.socket)
        host_log_debug("MSEX: Failed to get response to cmd %x", type);
    return came;
}

int msex_wait_for(int slot, uint32_t type)
{
    if (msex_wait_for(slot, type, 3))
        return 1;
    msex_close_socket(slot);
    return 0;
}
