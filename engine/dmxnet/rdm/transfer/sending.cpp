// What an upload to one device and a broadcast upload share: the file, its blocks, the chosen devices.

#include <QFile>
#include <algorithm>

#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/programmer/command_line.h"

namespace
{
// Null, or what went wrong.
const char *read_upload_file(const char *path)
{
    constexpr qint64 FILE_MAX = 1 << 30; // would take two days
    QFile file(QString::fromUtf8(path));
    if (!file.open(QIODevice::ReadOnly))
        return "Cannot open upload file";
    if (file.size() > FILE_MAX)
        return "Unable to allocate buffer for upload";
    ftc_file.resize(size_t(file.size()));
    if (file.read(reinterpret_cast<char *>(ftc_file.data()), qint64(ftc_file.size())) !=
        qint64(ftc_file.size()))
        return "Unable to read all upload file";
    return nullptr;
}

int chosen_index; // where the last target was

int choose_target_from(int index)
{
    for (; const RdmDevice *device = rdm_device_at(index); ++index) {
        if (device->transfer_flags & RDM_TRANSFER_CHOSEN) {
            chosen_index = index;
            ftc_target = *device;
            return 1;
        }
    }
    return 0;
}
} // namespace

int rdm_ftc_start_upload(const RdmDevice *target, const char *path, uint32_t mode)
{
    if (rdm_proc_state != RDM_PROC_IDLE)
        return 0;
    for (RdmDevice &device : rdm_devices())
        device.transfer_flags &= ~RDM_TRANSFER_STARTED;
    if (const char *error = read_upload_file(path)) {
        ftc_file = std::vector<uint8_t>();
        cmd_report(error, 1);
        return 0;
    }
    if (target) {
        ftc_target = *target;
    } else if (!rdm_ftc_first_chosen()) {
        rdm_proc_abort();
        return 0;
    }
    ftc_new_session(path, mode);
    if (!target && mode == FTC_MODE_BROADCAST)
        rdm_ftc_start_broadcast();
    else
        ftc_begin_upload(!target);
    return 1;
}

int rdm_ftc_first_chosen()
{
    return choose_target_from(0);
}

int rdm_ftc_next_chosen()
{
    // The table may have been sorted since.
    const RdmDevice *current = rdm_find_device(ftc_target.uid);
    return choose_target_from((current ? int(current - rdm_device_table) : chosen_index) + 1);
}

void rdm_ftc_cancel_chosen()
{
    for (const RdmDevice &device : rdm_devices())
        if (device.transfer_flags & RDM_TRANSFER_CHOSEN)
            rdm_ftc_cancel(&device, ftc_session);
}

void ftc_mark_device(uint64_t uid, bool started)
{
    RdmDevice *device = rdm_find_device(uid);
    if (device && started)
        device->transfer_flags |= RDM_TRANSFER_STARTED;
    else if (device)
        device->transfer_flags &= ~(RDM_TRANSFER_CHOSEN | RDM_TRANSFER_STARTED);
}

void ftc_request_upload(bool negate)
{
    ftc_request(FTC_STEP_AWAIT_INITIATE, [negate](bool again) {
        rdm_ftc_initiate_upload(&ftc_target, ftc_session, ftc_file_id, ftc_mode & FTC_MODE_END_AT_COMMIT,
                                ftc_file, negate && !again);
    });
}

std::span<const uint8_t> ftc_block_at_done()
{
    const std::span<const uint8_t> rest = std::span(ftc_file).subspan(size_t(ftc_done));
    return rest.first(std::min<size_t>({rest.size(), ftc_params.block_size, FTC_UPLOAD_BLOCK_MAX}));
}

bool ftc_block_delivered()
{
    const int size = int(ftc_block_at_done().size());
    ftc_done += size;
    ftc_since_pause += size;
    return size_t(ftc_done) == ftc_file.size();
}

bool ftc_block_due(double delay_ms)
{
    const bool pause = ftc_params.pause_bytes && uint32_t(ftc_since_pause) >= ftc_params.pause_bytes;
    if (!ftc_waited_ms(delay_ms + (pause ? ftc_params.pause : 0)))
        return false;
    if (pause)
        ftc_since_pause = 0;
    return true;
}

void ftc_request_commit(int step)
{
    ftc_request(step,
                [](bool) { rdm_ftc_commit(&ftc_target, ftc_session, ftc_mode & FTC_MODE_END_AT_COMMIT); });
}
