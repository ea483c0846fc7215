#include "media/src/manager/media_file_synchroniser.h"

#include "tests/support/media_files.h"

#include <gtest/gtest.h>

namespace
{

class SynchroniserTest : public testing::Test
{
protected:
    SynchroniserTest()
    {
        data.write("show/media/index.csv", sunset + rain);
        data.write("thumbs/local/index.csv", {});
        setAge(mediaFile, 100);
        QObject::connect(&synchroniser, &MediaFileSynchroniser::missingFile, [this](const QString &path) {
            reports += path.startsWith(data.path("show")) ? "index" : "copy";
        });
        QObject::connect(&synchroniser, &MediaFileSynchroniser::outOfDate,
                         [this](const MediaLibrary::Entry &entry) { reports += entry.name; });
        QObject::connect(&synchroniser, &MediaFileSynchroniser::endOfUpdates, [this] { reports += "end"; });
    }

    QStringList check()
    {
        reports.clear();
        synchroniser.check();
        return reports;
    }

    DataDirectory data;
    const QByteArray sunset = makeMedia(data, "012_Concert", "007_sunset.mp4");
    const QByteArray rain = makeMedia(data, "012_Concert", "008_rain.mp4");
    const QString mediaFile = data.path("show/media/012_Concert/007_sunset.mp4");
    const QString thumbnail = data.path("thumbs/local/thumb_012_007.jpg");
    MediaFileSynchroniser synchroniser{data.path("show/media/index.csv"), data.path("thumbs/local/index.csv"),
                                       60000};
    QStringList reports;
};

} // namespace

TEST_F(SynchroniserTest, AsksOnceForEachThumbnail)
{
    EXPECT_EQ(check(), QStringList());
    QFile::remove(thumbnail);
    EXPECT_EQ(check(), QStringList({"Clip 7", "end"}));
    EXPECT_EQ(check(), QStringList("end"));
    makeMedia(data, "012_Concert", "007_sunset.mp4");
    EXPECT_EQ(check(), QStringList("end"));

    setAge(thumbnail, 50);
    EXPECT_EQ(check(), QStringList({"Clip 7", "index", "end"})) << "another film has another length";
    EXPECT_EQ(check(), QStringList("end"));
}

TEST_F(SynchroniserTest, NoticesAFilmThatKeptTheTimeOfItsOriginal)
{
    EXPECT_EQ(check(), QStringList());
    data.write("show/media/012_Concert/007_sunset.mp4", "half of it");
    EXPECT_EQ(check(), QStringList()) << "it is still being copied";
    data.write("show/media/012_Concert/007_sunset.mp4", "all of another film");
    setAge(mediaFile, 200);
    EXPECT_EQ(check(), QStringList());
    EXPECT_EQ(check(), QStringList({"Clip 7", "index", "end"}));
    EXPECT_EQ(check(), QStringList("end"));

    data.write("show/media/012_Concert/007_sunset.mp4", "a film that was converted");
    setAge(thumbnail, -5);
    check();
    EXPECT_EQ(check(), QStringList("end")) << "its thumbnail and its line came with it";

    data.write("show/media/index.csv", sunset);
    QFile::remove(data.path("show/media/012_Concert/008_rain.mp4"));
    check();
    data.write("show/media/012_Concert/008_snow.mp4", "x");
    setAge(data.path("show/media/012_Concert/008_snow.mp4"), 200);
    EXPECT_TRUE(check().contains("index"));
    data.write("show/media/index.csv", sunset + QByteArray(rain).replace("rain", "snow"));
    EXPECT_TRUE(check().contains("Clip 8")) << "its thumbnail shows the film that had its number before";
}

TEST_F(SynchroniserTest, AsksForAnIndexThatFitsTheFolders)
{
    data.write("show/media/012_Concert/009_new.mp4", "x");
    data.write("show/media/012_Concert/notes.txt", "x");
    EXPECT_EQ(check(), QStringList({"index", "end"}));
    EXPECT_EQ(check(), QStringList("end")) << "it may be no media at all";

    QFile::rename(mediaFile, data.path("show/media/012_Concert/007_dawn.mp4"));
    EXPECT_EQ(check(), QStringList({"index", "end"}));
    EXPECT_EQ(check(), QStringList({"index", "end"})) << "until the index is right";

    QFile::remove(data.path("show/media/index.csv"));
    EXPECT_EQ(check(), QStringList({"index", "end"}));
    EXPECT_EQ(check(), QStringList("end"));

    data.write("show/media/012_Concert/010_more.mp4", "x");
    data.write("show/media/index.csv.tmp", "");
    EXPECT_EQ(check(), QStringList()) << "a new index is on its way";
}

TEST_F(SynchroniserTest, AsksForTheCopyBesideTheThumbnails)
{
    setAge(data.path("show/media/index.csv"), 50);
    setAge(data.path("thumbs/local/index.csv"), 50);
    EXPECT_EQ(check(), QStringList());
    setAge(data.path("thumbs/local/index.csv"), 5000);
    EXPECT_EQ(check(), QStringList({"copy", "end"}));
}
