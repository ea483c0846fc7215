/*
 * Sets up which network protocol and address each universe listens on, and holds the pointers to
 * the levels that are drawn. A set-up writes the universe tables first, then opens the inputs,
 * then points drawing at the input buffer. Each poll fills that same buffer, so new levels show
 * without setting the pointer again.
 */
#include "sceniva/scene/engine/dmx_inputs.h"

#include <algorithm>

#include "engine/dmxnet/inputs.h"
#include "engine/show/settings/universes.h"
#include "engine/startup/startup.h"
#include "sceniva/scene/link/console_link.h"

namespace
{

constexpr unsigned FIRST_INPUTS = 16; // Art-Net's, until there is a show

// Borrowed pointers: the levels aren't copied, so a buffer must live as long as it is set here.
const uint8_t *render_buffer;
const uint8_t *preview_buffer;

// The first output in table order wins: a universe sent by both Art-Net and sACN is received by
// Art-Net. Without one of these outputs the result is 0, which leaves the universe off.
uint32_t input_for(uint32_t setup_flags)
{
    static constexpr struct {
        uint32_t output, input;
    } protocols[] = {{UF_ARTNET_OUT, UF_ARTNET_IN},
                     {UF_PATHPORT_OUT, UF_PATHPORT_IN},
                     {UF_SACN_OUT, UF_SACN_IN},
                     {UF_SHOWNET_OUT, UF_SHOWNET_IN}};
    for (const auto &protocol : protocols)
        if (setup_flags & protocol.output)
            return UF_ENABLED | protocol.input;
    return 0;
}

void set_universe(int universe, uint32_t flags, int address)
{
    universe_flags[universe] = flags;
    universe_subnets[universe] = 0;
    universe_nets[universe] = 0;
    if (flags)
        universe_set_in_address(universe, address);
}

void set_universes(unsigned count, bool multi_console)
{
    // Clamped while still unsigned, so that a huge count can't turn negative in the cast.
    const int universes = int(std::min(count, unsigned(MAX_UNIVERSES)));
    for (int i = 0; i < universes; ++i) {
        if (multi_console)
            set_universe(i, UF_ENABLED | UF_ARTNET_IN, i & 0xff);
        else
            set_universe(i, input_for(uni_setup_flags[i]), univ_out_address(i));
    }
}

} // namespace

void vis_init_engine_buffers()
{
    initEngineBuffers([] { set_universes(FIRST_INPUTS, true); });
    vis_set_dmx_buffer(dmx_input_buffer);
}

void vis_setup_input_universes(unsigned count, int multi_console)
{
    set_universes(count, multi_console != 0);
    for (int i = int(std::min(count, unsigned(MAX_UNIVERSES))); i < MAX_UNIVERSES; ++i)
        set_universe(i, 0, 0); // another program may need what comes there
    // The tables must be complete by now, including the universes switched off above.
    dmx_open_inputs();
    vis_set_dmx_buffer(dmx_input_buffer);
}

int vis_poll_inputs()
{
    dmx_poll_inputs(dmx_input_buffer);
    vislink_send_poll();
    // Written after the network's inputs and into the same buffer, so levels from the link replace
    // those just polled for the same channels.
    return vislink_receive(dmx_input_buffer);
}

void vis_set_dmx_buffer(const uint8_t *buffer)
{
    render_buffer = buffer;
}

const uint8_t *vis_dmx_buffer()
{
    return render_buffer;
}

void vis_set_preview_dmx_buffer(const uint8_t *buffer)
{
    preview_buffer = buffer;
}

const uint8_t *vis_preview_dmx_buffer()
{
    return preview_buffer;
}
