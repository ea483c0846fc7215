/*
 * Runs whole players in the test's process and works them from outside. Levels go as Art-Net
 * packets from the other one of two hosts, and a small thumbnail of the output shows what they
 * did. The fixtures build on each other: a data directory and the network, then a library with a
 * running player, then a sound server before all of these. A second start in the same directory
 * tests what a player remembers, so files that it is to find must be written before start() or
 * Player::instance(true).
 */
#include "media/src/shell/player/player.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QStatusBar>
#include <QThread>
#include <QTimer>
#include <QUuid>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include "engine/dmxnet/input_stats.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"
#include "engine/showfile/program_status.h"
#include "engine/show/settings/setup.h"
#include "media/src/render/layer/placement_modes.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/render/output/video_window.h"
#include "media/src/msex/msex_server.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/base/engine_setup.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/shell/power_request.h"
#include "media/src/shell/windows/hd_control_dialog.h"
#include "media/src/shell/windows/vendrel_window.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/media/sound_server.h"
#include "tests/support/media_files.h"
#include "tests/support/source_tree.h"
#include "tests/support/two_hosts.h"

namespace
{
// Derived members are destroyed before those of the base, so a player held by a derived fixture is
// gone before its directory and network are.
class PlayerTest : public testing::Test
{
protected:
    PlayerTest()
    {
        // The player uses relative paths, so the directory must be current before one is made.
        // Without user/firmware it wouldn't initialise, as the last test shows.
        QDir::setCurrent(data.path());
        QDir().mkpath("user/firmware");
    }

    static auto passes()
    {
        // The counter belongs to the engine and is read under its lock; the copy to return is made
        // before the lock ends.
        const QMutexLocker lock(&enginePassMutex);
        return engine_tick;
    }

    static bool engine_runs()
    {
        const auto before = passes();
        // More than five passes ahead, so that one that was just ending doesn't count as a running
        // engine.
        return waitFor([before] { return passes() > before + 5; });
    }

    static void hide_windows()
    {
        for (QWidget *window : QApplication::topLevelWidgets())
            window->hide();
    }
    DataDirectory data;
    TwoHosts hosts;
};

// The levels that set every value of a layer to its default.
QByteArray default_levels(LayerPersonality &layer)
{
    QByteArray levels;
    QList<IDMXValue *> values;
    layer.values.collectLeaves(values);
    for (const IDMXValue *value : qAsConst(values)) {
        // The highest byte comes first: a default of 32768 in two bytes gives 80 00. Reserved
        // values become 0, and a layer whose values don't fill its width is padded with zeros at
        // the end.
        for (int byte = int(value->width()) - 1; byte >= 0; --byte)
            levels += value->isReserved() ? char(0) : char(value->defaultText().toUInt() >> 8 * byte);
    }
    return levels.leftJustified(int(layer.values.width()), 0, true);
}

void set_full_size(QByteArray &levels)
{
    // Places within one layer, counted from 0. Only the first byte of each scale is set; the byte
    // after it keeps its default.
    constexpr int scale_x = 5, scale_y = 7;
    levels[scale_x] = levels[scale_y] = char(0x80);
}

// A player with two pictures and a text in its library, and a desk on the other host.
class PlayerOnDmxTest : public PlayerTest
{
protected:
    // The numbers are those in the file names, 001 to 003, and also the levels that select the
    // files.
    enum File { RED = 1, GREEN, TEXT };
    static constexpr int DISSOLVE = 0;

    PlayerOnDmxTest()
    {
        const QString folder = "show/media/010_Test/";
        QByteArray index = "10,0,none,none,1\n";
        for (const char *file : {"001_Red.png", "002_Green.png", "003_Block.txt"})
            index += makeMedia(data, "010_Test", file);
        data.write("show/media/index.csv", index);
        // The pictures are 16:9 and the thumbnail is 4:3. At a width of 40 a picture is 22.5 high,
        // which leaves a black strip of almost 4 rows at the top and the bottom; the tests look
        // for it at 20, 0.
        QImage picture(64, 36, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.save(data.path(folder + "001_Red.png"));
        picture.fill(Qt::green);
        picture.save(data.path(folder + "002_Green.png"));
        // Full blocks, so that the middle of the thumbnail, where the tests look, lies inside the
        // text.
        data.write(folder + "003_Block.txt", "████");
        start();
    }

    void start()
    {
        // The old player must go first. instance() returns the one that exists, so a single
        // reset() would delete the player it had just been given.
        player.reset();
        player.reset(Player::instance(true));
        player->showWindow();
        thumbnail = player->createThumbnail(40, 30, 10); // other tests share the screen
        QObject::connect(thumbnail, &Thumbnail::thumb, [this](const QImage &image) { shown = image; });
    }

    // Sends the levels until a picture fulfils the condition.
    template <class Condition> bool sendUntil(const QByteArray &levels, Condition condition)
    {
        // The header is 18 bytes long: the name, the code 0x5000 with its low byte first, version
        // 14, sequence 0, which turns off the check of the order, port address 0 and the length
        // 0x0200 = 512. The size is passed because the text contains zeros.
        const QByteArray packet =
            QByteArray("Art-Net\0\0\x50\0\x0e\0\0\0\0\2\0", 18) + levels.leftJustified(512, 0);
        // Emptied so that a picture from before can't fulfil the condition.
        shown = {};
        return waitFor([&] {
            // Sent again at each try, as a desk repeats its levels.
            TwoHosts::send(desk, "10.77.0.1", 6454, packet.constData(), packet.size());
            return !shown.isNull() && condition();
        });
    }

    bool shows(const QByteArray &levels, const QColor &colour, QPoint at = {20, 15})
    {
        return sendUntil(levels, [&] { return shown.pixelColor(at) == colour; });
    }

    // Takes eight new pictures one after another, and each must have the colour. It finds an old
    // picture that flashes up again after the new one has been seen.
    bool keepsShowing(const QByteArray &levels, const QColor &colour)
    {
        constexpr int pictures = 8;
        for (int i = 0; i < pictures; ++i) {
            if (!sendUntil(levels, [] { return true; }) || shown.pixelColor(20, 15) != colour)
                return false;
        }
        return true;
    }

    // Three layers of 50 bytes: the output at 0, a text layer at 50, which stays at 0 here, and
    // the first media layer at 100. Tests that add something count from these places.
    static QByteArray full_mode_levels(File file)
    {
        OutputLayerPersonality output;
        MediaLayerPersonality layer(LayerContext(0, ""));
        QByteArray levels = default_levels(output), layer_levels = default_levels(layer);
        set_full_size(levels);
        set_full_size(layer_levels);
        constexpr int folder_channel = 21, file_channel = 22;
        layer_levels[folder_channel] = 10;
        layer_levels[file_channel] = char(file);
        return levels + QByteArray(50, 0) + layer_levels;
    }

    // Seven channels in all. The zero in the fifth is the time in whole seconds, and fineTime is
    // its finer part. The length is given with sizeof because the levels contain zeros.
    static QByteArray quick_levels(File file, int transition, int fineTime)
    {
        const char levels[] = {char(255),           10, char(file), char(transition), 0, char(fineTime),
                               char(PlayMode::LOOP)};
        return {levels, sizeof levels};
    }

    const int desk = hosts.socketThere("10.77.0.2", 6454);
    QImage shown;
    Thumbnail *thumbnail = nullptr;
    // The last member, so it is destroyed first, while the image that its thumbnails are written
    // to still exists.
    std::unique_ptr<Player> player;
};

struct Loudspeaker {
    bool isHeard()
    {
        constexpr int beep_period = 1000;
        server.startRecording();
        // A condition that never comes true just lets the time pass. Two periods are recorded, so
        // a whole beep is among them wherever the recording starts.
        waitFor([] { return false; }, 2 * beep_period);
        return peakOf(server.stopRecording()) > 1000;
    }
    SoundServer server;
};

// Bases are built in the order they are named, so the sound server runs before the constructor of
// PlayerOnDmxTest starts a player. With the two swapped, the player would look for devices too
// early.
class PlayerWithSoundTest : protected Loudspeaker, public PlayerOnDmxTest // which looks for devices
{
};
} // namespace

TEST_F(PlayerTest, RunsTheEngineAlsoWhileItsWindowIsHidden)
{
    std::unique_ptr<Player> player(Player::instance(true));
    ASSERT_TRUE(player && player->isInitialised());
    // A second call returns the same player and doesn't make another.
    EXPECT_EQ(Player::instance(true), player.get());
    // The engine stands still until the window is shown.
    EXPECT_FALSE(waitFor([] { return passes() > 0; }, 300));
    const auto streams = [](int source) { return mp_get_layer_thumb(unsigned(source), 0).has_value(); };
    constexpr int output = 8;
    // The second round hides and shows a window that has been through both before.
    for (int i = 0; i < 2; ++i) {
        player->showWindow();
        EXPECT_TRUE(engine_runs());
        EXPECT_TRUE(waitFor([&] { return streams(output) && !streams(1); })) << "the layers play nothing";
        hide_windows();
        EXPECT_TRUE(waitFor([&] { return !streams(output); }));
        EXPECT_TRUE(engine_runs()) << "consoles would lose the server";
        // Asked again after some passes of the engine: a late frame must not bring the stream
        // back.
        EXPECT_FALSE(streams(output)) << "a frame that was still on its way";
    }
    player->showWindow();
    EXPECT_TRUE(waitFor([&] { return streams(output); }));
    bool warned = false;
    QObject::connect(player.get(), &Player::resourcesInvalid, [&warned] { warned = true; });
    int callbacks = 0;
    QObject::connect(player.get(), &Player::serverNameChanged, [&callbacks] { ++callbacks; });
    media_call_callback(0, 0, 0, 0, 0, 0);
    player.reset(); // while it plays
    // This call comes when the player is gone and must not reach it, so the count stays at the one
    // from before.
    media_call_callback(0, 0, 0, 0, 0, 0);
    EXPECT_EQ(callbacks, 1);
    EXPECT_TRUE(warned);
    EXPECT_EQ(Player::instance(), nullptr);
}

TEST_F(PlayerOnDmxTest, ADeskBringsUpAPictureOfTheLibrary)
{
    EXPECT_TRUE(shows(full_mode_levels(RED), Qt::red));
    player->removeThumbnail(thumbnail);
    // shown held a red picture, so the removal itself has sent an empty image.
    EXPECT_TRUE(shown.isNull());
}

TEST_F(PlayerOnDmxTest, ADeskBringsUpATextOverIt)
{
    TextLayerPersonality text;
    QByteArray levels = default_levels(text);
    set_full_size(levels);
    constexpr int blue = 13, folder = 18, file = 19;
    // Without its blue the white text becomes yellow, which neither the red picture nor the black
    // ground could give.
    levels[blue] = 0;
    levels[folder] = 10;
    levels[file] = TEXT;
    // Puts the text layer into the bytes 50 to 99, between the output and the picture.
    EXPECT_TRUE(shows(full_mode_levels(RED).replace(50, 50, levels), Qt::yellow));
}

// Each mode reads the other's levels for a moment, and those of 0 have made every colour black.
TEST_F(PlayerOnDmxTest, BothModesPlayAfterEverySwitch)
{
    for (int i = 0; i < 3; ++i) {
        player->toggleQuickMode();
        EXPECT_TRUE(shows(quick_levels(GREEN, DISSOLVE, 0), Qt::green));
        EXPECT_EQ(shown.pixelColor(20, 0), Qt::black) << "the picture is wider than the window";
        // All levels at 0 make the output black, so the colour that is expected next can't be left
        // over from the last mode.
        EXPECT_TRUE(shows({}, Qt::black));
        player->toggleQuickMode();
        EXPECT_TRUE(shows(full_mode_levels(RED), Qt::red));
        EXPECT_EQ(shown.pixelColor(20, 0), Qt::black);
        EXPECT_TRUE(shows({}, Qt::black));
    }
}

TEST_F(PlayerOnDmxTest, EveryKindOfTransitionFollowsEveryOther)
{
    player->toggleQuickMode();
    constexpr int wipe = 2, short_time = 30;
    // The list goes through a dissolve without time, a dissolve with time and a wipe in changing
    // order. Red and green take turns, so each step has a picture to replace.
    const std::pair<int, int> transitions[] = {{DISSOLVE, 0},      {wipe, short_time},
                                               {DISSOLVE, 0},      {DISSOLVE, short_time},
                                               {wipe, short_time}, {DISSOLVE, short_time}};
    bool red = true;
    for (const auto &[type, time] : transitions) {
        const QColor colour = red ? Qt::red : Qt::green;
        const QByteArray levels = quick_levels(red ? RED : GREEN, type, time);
        // Looks near both edges, since a wipe can have passed one while it hasn't reached the
        // other.
        EXPECT_TRUE(shows(levels, colour, {1, 15}) && shows(levels, colour, {38, 15})) << type << ' ' << time;
        EXPECT_TRUE(keepsShowing(levels, colour)) << type << ' ' << time;
        red = !red;
    }
}

TEST_F(PlayerOnDmxTest, ACrossfadeGoesOnWhenItsPictureIsReplaced)
{
    player->toggleQuickMode();
    ASSERT_TRUE(shows(quick_levels(RED, DISSOLVE, 0), Qt::red));
    QByteArray slowly = quick_levels(GREEN, DISSOLVE, 0);
    slowly[4] = 4; // seconds
    // Waits until the fade has visibly begun, so that the file is replaced in the middle of it.
    ASSERT_TRUE(sendUntil(slowly, [&] { return shown.pixelColor(20, 15).green() > 10; }));

    const QString file = data.path("show/media/010_Test/002_Green.png");
    QImage next(32, 18, QImage::Format_RGB32);
    next.fill(Qt::blue);
    next.save(file);
    setAge(file, 60);
    const QByteArray index = data.read("show/media/index.csv");
    // The index gets a new line along with the changed picture, so the player finds a library that
    // differs from the one it plays.
    data.write("show/media/index.csv", index + makeMedia(data, "010_Test", "004_More.png"));
    // The new picture has no green at all. Green can rise above 180 only if the old picture stays
    // in the fade to its end; blue may come after that.
    EXPECT_TRUE(sendUntil(slowly, [&] { return shown.pixelColor(20, 15).green() > 180; })) << "it jumps";
    EXPECT_TRUE(shows(slowly, Qt::blue));
}

TEST_F(PlayerOnDmxTest, StartsInTheModeThatItWasLeftIn)
{
    player->toggleQuickMode();
    // A new player in the same directory: the mode has to come from what the first one stored.
    start();
    EXPECT_TRUE(player->quickMode());
    EXPECT_TRUE(shows(quick_levels(GREEN, DISSOLVE, 0), Qt::green));
    player->toggleQuickMode();
    EXPECT_TRUE(shows(full_mode_levels(RED), Qt::red));
}

TEST_F(PlayerOnDmxTest, TheStatusDisplayIsPaintedAlsoAfterAStartInQuickMode)
{
    player->toggleQuickMode();
    // The full mode is entered by a switch here and not by the start, so whatever the display
    // needs must be set up then too.
    start();
    player->toggleQuickMode();
    QByteArray levels = full_mode_levels(RED);
    constexpr int hud_channel = 39, panel_at_the_left = 16;
    levels[hud_channel] = panel_at_the_left;
    ASSERT_TRUE(shows(levels, Qt::red));

    // Thumbnails have no overlays, so this reads the window, just after they were drawn.
    const VideoWindow *window = nullptr;
    // Takes the first window of this type; the cast gives null for the others.
    for (const QWindow *candidate : QGuiApplication::allWindows())
        window = window ? window : qobject_cast<const VideoWindow *>(candidate);
    // Starts at the brightest value, so the wait can't end before a pixel has been read.
    uint8_t red = UINT8_MAX;
    const QObject reader;
    // The player outlives this function but red doesn't. The connection ends with reader, which
    // was declared after red and so is destroyed before it.
    QObject::connect(window, &VideoWindow::renderOverlays, &reader, [&] {
        uint8_t pixel[4];
        // A quarter from the left is inside the panel. Half the height is the same row for OpenGL,
        // which counts from the bottom, as for Qt.
        QOpenGLContext::currentContext()->functions()->glReadPixels(window->width() / 4, window->height() / 2,
                                                                    1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        red = pixel[0];
    });
    EXPECT_TRUE(waitFor([&] { return red < 128; })) << "the panel doesn't darken the picture";
}

// Without the link the mode "Layer 1" would leave the picture as large as the window.
TEST_F(PlayerOnDmxTest, ALayerTakesTheProportionsOfAnotherAfterASwitch)
{
    player->toggleQuickMode();
    player->toggleQuickMode();
    // The last 50 bytes are the media layer alone. Added at the end they lie at 150 and work the
    // second media layer, which covers the red one.
    QByteArray second = full_mode_levels(GREEN).right(50);
    constexpr int stretch_channel = 12;
    second[stretch_channel] = STRETCH_LAYER_1;
    const QByteArray levels = full_mode_levels(RED) + second;
    EXPECT_TRUE(shows(levels, Qt::green));
    EXPECT_TRUE(shows(levels, Qt::black, {20, 0}));
}

TEST_F(PlayerOnDmxTest, SendsThePictureToFixtures)
{
    data.write("pixmaps.csv", "5,3,1,1,0.4,0.4,0.2,0.2\n");
    // The player has been running since the constructor, so it is started again to read the file.
    start();
    // Bound to the broadcast address of the network, where the packets for the fixtures arrive.
    const int node = hosts.socketThere("10.77.0.255", 6454);
    ASSERT_TRUE(shows(full_mode_levels(GREEN), Qt::green));
    EXPECT_TRUE(waitFor([node] {
        char packet[600];
        // recv() doesn't wait and returns -1 if nothing has come; the packet is then not looked
        // at. It must be for universe 5, with three levels of 0 before the green pixel 00 ff 00,
        // as the 5 and 3 in the file say.
        return recv(node, packet, sizeof packet, MSG_DONTWAIT) == 18 + 512 && packet[14] == 5 &&
               QByteArray(packet + 18, 7) == QByteArray::fromHex("000000 00ff00 00");
    }));
}

TEST_F(PlayerOnDmxTest, PixelMapsDoNotPileUpWhileTheGuiThreadIsBusy)
{
    data.write("pixmaps.csv", "5,3,1,1,0.4,0.4,0.2,0.2\n");
    start();
    ASSERT_TRUE(shows(full_mode_levels(GREEN), Qt::green));
    // Sleeps without handling events while the engine makes ten passes, so that calls for this
    // thread can gather.
    for (const auto before = passes(); passes() < before + 10;)
        QThread::msleep(10);
    const auto sent = dmx_packets_sent;
    // Delivers just the calls that wait for the player. However many pictures were made meanwhile,
    // a single packet may come of it.
    QCoreApplication::sendPostedEvents(player.get(), QEvent::MetaCall);
    EXPECT_EQ(dmx_packets_sent - sent, 1U);
}

TEST_F(PlayerOnDmxTest, HearsOfTheOutputsSizeAndOfConversionsAlsoAfterItWasMinimised)
{
    ASSERT_TRUE(shows(full_mode_levels(RED), Qt::red));
    hide_windows();
    const QWidget *control = nullptr;
    QWidget *output = nullptr;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (qobject_cast<VendrelWindow *>(window))
            output = window;
        else if (qobject_cast<HdControlDialog *>(window))
            control = window;
    }
    ASSERT_TRUE(control && output);
    // The action is triggered while the window is hidden, and its result must still reach the
    // status bar.
    for (QAction *action : control->findChildren<QAction *>()) {
        if (action->text() == "&Rebuild index")
            action->trigger();
    }
    EXPECT_TRUE(waitFor([status = control->findChild<QStatusBar *>()] {
        return status->currentMessage() == "Index rebuilt";
    }));

    player->showWindow();
    // With 16:9 the black strip at the top goes, but only if the player learns of the new size
    // after it has been hidden.
    output->resize(640, 360); // the picture's proportions
    EXPECT_TRUE(shows(full_mode_levels(RED), Qt::red, {20, 0}));
}

TEST_F(PlayerWithSoundTest, ASongGoesOnWhenTheWindowComesBack)
{
    NEED_SOUND(server);
    constexpr int song = 4, mode_channel = 31, volume_channel = 40;
    data.write("show/media/index.csv",
               data.read("show/media/index.csv") + makeMedia(data, "010_Test", "004_Beeps.wav"));
    QFile beeps(source_path("data/user/show/media/010_Test/006_Beeps.wav"));
    ASSERT_TRUE(beeps.open(QIODevice::ReadOnly));
    data.write("show/media/010_Test/004_Beeps.wav", beeps.readAll());
    start();
    QByteArray levels = full_mode_levels(File(song));
    levels[volume_channel] = char(255);
    // The output's own volume is at its full 255 and that of the layer at 26, about a tenth.
    // Looping keeps the song from ending before the second recording.
    levels[100 + volume_channel] = 26;
    levels[100 + mode_channel] = char(PlayMode::LOOP);
    // The condition itself makes a recording, so each try takes two periods of the beep.
    ASSERT_TRUE(sendUntil(levels, [this] { return isHeard(); }));
    hide_windows();
    QCoreApplication::processEvents();
    player->showWindow();
    shown = {};
    // A new picture tells that the window is back at work before the second recording starts. No
    // packets are sent any more, so the player goes on with the last levels.
    ASSERT_TRUE(waitFor([this] { return !shown.isNull(); }));
    EXPECT_TRUE(isHeard());
}

TEST_F(PlayerTest, ShowsNothingBeforeItIsReady)
{
    struct Screen : QObject {
        bool eventFilter(QObject *watched, QEvent *event) override
        {
            const auto *window = qobject_cast<QWindow *>(watched);
            // Widgets also get show events; the cast leaves only native windows, and of these only
            // the top ones count.
            shown += window && window->isTopLevel() && event->type() == QEvent::Show;
            // The event goes on to its receiver.
            return false;
        }
        int shown = 0;
    } screen;
    // Installed before the player is made, so that a window which appears during the construction
    // is counted.
    qApp->installEventFilter(&screen);
    const std::unique_ptr<Player> player(Player::instance(true));
    EXPECT_EQ(screen.shown, 0) << "GNOME leaves out a window that is hidden and shown again at once";
    player->showWindow();
    EXPECT_EQ(screen.shown, 1);
}

TEST_F(PlayerTest, KeepsItsIdentity)
{
    QByteArray first;
    for (int i = 0; i < 2; ++i) {
        const std::unique_ptr<Player> player(Player::instance(true));
        ASSERT_FALSE(identity_uuid.isNull());
        const QByteArray now = identity_uuid.toByteArray();
        EXPECT_TRUE(data.read(VENDREL_STATUS_FILE).contains(now));
        // The first round only remembers the identity. The second has a new player in the same
        // directory, which must find it there.
        EXPECT_TRUE(first.isEmpty() || first == now);
        first = now;
    }
}

TEST_F(PlayerTest, SoundGoesToTheChosenDeviceWhereverTheListHasItToday)
{
    SoundServer server; // whose only device is "test"
    NEED_SOUND(server);
    for (const char *name : {"test", "projector"}) {
        const LogCapture log;
        const QByteArray choice = QByteArray("ea,\"") + name + "\";";
        // Written before the player exists, as it reads its choice when it starts.
        data.write(VENDREL_STATUS_FILE, "V,0060,\"Vendrel 1\";\n"
                                        "E1,10,0,0,14,1e,258,1b8,3c000002,ff,1000002,0,0;\n" +
                                            choice);
        const std::unique_ptr<Player> player(Player::instance(true));
        EXPECT_TRUE(waitFor([&] {
            const QByteArray now = data.read(VENDREL_STATUS_FILE);
            // The line written above begins with "E1,10,", so the longer form shows that the
            // player has saved the file itself. The chosen name must still be in it, even if that
            // device is missing.
            return now.contains("\nE1,00000000,") && now.contains(choice);
        })) << data.read(VENDREL_STATUS_FILE).constData();
        // Only the missing "projector" is worth a line in the log; the sound then goes to "test"
        // although the choice remains.
        EXPECT_EQ(log.lines().contains("Sound goes to test: projector isn't there"), choice.contains("proj"));
    }
}

// Else the choice is lost for good to a device that nobody hears.
TEST_F(PlayerTest, TheNumberOfASoundDeviceGetsNoNameBeforeTheSoundServerIsThere)
{
    SoundServer server;
    NEED_SOUND(server);
    server.kill();
    // Two devices that exist without a sound server, so there is a list from which a name could be
    // taken too early.
    data.write("alsa.conf", "pcm.one { type null hint { show on description one } }\n"
                            "pcm.two { type null hint { show on description two } }\n");
    qputenv("ALSA_CONFIG_PATH", "/usr/share/alsa/alsa.conf:" + data.path("alsa.conf").toUtf8());
    // There is no "ea" line with a name here, unlike in the test above, so the device is known
    // only by its number.
    data.write(VENDREL_STATUS_FILE, "V,0060,\"Vendrel 1\";\n"
                                    "E1,10,0,0,14,1e,258,1b8,3c000002,ff,1000002,0,0;\n");
    const std::unique_ptr<Player> player(Player::instance(true));
    EXPECT_GT(audioOutputDevices().size(), 1);
    EXPECT_STREQ(sound_device_name, "");
}

TEST_F(PlayerTest, TheControlWindowAlsoTellsWhatWasWrongBeforeItOpened)
{
    data.write(VENDREL_STATUS_FILE, "V,0060,\"Vendrel 1\";\n"
                                    "E1,110,0,0,14,1e,258,1b8,3c000002,ff,1000002,0,0;\n" // it is closed
                                    "ea,\"projector\";");
    const std::unique_ptr<Player> player(Player::instance(true));
    // Lets the message about the missing device pass while no window is there to show it.
    waitFor([] { return false; }, 300); // the status is told ten times a second
    VendrelWindow *output = nullptr;
    for (QWidget *window : QApplication::topLevelWidgets())
        output = output ? output : qobject_cast<VendrelWindow *>(window);
    ASSERT_TRUE(output);
    // Opened only now, the window must still come to show the message.
    output->showControlWindow(true);
    EXPECT_TRUE(waitFor([status = output->findChild<QStatusBar *>()] {
        return status->currentMessage().contains("projector");
    }));
}

TEST_F(PlayerTest, ARestartOfTheSystemWaitsForTheEndOfTheProgram)
{
    const std::unique_ptr<Player> player(Player::instance(true));
    // Runs once exec() handles events, so the request comes from inside the loop and has to end
    // it.
    QTimer::singleShot(0, player.get(), &Player::restartSystem);
    EXPECT_EQ(QCoreApplication::exec(), 0);
    // The request is only noted in powerRequest; the test would hardly survive if the restart were
    // carried out at once.
    EXPECT_EQ(powerRequest, POWER_REBOOT);
}

TEST_F(PlayerTest, DoesNotPlayWithoutItsInstallation)
{
    QDir().rmdir("user/firmware");
    const std::unique_ptr<Player> player(Player::instance(true));
    // instance() still returns an object, so callers have to ask isInitialised() and can't go by a
    // null pointer.
    EXPECT_FALSE(player->isInitialised());
}
