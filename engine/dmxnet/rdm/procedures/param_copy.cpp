// Gives the parameter values of one device to all others of its model.

#include <algorithm>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/show/programmer/command_line.h"

int rdm_copy_count;

namespace
{
enum CopyStep { COPY_SEND = 1, COPY_FIND = 2 };

uint16_t rdm_copy_desc; // index of the parameter
uint16_t rdm_copy_filter;

bool is_copied(int index)
{
    const RdmParamDesc &desc = rdm_param_descs[index];
    return desc.pid && (rdm_copy_filter == RDM_ALL_PIDS || desc.pid == rdm_copy_filter) && desc.data_type &&
           rdm_param_values[index].sent_size && desc.command_class != RDM_GET_ONLY;
}

void find_next_parameter()
{
    for (; rdm_copy_desc < rdm_param_desc_count; ++rdm_copy_desc) {
        if (is_copied(rdm_copy_desc)) {
            rdm_proc_step = COPY_SEND;
            return;
        }
    }
    rdm_refresh_window();
    cmd_messagef2(0, "Copied %i", rdm_copy_count);
    rdm_proc_step = 0;
}

void send_copied_value(const RdmDevice *device)
{
    const RdmParamValue &value = rdm_param_values[rdm_copy_desc];
    rdm_copy_count +=
        rdm_set_pid_bytes(device, rdm_param_descs[rdm_copy_desc].pid, value.sent, value.sent_size);
}

void copy_to_next_device()
{
    const RdmDevice *source = rdm_find_device(rdm_param_device);
    while (const RdmDevice *device = source ? rdm_proc_device() : nullptr) {
        rdm_proc_next_device();
        if (device != source && rdm_maker(device->uid) == rdm_maker(source->uid) &&
            device->model_id == source->model_id)
            return send_copied_value(device);
    }
    ++rdm_copy_desc;
    rdm_proc_rewind();
    rdm_proc_go_to(COPY_FIND);
}
} // namespace

int rdm_start_param_copy(uint64_t source, int pid)
{
    if (rdm_proc_state != RDM_PROC_IDLE || source != rdm_param_device)
        return 0;
    rdm_proc_start(RDM_PROC_COPY_PARAMS, COPY_FIND);
    rdm_copy_count = rdm_copy_desc = 0;
    rdm_copy_filter = uint16_t(pid);
    return 1;
}

void rdm_param_copy_step()
{
    if (rdm_proc_step == COPY_FIND)
        find_next_parameter();
    else if (!rdm_queued_msg_pending && rdm_queue_space())
        copy_to_next_device();
}
