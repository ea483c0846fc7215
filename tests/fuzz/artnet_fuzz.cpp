/*
 * Hands each input to the Art-Net receiver as one packet from a fixed sender; the universes and
 * the devices found stay from one input to the next.
 */
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "tests/fuzz/receiver.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    static ReceiverFuzz fuzz(UF_ARTNET_IN, UF_ARTNET_OUT);
    if (rdm_device_count > 1000) // each packet sorts them
        rdm_clear_table();
    artnet_receive_packet(data, int(size), SENDER, fuzz.buffer());
    return 0;
}
