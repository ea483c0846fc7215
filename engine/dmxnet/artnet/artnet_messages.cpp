/*
 * Sends the records and texts that consoles exchange over Art-Net, along with timecode, sync and
 * triggers, and unpacks the records and texts that come in. Senders start a header with
 * artnet_start_packet, fill in their fields and pass the packet to artnet_sendto, where ip 0 means
 * broadcast. Receivers copy into zeroed buffers of fixed size, so what a short packet lacks reads
 * as 0. net_tx_inhibit silences texts, timecode, sync and triggers, but not the two console
 * records.
 */
#include "engine/dmxnet/artnet/artnet_messages.h"

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

namespace
{
constexpr int RECORD_AT = 12;
constexpr int TEXT_AT = 36;
constexpr int TEXT_SENT_MAX = 1000;
constexpr int TEXT_TAKEN_MAX = 999;
constexpr int TRIGGER_DATA_MAX = 512;

// Option "Message Window".
constexpr uint16_t MESSAGES_OFF = 0x4;
constexpr uint16_t MESSAGES_OF_SESSION = 0x10;

// Copies what came of a part of the packet; the rest of `to` stays as it is.
void copy_part(uint8_t *to, const uint8_t *packet, int length, int at, int size)
{
    // length - at must be positive before it becomes a size_t. A part of 40 bytes at 12 in a
    // packet of 20 gives 8 bytes.
    if (length > at)
        memcpy(to, packet + at, size_t(std::min(size, length - at)));
}

// The off bit wins. The session bit filters by sender in session mode; outside it, texts from
// other sessions pass too.
bool wants_text_of(uint32_t session)
{
    if (option_message_window & MESSAGES_OFF)
        return false;
    return !(option_message_window & MESSAGES_OF_SESSION && net_session_mode && session != net_session_id);
}
} // namespace

int artnet_send_comms_short(const uint8_t *record)
{
    uint8_t packet[RECORD_AT + ARTNET_CONSOLE_ANNOUNCE_SIZE];
    artnet_start_packet(packet, ARTNET_CONSOLE_ANNOUNCE);
    memcpy(packet + RECORD_AT, record, ARTNET_CONSOLE_ANNOUNCE_SIZE);
    return artnet_sendto(0, packet, sizeof packet);
}

int artnet_send_comms_packet(uint32_t ip, const uint8_t *record)
{
    uint8_t packet[RECORD_AT + ARTNET_CONSOLE_INFO_SIZE];
    artnet_start_packet(packet, ARTNET_CONSOLE_INFO);
    packet[11] = 0; // consoles send this one without a version
    memcpy(packet + RECORD_AT, record, ARTNET_CONSOLE_INFO_SIZE);
    return artnet_sendto(ip, packet, sizeof packet);
}

// c goes to byte 20, where artnet_receive_text looks for the session. The text travels with its
// count and is followed by 4 more bytes: "hello" makes 36 + 5 + 4 = 45.
int artnet_send_text(int a, uint32_t b, const char *text, uint32_t c)
{
    if (net_tx_inhibit)
        return 0;
    const int count = int(strnlen(text, TEXT_SENT_MAX));
    uint8_t packet[TEXT_AT + TEXT_SENT_MAX + 4];
    artnet_start_packet(packet, ARTNET_TEXT);
    put_le16(packet + 12, a);
    put_le16(packet + 14, count);
    put_le32(packet + 16, b);
    put_le32(packet + 20, c);
    memcpy(packet + TEXT_AT, text, size_t(count));
    return artnet_sendto(0, packet, TEXT_AT + count + 4);
}

int artnet_send_timecode(int stream, uint32_t time, int kind)
{
    // The same time isn't sent again for a second.
    constexpr int STREAMS = 10;
    static struct {
        uint32_t time;
        uint64_t until;
    } last[STREAMS];
    if (net_tx_inhibit)
        return 0;
    // A changed time goes out at once, and streams outside 0 to 9 are not held back.
    if (stream >= 0 && stream < STREAMS) {
        if (last[stream].time == time && engine_tick < last[stream].until)
            return 0;
        last[stream] = {time, engine_tick + 34};
    }

    constexpr uint8_t types[] = {1, 3, 2}; // EBU, SMPTE, drop frame
    uint8_t packet[20];
    artnet_start_packet(packet, ARTNET_TIMECODE);
    packet[13] = uint8_t(stream);
    // time counts 100 to the second: 366105 gives 1 hour, 1 minute, 1 second and 5 in the frames
    // field.
    packet[14] = uint8_t(time % 100);
    packet[15] = uint8_t(time % 6000 / 100);
    packet[16] = uint8_t(time % 360000 / 6000);
    packet[17] = uint8_t(time / 360000);
    // A kind outside 0 to 2 goes out as type 0, which is film.
    packet[18] = kind >= 0 && kind < 3 ? types[kind] : 0;
    return artnet_sendto(0, packet, sizeof packet);
}

// In Art-Net a sync makes nodes put out the levels that they hold, so it belongs after the DMX
// packets of a frame.
int artnet_send_sync()
{
    if (net_tx_inhibit)
        return 0;
    uint8_t packet[14];
    artnet_start_packet(packet, ARTNET_SYNC);
    return artnet_sendto(0, packet, sizeof packet);
}

// The packet has its full 530 bytes whatever the length. Data beyond 512 bytes is cut, and a
// negative length copies none.
int artnet_send_trigger(uint32_t ip, int oem_low, int key, int sub_key, const void *data, int length)
{
    if (net_tx_inhibit)
        return 0;
    uint8_t packet[18 + TRIGGER_DATA_MAX];
    artnet_start_packet(packet, ARTNET_TRIGGER);
    packet[15] = uint8_t(oem_low);
    packet[16] = uint8_t(key);
    packet[17] = uint8_t(sub_key);
    memcpy(packet + 18, data, size_t(std::clamp(length, 0, TRIGGER_DATA_MAX)));
    return artnet_sendto(ip, packet, sizeof packet);
}

// Refuses what artnet_send_trigger would cut: with 513 bytes nothing is sent.
int artnet_send_trigger_checked(uint32_t ip, int oem_low, int key, int sub_key, const void *data, int length)
{
    return length > TRIGGER_DATA_MAX ? 0 : artnet_send_trigger(ip, oem_low, key, sub_key, data, length);
}

// Takes up to 256 words, which go out in the machine's own byte order.
int artnet_send_trigger_words(uint32_t ip, const uint16_t *words, int count)
{
    if (count < 0 || count > TRIGGER_DATA_MAX / 2)
        return 0;
    return artnet_send_trigger(ip, dmxnet_program.artnet_oem, 0, 0, words, count * 2);
}

void artnet_receive_console_announce(const uint8_t *packet, int length)
{
    uint8_t record[ARTNET_CONSOLE_ANNOUNCE_SIZE] = {};
    if (length > 28) {
        copy_part(record, packet, length, RECORD_AT, sizeof record);
    } else {
        // Older consoles leave out the words between.
        copy_part(record, packet, length, RECORD_AT, 2);
        // The places match the long form, so of the first 16 record bytes just 2 and 3 are
        // skipped. A packet of 20 bytes fills 0, 1 and 4 to 7.
        if (length >= 17) {
            copy_part(record + 4, packet, length, 16, 8);
            copy_part(record + 12, packet, length, 24, 4);
        }
    }
    comms_on_console_announce(record);
}

void artnet_receive_console_info(const uint8_t *packet, int length)
{
    uint8_t record[ARTNET_CONSOLE_INFO_SIZE] = {};
    copy_part(record, packet, length, RECORD_AT, sizeof record);
    comms_update_console_info(record);
}

void artnet_receive_text(const uint8_t *packet, int length)
{
    uint8_t head[TEXT_AT] = {};
    copy_part(head, packet, length, 0, sizeof head);
    if (!wants_text_of(get_le32(head + 20)))
        return;
    const int count = std::min<int>(get_le16(head + 14), TEXT_TAKEN_MAX);
    // One byte more than is taken, and zeroed, so the text is terminated even when the packet is
    // shorter than its count says.
    char text[TEXT_TAKEN_MAX + 1] = {};
    copy_part(reinterpret_cast<uint8_t *>(text), packet, length, TEXT_AT, count);
    host_net_text_received(text, 0, get_le16(head + 12));
}
