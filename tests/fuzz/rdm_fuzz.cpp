// An RDM packet goes to the controller in the middle of any procedure, to a responder, and to a port's
// search.

#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/personality.h"

// Makes one responder, and a handler for port 1 that only returns 1, so that nothing leaves the
// process by it. The personality is static because the device keeps a pointer to it for all later
// inputs.
static void set_up_devices()
{
    static Personality type = {};
    rdmresp_devices.emplace_back().uid = 0x100000001;
    rdmresp_devices[0].head_personality = &type;
    rdm_register_port_handler(
        1, [](int, const uint8_t *, int, int) { return 1; }, 0, 0);
}

// One of the steps that await a reply.
static void enter_procedure(const uint8_t *data, size_t size)
{
    // The steps are plain numbers and have to follow the numbering inside the procedures; a
    // procedure with several waits has a row for each.
    const struct {
        RdmProcedure procedure;
        int step;
    } waits[] = {{RDM_PROC_IDLE, 0},
                 {RDM_PROC_GET_INFO, 8},
                 {RDM_PROC_SPLITTER_ORDER, 8},
                 {RDM_PROC_RELAY_ORDER, 7},
                 {RDM_PROC_UPLOAD, 10},
                 {RDM_PROC_UPLOAD, 9},
                 {RDM_PROC_UPLOAD, 6},
                 {RDM_PROC_UPLOAD, 3},
                 {RDM_PROC_DOWNLOAD, 10},
                 {RDM_PROC_DOWNLOAD, 4},
                 {RDM_PROC_BROADCAST_UPLOAD, 12},
                 {RDM_PROC_BROADCAST_UPLOAD, 10}};
    // The tick takes part, so the same packet meets other procedures as time passes. A last byte
    // of 5 at tick 20 gives 25 % 12 = 1, which is RDM_PROC_GET_INFO at step 8. The packet must not
    // be empty.
    const auto &wait = waits[(data[size - 1] + engine_tick) % std::size(waits)];
    rdm_proc_start(wait.procedure, wait.step);
    // The packet's own source and transaction number become the awaited ones, so that it can pass
    // as the reply.
    ftc.target.uid = rdm_uid_from_bytes(data + RDM_AT_SOURCE);
    ftc.file.assign(500, 0);
    ftc.done = 0;
    ftc.transaction = data[RDM_AT_TRANSACTION];
    rdm_await_reply(ftc.target.uid, 3);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    // A tick of 0 marks the first input; each input moves time on by one.
    if (!engine_tick++)
        set_up_devices();
    if (rdm_device_count > 20)
        rdm_clear_table();
    // A shorter packet has no whole header to take the source and the transaction from.
    if (size >= RDM_HEADER_SIZE)
        enter_procedure(data, size);
    rdm_receive(RDM_ROUTE_DIRECT, 0, 0, data, int(size));
    rdm_proc_abort(); // before a download is saved
    rdmresp_queue_request(data, int(size), 0);
    rdm_tick();
    // Started anew for each input, so that the packet meets a search that has just begun.
    rdm_direct_discovery_start();
    rdm_direct_discovery(1, 0, data, int(size));

    char text[RDM_VALUE_TEXT_SIZE];
    rdm_detail_device = size < RDM_HEADER_SIZE ? 0 : rdm_uid_from_bytes(data + RDM_AT_SOURCE);
    rdm_device_status_text(text, sizeof text, rdm_find_device(rdm_detail_device));
    rdm_param_value_text(text, rdm_param_values[0].raw, 0);
    return 0;
}
