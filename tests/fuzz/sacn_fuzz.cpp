/*
 * Hands each input to the sACN receiver as one packet from a fixed sender, on top of what earlier
 * inputs left.
 */
#include "engine/dmxnet/sacn/sacn.h"
#include "tests/fuzz/receiver.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    static ReceiverFuzz fuzz(UF_SACN_IN, UF_SACN_OUT);
    sacn_receive_packet(data, int(size), SENDER, fuzz.buffer());
    return 0;
}
