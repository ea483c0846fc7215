#pragma once
// What clients of a media server ask for. Each reader gives false when the message ends before its fields do.

#include <cstdint>
#include <vector>

#include "engine/citp/message.h"

// The highest MSEX version that a client-information message lists.
bool msex_read_client_version(CitpMessage message, int *version);

struct MsexLibraryRequest {
    uint8_t library_type;
    std::vector<uint8_t> libraries; // none = all
};
bool msex_read_library_request(CitpMessage message, MsexLibraryRequest *request);
bool msex_read_library_thumbnail_request(CitpMessage message, MsexLibraryRequest *request);

struct MsexElementRequest {
    uint32_t format; // of thumbnails
    uint8_t library;
    std::vector<uint8_t> elements; // none = all
};
bool msex_read_element_request(CitpMessage message, MsexElementRequest *request);
bool msex_read_thumbnail_request(CitpMessage message, MsexElementRequest *request);

struct MsexStreamRequest {
    uint16_t source;
    uint32_t format;
    uint16_t width;
    uint16_t height;
    uint8_t frames_per_second;
    uint8_t seconds; // 0 = one frame
};
bool msex_read_stream_request(CitpMessage message, MsexStreamRequest *request);

struct MsexRecordRequest {
    uint16_t command;
    uint8_t library;
    uint8_t element;
    bool has_text;
    char text[CITP_STRING_SIZE];
};
bool msex_read_record_request(CitpMessage message, MsexRecordRequest *request);
