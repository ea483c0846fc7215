/*
 * Converts small generated films to ZMV files in the show's folder and reads the bytes back, to
 * check header, size and order of rows. The reports collect what the conversion says on its way,
 * and the last text or error tells how it ended. Failed and stopped conversions have to leave no
 * file behind.
 */
#include "media/src/convert/zmv_writer.h"

#include "tests/media/convert/converting.h"

#include <QtEndian>

using ZmvWriterTest = Converting;

TEST_F(ZmvWriterTest, WritesAFilmAsPlainFrames)
{
    // The first number is taken, so the film has to become 002.
    data.write("show/movies/movie001-001.zmv", "there");
    // The box covers the upper 18 of 36 rows, which tells top from bottom.
    const QString film = make("a \"b\".mp4", "-f lavfi -i color=red:s=64x36:r=10:d=1 -vf "
                                             "drawbox=h=18:c=blue:t=fill -c:v libx264 -pix_fmt yuv444p");
    conversion.convertToZmv({film, 32, 20, true});
    EXPECT_EQ(reports.errors, QStringList());
    EXPECT_EQ(reports.texts.last(), "ZMV conversion complete");
    EXPECT_EQ(reports.steps.last(), "100/100");

    const QByteArray movie = data.read("show/movies/movie001-002.zmv");
    const auto number = [&movie](int offset) {
        return qFromLittleEndian<int32_t>(movie.constData() + offset);
    };
    // The header is 14 bytes and the length found at offset 14; ten frames of 32 x 20 pixels with
    // 4 bytes each add 25600.
    ASSERT_EQ(movie.size(), 14 + number(14) + 10 * 32 * 20 * 4);
    EXPECT_EQ(number(38), 10);
    EXPECT_EQ(number(18), 32);
    const int start = 14 + number(14);
    EXPECT_GT(uint8_t(movie[start + 2]), 200) << "the first row is the upper one, blue";
    // The last pixel starts 4 bytes before the end: red comes first in it and blue third.
    EXPECT_GT(uint8_t(movie[movie.size() - 4]), 200) << "the last one is red";
    EXPECT_LT(uint8_t(movie[movie.size() - 2]), 60);
}

TEST_F(ZmvWriterTest, LeavesNothingOfWhatFailed)
{
    data.write("words.doc", "not media");
    conversion.convertToZmv({data.path("words.doc"), 32, 20, false});
    EXPECT_TRUE(reports.texts.last().startsWith("Error decoding movie: : FFMPEG failed"))
        << qPrintable(reports.texts.last());
    EXPECT_FALSE(data.has("show/movies/movie001-001.zmv"));
    conversion.convertToZmv({data.path("words.doc"), 2048, 100, false});
    EXPECT_EQ(reports.texts.last(), "Can not create a pixel map that big");
    conversion.convertToZmv({data.path("missing"), 32, 20, false});
    EXPECT_EQ(reports.texts.last(), "File does not exist");
}

TEST_F(ZmvWriterTest, NeitherAnEmptyNorAStoppedFilmIsCalledComplete)
{
    const QString film = make("a.mp4", "-f lavfi -i color=red:s=64x36:r=10:d=1");
    conversion.convertToZmv({film, 0, 0, true}); // no frame has this size
    EXPECT_EQ(reports.errors, QStringList("ZMV conversion made no frames, and ended with errors"));

    reports.onStep = [this](const QString &step) {
        if (step == "3/10")
            conversion.stop();
    };
    conversion.convertToZmv({film, 32, 20, true});
    EXPECT_EQ(reports.texts.last(), "ZMV conversion interrupted");
    EXPECT_FALSE(data.has("show/movies/movie001-001.zmv"));
}
