/*
 * Writes index files beside small media files and checks how a library reads, looks up, changes,
 * merges and writes them. A line holds library and element number, thumbnail, name, width, height,
 * length, frame rate, file name and an optional serial; element number 0 stands for the library
 * itself, whose line has just a serial. The fixture puts two films in library 12, and read()
 * replaces the index and loads it. Serials have to rise with a change, also across a merge and a
 * reload.
 */
#include "media/src/library/media_library.h"

#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

#include <QDir>
#include <gtest/gtest.h>

namespace
{

class MediaLibraryTest : public testing::Test
{
protected:
    MediaLibrary read(const QByteArray &lines, int verbose = 0)
    {
        data.write("show/media/index.csv", lines);
        return MediaLibrary(index, verbose);
    }

    // Has to come first, as the members below create files in it while they are initialised.
    DataDirectory data;
    const QString index = data.path("show/media/index.csv");
    const QByteArray sunset = makeMedia(data, "012_Concert", "007_sunset.mp4");
    const QByteArray rain = makeMedia(data, "012_Concert", "008_rain.mp4");
};

} // namespace

TEST_F(MediaLibraryTest, FindsMediaByNumbers)
{
    // A line for a library may lack its serial, and of the two lines for library 3 the later one
    // counts.
    const MediaLibrary library =
        read("# the show\n3,0,none,none\n3,0,none,none,9\n12,0,none,none,7\n" + sunset + rain);
    EXPECT_TRUE(library.isValid());
    EXPECT_EQ(library.filePath(12, 7), data.path("show/media/012_Concert/007_sunset.mp4"));
    EXPECT_EQ(library.filePath(12, 9), "");
    EXPECT_EQ(library.filePath(12, 65536 + 7), "") << "another element has the same key";
    EXPECT_EQ(library.entry(12, 7)->thumbWidth, 50);
    EXPECT_EQ(library.entry(12, 7)->thumbHeight, 40);
    // An element that isn't there still gives an entry, with serial 1, so nothing has to be
    // checked for null here.
    EXPECT_EQ(library.entry(200, 1)->serial, 1u);
    EXPECT_EQ(library.librarySerial(3), 9u);
    EXPECT_EQ(library.librarySerial(12), 9u) << "7, and one for each element";
    EXPECT_EQ(library.elementCount(12), 2u);
    EXPECT_EQ(library.libraryPath(12), data.path("show/media/012_Concert"));
    EXPECT_EQ(library.libraryName(256) + library.libraryPath(300) + library.libraryPath(11), "");
    EXPECT_EQ(library.elementCount(300), 0u);
    EXPECT_EQ(library.userLibraryCount(), 1u);
}

TEST_F(MediaLibraryTest, FindsAFilmWhoseDiskStoresItsUmlautsInAnotherWay)
{
    const QString whole = QString::fromUtf8("009_K\u00fcr.mp4"),
                  parts = QString::fromUtf8("009_Ku\u0308r.mp4");
    // The index names the file in one form while the disk has it in the other: one code point for
    // the letter, or a u and a combining mark.
    for (const auto &[named, stored] : {std::pair(whole, parts), std::pair(parts, whole)}) {
        const QByteArray line =
            makeMedia(data, "012_Concert", stored).replace(stored.toUtf8(), named.toUtf8());
        ASSERT_TRUE(line.contains("," + named.toUtf8()));
        const MediaLibrary library = read(QByteArray(line).replace("Clip 9", "Finale"));
        EXPECT_EQ(library.filePath(12, 9), data.path("show/media/012_Concert/" + stored));
        EXPECT_EQ(library.entry(12, 9)->name, "Finale");
        // Otherwise both forms would lie in the folder in the second round.
        QFile::remove(library.filePath(12, 9));
    }
}

TEST_F(MediaLibraryTest, RefusesWhatIsWrongAndKeepsTheRest)
{
    // These files exist, so a line that names one of them is refused for its own fault and not for
    // a missing file. The secret one lies outside of the media folder.
    makeMedia(data, "012_Concert", "009_x.mp4");
    data.write("show/media/012_Concert/3_short.mp4", "media");
    data.write("show/secret/009_x.mp4", "media");
    data.write("thumbs/local/thumb_1_2.jpg", "");
    // A rate of -2 turns up as 4294967296: as an unsigned 32-bit number it is 4294967294, and a
    // float rounds that up.
    const struct {
        const char *line;
        const char *complaint;
    } cases[] = {
        {"12,7,thumb_012_007.jpg,Again,1,1,1,25,007_sunset.mp4,1", "Duplicate media index 12/7"},
        {"0,9,thumb_000_009.jpg,x,1,1,1,25,009_x.mp4", "Invalid index 0/9"},
        {"12,9,thumb_012_007.jpg,x,1,1,1,25,009_x.mp4", "Number(s) in thumb filename"},
        {"12,9,thumb_1_2.jpg,x,1,1,1,25,009_x.mp4", "Thumb filename doesn't include"},
        {"12,9,thumb_012_009.jpg,,1,1,1,25,009_x.mp4", "name field empty"},
        {"12,9,thumb_012_009.jpg,x,1,0,1,25,009_x.mp4", "invalid size 1 x 0"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,101,009_x.mp4", "invalid frame rate 101"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,-2,009_x.mp4", "invalid frame rate 4294967296"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,nan,009_x.mp4", "invalid frame rate"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,25,009_gone.mp4", "media file missing"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,25,../../secret/009_x.mp4", "media file missing"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,25,", "media file missing"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,25,3_short.mp4", "Filename doesn't start with media number"},
        {"12,9,thumb_012_009.jpg,x,1,1,1,25,007_sunset.mp4", "Number in filename doesn't match index: '007'"},
    };
    for (const auto &c : cases) {
        const LogCapture log;
        // The bad line stands between two good ones, so reading has to go on behind it.
        const MediaLibrary library = read(sunset + c.line + '\n' + rain, 1);
        EXPECT_FALSE(library.isValid()) << c.line;
        EXPECT_EQ(library.elementIds().size(), 2) << c.line;
        EXPECT_EQ(library.entry(12, 7)->name, "Clip 7");
        EXPECT_TRUE(log.lines().join('\n').contains(c.complaint))
            << c.line << log.lines().join('\n').toStdString();
    }
    const LogCapture log;
    // A library number beyond the range spoils nothing, but an index without a single element is
    // not valid.
    EXPECT_TRUE(read("300,0,none,none,5\n" + sunset).isValid());
    EXPECT_TRUE(log.lines().contains("Line found: 300,0,none,none,5"));
    EXPECT_FALSE(read("3,0,none,none,9\n").isValid());
    EXPECT_FALSE(MediaLibrary(data.path("none.csv")).isValid());
}

TEST_F(MediaLibraryTest, UnusualNamesLiveThroughTheFile)
{
    const char *names[] = {"001_it's \"loud\".mp4", "002_a b..c.mp4", "003_夜の雨.mp4", "004_-i.mp4"};
    QByteArray lines;
    for (const char *name : names)
        lines += makeMedia(data, "020_日本", QString::fromUtf8(name));
    MediaLibrary library = read(lines);
    // Element 4 exists already and is replaced. A comma or line break would split the line, so
    // each becomes an underscore, and the length 0 comes back as 1.
    EXPECT_TRUE(library.add(20, 4, "thumb_020_004.jpg", "One, two\nthree", 1, 1, 0, 25, "004_-i.mp4"));
    ASSERT_TRUE(library.write(index));
    const MediaLibrary again(index);
    EXPECT_TRUE(again.isValid());
    for (uint32_t i = 0; i < 4; ++i)
        EXPECT_EQ(again.filePath(20, i + 1), data.path(QString::fromUtf8("show/media/020_日本/")) + names[i]);
    EXPECT_EQ(again.entry(20, 4)->name, "One_ two_three");
    EXPECT_EQ(again.entry(20, 4)->length, 1);
}

TEST_F(MediaLibraryTest, WritesAllLibrariesInOneForm)
{
    // Puts 23.976 in the place of the rate 25; it is written as 23, without its fraction.
    const QByteArray line = sunset.left(sunset.lastIndexOf("25,007")) + "23.976,007_sunset.mp4\n";
    const MediaLibrary library = read(line);
    ASSERT_TRUE(library.write(index));
    const QList<QByteArray> lines = data.read("show/media/index.csv").split('\n');
    // One line for each library from 0 to 255, one for the element and an empty one after it, then
    // the empty rest behind the last line break.
    ASSERT_EQ(lines.size(), 256 + 2 + 1);
    EXPECT_EQ(lines[0], "0,0,none,none,1");
    EXPECT_EQ(lines[12], "12,0,none,none,2");
    EXPECT_EQ(lines[13], "12,7,thumb_012_007.jpg,Clip 7,320,240,250,23,007_sunset.mp4,1");
    EXPECT_EQ(lines[14], "");
    EXPECT_EQ(lines[15], "13,0,none,none,1");
    EXPECT_FALSE(library.write("/proc/none/index.csv"));
}

TEST_F(MediaLibraryTest, SerialsRiseWithEachChange)
{
    MediaLibrary library = read(sunset + rain);
    library.increaseSerial(12, 7);
    EXPECT_EQ(library.entry(12, 7)->serial, 2u);
    // Starts at 1, plus 2 for the elements, plus 1 for the change.
    EXPECT_EQ(library.librarySerial(12), 4u);

    const MediaLibrary::EntryPointer before = library.entry(12, 7);
    data.write("show/media/index.csv.part", sunset + makeMedia(data, "013", "001_new.mp4"));
    library.merge(MediaLibrary(data.path("show/media/index.csv.part")));
    EXPECT_EQ(library.entry(12, 7)->serial, 3u);
    EXPECT_EQ(library.elementCount(12), 2u);
    EXPECT_EQ(library.elementCount(13), 1u) << "its folder is newer than the library";
    EXPECT_EQ(before->serial, 2u) << "who holds an entry keeps it";

    // An index made anew starts at 1, and consoles would take old thumbnails for new.
    QFile::remove(data.path("show/media/012_Concert/008_rain.mp4"));
    data.write("show/media/index.csv", QByteArray(sunset).replace("250", "100"));
    EXPECT_TRUE(library.reload());
    EXPECT_EQ(library.entry(12, 7)->serial, 4u);
    // From 4, the merge and the reload have raised it by 2.
    EXPECT_EQ(library.librarySerial(12), 6u);
    EXPECT_EQ(library.filePath(12, 8), "");
}

TEST_F(MediaLibraryTest, TellsWhichLinesAnIndexMayHold)
{
    EXPECT_TRUE(MediaLibrary::isReadableLine(sunset, "012_Concert"));
    EXPECT_FALSE(MediaLibrary::isReadableLine(sunset, "012_Other"));
    // The comma would end the file name at 009_a and leave b.mp4 where the serial belongs.
    const QString comma = makeMedia(data, "012_Concert", "009_a,b.mp4");
    EXPECT_FALSE(MediaLibrary::isReadableLine(comma, "012_Concert"));
    const QString blank = makeMedia(data, "013 Two words", "001_a.mp4");
    EXPECT_FALSE(MediaLibrary::isReadableLine(blank, "013 Two words"));
}
