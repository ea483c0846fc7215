#include "engine/services/media_index.h"

#include <QFile>
#include <QStringList>
#include <algorithm>
#include <cstring>
#include <optional>
#include <vector>

#include "engine/foundation/files/files.h"
#include "engine/foundation/text/text.h"
#include "engine/services/media_servers.h"

MediaIndex media_index;

namespace
{

constexpr int LISTED_MAX = 255;
constexpr int FIRST_SLOT_CODE = -65536;

struct IndexLine {
    int bank, image;
    QString file, name;
    QStringList details; // four numbers, then a text that may have commas
};

// "bank image file name", also with commas; or "bank,image,file,name," with the details.
std::optional<IndexLine> parse_index_line(QString text)
{
    const bool is_short = text.count(',') < 4;
    const QStringList fields = is_short ? text.replace(',', ' ').simplified().split(' ') : text.split(',');
    bool has_bank, has_image;
    const uint bank = fields.value(0).toUInt(&has_bank), image = fields.value(1).toUInt(&has_image);
    if (!has_bank || !has_image || bank >= MEDIA_NAMES || image >= MEDIA_NAMES || fields.value(2).isEmpty())
        return {};
    return IndexLine{int(bank), int(image), fields[2], fields.value(3),
                     is_short ? QStringList() : fields.mid(4)};
}

std::vector<IndexLine> read_index_lines(QFile &file)
{
    constexpr int line_max = 2000;
    std::vector<IndexLine> lines;
    while (!file.atEnd() && lines.size() < size_t(MEDIA_NAMES) * MEDIA_NAMES) {
        const QByteArray text = file.readLine(line_max + 1);
        if (text.isEmpty())
            break;
        if (const auto line = parse_index_line(QString::fromUtf8(text).trimmed()))
            lines.push_back(*line);
    }
    return lines;
}

// A bank stands for all numbers up to the next one. -1 when all are higher.
int nearest_bank(const std::vector<IndexLine> &lines, int wanted)
{
    int nearest = -1;
    for (const IndexLine &line : lines)
        if (line.bank <= wanted)
            nearest = std::max(nearest, line.bank);
    return nearest;
}

PersonRange &add_index_entry(PersonRange *table, int *count, int number, const IndexLine &line,
                             const char *folder)
{
    if (*count && number > table[*count - 1].low)
        table[*count - 1].high = uint8_t(number - 1);
    PersonRange &entry = table[(*count)++];
    const int slot = int(&entry - media_index.names);
    entry = media_label(number, line.name, uint32_t(FIRST_SLOT_CODE + slot));
    const QString file = fs_safe_name(line.file);
    const QByteArray path = QString::asprintf("%s/%s", folder, qUtf8Printable(file)).toUtf8();
    if (file != "none" && !file.isEmpty() && path.size() < PATH_FIELD_SIZE)
        strcpy(media_index.paths[slot], path.constData());
    return entry;
}

void add_index_image(const IndexLine &line, const char *folder)
{
    MediaImageInfo &info = media_index.image_info[media_index.image_count];
    for (int i = 0; i < 4; ++i)
        info.numbers[i] = line.details.value(i).toInt();
    qstr_to_cbuf(line.details.mid(4).join(','), info.text, sizeof info.text);
    PersonRange &entry =
        add_index_entry(media_index.images(), &media_index.image_count, line.image, line, folder);
    if (line.file.endsWith(".txt"))
        entry.icon = 0;
}

void list_index(const std::vector<IndexLine> &lines, int bank, const char *folder)
{
    media_index.bank_count = media_index.image_count = 0;
    int previous = -1;
    for (const IndexLine &line : lines) {
        if (std::exchange(previous, line.bank) != line.bank && media_index.bank_count < LISTED_MAX)
            add_index_entry(media_index.banks(), &media_index.bank_count, line.bank, line, folder);
        if (line.bank == bank && media_index.image_count < LISTED_MAX)
            add_index_image(line, folder);
    }
}

void number_images()
{
    for (int i = 0; i < MEDIA_NAMES; ++i)
        media_index.images()[i] = media_label(i, QString::asprintf("Img %i", i));
    memset(media_index.paths + MEDIA_NAMES, 0, sizeof media_index.paths / 2);
    memset(media_index.image_info, 0, sizeof media_index.image_info);
    media_index.image_count = LISTED_MAX;
}

void name_empty_bank(bool local)
{
    constexpr uint16_t no_image_flags = 0xFF00;
    PersonRange &first = media_index.images()[0];
    if (!media_index.image_count) {
        first.flags = no_image_flags;
        if (local)
            strcpy(first.name, "none");
        media_index.image_count = 1;
    }
    if (media_index.image_count == 1 && !strcasecmp(first.name, "none"))
        number_images(); // the banks keep their names
}

// The user records into these two banks of a local server.
void offer_new_image(int bank)
{
    const int count = media_index.image_count;
    const int number = media_index.images()[count - 1].low + 1;
    if ((bank == 4 || (bank == 5 && count < LISTED_MAX)) && number < MEDIA_NAMES)
        media_index.images()[media_index.image_count++] = media_label(number, "Add");
}

} // namespace

PersonRange media_label(int value, const QString &name, uint32_t icon)
{
    PersonRange range = {};
    range.low = range.high = uint8_t(value);
    range.flags = MEDIA_RANGE_FLAGS;
    range.icon = icon;
    qstr_to_cbuf(name, range.name, sizeof range.name);
    return range;
}

void media_bank_image_name()
{
    for (int i = 0; i < MEDIA_NAMES; ++i)
        media_index.banks()[i] = media_label(i, QString::asprintf("Bank %i", i));
    memset(media_index.paths, 0, sizeof media_index.paths);
    media_index.bank_count = LISTED_MAX;
    number_images();
}

int media_read_index_csv(int server, int bank)
{
    media_bank_image_name();
    char folder[PATH_FIELD_SIZE];
    if (!media_thumb_dir(server, folder))
        return 0;
    QFile file(QString::asprintf("%s/index.csv", folder));
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    const std::vector<IndexLine> lines = read_index_lines(file);
    if (lines.empty())
        return 1;
    const bool local = media_server_copy(server).is_local();
    list_index(lines, nearest_bank(lines, bank), folder);
    name_empty_bank(local);
    if (local)
        offer_new_image(bank);
    return 1;
}

const char *media_thumb_slot(int code)
{
    const int64_t slot = int64_t(code) - FIRST_SLOT_CODE;
    return slot >= 0 && slot < 2 * MEDIA_NAMES ? media_index.paths[slot] : "";
}
