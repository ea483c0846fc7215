/*
 * Hands each input to the Pathport parser as one packet from a fixed sender, 7 ticks after the one
 * before.
 */
#include "engine/dmxnet/pathport/pathport.h"
#include "tests/fuzz/receiver.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    static ReceiverFuzz fuzz(UF_PATHPORT_IN, UF_PATHPORT_OUT);
    pathport_parse(data, int(size), fuzz.buffer(), SENDER);
    return 0;
}
