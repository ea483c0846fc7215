/*
 * Drives a Thumbnail with update() calls and counts the pictures it sends. The fixture plays the
 * layer itself: it says whether it is enabled and draws plain red. postpone() moves the moment
 * when the next picture is due, so late and early frames need no long waits. The last test is
 * about BufferedThumbnail, which keeps one picture at a fixed size.
 */
#include "media/src/render/output/thumbnail.h"

#include "media/src/manager/buffered_thumbnail.h"
#include "tests/support/gl_context.h"

#include <QTemporaryDir>
#include <QThread>
#include <QThreadPool>
#include <gtest/gtest.h>

namespace
{

constexpr int HOUR_MS = 3600 * 1000;

class ThumbnailTest : public testing::Test, public Enableable, public Renderable
{
protected:
    ThumbnailTest()
    {
        QObject::connect(thumbnail.get(), &Thumbnail::thumb, [this](const QImage &image, LayerIndex layer) {
            EXPECT_EQ(layer, 3);
            pictures += image;
        });
        thumbnail->pixmap().createFramebuffer();
        thumbnail->setFrameRate(1000);
    }

    // Returns how many pictures came. The sleep of 2 ms is longer than the 1 ms between pictures
    // at 1000 a second, so one is due each time.
    int update(int times = 1)
    {
        const int before = pictures.size();
        for (int i = 0; i < times; ++i) {
            QThread::msleep(2);
            thumbnail->update(frameTimer, 1);
        }
        return pictures.size() - before;
    }

    bool isEnabled() const override { return active; }
    void setEnabled(bool on) override { active = on; }
    void render(const QMatrix4x4 &, SequenceNumber) override
    {
        ++drawn;
        gl->glClearColor(1, 0, 0, 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
    }

    GlContext gl;
    bool active = true;
    int drawn = 0;
    QList<QImage> pictures;
    QElapsedTimer frameTimer;
    // The last member, so it is destroyed first, while the OpenGL context and the list of pictures
    // still exist.
    std::unique_ptr<Thumbnail> thumbnail =
        std::make_unique<Thumbnail>(LayerContext(3, "layer"), 20, 10, *this, *this);
};

} // namespace

TEST_F(ThumbnailTest, SendsPicturesWhileTheLayerPlaysAndOneBlackAfterwards)
{
    thumbnail->postpone(HOUR_MS);
    EXPECT_EQ(update(), 0) << "the first one isn't due yet";
    // Takes back the hour and 200 ms more, which makes the thumbnail late.
    thumbnail->postpone(-HOUR_MS - 200);
    EXPECT_EQ(update(3), 3);
    EXPECT_EQ(pictures.last().size(), QSize(20, 10));
    EXPECT_EQ(pictures.last().pixelColor(5, 5), QColor(Qt::red));

    // A rate of 0 stops the pictures of a playing layer, but not the single black one when it
    // ends.
    thumbnail->setFrameRate(0);
    EXPECT_EQ(update(3), 0);
    active = false;
    EXPECT_EQ(update(3), 1);
    EXPECT_EQ(pictures.last().pixelColor(5, 5), QColor(Qt::black));

    // Its last act is to send a null image.
    thumbnail.reset();
    EXPECT_TRUE(pictures.last().isNull());
    EXPECT_EQ(gl.messages, QStringList());
}

TEST_F(ThumbnailTest, MakesUpForLateFramesButNotForATimeWithoutALayer)
{
    thumbnail->setFrameRate(1);
    // At one picture a second it is 7200 behind, and each update sends one without waiting.
    thumbnail->postpone(-2 * HOUR_MS);
    EXPECT_EQ(update(5), 5);
    active = false;
    update();
    active = true;
    // Had it kept its two hours of delay, it would still be one hour late and send five pictures.
    // The update without a layer made it forget them.
    thumbnail->postpone(HOUR_MS); // less than it was behind
    EXPECT_EQ(update(5), 0);
}

TEST_F(ThumbnailTest, ChangesSizeAndSavesThePicture)
{
    const QTemporaryDir folder;
    thumbnail->postpone(-200);
    thumbnail->setSize(30, 40);
    thumbnail->setSaveFile(folder.filePath("thumb.tmp.jpg"));
    EXPECT_EQ(update(), 1);
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_EQ(QImage(folder.filePath("thumb.tmp.jpg")).size(), QSize(30, 40));
    QFile::remove(folder.filePath("thumb.tmp.jpg"));

    drawn = 0;
    // A width of 0 leaves no framebuffer to draw into.
    thumbnail->setSize(0, 40);
    update(2);
    EXPECT_EQ(drawn, 0) << "it would draw into the window";
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_FALSE(QFile::exists(folder.filePath("thumb.tmp.jpg"))) << "one picture was asked for";
}

TEST(BufferedThumbnail, HandsOutOneSize)
{
    BufferedThumbnail buffer(4, 2, 5);
    const auto pixel = [&buffer](int i) { return reinterpret_cast<const QRgb *>(buffer.pixels())[i]; };
    // The last of 4 x 2 pixels: opaque black before any image has come.
    EXPECT_EQ(pixel(7), 0xFF000000);
    // Neither the size nor the pixel format of the buffer, so setImage() has to convert both.
    QImage image(9, 7, QImage::Format_RGB888);
    image.fill(Qt::green);
    buffer.setImage(image);
    EXPECT_EQ(pixel(7), 0xFF00FF00);
    buffer.clear();
    EXPECT_EQ(pixel(0), 0xFF000000);
}
