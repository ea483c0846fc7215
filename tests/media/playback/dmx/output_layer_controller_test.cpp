/*
 * Checks how the levels of the output layer reach the video window, the corners of the picture and
 * the listeners for HUD and timecode. The fixture connects the controller to a real window, to an
 * object that keeps the corners and to lists that collect the signals. A test changes bytes in
 * levels and calls dmxChanged(). Mask images arrive later and are waited for, whereas the
 * intensity has to act at once.
 */
#include "media/src/playback/dmx/output_layer_controller.h"

#include <QDir>
#include <QThread>
#include <gmock/gmock.h>

#include "media/src/library/media_library.h"
#include "media/src/base/time_source.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

using testing::ElementsAre;

namespace
{

// Keeps the last corners only: index 0 is A and index 7 is Y.
struct Corners : Keystonable {
    void setKeystone(float a, float b, float c, float d, float e, float f, float g, float h) override
    {
        values = {a, b, c, d, e, f, g, h};
    }
    std::vector<float> values;
};

class OutputLayerControllerTest : public testing::Test
{
protected:
    // Indices into levels, counted from 0, so each is one less than its channel: KEYSTONE 23 is
    // channel 24.
    static constexpr int MASK_FOLDER = 19, MASK_FILE = 20, KEYSTONE = 23, HUD = 39, TIMECODE = 46;

    OutputLayerControllerTest()
    {
        QString error;
        EXPECT_TRUE(window.initialiseGLContext(error)) << qPrintable(error);
        controller = std::make_unique<OutputLayerController>(&window, &library);
        // A null target has to be passed over without harm to the one after it.
        controller->keystoneTargets = {nullptr, corners};
        QObject::connect(controller.get(), &OutputLayerController::hud, [this](uint v) { hud += int(v); });
        QObject::connect(controller.get(), &OutputLayerController::tcOutputLayer,
                         [this](int layer) { timecode += layer; });
    }
    // Each corner value has two bytes. A and B take the first four, so these are the twelve of C,
    // D, E, F, X and Y.
    void set_corners_from_c(int level)
    {
        for (int i = KEYSTONE + 4; i < KEYSTONE + 16; ++i)
            levels[i] = char(level);
    }

    DataDirectory data;
    MediaLibrary library{data.path("show/media/index.csv")};
    Configuration configuration;
    ElapsedTimeSource clock;
    VideoWindow window{nullptr, configuration, &clock};
    // Declared after the window and the library it was given, so it is destroyed before them.
    std::unique_ptr<OutputLayerController> controller;
    std::shared_ptr<Corners> corners = std::make_shared<Corners>();
    QByteArray levels = QByteArray(50, 0);
    QList<int> hud, timecode;
};

} // namespace

TEST_F(OutputLayerControllerTest, LeavesThePictureOfOldShowsUntouched)
{
    const LogCapture log;
    // With C to Y all at 0x80, A is ignored and the corners stay at rest, for 10 as well as for
    // 20. The log mentions it once, not at each change.
    set_corners_from_c(0x80);
    for (const int a : {10, 20}) {
        levels[KEYSTONE] = char(a);
        controller->dmxChanged(levels);
        EXPECT_THAT(corners->values, ElementsAre(0, 1, 0, 0, 1, 1, 1, 0));
    }
    EXPECT_EQ(log.lines().filter("out-of-date output layer personality").size(), 1);
    // Now the corners count. A has the high byte 20, or 0x14, and the low byte 0: 0x1400 / 0xFFFF
    // is about 0.078. Y is 0xFFFF and gives 1.
    set_corners_from_c(0xFF);
    controller->dmxChanged(levels);
    EXPECT_FLOAT_EQ(corners->values[0], float(0x1400) / 0xFFFF);
    EXPECT_EQ(corners->values[7], 1);
}

TEST_F(OutputLayerControllerTest, TellsOfEachChangeOnce)
{
    // 129 comes twice but is told once. The HUD gets the level as it is, the timecode without its
    // 128: 129 gives 1, 136 gives 8 and 128 gives 0. The very first 0 is told as well.
    for (const int level : {0, 129, 129, 136, 128}) {
        levels[HUD] = levels[TIMECODE] = char(level);
        controller->dmxChanged(levels);
    }
    EXPECT_THAT(hud, ElementsAre(0, 129, 136, 128));
    EXPECT_THAT(timecode, ElementsAre(0, 1, 8, 0));
}

TEST_F(OutputLayerControllerTest, IsCutOutAsSoonAsTheMaskCanBeRead)
{
    data.write("show/media/index.csv", makeMedia(data, "012_Masks", "001_cut.png"));
    const QString folder = data.path("show/media/012_Masks"), away = data.path("away");
    ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(folder + "/001_cut.png"));
    library.reload();
    ASSERT_TRUE(QDir().rename(folder, away)); // for a moment: the library doesn't notice
    levels[MASK_FOLDER] = 12;
    levels[MASK_FILE] = 1;
    controller->dmxChanged(levels);
    EXPECT_FALSE(window.cutoutMask->isEnabled()) << "a blank mask darkens the picture";

    // Neither the levels nor the library change from here on, so the controller itself has to try
    // the file again.
    ASSERT_TRUE(QDir().rename(away, folder));
    EXPECT_TRUE(waitFor([this] { return window.cutoutMask->isEnabled(); }));
    EXPECT_EQ(window.cutoutMask->texture.size(), QSize(4, 4));
}

// Masks are read on other threads, whose results wait for the event loop.
TEST_F(OutputLayerControllerTest, DimsAtOnceAndStandsStillForAMomentOnlyWhileMasksChange)
{
    float volume = 0; // follows the intensity
    QObject::connect(&window, &VideoWindow::masterVolumeChanged, [&](float now) { volume = now; });
    window.setVolumeFactor(1);
    data.write("show/media/index.csv",
               makeMedia(data, "012_Masks", "001_one.png") + makeMedia(data, "012_Masks", "002_other.png"));
    library.reload();
    constexpr int AUDIO_VOLUME = 40;
    levels[0] = levels[AUDIO_VOLUME] = char(255);
    controller->dmxChanged(levels);
    ASSERT_EQ(volume, 1);

    levels[MASK_FOLDER] = 12;
    levels[MASK_FILE] = 1;
    // The mask is new and may be waited for, but going dark must not wait with it.
    levels[0] = 0;
    controller->dmxChanged(levels);
    EXPECT_EQ(volume, 0);
    QThread::msleep(150); // longer than a mask is waited for
    levels[0] = char(255);
    controller->dmxChanged(levels);
    EXPECT_EQ(volume, 1) << "the level is the same as before the mask, but the window was dimmed";
    // The mask alternates between 1 and 2 about every 10 ms. If each change began a new wait, the
    // HUD would stand still for the whole 200 ms; more than 5 reports show that it goes on.
    for (int tick = 0; tick < 20; tick++) {
        levels[MASK_FILE] = char(1 + tick % 2);
        levels[HUD] = char(tick);
        controller->dmxChanged(levels);
        QThread::msleep(10);
    }
    EXPECT_GT(hud.size(), 5);
}
