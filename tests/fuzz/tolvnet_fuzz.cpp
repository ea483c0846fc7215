// Plain frames, which are scrambled here, to a console that is busy with the devices that they have made.
#include "engine/comms/panel_link.h"
#include "engine/console/remote/tcnet.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_snapshots.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/universes.h"
#include "tests/support/tolvnet_scrambling.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    // A tick of 0 marks the first input, which sets up the universes; each input moves time on by
    // one.
    if (!engine_tick++) {
        engine_set_universes(2);
        uni_setup_flags[0] = UF_ARTNET_OUT;
    }
    remote_udp_decode(data, int(size));
    tcnet_note_node(data, int(size), uint32_t(size));

    // Only this receiver gets scrambled bytes, in a copy, because the input itself must not be
    // changed.
    std::vector<uint8_t> frame(data, data + size);
    device_side::scrambleForConsole(frame);
    tnet_receive_datagram(frame.data(), int(size), SENDER);
    // Every 50th tick the device at the sender's address is configured and its snapshots go both
    // ways. The third argument runs through 0 to 8: tick 50 gives 1, tick 450 gives 9 % 9 = 0.
    if (engine_tick % 50 == 0) {
        TolvNetDevice *device = tnet_device_at_address(SENDER);
        tnet_configure_ports(device, int(size), int(engine_tick / 50 % 9), 0);
        tnet_send_snapshots(device, TNET_SOURCE_PLAYBACKS);
        tnet_retrieve_snapshots(device, TNET_SOURCE_PLAYBACKS);
        tnet_age_devices();
    }
    return 0;
}
