// What an icon id tells, and the names of icon files.

#include "engine/personality/icons/icons.h"

#include "engine/foundation/files/files.h"
#include "engine/showfile/data_dir.h"

#include <QFileInfo>

constexpr uint32_t circular_attribute_value = 0x0200006D;
constexpr int name_length = 15; // bytes

const char *icon_kind_name(uint32_t kind)
{
    switch (kind) {
    case 0x00:
        return "no icon";
    case 0x01:
        return "attributes";
    case 0x02:
        return "attribute vals";
    case 0x03:
        return "fx";
    case 0x04:
        return "lamps";
    case 0x05:
        return "pos";
    case 0x06:
        return "cols";
    case 0x07:
        return "split cols";
    case 0x08:
        return "mixed cols";
    case 0x09:
        return "curves";
    case 0x0A:
        return "gobo simple";
    case 0x0B:
        return "gobo circles";
    case 0x0C:
        return "gobo dots";
    case 0x0D:
        return "gobo lines";
    case 0x0E:
        return "gobo triangles";
    case 0x0F:
        return "gobo grids";
    case 0x10:
        return "gobo spokes";
    case 0x11:
        return "gobo stars";
    case 0x12:
        return "gobo sun fire";
    case 0x13:
        return "gobo graphics";
    case 0x14:
        return "gobo spirals";
    case 0x15:
        return "gobo text";
    case 0x16:
        return "gobo trees";
    case 0x17:
        return "gobo 3d";
    case 0x1C:
        return "gobo breakups";
    case 0x1D:
        return "gobo textured";
    case 0x1E:
        return "gobo col simple";
    case 0x1F:
        return "gobo col complex";
    case 0x20:
        return "media";
    case 0x21:
        return "heads";
    case 0x22:
        return "menu tabs";
    case 0x23:
        return "action icons";
    case 0x24:
        return "plot symbols";
    case 0x29:
        return "user icons";
    case 0x2A:
        return "user snapshots";
    case 0x2B:
        return "imported icons";
    default:
        return nullptr;
    }
}

bool icon_is_circular(uint32_t id)
{
    return (icon_kind(id) >= ICON_FIRST_GOBO && icon_kind(id) <= ICON_LAST_GOBO) ||
           id == circular_attribute_value;
}

bool icon_is_colour(uint32_t id)
{
    return icon_kind(id) >= ICON_COLOURS && icon_kind(id) <= ICON_MIXED_COLOURS;
}

static QString numbered_name(uint32_t id, const char *extension)
{
    return QString("icon%1.%2").arg(id, 8, 16, QChar('0')).arg(extension);
}

static QString in_show_folder(const QString &name)
{
    return fs_join3(datadir_show_folder(), "icons", name);
}

QString icon_file_base_name(uint32_t id)
{
    return numbered_name(id, "ac2");
}

QString icon_file_name(uint32_t id)
{
    return in_show_folder(icon_file_base_name(id));
}

QString icon_legacy_file_name(const IconCacheEntry *entry)
{
    return in_show_folder(numbered_name(entry->id, "aic"));
}

uint32_t icon_id_from_path(const QString &path)
{
    return QFileInfo(path).baseName().mid(4, 8).toUInt(nullptr, 16);
}

uint32_t icon_id_from_file_name(const QString &name)
{
    constexpr int id_and_extension = 12;
    unsigned id = 0;
    if (!name.contains("icon") || name.size() < id_and_extension ||
        sscanf(name.right(id_and_extension).toLatin1(), "%08x", &id) != 1)
        return 0;
    return id;
}

QString icon_name_from_file_name(const QString &file_name)
{
    QString name;
    for (int i = 0; i < file_name.size(); ++i) {
        const QChar c = file_name[i];
        if (c == '.' || name.toUtf8().size() == name_length)
            break;
        if (c == '_' && i < 4)
            name.clear(); // what stands before it is a number
        else if (c != '_' && c != '-')
            name += c;
    }
    return name;
}
