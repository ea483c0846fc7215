#include "sceniva/scene/msex/library_import.h"

#include <QDir>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "sceniva/scene/msex/client.h"

namespace
{

constexpr int MEDIA_LIBRARY_TYPE = 1;
constexpr int ANSWER_SECONDS = 3;

// The index of the last entry that begins at or below the level.
template <typename Entry>
std::optional<size_t> selected_by_level(const std::vector<Entry> &entries, int level)
{
    for (size_t i = entries.size(); i-- > 0;)
        if (entries[i].dmx_min <= level)
            return i;
    return {};
}

template <typename Entry> int nearest_level(const std::vector<Entry> &entries, int level)
{
    const std::optional<size_t> index = selected_by_level(entries, level);
    return index ? entries[*index].dmx_min : 0;
}

bool list_elements(int slot, const MsexLibrary &library, size_t position)
{
    if (msex_request_elements(slot, library.number) && msex_wait_for(slot, citp_code("MEIn"), ANSWER_SECONDS))
        return true;
    media_log(slot, qPrintable(QString::asprintf("MSEX : No response to MEIN %i\n", int(position))));
    return false;
}

void write_index_lines(FILE *file, int bank, const std::vector<MsexElement> &elements)
{
    int position = 0;
    for (const MsexElement &element : elements) {
        const QByteArray thumbnail = QString::asprintf("thumb%d_%d.jpg", bank, element.dmx_min).toUtf8();
        const QByteArray name = element.name.simplified(); // a line break in it would begin another entry
        fprintf(file, "%d,%d,%s,Image%d,%i,%i,%i,%i,%s\n", bank, element.dmx_min, thumbnail.constData(),
                ++position, element.width, element.height, int(element.length), element.frames_per_second,
                name.constData());
    }
}

bool load_index(int slot)
{
    MsexSlot &row = msex_slot(slot);
    if (!row.link.socket && !msex_connect_via_peers(slot, true)) {
        media_log(slot, "No connection");
        return false;
    }
    char folder[PATH_FIELD_SIZE];
    if (!media_thumb_dir(slot, folder))
        return false;
    QDir().mkpath(folder);
    host_log_debug("Loading MSEX media");
    row.libraries.clear();
    row.elements.clear();
    if (!msex_request_libraries(slot) || !msex_wait_for(slot, citp_code("ELIn"), ANSWER_SECONDS))
        return false;
    host_log_debug("Got library elements");
    if (!msex_write_index(slot))
        return false;
    host_log_debug("Got media elements and wrote index file");
    return true;
}

// Fetches the thumbnails of a library. Each call starts further on in the list, so that all come in the end
// even if the server stops answering half-way.
void fetch_thumbnails(int slot, const MsexLibrary &library, size_t bank)
{
    constexpr int unanswered_max = 3, step = 10;
    static size_t start;
    const std::vector<MsexElement> elements = msex_slot(slot).elements;
    int unanswered = 0;
    for (size_t i = 0; i < elements.size(); ++i) {
        const uint8_t element = elements[(start + i) % elements.size()].number;
        {
            const std::lock_guard lock(media_preview_lock);
            media_servers[slot].thumbnail_request = uint16_t(bank * 256 + element);
        }
        msex_request_thumbnails(slot, library.number, element);
        if (unanswered < unanswered_max && !msex_wait_for(slot, citp_code("EThn"), ANSWER_SECONDS))
            ++unanswered;
    }
    start += step;
}

// The labels are read anew when the bank differs.
void end_thumbnail_request(int slot)
{
    const std::lock_guard lock(media_preview_lock);
    media_servers[slot].current_bank = MEDIA_BANK_NONE;
}

} // namespace

bool msex_request_libraries(int slot)
{
    MsexPacket packet;
    msex_packet_begin(&packet, 0, citp_code("GELI"));
    msex_put_u8(&packet, MEDIA_LIBRARY_TYPE);
    msex_put_u8(&packet, 0); // all
    return msex_send_message(slot, &packet);
}

bool msex_request_elements(int slot, int library)
{
    MsexPacket packet;
    msex_packet_begin(&packet, 0, citp_code("GEIn"));
    msex_put_u8(&packet, MEDIA_LIBRARY_TYPE);
    msex_put_u8(&packet, library);
    msex_put_u8(&packet, 0); // all
    return msex_send_message(slot, &packet);
}

bool msex_request_thumbnails(int slot, int library, std::optional<uint8_t> element)
{
    constexpr int width = 64, height = 46;
    MsexPacket packet;
    msex_packet_begin(&packet, 0, citp_code("GETh"));
    msex_put_u32(&packet, citp_code("JPEG"));
    msex_put_u16(&packet, width);
    msex_put_u16(&packet, height);
    msex_put_u8(&packet, 0); // flags
    msex_put_u8(&packet, MEDIA_LIBRARY_TYPE);
    msex_put_u8(&packet, library);
    msex_put_u8(&packet, element.has_value());
    if (element)
        msex_put_u8(&packet, *element);
    return msex_send_message(slot, &packet);
}

bool msex_save_thumbnail(int slot, const MsexThumbnail &thumbnail)
{
    constexpr size_t no_picture_bytes = 10; // the headers of any format are longer
    const MsexSlot &row = msex_slot(slot);
    const std::span<const uint8_t> bytes = thumbnail.image.bytes;
    char folder[PATH_FIELD_SIZE];
    if (!row.link.socket || bytes.size() <= no_picture_bytes || !media_thumb_dir(slot, folder))
        return false;
    const auto library = std::ranges::find(row.libraries, thumbnail.library, &MsexLibrary::number);
    const auto element = std::ranges::find(row.elements, thumbnail.element, &MsexElement::number);
    if (library == row.libraries.end() || element == row.elements.end())
        return false;
    const bool png = thumbnail.image.format == citp_code("PNG ");
    return replace_file(QString::asprintf(png ? "%s/thumb%d_%d.png" : "%s/thumb%d_%d.jpg", folder,
                                          library->dmx_min, element->dmx_min),
                        QByteArray(reinterpret_cast<const char *>(bytes.data()), int(bytes.size())));
}

int msex_write_index(int slot)
{
    const std::lock_guard lock(media_mutex);
    const std::vector<MsexLibrary> libraries = msex_slot(slot).libraries; // a new list can come at any time
    if (std::ranges::none_of(libraries, &MsexLibrary::element_count)) {
        media_log(slot, "MSEX - no MEDIA_CATEGORIES");
        return 0;
    }
    char folder[PATH_FIELD_SIZE];
    if (!media_thumb_dir(slot, folder))
        return 0;
    ReplaceFile file(QString::asprintf("%s/index.csv", folder));
    if (!file.stream()) {
        media_log(slot, "MSEX - can't open temp file");
        return 0;
    }
    for (size_t i = 0; i < libraries.size(); ++i) {
        if (!libraries[i].element_count)
            fprintf(file.stream(), "%d,0,none,none,0,0,0,0,\n", libraries[i].dmx_min);
        else if (list_elements(slot, libraries[i], i))
            write_index_lines(file.stream(), libraries[i].dmx_min, msex_slot(slot).elements);
        else
            return 0;
    }
    return file.finish();
}

int msex_load_thumbnail_bank(int slot, int value, bool force)
{
    static size_t previous_bank;
    const std::lock_guard lock(media_mutex);
    const std::vector<MsexLibrary> libraries = msex_slot(slot).libraries;
    const size_t bank = selected_by_level(libraries, value).value_or(0);
    if (libraries.empty() || !libraries[bank].element_count || (!force && bank && bank == previous_bank))
        return 1;
    previous_bank = bank;
    if (!list_elements(slot, libraries[bank], bank))
        return 0;
    host_log_debug("MSEX : Requesting thumbnails bank %i num %i", int(bank), libraries[bank].element_count);
    fetch_thumbnails(slot, libraries[bank], bank);
    return msex_slot(slot).link.socket != 0;
}

int msex_load_media(int slot)
{
    constexpr int highest_level = 255;
    const std::lock_guard lock(media_mutex);
    if (!load_index(slot))
        return 0;
    const int wanted = media_server_copy(slot).current_bank;
    const bool all = wanted == MEDIA_BANK_ALL;
    const std::vector<MsexLibrary> libraries = msex_slot(slot).libraries;
    std::optional<size_t> fetched;
    for (int value = all ? 0 : wanted; value <= (all ? highest_level : wanted); ++value) {
        const size_t bank = selected_by_level(libraries, value).value_or(0);
        if (std::exchange(fetched, bank) != bank && !msex_load_thumbnail_bank(slot, value, true)) {
            host_log_debug("Failed to get thumbs bank %i", value);
            return 0;
        }
    }
    host_log_debug("Got all requested thumbs");
    end_thumbnail_request(slot);
    return 1;
}

int msex_send_record(int slot, int library, int element, uint32_t value, int mode, const char *text)
{
    const std::lock_guard lock(media_mutex);
    MsexPacket packet;
    msex_packet_begin(&packet, 0, citp_code("Recd"));
    msex_put_u32(&packet, value);
    msex_put_u16(&packet, mode);
    msex_put_u8(&packet, library);
    msex_put_u8(&packet, element);
    msex_put_u8(&packet, *text != 0); // whether a text follows
    if (*text)
        msex_put_string(&packet, text);
    if (!msex_send_message(slot, &packet))
        return 0;
    if (mode != 1 && mode != 3)
        return 1;
    // A thumbnail is kept only for an element of the library that was listed last.
    const bool fetched = load_index(slot) && list_elements(slot, {uint8_t(library), 0, 0}, size_t(library)) &&
                         msex_request_thumbnails(slot, library, uint8_t(element)) &&
                         msex_wait_for(slot, citp_code("EThn"), ANSWER_SECONDS);
    end_thumbnail_request(slot);
    return fetched;
}

void msex_nearest_levels(int slot, int *library, int *element)
{
    *library = nearest_level(msex_slot(slot).libraries, *library);
    *element = nearest_level(msex_slot(slot).elements, *element);
}

QString msex_thumbnail_name(int slot, int library, int element)
{
    constexpr size_t one_for_each_level = 255;
    const MsexSlot &row = msex_slot(slot);
    if (!row.libraries.empty() && row.libraries.size() != one_for_each_level && !row.elements.empty())
        msex_nearest_levels(slot, &library, &element);
    return QString::asprintf("thumb%i_%i.jpg", library, element);
}
