#pragma once
// Reads what a media server tells its clients, in the layout of each version of MSEX. Each reader gives
// nothing when the message ends before its fields do. Spans point into the message.

#include <QByteArray>
#include <QUuid>
#include <optional>
#include <vector>

#include "engine/citp/message.h"

constexpr size_t MSEX_LIST_MAX = 256; // more libraries, elements or sources are left out

struct MsexLibrary {
    uint8_t number;
    uint8_t dmx_min; // the lowest level that selects it
    uint16_t element_count;
};
std::optional<std::vector<MsexLibrary>> msex_read_libraries(CitpMessage message);

struct MsexElement {
    uint8_t number;
    uint8_t dmx_min;
    QByteArray name; // UTF-8
    uint16_t width;
    uint16_t height;
    uint32_t length;
    uint8_t frames_per_second;
};
struct MsexElementList {
    uint8_t library;
    std::vector<MsexElement> elements;
};
std::optional<MsexElementList> msex_read_elements(CitpMessage message);

struct MsexImageData {
    uint32_t format;
    uint16_t width;
    uint16_t height;
    std::span<const uint8_t> bytes;
};

struct MsexThumbnail {
    uint8_t library;
    uint8_t element;
    MsexImageData image;
};
std::optional<MsexThumbnail> msex_read_thumbnail(CitpMessage message);

struct MsexFrame {
    uint16_t source;
    MsexImageData image;
};
std::optional<MsexFrame> msex_read_frame(CitpMessage message);

struct MsexSource {
    uint16_t id;
    bool is_output; // all layers together
    uint8_t layer;
};
std::optional<std::vector<MsexSource>> msex_read_sources(CitpMessage message);

struct MsexLayerStatus {
    uint8_t layer;
    uint32_t position;
    uint32_t length;
};
std::optional<std::vector<MsexLayerStatus>> msex_read_layer_status(CitpMessage message);

struct MsexServerDescription {
    std::optional<QUuid> uuid;
    QByteArray first_layer_source; // a DMX source text; empty without layers
};
std::optional<MsexServerDescription> msex_read_server_info(CitpMessage message);
