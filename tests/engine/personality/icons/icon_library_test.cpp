/*
 * Unpacks icon libraries into single icon files in a show's folder, in the packed binary form and
 * in the older text form. The fixture puts a gobo, a user icon and an older file there first, so
 * that the tests can tell what is replaced, kept or removed. A marker file beside the library
 * records that it was unpacked. The binary form is finished in the background, so its test waits
 * for that marker before it looks at the results.
 */
#include "engine/personality/icons/icon_library.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDateTime>
#include <QFile>
#include <QPixmap>
#include <QThread>
#include <gtest/gtest.h>

#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/personality/icons/icons.h"
#include "tests/support/data_directory.h"

namespace
{

const uint32_t GOBO = icon_id_of(ICON_FIRST_GOBO, 1), OLD_GOBO = icon_id_of(ICON_FIRST_GOBO, 0x10),
               OWN = icon_id_of(ICON_USER, 1);

IconCacheEntry icon(uint32_t id, const char *name)
{
    IconCacheEntry entry;
    entry.id = id;
    entry.name = name;
    QPixmap picture(16, 16);
    picture.fill(Qt::red);
    entry.image.addPixmap(picture);
    return entry;
}

using PackedFile = std::pair<QString, QByteArray>;

// Builds a library as the unpacker reads it: a format byte, the count as text, then pairs of name
// and content. The count is a separate argument so that it can disagree with the number of files.
QByteArray packed(int count, const std::vector<PackedFile> &files, char format = 3)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(icon_stream_version());
    stream << int8_t(format) << QString::number(count);
    for (const auto &[name, content] : files)
        stream << name << content;
    return bytes;
}

QString show_icon(uint32_t id)
{
    return "show/icons/" + icon_file_base_name(id);
}

} // namespace

class IconLibrary : public testing::Test
{
protected:
    IconLibrary()
    {
        data.write(show_icon(OLD_GOBO), "old");
        data.write(show_icon(OWN), "own");
        data.write("show/icons/icon0a000001.aic", "older form");
    }

    // The marker shows that the files are written. Only then is the work stopped, and
    // processEvents delivers what was queued for this thread, on which the state of the index
    // checked later may depend.
    void expand()
    {
        icons_expand_library(folder, false);
        while (!data.has("show/icons/icons2.exp2"))
            QThread::msleep(5);
        icons_expand_stop();
        QCoreApplication::processEvents();
    }

    const DataDirectory data;
    const QString folder = data.path("show/icons");
};

TEST_F(IconLibrary, BecomesIconFiles)
{
    const IconCacheEntry gobo = icon(GOBO, "Dots");
    // The count promises nine files but three follow. Two of them carry folders in their names and
    // must not be written outside the icon folder.
    data.write("show/icons/icons2.all", packed(9, {{"icon0a000001.aic", icon_encode_file(&gobo)},
                                                   {"../outside.ac2", "x"},
                                                   {"a/b.ac2", "x"}})); // and six are missing
    // The index is built while the old gobo is still there, so that its absence afterwards shows
    // that the index was renewed.
    icons_build_index(folder.toUtf8());
    expand();
    EXPECT_FALSE(data.has(show_icon(OLD_GOBO)));
    EXPECT_EQ(data.read(show_icon(OWN)), "own");
    EXPECT_FALSE(data.has("show/icons/icon0a000001.aic"));
    EXPECT_FALSE(data.has("show/outside.ac2"));
    EXPECT_TRUE(icon_cache_find(GOBO)) << "the index is new";
    EXPECT_FALSE(icon_cache_find(OLD_GOBO));
    IconCacheEntry read;
    read.id = GOBO;
    // The library named the icon with the ending .aic, yet it is read back here under its id like
    // any other icon.
    icon_load_file(&read, true);
    EXPECT_EQ(read.name, "Dots");
    EXPECT_FALSE(read.image.isNull());

    // Once is enough, until there is a newer one.
    QFile marker(data.path("show/icons/icons2.exp2"));
    ASSERT_TRUE(marker.open(QIODevice::ReadWrite));
    // The marker is first put a minute ahead of the library, so nothing is to be done. Then the
    // library gets the very same time, and being equally new is enough to unpack it again.
    const QDateTime later = QDateTime::currentDateTime().addSecs(60);
    marker.setFileTime(later, QFileDevice::FileModificationTime);
    EXPECT_FALSE(icons_expand_needed(data.path("show/icons/icons2.all"), false));
    QFile library(data.path("show/icons/icons2.all"));
    ASSERT_TRUE(library.open(QIODevice::ReadWrite));
    library.setFileTime(later, QFileDevice::FileModificationTime);
    EXPECT_TRUE(icons_expand_needed(data.path("show/icons/icons2.all"), false));
}

// An empty library and one with the unknown format 77 must fail before old gobos are deleted, and
// must leave no marker. The unpacker is called directly here, so there is nothing to wait for.
TEST_F(IconLibrary, ABadOneChangesNothing)
{
    for (const QByteArray &content : {QByteArray(), packed(1, {{"icon0a000001.ac2", "x"}}, 77)}) {
        data.write("show/icons/icons2.all", content);
        icons_unpack_library(data.path("show/icons/icons2.all"), folder, false);
        EXPECT_TRUE(data.has(show_icon(OLD_GOBO)));
        EXPECT_FALSE(data.has("show/icons/icons2.exp2"));
    }
}

TEST_F(IconLibrary, TheOlderFormIsSplit)
{
    const IconCacheEntry dots = icon(GOBO, "Dots"), lines = icon(OLD_GOBO, "Lines");
    const QByteArray part = data.path("part.aic").toUtf8();
    FILE *library = fopen(data.path("show/icons/icons.all").toUtf8(), "w");
    // Each icon becomes a heading record with its file name and title, followed by the records of
    // its own file copied token by token. The rf_ switches are global, so each round sets them
    // before it writes and before it reads.
    for (const IconCacheEntry *entry : {&dots, &lines}) {
        rf_scrambled_out = false;
        rf_printf(library, "II,\"new%08x.aic\",\"%s\",0,0;\n", entry->id, entry->name.toUtf8().constData());
        icon_write_record_file(part, entry);
        FILE *file = fopen(part, "r");
        char token[rf_field_size];
        rf_scrambled_in = rf_bytewise = false;
        rf_begin_read(file, part);
        while (rf_copy_token(file, library, token))
            rf_copy_record_rest(file, library);
        fclose(file);
        rf_write_text(library, "\n");
    }
    fclose(library);

    // The older form is unpacked before the call returns, so the files can be read at once.
    icons_expand_library(folder, false);
    char name[ICON_LEGACY_NAME_SIZE];
    icon_read_legacy_name(data.path("show/icons/new0a000010.aic").toUtf8(), name);
    EXPECT_STREQ(name, "Lines");
    // With the cache emptied, the icon found below can only come from the unpacked file.
    icon_cache_clear();
    EXPECT_EQ(icon_read_record_file(data.path("show/icons/new0a000001.aic").toUtf8()), 1);
    EXPECT_TRUE(icon_cache_find(GOBO));
    EXPECT_EQ(data.read("show/icons/icons.exp"), "II,\"All icons\",\"Dots\",0,0;");

    // The second call finds icons.exp matching the library and must not write over a file changed
    // since.
    data.write("show/icons/new0a000010.aic", "mine");
    icons_expand_library(folder, false);
    EXPECT_EQ(data.read("show/icons/new0a000010.aic"), "mine") << "it was unpacked already";
}
