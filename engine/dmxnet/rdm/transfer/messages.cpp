#include "engine/dmxnet/rdm/transfer/messages.h"

#include <algorithm>

#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"

namespace
{
constexpr uint8_t FTC_VERSION = 1;

void put_crc(uint8_t *at, std::span<const uint8_t> bytes, bool negate = false)
{
    const int crc = rdm_crc16(bytes.data(), bytes.size());
    put_be16(at, negate ? -crc : crc);
}
} // namespace

int rdm_ftc_get_filelist(const RdmDevice *device, uint8_t transaction)
{
    return rdm_send(device, transaction, RDM_GET, PID_FTC_GET_FILELIST, nullptr, 0);
}

int rdm_ftc_get_initiate(const RdmDevice *device, uint8_t transaction, int file_id)
{
    const uint8_t data[6] = {0, uint8_t(file_id), FTC_VERSION};
    return rdm_send(device, transaction, RDM_GET, PID_FTC_INITIATE, data, sizeof data);
}

int rdm_ftc_cancel(const RdmDevice *device, int session)
{
    const auto data = uint8_t(session);
    return rdm_send(device, rdm_new_transaction(), RDM_SET, PID_FTC_CANCEL, &data, 1);
}

int rdm_ftc_commit(const RdmDevice *device, uint8_t transaction, int session, int direction)
{
    uint8_t data[3] = {uint8_t(session)};
    put_be16(data + 1, direction);
    return rdm_send(device, transaction, RDM_SET, PID_FTC_COMMIT, data, sizeof data);
}

int rdm_ftc_transfer_download(const RdmDevice *device, uint8_t transaction, int session,
                              FtcDownloadCommand command)
{
    const uint8_t data[6] = {uint8_t(session), command};
    return rdm_send(device, transaction, RDM_GET, PID_FTC_TRANSFER_DOWNLOAD, data, sizeof data);
}

int rdm_ftc_initiate_upload(const RdmDevice *device, uint8_t transaction, int session, int file_id,
                            int direction, std::span<const uint8_t> file, bool negate)
{
    const bool download = direction & FTC_DIRECTION_DOWNLOAD;
    if (!download && file.size() < FTC_IDENTITY_SIZE)
        return 0;
    uint8_t data[FTC_INITIATE_SIZE] = {uint8_t(session), uint8_t(file_id), FTC_VERSION};
    put_be16(data + FTC_INITIATE_AT_DIRECTION, direction);
    std::copy_n(file.begin(), std::min<size_t>(file.size(), FTC_IDENTITY_SIZE),
                data + FTC_INITIATE_AT_IDENTITY);
    if (download)
        file = {};
    put_be32(data + FTC_INITIATE_AT_SIZE, uint32_t(file.size()));
    put_crc(data + FTC_INITIATE_AT_FILE_CRC, file, negate);
    constexpr size_t CHECKED = FTC_INITIATE_SIZE - FTC_CRC_SIZE;
    put_crc(data + CHECKED, {data, CHECKED});
    return rdm_send(device, transaction, RDM_SET, PID_FTC_INITIATE, data, sizeof data);
}

int rdm_ftc_transfer_upload(const RdmDevice *device, uint8_t transaction, int session, uint32_t offset,
                            std::span<const uint8_t> block, bool broadcast, bool negate)
{
    if (!device || block.size() > FTC_UPLOAD_BLOCK_MAX)
        return 0;
    uint8_t data[RDM_DATA_MAX] = {uint8_t(session)};
    put_be32(data + FTC_UPLOAD_AT_OFFSET, offset);
    std::ranges::copy(block, data + FTC_UPLOAD_AT_BLOCK);
    const size_t checked = FTC_UPLOAD_AT_BLOCK + block.size();
    put_crc(data + checked, {data, checked}, negate);
    return rdm_send(device, transaction, RDM_SET, PID_FTC_TRANSFER_UPLOAD, data, int(checked) + FTC_CRC_SIZE,
                    broadcast ? rdm_maker_broadcast(rdm_maker(device->uid)) : 0);
}
