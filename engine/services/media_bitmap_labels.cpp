// What the channels of the console's own bitmap heads select: grids, groups, pictures, films, clocks and
// texts.

#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/services/media_index.h"
#include "engine/services/media_servers.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/range_links.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/settings/views.h"

namespace
{

enum BitmapBank {
    BANK_BUILT_IN = 0,
    BANK_PICTURES = 1,
    BANK_RESERVED = 5,
    BANK_MOVIES = 64,
    BANK_GIFS = 68,
    BANK_MORE_MOVIES = 72,
    BANK_CLOCKS = 126,
    BANK_LIVE = 127,
    BANK_ICONS = 128,
};

constexpr const char *TIME_FORMATS[] = {"ss",
                                        "mm:ss",
                                        "hh:mm:ss",
                                        "countdown ss",
                                        "countdown mm:ss",
                                        "countd hh:mm:ss",
                                        "count ss",
                                        "count mm:ss",
                                        "count hh:mm:ss",
                                        "count",
                                        "year",
                                        "month",
                                        "month name",
                                        "day of month",
                                        "day of week",
                                        "dd/mm/yy",
                                        "mm/dd/yy",
                                        "dd/mm",
                                        "mm/dd",
                                        "date time",
                                        "5 secs",
                                        "10 secs",
                                        "20 secs",
                                        "30 secs",
                                        "40 secs",
                                        "50 secs",
                                        "1 min",
                                        "2 min",
                                        "3 min",
                                        "4 min",
                                        "5 min",
                                        "10 min",
                                        "20 min",
                                        "30 min",
                                        "40 min",
                                        "50 min",
                                        "1 hour",
                                        "2 hours",
                                        "5 hours",
                                        "10 hours"};

PersonRange bitmap_labels[MEDIA_NAMES];

int level_of_attribute(const HeadRecord *record, int attribute)
{
    const int offset = record->personality->attribute_channels[attribute];
    const HeadRecord *channel = offset == PERSON_NO_CHANNEL ? nullptr : head_sibling(record, offset);
    return channel ? head_level_now(channel) : 0;
}

int label_targets()
{
    constexpr int grids = 20, groups = 100, before_groups = 100;
    int count = 0;
    bitmap_labels[count++] = media_label(0, "");
    for (int id = 1; id <= grids; ++id) {
        const Grid *grid = grid_table[id];
        bitmap_labels[count++] =
            media_label(id, grid && *grid->name ? grid->name : QString::asprintf("Grid %i", id));
    }
    for (int id = 1; id <= groups; ++id) {
        const Group *group = group_table[id];
        bitmap_labels[count++] = media_label(
            before_groups + id, group && *group->name ? group->name : QString::asprintf("Group %i", id));
    }
    return count;
}

QString live_source_name(int image)
{
    constexpr int first_server = 6, input_channels = first_server + MEDIA_SERVERS;
    if (image < first_server)
        return image ? QString::asprintf("LF %i", image) : QString();
    if (image >= input_channels)
        return image == input_channels ? "Input Chans" : "";
    const MediaServerEntry server = media_server_copy(image - first_server);
    return *server.name ? server.name : QString::asprintf("Serv %i", image - first_server + 1);
}

QString bitmap_image_name(int bank, int image)
{
    const int folder = bank - BANK_MOVIES + 1;
    if (bank == BANK_BUILT_IN)
        return QString::asprintf("IB %i", image);
    if (bank < BANK_RESERVED)
        return bank == BANK_PICTURES && !image ? "No Pic" : QString::asprintf("Pic %i-%i", bank, image);
    if (bank < BANK_MOVIES)
        return "Reserved";
    if (bank >= BANK_GIFS && bank < BANK_MORE_MOVIES)
        return QString::asprintf("Gif %i-%i", bank - BANK_GIFS + 1, image);
    if (bank < BANK_CLOCKS)
        return bank == BANK_MOVIES && !image ? "No Movie" : QString::asprintf("Mov %i-%i", folder, image);
    if (bank == BANK_CLOCKS)
        return image < std::ssize(TIME_FORMATS) ? TIME_FORMATS[image] : QString::asprintf("Timer %i", image);
    if (bank == BANK_LIVE)
        return live_source_name(image);
    return bank == BANK_ICONS && !image ? QString::asprintf("IC %i ", image) : QString();
}

// As media_images.cpp reads them: four folders each of pictures, films and GIFs follow one another.
uint32_t bitmap_label_icon(int bank, int image)
{
    constexpr int built_in = -0xC000, of_show = -0x8000, picture_folders = BANK_RESERVED - BANK_PICTURES;
    if (bank == BANK_BUILT_IN)
        return uint32_t(built_in + image);
    if (bank >= BANK_ICONS)
        return uint32_t(bank - BANK_ICONS) << 24 | uint32_t(image);
    if (!image || (bank >= BANK_RESERVED && bank < BANK_MOVIES) || bank >= BANK_MORE_MOVIES)
        return 0;
    const int folder = bank < BANK_RESERVED ? bank - BANK_PICTURES : picture_folders + bank - BANK_MOVIES;
    return uint32_t(of_show + folder * MEDIA_NAMES + image);
}

int label_images(int bank)
{
    for (int image = 0; image < MEDIA_NAMES; ++image) {
        PersonRange &label = bitmap_labels[image];
        label = media_label(image, bitmap_image_name(bank, image), bitmap_label_icon(bank, image));
        if (bank < BANK_PICTURES || bank >= BANK_RESERVED)
            continue;
        if (const Bitmap *picture = bitmap_table[(bank - BANK_PICTURES) * MEDIA_NAMES + image])
            snprintf(label.second_name, sizeof label.second_name, "%ix%i", picture->width, picture->height);
    }
    return MEDIA_NAMES - 1;
}

int label_texts(int bank)
{
    constexpr int banks = 3;
    if (bank >= banks)
        return 0;
    for (int i = 0; i < MEDIA_NAMES; ++i) {
        const int id = bank * MEDIA_NAMES + i;
        const char *text = id <= TEXT_MAX && text_table[id] ? text_table[id] : "";
        bitmap_labels[i] = media_label(i, !id && !*text ? "No Text" : text);
    }
    return MEDIA_NAMES;
}

int label_bitmap_channel(const HeadRecord *record)
{
    constexpr int target_offset = 29;
    if (record->head_offset == target_offset)
        return label_targets();
    switch (record->attribute) {
    case ATTRIB_GOBO1:
        return label_images(level_of_attribute(record, ATTRIB_GOBO2));
    case ATTRIB_FX2:
        return label_texts(level_of_attribute(record, ATTRIB_FX1));
    case ATTRIB_GOBO3:
        return label_texts(level_of_attribute(record, ATTRIB_GOBO4));
    }
    return 0;
}

} // namespace

const PersonRange *media_value_short_label(int index, int *count)
{
    const HeadRecord *record = head_patched_record(index);
    *count = record ? label_bitmap_channel(record) : 0;
    return *count ? bitmap_labels : nullptr;
}
