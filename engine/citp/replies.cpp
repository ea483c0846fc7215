/*
 * Writes the messages by which a media server describes its libraries, media, pictures and
 * sources. Each builder begins the packet and puts the fields in the order of the layout, with
 * put_library and put_count hiding some of the differences between versions 0, 1 and 2. Lists go
 * through msex_put_list, so entries that don't fit are dropped and the count still agrees. The
 * caller has to finish the packet before it is sent.
 */
#include "engine/citp/replies.h"

#include <algorithm>

namespace
{
constexpr int MEDIA_LIBRARIES = 1; // the type of library; the others hold effects and the like

// Version 1.0 has a single byte here. From 1.1 on it is a path of four: its depth, then a number
// for each of three levels. Library 5 is 05 in the first and 01 05 00 00 in the others.
void put_library(MsexPacket *packet, int version, int library)
{
    if (version > 0)
        msex_put_u8(packet, 1);
    msex_put_u8(packet, library);
    if (version > 0)
        msex_put_u16(packet, 0);
}

void put_count(MsexPacket *packet, int version, int count)
{
    // Without the limit, 300 would be cut to its low byte and read as 44; the client gets 255
    // instead.
    if (version == 2)
        msex_put_u16(packet, count);
    else
        msex_put_u8(packet, std::min(count, 0xFF));
}

// Our numbers are what a console sends by DMX.
void put_dmx_range(MsexPacket *packet, int number)
{
    // Lowest and highest value are the same, so exactly one DMX value selects the entry.
    msex_put_u8(packet, number);
    msex_put_u8(packet, number);
}

void put_picture(MsexPacket *packet, const MsexPicture &picture)
{
    msex_put_u32(packet, picture.format);
    msex_put_u16(packet, picture.width);
    msex_put_u16(packet, picture.height);
    // The length has only 16 bits and isn't checked here, so the data must keep to
    // MSEX_THUMBNAIL_MAX or MSEX_FRAME_MAX.
    msex_put_u16(packet, picture.data.size());
    msex_put_bytes(packet, picture.data.constData(), picture.data.size());
}

void put_formats(MsexPacket *packet)
{
    msex_put_u8(packet, 2);
    msex_put_bytes(packet, "GEPJ8BGR", 8); // JPEG and RGB8: only here they stand backwards
}
} // namespace

void msex_build_server_info(MsexPacket *packet, int version, const MsexServerInfo &info)
{
    msex_packet_begin(packet, version, citp_code("SInf"));
    // A UUID without braces is always 36 characters. The field has this fixed length and no zero
    // at its end.
    if (version == 2)
        msex_put_bytes(packet, info.uuid.toByteArray(QUuid::WithoutBraces).constData(), 36);
    msex_put_ucs2(packet, info.product);
    msex_put_u8(packet, 38); // the version by which consoles know this server
    msex_put_u8(packet, 91);
    if (version == 2) {
        msex_put_u8(packet, 0);
        msex_put_u8(packet, 3);
        // Runs over 1.0, 1.1 and 1.2. The 3 put just before is the count of these and must change
        // with them.
        for (int supported = 0x0100; supported <= 0x0102; ++supported)
            msex_put_u16(packet, supported);
        msex_put_u16(packet, MEDIA_LIBRARIES);
        put_formats(packet); // of thumbnails
        put_formats(packet); // of streams
    }
    msex_put_list(packet, false, info.layer_sources,
                  [packet](const QByteArray &source) { msex_put_string(packet, source); });
}

void msex_build_library_info(MsexPacket *packet, int version, uint8_t library_type,
                             const std::vector<MsexLibraryInfo> &libraries)
{
    msex_packet_begin(packet, version, citp_code("ELIn"));
    msex_put_u8(packet, library_type);
    // The count of the list is 16 bits wide only for 1.2, the same rule as in put_count.
    msex_put_list(packet, version == 2, libraries, [packet, version](const MsexLibraryInfo &library) {
        put_library(packet, version, library.number);
        if (version == 2)
            msex_put_u32(packet, library.serial);
        put_dmx_range(packet, library.number);
        // An empty library stays in the list but has no name, while number 3 with media is called
        // "Media3".
        msex_put_ucs2(packet, library.element_count ? QString("Media%1").arg(library.number) : QString());
        if (version > 0)
            put_count(packet, version, 0); // libraries within
        put_count(packet, version, library.element_count);
    });
}

void msex_build_element_info(MsexPacket *packet, int version, uint8_t library,
                             const std::vector<MsexElementInfo> &elements)
{
    msex_packet_begin(packet, version, citp_code("MEIn"));
    put_library(packet, version, library);
    msex_put_list(packet, version == 2, elements, [packet, version](const MsexElementInfo &element) {
        msex_put_u8(packet, element.number);
        if (version == 2)
            msex_put_u32(packet, element.serial);
        put_dmx_range(packet, element.number);
        // Reads up to the zero, so `name` must hold one within its 17 bytes.
        msex_put_ucs2(packet, QString::fromUtf8(element.name));
        msex_put_zero_u64(packet); // when it was made
        msex_put_u16(packet, element.width);
        msex_put_u16(packet, element.height);
        msex_put_u32(packet, element.length);
        msex_put_u8(packet, element.frames_per_second);
    });
}

void msex_build_library_thumbnail(MsexPacket *packet, uint8_t library)
{
    constexpr int size = 20;
    // Always in the 1.0 layout, which is why the library is a plain byte and put_library isn't
    // needed.
    msex_packet_begin(packet, 0, citp_code("ELTh"));
    msex_put_u8(packet, MEDIA_LIBRARIES);
    msex_put_u8(packet, library);
    // Three bytes a pixel make 20 * 20 * 3 = 1200 bytes, and all at 0xFF give white.
    put_picture(packet, {citp_code("RGB8"), size, size, QByteArray(size * size * 3, '\xFF')});
}

void msex_build_element_thumbnail(MsexPacket *packet, int version, uint8_t library, uint8_t element,
                                  const MsexPicture &picture)
{
    msex_packet_begin(packet, version, citp_code("EThn"));
    msex_put_u8(packet, MEDIA_LIBRARIES);
    put_library(packet, version, library);
    msex_put_u8(packet, element);
    put_picture(packet, picture);
}

void msex_build_stream_frame(MsexPacket *packet, int source, const MsexPicture &picture)
{
    // Always in the 1.1 layout. Header and type take 26 bytes, the source 2 and the fields of the
    // picture 10, which leaves 65498 of the packet's 65536, enough for MSEX_FRAME_MAX.
    msex_packet_begin(packet, 1, citp_code("StFr"));
    msex_put_u16(packet, source);
    put_picture(packet, picture);
}

void msex_build_video_sources(MsexPacket *packet, const std::vector<MsexVideoSource> &sources)
{
    msex_packet_begin(packet, 0, citp_code("VSrc"));
    msex_put_list(packet, true, sources, [packet](const MsexVideoSource &source) {
        msex_put_u16(packet, source.id);
        msex_put_ucs2(packet, source.name);
        msex_put_u8(packet, source.output);
        msex_put_u8(packet, source.layer);
        msex_put_u16(packet, 0); // flags
        // One zero of 32 bits fills both 16-bit fields.
        msex_put_u32(packet, 0); // width and height
    });
}

// Progress travels as a fraction of the largest 32-bit number: 0.5 becomes 2147483647. A failure
// sets the byte before it to 1 and sends 0 as progress.
void msex_build_conversion_progress(MsexPacket *packet, int library, int element, double progress)
{
    constexpr uint32_t whole = 0xFFFFFFFF;
    citp_private_begin(packet, citp_code("pRGX"));
    put_library(packet, 1, library);
    msex_put_u16(packet, element);
    msex_put_u8(packet, progress < 0);
    // Values from 1 up are handled apart, because converting a double beyond the range of uint32_t
    // is undefined.
    if (progress >= 1)
        msex_put_u32(packet, whole);
    else
        msex_put_u32(packet, progress > 0 ? uint32_t(progress * whole) : 0);
}
