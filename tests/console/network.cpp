// The console on the network: found by visualisers, linked to them, and told to misbehave.

#include <QDeadlineTimer>
#include <cstring>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/show_identity.h"
#include "engine/comms/sync/sending.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/startup/startup.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"

namespace
{

// Makes the console visible to visualisers and keeps its links going, with commands that disturb
// those links on purpose. console_open_network comes first: it sets the console's address and
// gives the engine send_console_info as the answer to announcements. From then on
// console_network_tick reads Art-Net, announces the console at intervals, services the links and
// sends the selection and the levels. The delay command and the tick share this deadline: one sets
// it, the other skips comms_service until it has passed, while everything else goes on.
QDeadlineTimer deaf_until; // the links aren't read meanwhile

// Fills a record of fixed layout, with its numbers in little-endian order at the given offsets. It
// starts as zeros, so whatever isn't written below goes out as 0.
void send_console_info(uint32_t ip)
{
    constexpr uint32_t followable_with_remote_access = 0x03;
    constexpr int hardware = 29;
    uint8_t record[ARTNET_CONSOLE_INFO_SIZE] = {};
    put_le32(record, net_console_ip);
    put_le32(record + 4, followable_with_remote_access);
    put_le16(record + 8, hardware);
    put_le16(record + 10, COMMS_VERSION);
    put_le32(record + 12, net_session_id);
    put_le16(record + 16, current_user);
    put_le16(record + 18, 1);
    // The name has bytes 20 to 35. One of 16 bytes or more fills them without a closing zero, and
    // a shorter one is padded by the zeros already there.
    memcpy(record + 20, console_options.name.constData(), size_t(std::min(console_options.name.size(), 16)));
    // The path is given relative to the data directory, which lies elsewhere on each host.
    snprintf(reinterpret_cast<char *>(record) + 36, sizeof show_file_name, "%s",
             qUtf8Printable(datadir_relative_path(show_file_name)));
    // Told as an age in ticks, since the peer doesn't share this tick counter: saved at 900 and
    // told at 1000 gives 100.
    put_le32(record + 196, uint32_t(engine_tick - last_save_tick));
    put_le32(record + 200, uint32_t(last_save_was_auto));
    put_le32(record + 204, show_identity);
    artnet_send_comms_packet(ip, record);
}

bool list_links(Words &)
{
    for (int link = 0; link < COMMS_LINKS; ++link) {
        const uint32_t ip = comms_links[link].peer_ip;
        if (comms_link_is_open(link))
            printf("%u.%u.%u.%u flags %04x%s\n", ip & 0xff, ip >> 8 & 0xff, ip >> 16 & 0xff, ip >> 24,
                   comms_links[link].peer_flags, comms_links[link].show_taken ? " in step" : "");
    }
    return true;
}

bool delay_links(Words &words)
{
    int milliseconds = 0;
    words >> milliseconds;
    // 0 expires at once, which ends an earlier delay; so does a missing number. Qt takes -1 as a
    // deadline that never comes.
    deaf_until.setRemainingTime(milliseconds);
    return true;
}

bool drop_links(Words &)
{
    comms_drop_all();
    return true;
}

// The next command's messages are cut off in their middle.
bool cut_links(Words &words)
{
    std::string command;
    std::getline(words, command);
    comms_current_link = COMMS_LINKS; // as while a message is handled: what is sent waits
    const bool done = console_run_quietly(command);
    // Set back even when the command was refused, or later messages would go on waiting.
    comms_current_link = -1;
    for (int link = 0; link < COMMS_LINKS; ++link) {
        CommsLink &row = comms_links[link];
        // Keeps what was sent already and the first half of the rest. With unsent_from at 100 and
        // 60 bytes waiting, the buffer is cut to 130.
        row.unsent.resize(row.unsent_from + comms_unsent_size(link) / 2);
        if (comms_link_is_open(link))
            comms_send_unsent(link);
    }
    // The drop stands first in the condition, so that the links close even if the inner command
    // was refused.
    return drop_links(words) && done;
}

bool send_raw(Words &words)
{
    const int type = next_number(words, UINT16_MAX);
    std::string hex;
    std::getline(words, hex);
    // fromHex skips characters that aren't hex digits, so the bytes may be separated by blanks.
    // The array must outlive the draft's chain of calls, which is given a pointer into it.
    const QByteArray fields = QByteArray::fromHex(hex.c_str());
    return type && CommsDraft(type)
                       .raw(COMMS_HEADER_SIZE, {fields.constData(), size_t(fields.size())})
                       .send_to_others();
}

const ConsoleCommands link_commands({
    {"links", "", "who is linked", list_links},
    {"delay", "MS", "reads no link for so long; 0 ends it", delay_links},
    {"drop", "", "closes all links; visualisers call again", drop_links},
    {"cut", "COMMAND...", "runs it, sends half of what it has to tell, and drops", cut_links},
    {"send", "TYPE HEX...", "any message, by the bytes behind its header", send_raw},
    {"resync", "", "has the followers check everything", [](Words &) { return sync_patch_changed(), true; }},
});

} // namespace

void console_open_network()
{
    initEngineBuffers([] {});
    // The second host has several addresses, and its own calls come from the first.
    net_console_ip = net_iface_table[NET_IFACE_PRIMARY].address = console_options.address;
    console_send_levels(); // which opens the sockets that its universes need
    comms_answer_announcement = send_console_info;
}

void console_network_tick()
{
    constexpr uint64_t info_ticks = 33;
    static uint32_t told_show;
    artnet_poll_input(dmx_input_buffer);
    // exchange stores the present identity and returns the one before, so a change of show is
    // announced at the next tick. Otherwise it is told every 33 ticks, about once a second at the
    // default 30 ms.
    if (std::exchange(told_show, show_identity) != show_identity || engine_tick % info_ticks == 0)
        send_console_info(0);
    // Done before comms_service, so that a silent peer looks as if it had just been heard.
    for (CommsLink &link : comms_links)
        if (console_options.patient)
            link.heard = engine_tick;
    kftp_start();
    if (deaf_until.hasExpired())
        comms_service();
    kftp_deliver_files();
    console_send_selection();
    console_send_levels();
}
