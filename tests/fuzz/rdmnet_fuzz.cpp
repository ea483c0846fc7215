/*
 * Hands each input to the RDMnet message handler and then, whole again, to the LLRP datagram
 * receiver.
 */
#include "engine/dmxnet/rdm/net/llrp.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr uint32_t SENDER = 0x02004D0A; // 10.77.0.2
    rdmnet_handle_message({data, size});
    llrp_receive_datagram({data, size}, SENDER);
    return 0;
}
