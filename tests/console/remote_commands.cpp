// Remote panels, remote control, the custom link and DJ players. The console notes what they make it do.

#include <QString>

#include "engine/comms/panel_link.h"
#include "engine/comms/zrep.h"
#include "engine/console/remote/custom_link.h"
#include "engine/console/remote/tcnet.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/options.h"
#include "tests/console/commands.h"

namespace
{

// True only after every port was opened; until then poll_remote_inputs does nothing.
bool remote_inputs_on;
// Grows with each effect, and "heard" doesn't empty it, so each listing starts from the beginning.
QString remote_effects;

int note_effect(const QString &line)
{
    // The line break is added here, so callers pass bare text. The 0 serves as the result of the
    // host functions that end in this call.
    remote_effects += line + '\n';
    return 0;
}

void poll_remote_inputs()
{
    if (!remote_inputs_on)
        return;
    remote_udp_poll();
    custom_comms_poll();
    tcnet_poll();
    uint8_t data[1000];
    // At most one remote control message is taken per tick. Its length is passed on with it, so
    // the text needs no ending zero.
    if (const int length = zrep_receive(data, sizeof data, nullptr))
        note_effect(
            QString("remote control \"%1\"").arg(QLatin1String(reinterpret_cast<char *>(data), length)));
}

bool start_remote_inputs(Words &words)
{
    constexpr uint16_t custom_udp = 2, decode_tcnet = 6;
    std::string peer;
    words >> peer;
    option_custom_tcp_type = custom_udp;
    option_custom_tcp_ip = net_resolve(peer.c_str());
    option_custom_tcp_port = uint16_t(next_number(words, UINT16_MAX));
    option_timecode_decode = decode_tcnet;
    remote_panels_enabled = 1;
    // From here on the host's functions write down what they are asked to do. They are set before
    // the ports open, so that the first input is already noted.
    host_set_key_led = [](int key, int on) { return note_effect(QString("key %1 LED %2").arg(key).arg(on)); };
    host_name_changed = [](int index, const char *text) {
        return note_effect(QString("name %1 \"%2\"").arg(index).arg(text));
    };
    host_udp_text_input = [](int channel, const char *text, int, void *) {
        return note_effect(QString("text \"%1\" on channel %2").arg(text).arg(channel));
    };
    // The chain stops at the first port that can't be opened, and those after it aren't tried.
    remote_inputs_on = remote_udp_open() && zrep_open_socket(0) && custom_comms_open() && tcnet_ensure_open();
    return remote_inputs_on || refuse("A port is taken");
}

bool print_remote_effects(Words &)
{
    fputs(qUtf8Printable(remote_effects), stdout);
    // An entry without an IP address is an empty place in the table.
    for (const TcNetNode &node : tcnet_nodes)
        if (node.ip)
            printf("player %s %s\n", node.names[0], node.names[1]);
    return true;
}

const ConsoleCommands remote_commands({
    {"remote-inputs", "IP PORT", "listens to all remote inputs, with a custom UDP link to there",
     start_remote_inputs},
    {"heard", "", "what they have brought", print_remote_effects},
});
const ConsoleTick remote_tick(poll_remote_inputs);

} // namespace
