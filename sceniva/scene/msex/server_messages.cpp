#include "sceniva/scene/msex/server_messages.h"

#include <cstring>

namespace
{

constexpr int UUID_TEXT_SIZE = 36;

template <typename Value> std::optional<Value> if_whole(const CitpMessage &message, Value value)
{
    return message.fields.cut ? std::nullopt : std::optional(std::move(value));
}

template <typename ReadEntry> auto read_list(CitpMessage *message, int count, ReadEntry read_entry)
{
    std::vector<decltype(read_entry())> list;
    for (int i = 0; i < count && !message->fields.cut; ++i) {
        auto entry = read_entry();
        if (list.size() < MSEX_LIST_MAX)
            list.push_back(std::move(entry));
    }
    return list;
}

uint16_t read_count(CitpMessage *message)
{
    return message->version == 2 ? citp_read_u16(&message->fields) : citp_read_u8(&message->fields);
}

// From MSEX 1.1 on a library has a depth and a number on each of three levels.
uint8_t read_library_number(CitpMessage *message)
{
    const bool nested = message->version > 0;
    citp_skip(&message->fields, nested ? 1 : 0);
    const uint8_t number = citp_read_u8(&message->fields);
    citp_skip(&message->fields, nested ? 2 : 0);
    return number;
}

// Libraries and elements go on alike after their number.
uint8_t read_dmx_min_and_name(CitpMessage *message, char (&name)[CITP_UCS2_TEXT_SIZE])
{
    citp_skip(&message->fields, message->version == 2 ? 4 : 0); // serial number
    const uint8_t dmx_min = citp_read_u8(&message->fields);
    citp_skip(&message->fields, 1); // the highest level
    citp_read_ucs2(&message->fields, name);
    return dmx_min;
}

std::span<const uint8_t> read_bytes(CitpCursor *fields, int count)
{
    const uint8_t *start = fields->at;
    citp_skip(fields, count);
    return {start, fields->at};
}

MsexImageData read_image_data(CitpCursor *fields)
{
    return {citp_read_u32(fields), citp_read_u16(fields), citp_read_u16(fields),
            read_bytes(fields, citp_read_u16(fields))};
}

} // namespace

std::optional<std::vector<MsexLibrary>> msex_read_libraries(CitpMessage message)
{
    citp_skip(&message.fields, 1); // the type of library
    return if_whole(message, read_list(&message, read_count(&message), [&message] {
                        char name[CITP_UCS2_TEXT_SIZE];
                        const uint8_t number = read_library_number(&message);
                        const uint8_t dmx_min = read_dmx_min_and_name(&message, name);
                        if (message.version > 0)
                            read_count(&message); // libraries within
                        return MsexLibrary{number, dmx_min, read_count(&message)};
                    }));
}

std::optional<MsexElementList> msex_read_elements(CitpMessage message)
{
    CitpCursor *fields = &message.fields;
    const auto read_element = [&] {
        char name[CITP_UCS2_TEXT_SIZE];
        const uint8_t number = citp_read_u8(fields);
        const uint8_t dmx_min = read_dmx_min_and_name(&message, name);
        citp_skip(fields, 8); // when it was made
        return MsexElement{number,
                           dmx_min,
                           name,
                           citp_read_u16(fields),
                           citp_read_u16(fields),
                           citp_read_u32(fields),
                           citp_read_u8(fields)};
    };
    const uint8_t library = read_library_number(&message);
    return if_whole(message,
                    MsexElementList{library, read_list(&message, read_count(&message), read_element)});
}

std::optional<MsexThumbnail> msex_read_thumbnail(CitpMessage message)
{
    citp_skip(&message.fields, 1); // the type of library
    return if_whole(message, MsexThumbnail{read_library_number(&message), citp_read_u8(&message.fields),
                                           read_image_data(&message.fields)});
}

std::optional<MsexFrame> msex_read_frame(CitpMessage message)
{
    citp_skip(&message.fields, message.version == 2 ? UUID_TEXT_SIZE : 0);
    return if_whole(message, MsexFrame{citp_read_u16(&message.fields), read_image_data(&message.fields)});
}

std::optional<std::vector<MsexSource>> msex_read_sources(CitpMessage message)
{
    constexpr uint8_t no_layer = 255;
    CitpCursor *fields = &message.fields;
    const auto read_source = [fields] {
        char name[CITP_UCS2_TEXT_SIZE];
        const uint16_t id = citp_read_u16(fields);
        citp_read_ucs2(fields, name);
        citp_skip(fields, 1); // physical output
        const uint8_t layer = citp_read_u8(fields);
        citp_skip(fields, 6); // flags, width and height
        return MsexSource{id, layer == no_layer || !strcasecmp(name, "Output1/Master"), layer};
    };
    return if_whole(message, read_list(&message, citp_read_u16(fields), read_source));
}

std::optional<std::vector<MsexLayerStatus>> msex_read_layer_status(CitpMessage message)
{
    CitpCursor *fields = &message.fields;
    const auto read_layer = [&] {
        char name[CITP_UCS2_TEXT_SIZE];
        const uint8_t layer = citp_read_u8(fields);
        citp_skip(fields, message.version == 2 ? 7 : 3); // physical output, library and element
        citp_read_ucs2(fields, name);
        const MsexLayerStatus status{layer, citp_read_u32(fields), citp_read_u32(fields)};
        citp_skip(fields, 5); // frame rate and flags
        return status;
    };
    return if_whole(message, read_list(&message, citp_read_u8(fields), read_layer));
}

std::optional<MsexServerDescription> msex_read_server_info(CitpMessage message)
{
    CitpCursor *fields = &message.fields;
    MsexServerDescription description;
    if (message.version == 2) {
        const auto text = read_bytes(fields, UUID_TEXT_SIZE);
        description.uuid = QUuid(QByteArray(reinterpret_cast<const char *>(text.data()), int(text.size())));
    }
    char product[CITP_UCS2_TEXT_SIZE], source[CITP_STRING_SIZE];
    citp_read_ucs2(fields, product);
    citp_skip(fields, message.version == 2 ? 3 : 2); // version of the product
    if (message.version == 2) {
        citp_skip(fields, 2 * citp_read_u8(fields)); // versions of MSEX
        citp_skip(fields, 2);                        // types of library
        citp_skip(fields, 4 * citp_read_u8(fields)); // formats of thumbnails
        citp_skip(fields, 4 * citp_read_u8(fields)); // formats of streams
    }
    if (citp_read_u8(fields))
        description.first_layer_source = citp_read_string(fields, source);
    return if_whole(message, description);
}
