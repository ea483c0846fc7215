/*
 * Reads the icons delivered with the program and checks them against the list of the resources,
 * the table of built-in colours and the word list for automatic icons. The index tells which ids
 * exist, while the contents are decoded straight from the files, so the cache does not hold the
 * pictures.
 */
#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/icons/icons.h"

#include <QFile>
#include <QImage>
#include <QSet>
#include <gtest/gtest.h>

#include "tests/support/data_directory.h"
#include "tests/support/source_tree.h"

const QByteArray folder = source_path("data/user/show/icons").toUtf8();

// A file that is missing or cannot be decoded leaves the name empty, and the callers' checks on
// the name then fail.
static IconCacheEntry read(uint32_t id)
{
    IconCacheEntry icon;
    icon.id = id;
    QFile file(QString("%1/%2").arg(QString(folder), icon_file_base_name(id)));
    if (file.open(QIODevice::ReadOnly))
        icon_decode_file(&icon, file.readAll(), true);
    return icon;
}

// The list of the resources names every file, and every file holds its picture.
TEST(ShippedIcons, AllCanBeRead)
{
    const DataDirectory data;
    icons_build_index(folder);
    QFile list(source_path("resources/icons/idx"));
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    QSet<QString> gobo_names;
    int count = 0;
    while (!list.atEnd()) {
        // The list holds one id a line in decimal, although the file names use hexadecimal.
        const uint32_t id = list.readLine().trimmed().toUInt();
        const IconCacheEntry icon = read(id);
        const QString what = QString("%1 %2").arg(id, 8, 16).arg(icon.name);
        EXPECT_TRUE(icon_cache_find(id)) << qPrintable(what);
        EXPECT_EQ(icon.id, id);
        EXPECT_FALSE(icon.name.isEmpty()) << qPrintable(what);
        EXPECT_EQ(icon.circular, icon_is_circular(id)) << qPrintable(what);
        ++count;

        if (icon_kind(id) < ICON_FIRST_GOBO || icon_kind(id) > ICON_LAST_GOBO)
            continue;
        // A gobo fills the projector's picture, lets light through and keeps its corners dark.
        const QImage image = icon.image.pixmap(512, 512).toImage();
        ASSERT_EQ(image.size(), QSize(512, 512)) << qPrintable(what);
        EXPECT_EQ(image.pixelColor(0, 0).alpha(), 0) << qPrintable(what);
        // Every eighth pixel both ways makes 64 * 64 = 4096 samples. More than 4096 / 50 = 81 of
        // them, about 2 percent, must let light through.
        int open = 0;
        for (int y = 0; y < 512; y += 8)
            for (int x = 0; x < 512; x += 8)
                open += image.pixelColor(x, y).alpha() > 127;
        EXPECT_GT(open, 64 * 64 / 50) << qPrintable(what);
        EXPECT_FALSE(gobo_names.contains(icon.name)) << qPrintable(what);
        gobo_names.insert(icon.name);
    }
    // The first free number equals the count of colours, so their icons run from 0 without a gap.
    EXPECT_EQ(icon_first_free_id(icon_id_of(ICON_COLOURS, 0)), icon_id_of(ICON_COLOURS, BUILTIN_COLOURS));
    EXPECT_GT(count, 250);
    for (int i = 0; i < BUILTIN_COLOURS; ++i) {
        const QColor colour =
            read(icon_id_of(ICON_COLOURS, uint32_t(i))).image.pixmap(64, 64).toImage().pixelColor(32, 32);
        // Packs the pixel with red in the lowest byte, as the table has it. The order of the icons
        // must be that of the table.
        EXPECT_EQ(uint32_t(colour.red() | colour.green() << 8 | colour.blue() << 16), builtin_colours[i])
            << i;
    }
}

TEST(ShippedIcons, TheWordListNamesIconsThatExist)
{
    const DataDirectory data;
    icons_build_index(folder);
    QSet<QString> names;
    // Names are collected from the files of kinds 0 to 0x2f and numbers 0 to 0xff; an icon outside
    // these would count as missing.
    for (uint32_t kind = 0; kind < 0x30; ++kind)
        for (uint32_t number = 0; number < 0x100; ++number)
            if (icon_cache_find(icon_id_of(kind, number)))
                names.insert(read(icon_id_of(kind, number)).name);
    QFile list(QString("%1/autoiconmap.csv").arg(QString(folder)));
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    while (!list.atEnd()) {
        const QString line = list.readLine().trimmed();
        // What follows the first comma must be an icon's whole name, with the same case. A line
        // without a comma gives an empty name and fails too, unless an icon has none.
        EXPECT_TRUE(names.contains(line.section(',', 1))) << qPrintable(line);
    }
}
