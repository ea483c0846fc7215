/*
 * Converts the reply to an initiate request between its 38 bytes and FtcParams. Reading and
 * writing both go through params_fields, so one list of offsets serves the two directions.
 */
#include "engine/dmxnet/rdm/protocol/ftc.h"

#include <cstring>

namespace
{
// Each field's type gives its width: file_size takes bytes 9 to 12. Bytes 17 to 20 belong to no
// field and are written as 0.
template <typename Params, typename Field> void params_fields(Params &params, Field field)
{
    field(0, params.status);
    field(1, params.data);
    field(6, params.file_id);
    field(7, params.limit);
    field(9, params.file_size);
    field(13, params.flags);
    field(21, params.block_size);
    field(22, params.start_delay);
    field(26, params.block_delay);
    field(28, params.pause_bytes);
    field(32, params.pause);
    field(34, params.commit_delay);
    field(36, params.broadcast_delay);
}
} // namespace

FtcParams ftc_read_params(const uint8_t *data)
{
    FtcParams params = {};
    params_fields(params, [data]<typename Value>(size_t at, Value &value) {
        // High byte first: 0x01, 0x2C becomes 300.
        for (size_t i = 0; i < sizeof value; ++i)
            value = Value(value << 8 | data[at + i]);
    });
    return params;
}

void ftc_write_params(const FtcParams &params, uint8_t *data)
{
    memset(data, 0, FTC_PARAMS_SIZE);
    params_fields(params, [data](size_t at, auto value) {
        for (size_t i = 0; i < sizeof value; ++i)
            data[at + i] = uint8_t(value >> 8 * (sizeof value - 1 - i));
    });
}
