/*
 * Exercises the icon cache and the files behind it, from ids and names through saving, decoding
 * and indexing to painting. The cache is one table shared by the program: building the index
 * empties it and enters the ids found as file names, and the contents are loaded into an entry
 * later, with or without pictures. Pointers into the cache are therefore used under its lock where
 * another thread may rebuild it. The tests give icons plain colours, so that one pixel tells which
 * picture was used.
 */
#include "engine/personality/icons/icons.h"

#include "engine/foundation/files/cipher.h"
#include "engine/show/cues/cues.h"

#include <QDataStream>
#include <QPainter>
#include <gtest/gtest.h>
#include <thread>

#include "tests/support/data_directory.h"

static QIcon picture(const QColor &colour, int size = 512)
{
    QPixmap pixmap(size, size);
    pixmap.fill(colour);
    return QIcon(pixmap);
}

static IconCacheEntry icon(uint32_t id, const QString &name, const QColor &colour = Qt::white)
{
    IconCacheEntry entry;
    entry.id = id;
    entry.name = name;
    entry.circular = icon_is_circular(id);
    entry.colour = icon_is_colour(id);
    entry.image = picture(colour);
    return entry;
}

// An icon without a picture gives an invalid colour, which equals none of the expected ones.
static QColor middle(const QIcon &icon, QIcon::Mode mode = QIcon::Normal)
{
    const QImage image = icon.pixmap(64, 64, mode).toImage();
    return image.isNull() ? QColor() : image.pixelColor(image.rect().center());
}

class Icons : public testing::Test
{
protected:
    DataDirectory data;
};

// An id of 0 stands for a name that is no icon file. Names made from picture files lose the
// leading number, the separators and the ending, and are cut to 15 characters.
TEST_F(Icons, IdsTellNamesAndNamesTellIds)
{
    EXPECT_EQ(icon_file_base_name(0x0a000001), "icon0a000001.ac2");
    EXPECT_EQ(icon_id_from_file_name("icon2a000001.ac2"), 0x2a000001u);
    EXPECT_EQ(icon_id_from_file_name("ikon2a000001.ac2"), 0u);
    EXPECT_EQ(icon_id_from_path("/show/icons/icon0a00000b.ac2"), 0x0a00000bu);
    EXPECT_EQ(icon_id_from_path("/show/icons/notes.txt"), 0u);
    EXPECT_EQ(icon_name_from_file_name("12_Leafy-Break_Up.png"), "LeafyBreakUp");
    EXPECT_EQ(icon_name_from_file_name("A name of twenty characters"), "A name of twent");
}

TEST_F(Icons, AFileHoldsTheWholeIcon)
{
    IconCacheEntry saved = icon(0x0a000001, "Dots", Qt::red);
    saved.second_image = picture(Qt::blue);
    ASSERT_EQ(icon_save_file(&saved, ""), 1);

    icons_build_index(nullptr);
    // The lock is held for as long as the entry's pointer is in use.
    const IconLock lock = icon_cache_lock();
    IconCacheEntry *entry = icon_cache_find(saved.id);
    ASSERT_TRUE(entry);
    // The first load takes only the fields and leaves the picture null; the second brings both
    // pictures.
    icon_load_file(entry, false);
    EXPECT_EQ(entry->name, "Dots");
    EXPECT_TRUE(entry->circular);
    EXPECT_TRUE(entry->image.isNull());
    icon_load_file(entry, true);
    EXPECT_EQ(middle(entry->image), QColor(Qt::red));
    EXPECT_EQ(middle(entry->second_image), QColor(Qt::blue));
    EXPECT_EQ(entry->image.pixmap(512, 512).width(), 512);
    // The icon is circular, and the pixel (0, 20) lies about 348 from the centre, outside the
    // radius of 256, where the disabled picture is black.
    EXPECT_EQ(entry->image.pixmap(512, 512, QIcon::Disabled).toImage().pixelColor(0, 20), QColor(Qt::black));

    // icon_get returns the same entry but drops its pictures, while the name stays.
    EXPECT_EQ(icon_get(saved.id), entry);
    EXPECT_TRUE(entry->image.isNull());
    EXPECT_EQ(entry->name, "Dots");
}

TEST_F(Icons, OldFormatsLackFields)
{
    struct Case {
        int format;
        bool enciphered, reads_colour, reads_name;
    };
    // Format 1 has neither the colour flag nor the name, 2 has only the flag, 3 and 56 have both,
    // 86 again lacks the name, and 130 is like 1 but not enciphered.
    for (const Case &c :
         {Case{1, true, false, false}, Case{2, true, true, false}, Case{3, true, true, true},
          Case{56, true, true, true}, Case{86, true, true, false}, Case{130, false, false, false}}) {
        QByteArray stream_bytes;
        QDataStream stream(&stream_bytes, QIODevice::WriteOnly);
        stream.setVersion(icon_stream_version());
        // The fields have no tags, so their order is the format: the reader must skip exactly
        // those the format lacks, or it takes the picture from the wrong place. The last flag says
        // that no second picture follows.
        stream << quint32(7) << true;
        if (c.reads_colour)
            stream << true;
        if (c.reads_name)
            stream << QString("Read");
        stream << picture(Qt::green) << false;
        // Icons that come with the programs are enciphered with the default salt, whatever this system's is.
        const QByteArray file =
            QByteArray("\x1C\x09\x61\x1E") + char(c.format) +
            (c.enciphered ? cipher_encrypt_with_nonce(stream_bytes, cipher_default_salt) : stream_bytes);

        // The name given here must survive when the file holds none.
        IconCacheEntry entry = icon(7, "Kept");
        EXPECT_EQ(icon_decode_file(&entry, file, true), 1) << c.format;
        EXPECT_EQ(entry.colour, c.reads_colour) << c.format;
        EXPECT_EQ(entry.name, c.reads_name ? "Read" : "Kept") << c.format;
        EXPECT_EQ(middle(entry.image), QColor(Qt::green)) << c.format;
    }
}

TEST_F(Icons, DamagedFilesAreRefusedWhole)
{
    const IconCacheEntry good = icon(7, "Name");
    const QByteArray file = icon_encode_file(&good);
    IconCacheEntry entry = icon(7, "Kept", Qt::red);
    // These are an empty file, one that ends before the format byte, one with a wrong first byte
    // and one with the unknown format 4.
    for (const QByteArray &bad :
         {QByteArray(), file.left(4), "x" + file.mid(1), file.left(4) + char(4) + file.mid(5)})
        EXPECT_EQ(icon_decode_file(&entry, bad, true), 0);
    // Files cut off anywhere after the format byte must fail as well, and the entry must not be
    // left half filled, which the two checks after the loop show.
    for (int length = 5; length < file.size(); length += 7)
        EXPECT_EQ(icon_decode_file(&entry, file.left(length), true), 0) << length;
    EXPECT_EQ(entry.name, "Kept");
    EXPECT_EQ(middle(entry.image), QColor(Qt::red));
}

// Record text puts names between double quotes, so quotes inside a name come back as single ones.
// Reading a record file enters the icon in the cache under the id in the file.
TEST_F(Icons, RecordFilesSurviveAndDarkPixelsTurnTransparent)
{
    const IconCacheEntry saved = icon(0x03000005, "says \"go\"", QColor(200, 100, 50));
    const QString name = "show/icons/icon03000005.aic";
    const QByteArray path = data.path(name).toUtf8();
    EXPECT_EQ(icon_legacy_file_name(&saved), path);
    ASSERT_EQ(icon_write_record_file(path, &saved), 1);
    IconCacheEntry entry;
    entry.id = saved.id;
    // There is only the .aic file for this id, so the loader has to fall back on it.
    icon_load_file(&entry, false);
    EXPECT_EQ(entry.name, "says 'go'");
    ASSERT_EQ(icon_read_record_file(path), 1);
    EXPECT_EQ(middle(icon_cache_find(saved.id)->image), QColor(200, 100, 50));

    // Four pixels in one row, with red in the lowest byte. 0x19 is 25 and gives an alpha of 250,
    // while 0x1a is 26 and stays opaque, although its top byte is 0 as well. Plain 0 is fully
    // transparent.
    data.write(name, "V,0099;\nI,00000009,\"dim\",0004,0001,0000,\n00191919,001a0000,0,ff0000ff,;\n");
    ASSERT_EQ(icon_read_record_file(path), 1);
    const QImage image = icon_cache_find(9)->image.pixmap(4, 1).toImage();
    EXPECT_EQ(image.pixelColor(0, 0).alpha(), 250);
    EXPECT_EQ(image.pixelColor(1, 0), QColor(0, 0, 26));
    EXPECT_EQ(image.pixelColor(2, 0).alpha(), 0);
    EXPECT_EQ(image.pixelColor(3, 0), QColor(Qt::red));

    // The size claims 65535 by 65535 pixels but three follow. The file must be refused without an
    // entry for id 10.
    data.write(name, "I,0000000a,\"huge\",ffff,ffff,0000,\n1,2,3;\n");
    EXPECT_EQ(icon_read_record_file(path), 0);
    EXPECT_EQ(icon_cache_find(10), nullptr);
}

TEST_F(Icons, TheIndexTakesEveryIconFileOfAFolder)
{
    // The files are empty because the index goes by names alone. It passes over a name that is not
    // hexadecimal, a kind of 0xff and the ending .aic.
    for (const char *name :
         {"icon0a000001.ac2", "icon2b000002.ac2", "iconxyz00000.ac2", "iconff000001.ac2", "icon0a000003.aic"})
        data.write(QString("library/") + name, "");
    // This puts an entry for 5 into the cache, which the new index has to throw out.
    icon_get(5);
    icons_build_index(data.path("library").toUtf8());
    EXPECT_EQ(icon_cache_find(5), nullptr);
    EXPECT_TRUE(icon_cache_find(0x0a000001));
    EXPECT_TRUE(icon_cache_find(0x2b000002));
    EXPECT_EQ(icon_cache_find(0xff000001), nullptr);
    EXPECT_EQ(icon_cache_find(0x0a000003), nullptr);
    EXPECT_EQ(icon_first_free_id(0x0a000001), 0x0a000002u);
}

TEST_F(Icons, ANameIsADuplicateOnlyWithinItsKind)
{
    // Names are compared with their case, so "dots" is no duplicate. The first icon of a name is
    // not marked, only later ones of the same kind, and those lead back to the first.
    for (uint32_t id : {0x0a000001, 0x0a000002, 0x0a000003, 0x0a000004, 0x0b000001})
        icon_cache_insert(id, icon(id, id == 0x0a000002 ? "dots" : "Dots"));
    icons_mark_duplicates();
    EXPECT_FALSE(icon_cache_find(0x0a000001)->duplicate);
    EXPECT_FALSE(icon_cache_find(0x0a000002)->duplicate);
    EXPECT_TRUE(icon_cache_find(0x0a000004)->duplicate);
    EXPECT_FALSE(icon_cache_find(0x0b000001)->duplicate);
    EXPECT_EQ(icon_duplicate_first(0x0a000004), 0x0a000001u);
    EXPECT_EQ(icon_duplicate_first(0x0b000001), 0u);

    icon_cache_insert(0x29000005, icon(0x29000005, "Mine"));
    EXPECT_EQ(icon_nth_show_icon(0), 0x29000005u);
    EXPECT_EQ(icon_nth_show_icon(1), 0u);
}

TEST_F(Icons, UserSlotsFollowTheShow)
{
    icon_user_ids_clear();
    // Slots are handed out from the lowest upwards, and 0 means that none is left.
    for (uint32_t slot = 0; slot < ICON_USER_SLOTS; ++slot)
        ASSERT_EQ(icon_alloc_user_id(), 0x2a000000 + slot);
    EXPECT_EQ(icon_alloc_user_id(), 0u);

    Scene first = {}, beyond = {};
    first.icon = 0x2a000000;
    // 0x1388 is 5000, a slot past the last, which the rebuild must ignore rather than mark.
    beyond.icon = 0x2a001388;
    cue_table[1] = &first;
    cue_table[2] = &beyond;
    icon_user_ids_rebuild();
    // The rebuild frees the slots no cue uses. Slot 0 belongs to the first cue, so 1 is next; then
    // 2 is passed over because its file exists, and 3 follows.
    EXPECT_EQ(icon_alloc_user_id(), 0x2a000001u);
    data.write("show/icons/icon2a000002.ac2", "the picture of another show's cue");
    EXPECT_EQ(icon_alloc_user_id(), 0x2a000003u);
}

TEST_F(Icons, PaintingShowsAndInverts)
{
    IconCacheEntry entry = icon(0x03000001, "fx", Qt::white);
    entry.image = picture(Qt::white, 16);
    entry.second_image = picture(Qt::green, 16);
    // Returns a pixel of the icon and one of the margin. QIcon does not enlarge a picture, so its
    // 16 pixels are centred in the 40 and cover 12 to 27, leaving (2, 20) to the background.
    const auto painted = [&](bool highlight, bool styled) {
        QImage image(40, 40, QImage::Format_ARGB32);
        image.fill(Qt::blue);
        QPainter painter(&image);
        EXPECT_EQ(icon_paint(&painter, {0, 0}, 40, 40, &entry, highlight, styled, QIcon::Normal), 1);
        return std::pair(image.pixelColor(20, 20), image.pixelColor(2, 20));
    };
    // Styled, a highlight swaps in the second picture and leaves the background alone. Unstyled,
    // it keeps the first picture and blackens the margin. A circular icon has a black margin even
    // without a highlight.
    EXPECT_EQ(painted(false, true), std::pair(QColor(Qt::white), QColor(Qt::blue)));
    EXPECT_EQ(painted(true, true), std::pair(QColor(Qt::green), QColor(Qt::blue)));
    EXPECT_EQ(painted(true, false), std::pair(QColor(Qt::white), QColor(Qt::black)));
    entry.circular = true;
    EXPECT_EQ(painted(false, true), std::pair(QColor(Qt::white), QColor(Qt::black)));
}

// The renderer asks for gobos while the engine rebuilds the index.
TEST_F(Icons, TheCacheServesSeveralThreads)
{
    const IconCacheEntry saved = icon(0x0a000001, "Dots");
    icon_save_file(&saved, "");
    std::thread renderer([] {
        for (int i = 0; i < 100; ++i) {
            // Finding and loading happen under one lock, since a reload between them could remove
            // the entry that the pointer refers to.
            const IconLock lock = icon_cache_lock();
            if (IconCacheEntry *entry = icon_cache_find(0x0a000001))
                icon_load_file(entry, true);
        }
    });
    for (int i = 0; i < 100; ++i)
        icons_reload();
    renderer.join();
    EXPECT_TRUE(icon_cache_find(0x0a000001));
}
