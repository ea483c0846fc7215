/*
 * Hands each input to the ShowNet decoder as one packet from a fixed sender, with universes that
 * are set up only once.
 */
#include "engine/dmxnet/shownet/shownet.h"
#include "tests/fuzz/receiver.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    static ReceiverFuzz fuzz(UF_SHOWNET_IN, UF_SHOWNET_OUT);
    shownet_decode(data, int(size), fuzz.buffer(), SENDER);
    return 0;
}
