// The output window, on the clock's requests.
#include <gtest/gtest.h>

#include "media/src/manager/thumbnail.h"
#include "media/src/playback/engine.h"
#include "media/src/render/gl_version.h"
#include "media/src/render/pixel_layer.h"
#include "media/src/render/video_window.h"
#include "media/src/shell/configuration.h"
#include "tests/media/render/drawing.h"

#include <QGuiApplication>
#include <QOpenGLFunctions>
#include <QPixmap>
#include <QScreen>
#include <QThread>

namespace
{

// Time stands still until a test changes now, so no result depends on the speed of the machine.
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
        // The red of a pixel is then the frame's number, which works up to 255.
        gl->glClearColor(float(sequence) / 255, 0, 0, 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
    }
    std::vector<SequenceNumber> drawn;
};

class VideoWindowTest : public testing::Test
{
protected:
    // The context has to exist before the output is attached and layers are added. What the window
    // does while it appears is taken off both counters at the end, so each test starts from zero.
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
        // Until the window system has exposed the window, nothing drawn would be seen on the
        // screen.
        while (!window.isExposed())
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QGuiApplication::processEvents();
        window.takeRenderCount();
        swaps = 0;
    }
    // Reads the screen and not the frame buffer, so a frame that is drawn but not yet swapped does
    // not count.
    int shownNumber() { return qRed(window.screen()->grabWindow(window.winId()).toImage().pixel(100, 50)); }

    Configuration configuration;
    ManualTime time;
    // Built after the configuration and the time that it is given, since members are initialised
    // in the order of their declaration.
    VideoWindow window{nullptr, configuration, &time};
    std::shared_ptr<NumberedLayer> layer = std::make_shared<NumberedLayer>();
    int swaps = 0;
};

TEST_F(VideoWindowTest, DrawsTheNewestFrameAndShowsItWhenItIsDue)
{
    const auto request = [this](SequenceNumber sequence) {
        // The request comes from another thread, as from a real clock. wait() makes sure that it
        // has been made before the next one; the drawing itself follows in processEvents() on the
        // window's thread.
        const std::unique_ptr<QThread> clock(QThread::create([=, this] { window.renderLayers(sequence); }));
        clock->start();
        clock->wait();
    };
    request(50);
    request(51);
    QGuiApplication::processEvents();
    // Request 50 was overtaken before the window got to it and is never drawn.
    EXPECT_EQ(layer->drawn, std::vector<SequenceNumber>{51});
    EXPECT_EQ(swaps, 0);
    EXPECT_EQ(shownNumber(), 0);

    window.renderRequest(51);
    EXPECT_EQ(swaps, 1);
    EXPECT_EQ(shownNumber(), 51);
    // The window system may want to see it again.
    window.renderRequest(51);
    EXPECT_EQ(shownNumber(), 51);
    // The new size makes the window show its picture again. It has to come from what is kept, as
    // the layer may not be asked a second time.
    window.resize(300, 100);
    for (int i = 0; i < 10; ++i) {
        QThread::msleep(10);
        QGuiApplication::processEvents();
    }
    EXPECT_EQ(shownNumber(), 51);
    EXPECT_EQ(layer->drawn.size(), 1u);
}

TEST_F(VideoWindowTest, KeepsStepWithTheClock)
{
    Engine clock(&time, 0, 40);
    std::vector<SequenceNumber> due;
    QObject::connect(&clock, &Engine::swapBuffer, [&](SequenceNumber sequence) { due.push_back(sequence); });
    // Sender and receiver share a thread, so this call is direct, while the two queued ones below
    // wait for processEvents(), as they would between threads.
    QObject::connect(&clock, &Engine::render, &window, &VideoWindow::renderLayers);
    QObject::connect(&clock, &Engine::swapBuffer, &window, &VideoWindow::renderRequest, Qt::QueuedConnection);
    QObject::connect(&window, &VideoWindow::buffersSwapped, &clock, &Engine::verticalSynch,
                     Qt::QueuedConnection);
    clock.enableRendering(true);
    clock.reset();
    // Each turn is one millisecond of the clock, followed by the delivery of what it has queued.
    for (; time.now < 2000; ++time.now) {
        clock.millisecond();
        QGuiApplication::processEvents();
    }
    ASSERT_GE(due.size(), 45u);
    EXPECT_EQ(swaps, int(due.size()));
    // Taking the count also resets it, hence the zero on the next line.
    EXPECT_EQ(window.takeRenderCount(), swaps);
    EXPECT_EQ(window.takeRenderCount(), 0);
    // Each frame is drawn once, and one ahead of what is shown.
    for (size_t i = 0; i < due.size(); ++i)
        EXPECT_EQ(layer->drawn[i], due[0] + i);
    // The one extra is the frame already drawn for the next swap.
    EXPECT_EQ(layer->drawn.size(), due.size() + 1);
    EXPECT_EQ(shownNumber(), int(due.back()));
}

TEST_F(VideoWindowTest, GivesAwayItsPictureInSmall)
{
    PixmapArea area;
    // Only the geometry part of the area is assigned; its other fields keep their defaults.
    static_cast<PixmapGeometry &>(area) = PixmapGeometry(3, 2, 0, 0, 0.5f, 0.5f);
    window.setPixmaps({area});
    window.addLayer(layer);
    QImage small;
    Thumbnail thumbnail(window.context(), 20, 10, *window.outputFrameBuffer, *window.outputFrameBuffer);
    thumbnail.pixmap().createFramebuffer();
    thumbnail.postpone(-1000);
    QObject::connect(&thumbnail, &Thumbnail::thumb, [&](const QImage &image, int index) {
        EXPECT_EQ(index, LAYER_OUTPUT);
        small = image;
    });
    window.addThumbnail(&thumbnail);
    // Called on the window's own thread it draws at once, so the thumbnail has arrived without
    // processEvents().
    window.renderLayers(99);

    EXPECT_EQ(small.size(), QSize(20, 10));
    EXPECT_EQ(qRed(small.pixel(5, 5)), 99);
    EXPECT_EQ(qRed(window.pixmapImage(area).pixel(2, 1)), 99);
    // The area no longer matches the one given to setPixmaps(), so there is no image for it.
    area.left = 0.1;
    EXPECT_TRUE(window.pixmapImage(area).isNull());

    // With the output switched off, the thumbnail has to turn black and not keep its last picture.
    window.outputFrameBuffer->setEnabled(false);
    thumbnail.update({}, 100);
    EXPECT_EQ(small.pixel(5, 5), qRgb(0, 0, 0));
    // The window holds a pointer to this local object, so it has to let go before the object is
    // destroyed.
    window.removeThumbnail(&thumbnail);
}

TEST(OpenGlVersion, HasToBeNewEnough)
{
    QString error;
    EXPECT_TRUE(isOpenGlVersionSufficient("3.2", error));
    EXPECT_TRUE(isOpenGlVersionSufficient("4.5 (Core Profile) Mesa 22.3.6", error));
    EXPECT_FALSE(isOpenGlVersionSufficient("3.1 Maker", error));
    EXPECT_EQ(error, "Vendrel needs OpenGL 3.2 or above.\nThe version detected is 3.1 Maker.");
    // A major number alone is not enough, even one above 3; text after the minor number is
    // ignored.
    EXPECT_FALSE(isOpenGlVersionSufficient("4", error));
    EXPECT_FALSE(isOpenGlVersionSufficient("", error));
    EXPECT_EQ(error, "Vendrel needs OpenGL 3.2 or above.\nNo version detected.");
}

} // namespace
