#include "media/src/capture/feeds/controller.h"
#include "media/src/capture/feeds/saved_feeds.h"
#include "media/src/capture/output/dmx_output_engine.h"
#include "tests/media/capture/capture_test.h"
#include "tests/support/data_directory.h"

#include <QCoreApplication>

using namespace ScreenCapture;
using Feeds = CaptureTest;

TEST_F(Feeds, TheAreaStaysOnItsScreenAndTheOutputInProportion)
{
    Feed feed;
    EXPECT_EQ(feed.captureArea(), QRect(QPoint(200, 200), screen - QSize(400, 400)));
    EXPECT_EQ(feed.outputHeight(), 64);
    const QRect area(screen.width() - 200, 0, 200, 100);
    feed.setCaptureArea(area);
    for (const QRect &wrong : {area.translated(1, 0), area.translated(0, -1), QRect(50, 50, -5, 10)})
        feed.setCaptureArea(wrong);
    feed.setAreaX(area.x() + 1);
    feed.setAreaW(201);
    feed.setAreaH(0);
    EXPECT_EQ(feed.captureArea(), area);
    feed.setOutputWidth(100);
    EXPECT_EQ(feed.outputHeight(), 50);
    feed.setCaptureArea(area.adjusted(-200, 0, 0, 0));
    EXPECT_EQ(QSize(feed.outputWidth(), feed.outputHeight()), QSize(200, 50));
}

TEST_F(Feeds, AnAreaOffTheScreenIsAnErrorAndCanComeBack)
{
    Feed feed;
    feed.setCaptureAreaUnchecked(5000, 5000, 6000, 100);
    feed.publishFrame();
    EXPECT_TRUE(feed.errors().testFlag(Feed::OffScreen));
    feed.setAreaX(0);
    feed.setAreaY(0);
    feed.setAreaW(100);
    feed.publishFrame();
    EXPECT_FALSE(feed.errors());
}

TEST_F(Feeds, TheRateIsTheMeanOfThirtyFrames)
{
    FrameRateMeter meter;
    EXPECT_EQ(meter.add(201), 5u);
    for (int i = 0; i < 29; ++i)
        EXPECT_LT(meter.add(40), 25u);
    EXPECT_EQ(meter.add(40), 25u);
}

TEST_F(Feeds, AFrameThatDoesNotFitTheStreamMarksItsFeed)
{
    Controller &controller = Controller::instance();
    controller.resizeFeeds(2);
    controller.feed(2).setName("Third");
    controller.removeFeed(1);
    ASSERT_EQ(controller.videoSources().size(), 2u);
    EXPECT_EQ(controller.videoSources()[1].id, 1);
    EXPECT_EQ(controller.videoSources()[1].name, "Third");

    QImage image(160, 140, QImage::Format_RGB32);
    image.fill(0xff010203);
    EXPECT_FALSE(controller.streamFrame(1, image, citp_code("RGB8")));
    EXPECT_TRUE(controller.feed(1).errors().testFlag(Feed::ImageTooBig));
    EXPECT_EQ(QImage::fromData(controller.streamFrame(1, image, citp_code("JPEG"))->data).size(),
              image.size());
    EXPECT_FALSE(controller.feed(1).errors().testFlag(Feed::ImageTooBig));
    EXPECT_TRUE(controller.feed(1).isActive());
    EXPECT_EQ(controller.streamFrame(7, image.copy(0, 0, 1, 2), citp_code("PNG "))->data.toHex(),
              "010203010203");
}

TEST_F(Feeds, AreWrittenWhenTheyHaveChanged)
{
    const DataDirectory data;
    const QString file = data.path("grstatus.dat");
    Controller::instance().addFeed(std::make_unique<Feed>());
    const auto look = [&](const char *name) {
        {
            FeedKeeper keeper(file);
            QFile::remove(file);
            Controller::instance().feed(0).setName(name);
            keeper.look();
            keeper.look();
        }
        return data.read("grstatus.dat");
    };
    const QByteArray first = look("Stage left");
    EXPECT_TRUE(first.contains(",Stage left,"));
    data.write("grstatus.dat", first);
    EXPECT_EQ(look("Stage left"), "") << "it was the same";
    data.write("grstatus.dat", first);
    EXPECT_TRUE(look("Stage right").contains(",Stage right,"));
}

TEST_F(Feeds, ComeBackFromTheStatusFileWithWildValuesClamped)
{
    const DataDirectory data;
    const SavedFeeds feeds;
    const QByteArray good = "ef,00,0,10,20,300,100,1,143,47,19,\"Left, top\",1;\n";
    const QByteArray goodOutput = "ed,00,1,29,1,7,\"DRGB\",8,2,17,5,0,\"/a b.shw\",3;\n";
    data.write("in.dat", "V,0099,\"Vendrel 1\";\n" + good +
                             "ef,01,77,-5,2147483647,2147483647,-1,0,99999,-3,ff,Wild,0;\n" + goodOutput +
                             "ed,01,1,500,9,-4,\"rgb\",99999,-1,9999,9999,0,\"\",1;\n");
    ASSERT_TRUE(status_read_capture_file("in.dat"));
    ASSERT_TRUE(status_write_capture_file("out.dat"));
    const QByteArray saved = data.read("out.dat");
    for (const QByteArray &line :
         {good, goodOutput, QByteArray("ef,01,8,0,16384,16384,1,0,2000,1,3c,Wild,0;"),
          QByteArray("ed,01,1,100,2,1,\"RGB\",1000,0,512,50,0,\"\",1;")})
        EXPECT_TRUE(saved.contains(line)) << line.constData() << " in\n" << saved.constData();
}
