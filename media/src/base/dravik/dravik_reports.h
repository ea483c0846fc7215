// The HID reports of the Dravik interface, as bytes. The first byte of each is its id.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

enum DravikReportId : uint8_t {
    DRAVIK_VERSION = 3, // sent on request
    DRAVIK_STATUS = 7,  // sent on request
    DRAVIK_MODE = 6,
    DRAVIK_MESSAGE_HEADER = 10, // the data reports behind it are an RDM request, not levels
    DRAVIK_DATA = 12,
    // Reports that the interface sends by itself, laid out like DRAVIK_DATA. No real device has confirmed
    // these two.
    DRAVIK_LEVELS_IN = 13,
    DRAVIK_MESSAGE_IN = 14, // a chunk that isn't full ends the message
};

constexpr int DRAVIK_VERSION_SIZE = 13;
constexpr int DRAVIK_STATUS_SIZE = 17;
constexpr size_t DRAVIK_CHUNK_SIZE = 57;

// A part of a frame or message, which both travel in chunks.
struct DravikChunk {
    size_t offset;
    std::span<const uint8_t> bytes;
};
using DravikDataReport = std::array<uint8_t, 61>;

size_t dravikChunkCount(size_t length); // counts a last chunk that is never full, so it may be empty
DravikDataReport dravikDataReport(std::span<const uint8_t> whole, size_t chunk);
std::optional<DravikChunk> dravikReadChunk(std::span<const uint8_t> report); // nothing for a broken report

std::array<uint8_t, 17> dravikMessageHeader(size_t length, uint8_t kind);
// `endsWithColours`: the last three channels of the universe are cyan, magenta and yellow of one head.
std::array<uint8_t, 9> dravikModeReport(int mode, bool endsWithColours);

struct DravikVersion {
    int number;
    int revision;
    int generation;
    int secondNumber;
    int secondRevision;

    bool carriesMessages() const { return generation >= 8 && generation <= 127; }
};
DravikVersion dravikReadVersion(std::span<const uint8_t, DRAVIK_VERSION_SIZE> report);

struct DravikStatus {
    int state;
    std::array<int, 3> readings; // an older interface gives -1 for each reading

    bool readyForMessages() const { return state == 1; }
};
DravikStatus dravikReadStatus(std::span<const uint8_t, DRAVIK_STATUS_SIZE> report, int generation);
