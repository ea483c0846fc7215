// Commands that an outside visualiser sends to the console. Every list and text ends with its packet at the
// latest.

#include "engine/comms/vislink/console_half.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "engine/comms/message_fields.h"
#include "engine/comms/vislink/link_socket.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

namespace
{

using WygPacket = CommsMessage; // Wyg packets are read like messages between consoles

// A flag in the address word at 10: the word names a universe, not a head.
constexpr uint16_t BY_UNIVERSE = 0x8000;

// The flag must be masked out before multiplying: 0x8002 names universe 2, which starts at 1024.
int universe_start(const WygPacket &packet)
{
    return (packet.u16(10) & ~BY_UNIVERSE) * UNIVERSE_SLOTS;
}

// Both the start and the length are limited to the packet, so a text without a closing 0 stops at
// the packet's end, and one that would start beyond it is empty.
std::string text_within(const WygPacket &packet, int at, int longest)
{
    const auto *text = reinterpret_cast<const char *>(packet.bytes) + std::min(at, packet.length);
    return {text, strnlen(text, size_t(std::clamp(packet.length - at, 0, longest)))};
}

void wyg_patch(const WygPacket &packet)
{
    constexpr int name_at = 18;
    const int channel = packet.u16(10) * UNIVERSE_SLOTS + packet.u16(16);
    if (!packet.holds(name_at) || !chan_valid(channel))
        return;
    const std::string name = text_within(packet, name_at, packet.length);
    // The mode follows the name's closing 0: a name of 5 characters puts it at 18 + 5 + 1 = 24.
    patch_wyg_head(packet.u16(12), channel, packet.u16(14), name.c_str(),
                   packet.u16(name_at + int(name.size()) + 1));
    host_show_changed();
}

// Calls `change` with the index of each listed head. The word at 12 counts one byte more than the
// entries take: 9 gives two entries, at 17 and 21. Only the first two bytes of an entry are read,
// and numbers without a head are skipped.
template <typename Change> void change_listed_heads(const WygPacket &packet, Change change)
{
    constexpr int first_number_at = 17, entry_size = 4;
    SelectionEdit edit;
    for (int i = 0;
         i < (packet.u16(12) - 1) / entry_size && packet.holds(first_number_at + entry_size * i + 2); ++i)
        if (const int head =
                head_index_of(uint32_t(wyg_14bit(packet.bytes + first_number_at + entry_size * i))))
            change(head);
}

// Records the selected heads as a new group. False when all group ids are taken.
bool record_free_group(const std::string &name)
{
    // The search starts at 1, so id 0 is never given out.
    const int id = int(std::find(group_table + 1, std::end(group_table), nullptr) - group_table);
    if (id > GROUP_MAX)
        return false;
    // The name goes in only after recording, when the group exists, and the sync comes last so
    // that it includes the name.
    if (group_record(id) && group_table[id]) {
        snprintf(group_table[id]->name, sizeof group_table[id]->name, "%s", name.c_str());
        sync_group_changed(group_table[id]);
    }
    return true;
}

void wyg_command(const WygPacket &packet)
{
    // The byte at 14 is the command. A packet too short to hold it gives 0, which ends in the
    // default case without a notice to the host.
    switch (packet.holds(15) ? packet.bytes[14] : 0) {
    case ' ':
        prog_clear(0);
        break;
    case '!':
        change_listed_heads(packet, [](int head) { prog_clear_head(head); });
        break;
    case '#':
        change_listed_heads(packet, sel_remove_head);
        break;
    case '$':
        change_listed_heads(packet, sel_add_head);
        break;
    case '"':
        sel_clear_all();
        break;
    case 'A':
        // One less than the field, which leaves room for the closing 0.
        if (!record_free_group(text_within(packet, 18, sizeof Group::name - 1)))
            return;
        break;
    default:
        return;
    }
    host_selection_changed();
}

void wyg_set_levels(const WygPacket &packet)
{
    const bool by_universe = packet.u16(10) & BY_UNIVERSE;
    // The entries count from 1, hence the - 1 below. With universe 1, a start of 1 at 14 and entry
    // number 10, the channel is 512 + 1 + 10 - 1 = 522.
    const int base = by_universe ? universe_start(packet) + packet.u16(14) : head_index_of(packet.u16(14));
    // Base 0 means an unknown head, but it is a possible base for a universe, where chan_valid
    // judges each channel.
    if (!packet.holds(16) || (!by_universe && !base))
        return;
    {
        // The edit ends with this block, before the host hears of the change.
        ProgrammerEdit edit;
        // An entry takes four bytes: the number (16), then the level in the third byte.
        for (int i = 0, at = 16; i < packet.u16(12) && packet.holds(at + 4); ++i, at += 4)
            if (const int channel = base + packet.u16(at) - 1; chan_valid(channel))
                prog_set_channel(channel, packet.bytes[at + 2], nullptr, 0);
        prog_changed();
    }
    host_selection_changed();
}

// The word at 16 chooses between adding and removing. By universe, the channels are listed from 20
// on; otherwise the word at 14 names a single head, and an unknown one ends the call without a
// notice.
void wyg_select(const WygPacket &packet)
{
    if (!packet.holds(20))
        return;
    const auto change = packet.u32(16) ? sel_add_head : sel_remove_head;
    if (packet.u16(10) & BY_UNIVERSE) {
        SelectionEdit edit;
        for (int i = 0, at = 20; i < packet.u16(12) && packet.holds(at + 2); ++i, at += 2)
            if (const int channel = universe_start(packet) + packet.u16(at); chan_valid(channel))
                change(channel);
    } else if (const int head = head_index_of(packet.u16(14))) {
        change(head);
    } else {
        return;
    }
    host_selection_changed();
}

void wyg_check(const WygPacket &packet)
{
    constexpr uint16_t apply = 0x1, remove = 0x2;
    // Removing wins when both bits are set; with neither, the transfer is reported as failed.
    if (packet.u16(10) & remove) {
        wyg_remove_patch_check_file();
    } else if (packet.u16(10) & apply) {
        wyg_patch_check();
    } else {
        host_error_message("Patch check failed xfer");
        host_log_debug("Patch check failed xfer");
    }
}

} // namespace

// The low seven bits come first: bytes 5 and 2 give 5 + 128 * 2 = 261.
int wyg_14bit(const uint8_t *bytes)
{
    return bytes[0] + 128 * bytes[1];
}

void wyg_apply_packet(const uint8_t *bytes, int length)
{
    const WygPacket packet = {bytes, length};
    // A packet under 12 bytes gets type 0, and types without a case below are ignored.
    switch (packet.holds(12) ? packet.u16(VISLINK_TYPE_AT) : 0) {
    case VISLINK_WYG_PATCH_HEAD:
        return wyg_patch(packet);
    case VISLINK_WYG_UNPATCH_UNIVERSE:
        if (packet.u16(10) < universes_in_use())
            patch_mark_universe_unpatched(packet.u16(10));
        return;
    case VISLINK_WYG_COMMAND:
        return wyg_command(packet);
    case VISLINK_WYG_SET_LEVELS:
        return wyg_set_levels(packet);
    case VISLINK_WYG_SELECT:
        return wyg_select(packet);
    case VISLINK_WYG_PATCH_CHECK:
        return wyg_check(packet);
    }
}
