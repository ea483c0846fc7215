// What an upload to one device and a broadcast upload share: the file, its blocks, the chosen devices.

#include <QFile>
#include <algorithm>

#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/show/programmer/command_line.h"

namespace
{
// Gives null, or a text that says what went wrong.
const char *read_upload_file(const char *path, std::vector<uint8_t> *bytes)
{
    constexpr qint64 FILE_MAX = 1 << 30; // would take two days
    QFile file(QString::fromUtf8(path));
    if (!file.open(QIODevice::ReadOnly))
        return "Cannot open upload file";
    if (file.size() > FILE_MAX)
        return "Unable to allocate buffer for upload";
    if (file.size() < FTC_IDENTITY_SIZE)
        return "Upload file is shorter than 16 bytes";
    bytes->resize(size_t(file.size()));
    if (file.read(reinterpret_cast<char *>(bytes->data()), file.size()) != file.size())
        return "Unable to read all upload file";
    return nullptr;
}

bool is_chosen(const RdmDevice *device)
{
    return device && device->transfer_flags & RDM_TRANSFER_CHOSEN;
}
} // namespace

int rdm_ftc_start_upload(const RdmDevice *target, const char *path, uint32_t mode)
{
    if (rdm_proc_state != RDM_PROC_IDLE)
        return 0;
    for (RdmDevice &device : rdm_devices())
        device.transfer_flags &= ~RDM_TRANSFER_STARTED;
    std::vector<uint8_t> file;
    if (const char *error = read_upload_file(path, &file)) {
        cmd_report(error, 1);
        return 0;
    }
    ftc_new_session(path, mode);
    ftc.file = std::move(file);
    if (target) {
        ftc.target = *target;
    } else if (!rdm_ftc_first_chosen()) {
        rdm_proc_abort();
        return 0;
    }
    if (!target && mode == FTC_MODE_BROADCAST)
        rdm_ftc_start_broadcast();
    else
        ftc_begin_upload(!target);
    return 1;
}

int rdm_ftc_first_chosen()
{
    ftc.chosen.clear();
    for (const RdmDevice &device : rdm_devices())
        if (is_chosen(&device))
            ftc.chosen.push_back(device.uid);
    std::ranges::reverse(ftc.chosen);
    return rdm_ftc_next_chosen();
}

int rdm_ftc_next_chosen()
{
    while (!ftc.chosen.empty()) {
        const RdmDevice *device = rdm_find_device(ftc.chosen.back());
        ftc.chosen.pop_back();
        if (!is_chosen(device))
            continue;
        ftc.target = *device;
        return 1;
    }
    return 0;
}

void rdm_ftc_cancel_chosen()
{
    for (const RdmDevice &device : rdm_devices())
        if (device.transfer_flags & RDM_TRANSFER_CHOSEN)
            rdm_ftc_cancel(&device, ftc.id);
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
    ftc_request(FTC_STEP_AWAIT_INITIATE, [negate](uint8_t transaction, bool again) {
        rdm_ftc_initiate_upload(&ftc.target, transaction, ftc.id, ftc.file_id,
                                ftc.mode & FTC_MODE_END_AT_COMMIT, ftc.file, negate && !again);
    });
}

std::span<const uint8_t> ftc_block_at_done()
{
    const std::span<const uint8_t> rest = std::span(ftc.file).subspan(size_t(ftc.done));
    return rest.first(std::min<size_t>({rest.size(), ftc.params.block_size, FTC_UPLOAD_BLOCK_MAX}));
}

bool ftc_block_delivered()
{
    const int size = int(ftc_block_at_done().size());
    ftc.done += size;
    ftc.since_pause += size;
    return size_t(ftc.done) == ftc.file.size();
}

bool ftc_block_due(double delay_ms)
{
    const bool pause = ftc.params.pause_bytes && uint32_t(ftc.since_pause) >= ftc.params.pause_bytes;
    if (!ftc_waited_ms(delay_ms + (pause ? ftc.params.pause : 0)))
        return false;
    if (pause)
        ftc.since_pause = 0;
    return true;
}

void ftc_request_commit(int step)
{
    ftc_request(step, [](uint8_t transaction, bool) {
        rdm_ftc_commit(&ftc.target, transaction, ftc.id, ftc.mode & FTC_MODE_END_AT_COMMIT);
    });
}
