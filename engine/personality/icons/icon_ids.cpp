// What an icon id tells, and the names of icon files.

#include "engine/personality/icons/icons.h"

#include "engine/foundation/files/files.h"
#include "engine/show/settings/data_dir.h"

#include <QFileInfo>

constexpr uint32_t circular_attribute_value = 0x0200006D;
constexpr int name_length = 15; // bytes

// The kind is the index into the table: 0x21 gives "heads". Gaps must stay as null entries, or all
// later names would move to the wrong kind. Unused kinds and those past the end give null.
const char *icon_kind_name(uint32_t kind)
{
    constexpr const char *none = nullptr;
    static constexpr const char *names[] = {
        // from 0x00
        "no icon", "attributes", "attribute vals", "fx", "lamps", "pos", "cols", "split cols", "mixed cols",
        "curves", "gobo simple", "gobo circles", "gobo dots", "gobo lines", "gobo triangles", "gobo grids",
        // from 0x10
        "gobo spokes", "gobo stars", "gobo sun fire", "gobo graphics", "gobo spirals", "gobo text",
        "gobo trees", "gobo 3d", none, none, none, none, "gobo breakups", "gobo textured", "gobo col simple",
        "gobo col complex",
        // from 0x20
        "media", "heads", "menu tabs", "action icons", "plot symbols", none, none, none, none, "user icons",
        "user snapshots", "imported icons"};
    return kind < std::size(names) ? names[kind] : nullptr;
}

bool icon_is_circular(uint32_t id)
{
    // All gobo kinds, and a single attribute value besides.
    return (icon_kind(id) >= ICON_FIRST_GOBO && icon_kind(id) <= ICON_LAST_GOBO) ||
           id == circular_attribute_value;
}

bool icon_is_colour(uint32_t id)
{
    return icon_kind(id) >= ICON_COLOURS && icon_kind(id) <= ICON_MIXED_COLOURS;
}

static QString numbered_name(uint32_t id, const char *extension)
{
    // Eight hex digits, filled up with zeros: 0x21000001 becomes "icon21000001.ac2". The functions
    // that get an id back from a name count on this width.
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
    // Eight digits and an extension of four characters, counted from the end, so text before
    // "icon" does no harm: "my_icon21000001.ac2" gives 0x21000001. Names that don't fit give 0.
    constexpr int id_and_extension = 12;
    unsigned id = 0;
    if (!name.contains("icon") || name.size() < id_and_extension ||
        sscanf(name.right(id_and_extension).toLatin1(), "%08x", &id) != 1)
        return 0;
    return id;
}

// Drops a leading number and the separators, and ends at the first dot or when the name is full:
// "12_Red-Spot.png" gives "RedSpot".
QString icon_name_from_file_name(const QString &file_name)
{
    QString name;
    for (int i = 0; i < file_name.size(); ++i) {
        const QChar c = file_name[i];
        if (c == '.' || name.toUtf8().size() == name_length)
            break;
        // Only an underscore among the first four characters ends a number; later ones are just
        // left out.
        if (c == '_' && i < 4)
            name.clear(); // the part before this "_" is a number
        else if (c != '_' && c != '-')
            name += c;
    }
    return name;
}
