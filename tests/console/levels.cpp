// The console's DMX: the programmer's values over each head's defaults, by the protocols of the show's
// universes.

#include "engine/comms/vislink/console_half.h"
#include "engine/show/settings/options.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"
#include "tests/support/cue_levels.h"

namespace
{

// Only universes with heads are sent. Art-Net is always open: consoles find one another by it.
void take_universe_setup()
{
    for (int u = 0; u < MAX_UNIVERSES; ++u) {
        // Universe 0 counts as used even without heads, so that it keeps its setup and can carry
        // the Art-Net output that is added after the loop.
        const bool used = !u || universe_in_use[u];
        const bool answers_rdm = (uni_setup_subnets[u] & US_MODE) == US_MODE_RDM_RESPONDER;
        // These are the bits to take away, so 0 keeps the inputs of a universe in RDM responder
        // mode, and every other universe loses them.
        const uint32_t unused = answers_rdm ? 0 : UF_ALL_INPUTS;
        // The flags are made anew from the setup at each call. A bit in uni_setup_flags therefore
        // takes effect with the next send, and a universe that lost its last head falls to 0.
        universe_flags[u] = used ? (uni_setup_flags[u] & ~unused) | UF_ENABLED : 0;
        vislink_universe_marks[u] = used && net_session_mode;
        universe_nets[u] = uni_setup_nets[u];
        universe_subnets[u] = uni_setup_subnets[u];
    }
    // This must follow the loop, which would overwrite it.
    universe_flags[0] |= UF_ARTNET_OUT;
}

bool set_level(Words &words)
{
    const int channel = next_address(words);
    int level = -1;
    // A missing level leaves the -1, which the range check then refuses.
    words >> level;
    if (!head_patched_record(channel) || level < 0 || level > UINT8_MAX)
        return refuse("No such channel or level");
    prog_set_channel(channel, level, nullptr, 0);
    prog_changed();
    return true;
}

bool include_cue(Words &words)
{
    std::string name;
    // The name is the whole rest of the line, so it may hold blanks.
    std::getline(words >> std::ws, name);
    const int cue = find_cue(QString::fromStdString(name));
    if (!cue)
        return refuse("No such cue");
    // Cleared only after the cue is found: a wrong name leaves the programmer as it was.
    prog_clear();
    prog_include_scene(cue_table[cue]);
    return true;
}

bool print_levels(Words &words)
{
    // The limit keeps first + count - 1 below channel_count. A bad address gives a count of 0,
    // which prints nothing and counts as refused.
    const int first = next_address(words), count = first ? next_number(words, channel_count - first, 1) : 0;
    for (int i = 0; i < count; ++i)
        printf("%u%c", channel_output[first + i] >> 8 & 0xff, i + 1 < count ? ' ' : '\n');
    return count;
}

bool feed_by_link(Words &words)
{
    // Without NET_ID the session keeps the number that it had.
    words >> net_session_id;
    net_session_mode = second_output_on = 1;
    second_output_mode = SECOND_OUTPUT_FOR_VISUALISERS;
    return true;
}

bool send_to_wyg(Words &words)
{
    const int universe = next_number(words, MAX_UNIVERSES);
    // The command counts universes from 1, the table from 0: "wyg 3" sets entry 2. The bit goes
    // into the setup because take_universe_setup overwrites universe_flags.
    if (universe)
        uni_setup_flags[universe - 1] |= UF_WYG_OUT;
    return universe;
}

const ConsoleCommands level_commands({
    {"session", "[NET_ID]", "also gives its levels to visualisers over their own link", feed_by_link},
    {"wyg", "UNIVERSE", "sends it to an outside visualiser, and obeys that one", send_to_wyg},
    {"level", "ADDRESS 0-255", "into the programmer", set_level},
    {"levels", "ADDRESS [COUNT]", "what the output holds", print_levels},
    {"look", "CUE", "a cue's values into the programmer, by its name or number", include_cue},
    {"locate", "", "the selected heads", [](Words &) { return prog_locate() != 0; }},
    {"clear", "", "the programmer", [](Words &) { return prog_clear(), true; }},
});

} // namespace

// Gathers one byte for each address, then hands the same buffer to one protocol after the other.
// The universe flags are refreshed before the first send, so a change of the setup or the patch
// counts in the same round.
void console_send_levels()
{
    static std::vector<uint8_t> levels;
    // Starting from zeros lets an address fall to 0 once its head is unpatched.
    levels.assign(size_t(channel_count), 0);
    // Indexes count from 1 and the buffer from 0, so head address 513 fills levels[512]. The
    // output keeps the DMX value in its second byte: 0x80ff is sent as 128.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        levels[record->index - 1] = uint8_t(channel_output[record->index] >> 8);
    take_universe_setup();
    std::ranges::copy(levels, dmx_second_buffer);
    wyg_poll();
    wyg_send_universes(levels.data());
    vislink_send_console_universes(levels.data());
    artnet_open_socket();
    artnet_send_all(levels.data(), dmx_input_buffer, 0);
    // A socket is opened only when some universe wants its protocol. If that fails, this round
    // goes without it and the next round tries again.
    if (universes_use(UF_SACN_OUT) && (sacn_socket || sacn_open_socket()))
        sacn_send_all(levels.data(), dmx_input_buffer, 0);
    if (universes_use(UF_PATHPORT_OUT) && pathport_open_socket())
        pathport_send_all(levels.data(), dmx_input_buffer);
    if (universes_use(UF_SHOWNET_OUT) && shownet_open_socket())
        shownet_send_all(levels.data(), dmx_input_buffer);
}
