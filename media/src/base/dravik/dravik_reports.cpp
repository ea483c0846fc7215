#include "media/src/base/dravik/dravik_reports.h"

#include "engine/foundation/wire/wire.h"

#include <algorithm>

// Offsets in a data report, behind the chunk's bytes.
static constexpr size_t CHUNK_LENGTH_AT = 58;
static constexpr size_t CHUNK_OFFSET_AT = 59; // high byte first

size_t dravikChunkCount(size_t length)
{
    return length / DRAVIK_CHUNK_SIZE + 1;
}

DravikDataReport dravikDataReport(std::span<const uint8_t> whole, size_t chunk)
{
    const size_t offset = chunk * DRAVIK_CHUNK_SIZE;
    const size_t length = std::min(DRAVIK_CHUNK_SIZE, whole.size() - offset);
    DravikDataReport report = {DRAVIK_DATA};
    std::copy_n(whole.data() + offset, length, &report[1]);
    report[CHUNK_LENGTH_AT] = uint8_t(length);
    put_be16(&report[CHUNK_OFFSET_AT], int(offset));
    return report;
}

std::optional<DravikChunk> dravikReadChunk(std::span<const uint8_t> report)
{
    if (report.size() < sizeof(DravikDataReport) || report[CHUNK_LENGTH_AT] > DRAVIK_CHUNK_SIZE)
        return {};
    return DravikChunk{size_t(get_be16(&report[CHUNK_OFFSET_AT])),
                       report.subspan(1, report[CHUNK_LENGTH_AT])};
}

std::array<uint8_t, 17> dravikMessageHeader(size_t length, uint8_t kind)
{
    constexpr size_t checksumSize = 2;
    return {DRAVIK_MESSAGE_HEADER, 1, uint8_t(length - checksumSize), kind};
}

std::array<uint8_t, 9> dravikModeReport(int mode, bool endsWithColours)
{
    return {DRAVIK_MODE, uint8_t(endsWithColours ? 2 : 0), 0, uint8_t(mode)};
}

DravikVersion dravikReadVersion(std::span<const uint8_t, DRAVIK_VERSION_SIZE> report)
{
    return {get_be16(&report[1]), report[3], report[4], get_be16(&report[7]), report[9]};
}

DravikStatus dravikReadStatus(std::span<const uint8_t, DRAVIK_STATUS_SIZE> report, int generation)
{
    constexpr int firstWithReadings = 10;
    if (generation < firstWithReadings)
        return {report[1], {-1, -1, -1}};
    return {report[1], {get_le16(&report[2]), get_le16(&report[4]), get_le16(&report[6])}};
}
