// The output window, on the clock's requests.
#include <gtest/gtest.h>

#include "media/src/render/output/thumbnail.h"
#include "media/src/playback/clock/engine.h"
#include "media/src/render/gl/gl_version.h"
#include "media/src/render/layer/pixel_layer.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "tests/support/media/drawing.h"

#include <QGuiApplication>
#include <QOpenGLFunctions>
#include <QThread>
#include <algorithm>

namespace
{

// Time that moves only when a test changes now.
struct ManualTime : TimeSource {
    TimeMs time() override { return now; }
    TimeMs now = 0;
};

// Fills the picture with a colour of the frame's number.
class NumberedLayer : public Renderable
{
public:
    void render(const QMatrix4x4 &, SequenceNumber sequence) override
    {
        drawn.push_back(sequence);
        QOpenGLFunctions *gl = QOpenGLContext::currentContext()->functions();
        // The red channel carries the number, so it can be read back from a pixel as long as it is
        // below 256.
        gl->glClearColor(float(sequence) / 255, 0, 0, 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
    }
    std::vector<SequenceNumber> drawn;
};

using Numbers = std::vector<SequenceNumber>;

// Notes what it hands to the screen, where other tests' windows may lie over it.
class WatchedWindow : public VideoWindow
{
public:
    using VideoWindow::VideoWindow;

    // Reads the pixel before the window finishes its frame, because the back buffer is undefined
    // once it has been swapped. The point (100, 50) is the middle of the 200 x 100 window and
    // still inside when a test makes it wider.
    void finish() override
    {
        uint8_t pixel[4];
        QOpenGLContext::currentContext()->functions()->glReadPixels(100, 50, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                                                                    pixel);
        shown.push_back(pixel[0]);
        VideoWindow::finish();
    }
    Numbers shown;
};

class VideoWindowTest : public testing::Test
{
protected:
    // Sets the window up as far as its first exposure. OpenGL comes first, as the rest draws with
    // it; then the loop waits until the window system really shows the window.
    VideoWindowTest()
    {
        QString error;
        EXPECT_TRUE(window.initialiseGLContext(error)) << qPrintable(error);
        window.setGeometry(0, 0, 200, 100);
        window.setEnabled(true);
        window.setOutputIntensity(1);
        window.attachOutput();
        window.addLayer(layer);
        QObject::connect(&window, &VideoWindow::buffersSwapped, [this] { ++swaps; });
        window.show();
        while (!window.isExposed())
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QGuiApplication::processEvents();
        // Showing the window has already caused some frames. The counts start again from zero, so
        // tests see just their own.
        window.takeRenderCount();
        window.shown.clear();
        swaps = 0;
    }

    Configuration configuration;
    ManualTime time;
    // After the configuration and the time, which it is given by address or reference.
    WatchedWindow window{nullptr, configuration, &time};
    std::shared_ptr<NumberedLayer> layer = std::make_shared<NumberedLayer>();
    int swaps = 0;
};

TEST_F(VideoWindowTest, DrawsTheNewestFrameAndShowsItWhenItIsDue)
{
    const auto request = [this](SequenceNumber sequence) {
        // Asks from another thread, as a clock does, and waits for it to end, so the two requests
        // come in a known order.
        const std::unique_ptr<QThread> clock(QThread::create([=, this] { window.renderLayers(sequence); }));
        clock->start();
        clock->wait();
    };
    request(50);
    request(51);
    QGuiApplication::processEvents();
    // Both requests came before the event loop ran, so the older one is dropped without being
    // drawn.
    EXPECT_EQ(layer->drawn, Numbers{51});
    const int before = swaps;
    // Drawing alone doesn't swap; the frame appears when its number is requested.
    window.renderRequest(51);
    EXPECT_EQ(swaps, before + 1);
    EXPECT_EQ(window.shown.back(), 51u);

    // The window system may want to see it again, also in another size.
    window.renderRequest(51);
    window.resize(300, 100);
    // The new size arrives as an event, at a time that the window system chooses.
    while (window.outputFrameBuffer->framebuffer()->width() != 300)
        QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
    window.renderRequest(51);
    EXPECT_GE(window.shown.size(), 3u);
    // Numbers(3, 51) is three times 51, not the two numbers. The frame was shown three times but
    // drawn once, so the later requests, even at the new size, use the stored picture.
    EXPECT_EQ(Numbers(window.shown.end() - 3, window.shown.end()), Numbers(3, 51));
    EXPECT_EQ(layer->drawn.size(), 1u);
}

TEST_F(VideoWindowTest, KeepsStepWithTheClock)
{
    Engine clock(&time, 0, 40);
    Numbers due;
    // Noted directly when the signal is sent, whereas the window gets the same request through the
    // event loop.
    QObject::connect(&clock, &Engine::swapBuffer, [&](SequenceNumber sequence) { due.push_back(sequence); });
    QObject::connect(&clock, &Engine::render, &window, &VideoWindow::renderLayers);
    QObject::connect(&clock, &Engine::swapBuffer, &window, &VideoWindow::renderRequest, Qt::QueuedConnection);
    QObject::connect(&window, &VideoWindow::buffersSwapped, &clock, &Engine::verticalSynch,
                     Qt::QueuedConnection);
    clock.enableRendering(true);
    clock.reset();
    // Each turn is one millisecond: the clock acts, then the event loop delivers the queued
    // requests and the answers about swapped buffers.
    for (; time.now < 2000; ++time.now) {
        clock.millisecond();
        QGuiApplication::processEvents();
    }
    ASSERT_GE(due.size(), 45u);
    // Has to be checked before shown is shortened below.
    EXPECT_EQ(window.takeRenderCount(), int(window.shown.size()));

    // Each frame is drawn once, one ahead of what is shown. The window system may have asked for some again.
    window.shown.erase(std::unique(window.shown.begin(), window.shown.end()), window.shown.end());
    if (window.shown.back() == due.back() + 1) // ... at the end also for the one drawn ahead
        window.shown.pop_back();
    // Compares from the end, since the window may have shown something before the first frame that
    // was due.
    EXPECT_EQ(Numbers(window.shown.end() - ptrdiff_t(due.size()), window.shown.end()), due);
    Numbers drawn = due;
    drawn.push_back(due.back() + 1);
    EXPECT_EQ(layer->drawn, drawn);
}

TEST_F(VideoWindowTest, GivesAwayItsPictureInSmall)
{
    PixmapArea area;
    // Sets just the geometry within the area and leaves its other fields alone: 3 x 2 pixels of
    // the upper left quarter.
    static_cast<PixmapGeometry &>(area) = PixmapGeometry(3, 2, 0, 0, 0.5f, 0.5f);
    window.setPixmaps({area});
    // The fixture added the layer before there were any pixmaps; it is added again now that there
    // are.
    window.addLayer(layer);
    QImage small;
    // The output serves both as what is drawn and as what says whether anything plays.
    Thumbnail thumbnail(window.context(), 20, 10, *window.outputFrameBuffer, *window.outputFrameBuffer);
    thumbnail.pixmap().createFramebuffer();
    // Makes the first picture due at once.
    thumbnail.postpone(-1000);
    QObject::connect(&thumbnail, &Thumbnail::thumb, [&](const QImage &image, int index) {
        EXPECT_EQ(index, LAYER_OUTPUT);
        small = image;
    });
    window.addThumbnail(&thumbnail);
    // Called on the window's own thread this time, so thumbnail and pixmap are there when it
    // returns, without the event loop.
    window.renderLayers(99);

    EXPECT_EQ(small.size(), QSize(20, 10));
    EXPECT_EQ(qRed(small.pixel(5, 5)), 99);
    EXPECT_EQ(qRed(window.pixmapImage(area).pixel(2, 1)), 99);
    // An area is found by its geometry, and this one was never ordered.
    area.left = 0.1;
    EXPECT_TRUE(window.pixmapImage(area).isNull());

    window.outputFrameBuffer->setEnabled(false);
    // With the output disabled the thumbnail turns black.
    thumbnail.update({}, 100);
    EXPECT_EQ(small.pixel(5, 5), qRgb(0, 0, 0));
    // The window outlives this local thumbnail and must not keep its address.
    window.removeThumbnail(&thumbnail);
}

TEST(OpenGlVersion, HasToBeNewEnough)
{
    QString error;
    EXPECT_TRUE(isOpenGlVersionSufficient("3.2", error));
    // What follows the two numbers is ignored; 3.2 itself is enough.
    EXPECT_TRUE(isOpenGlVersionSufficient("4.5 (Core Profile) Mesa 22.3.6", error));
    EXPECT_FALSE(isOpenGlVersionSufficient("3.1 Maker", error));
    EXPECT_EQ(error, "Vendrel needs OpenGL 3.2 or above.\nThe version detected is 3.1 Maker.");
    // A major number alone isn't accepted, however high.
    EXPECT_FALSE(isOpenGlVersionSufficient("4", error));
    EXPECT_FALSE(isOpenGlVersionSufficient("", error));
    EXPECT_EQ(error, "Vendrel needs OpenGL 3.2 or above.\nNo version detected.");
}

} // namespace
