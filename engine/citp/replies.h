#pragma once
// What a media server tells its clients. `version` is that of the client, which sets the layout.

#include <QUuid>
#include <cstdint>
#include <vector>

#include "engine/citp/packet.h"

struct MsexServerInfo {
    QUuid uuid;
    QString product;
    std::vector<QByteArray> layer_sources; // DMX source texts
};
void msex_build_server_info(MsexPacket *packet, int version, const MsexServerInfo &info);

struct MsexLibraryInfo {
    uint8_t number;
    uint32_t serial;
    int element_count;
};
void msex_build_library_info(MsexPacket *packet, int version, uint8_t library_type,
                             const std::vector<MsexLibraryInfo> &libraries);

struct MsexElementInfo {
    uint8_t number;
    uint32_t serial;
    char name[17];
    uint16_t width;
    uint16_t height;
    uint32_t length; // in frames
    uint8_t frames_per_second;
};
void msex_build_element_info(MsexPacket *packet, int version, uint8_t library,
                             const std::vector<MsexElementInfo> &elements);

// A white square in place of a library's picture.
void msex_build_library_thumbnail(MsexPacket *packet, uint8_t library);

struct MsexPicture {
    uint32_t format; // the code of its data
    int width;
    int height;
    QByteArray data;
};
constexpr int MSEX_THUMBNAIL_MAX = 65436; // bytes of data
constexpr int MSEX_FRAME_MAX = 65497;

void msex_build_element_thumbnail(MsexPacket *packet, int version, uint8_t library, uint8_t element,
                                  const MsexPicture &picture);
void msex_build_stream_frame(MsexPacket *packet, int source, const MsexPicture &picture);

struct MsexVideoSource {
    int id;
    QString name;
    int output; // 255 = one that people see as a whole
    int layer;  // from 0, 255 = none
};
void msex_build_video_sources(MsexPacket *packet, const std::vector<MsexVideoSource> &sources);

// How far the conversion of a medium is, from 0 to 1. Below 0 it has failed.
void msex_build_conversion_progress(MsexPacket *packet, int library, int element, double progress);
