#include "media/src/shell/player/player.h"

#include <QApplication>
#include <QDir>
#include <QUuid>
#include <QWidget>
#include <gtest/gtest.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/showfile/setup.h"
#include "media/src/render/thumbnail.h"
#include "media/src/msex/msex_server.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/base/engine_setup.h"
#include "tests/support/data_directory.h"
#include "tests/support/media_files.h"
#include "tests/support/two_hosts.h"

namespace
{
class PlayerTest : public testing::Test
{
protected:
    PlayerTest()
    {
        QDir::setCurrent(data.path());
        QDir().mkpath("user/firmware");
    }

    static auto passes()
    {
        const QMutexLocker lock(&enginePassMutex);
        return engine_tick;
    }

    static bool engine_runs()
    {
        const auto before = passes();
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
        for (int byte = int(value->width()) - 1; byte >= 0; --byte)
            levels += char(value->defaultText().toUInt() >> 8 * byte);
    }
    return levels.leftJustified(int(layer.values.width()), 0, true);
}

void set_full_size(QByteArray &levels)
{
    constexpr int scale_x = 5, scale_y = 7;
    levels[scale_x] = levels[scale_y] = char(0x80);
}
} // namespace

TEST_F(PlayerTest, RunsTheEngineAlsoWhileItsWindowIsHidden)
{
    std::unique_ptr<Player> player(Player::instance(true));
    ASSERT_TRUE(player && player->isInitialised());
    EXPECT_EQ(Player::instance(true), player.get());
    EXPECT_FALSE(waitFor([] { return passes() > 0; }, 300));
    const auto streams = [](int source) { return mp_get_layer_thumb(unsigned(source), 0).has_value(); };
    constexpr int output = 8;
    for (int i = 0; i < 2; ++i) {
        player->showWindow();
        EXPECT_TRUE(engine_runs());
        EXPECT_TRUE(waitFor([&] { return streams(output) && !streams(1); })) << "the layers play nothing";
        hide_windows();
        EXPECT_TRUE(waitFor([&] { return !streams(output); }));
        EXPECT_TRUE(engine_runs()) << "consoles would lose the server";
        EXPECT_FALSE(streams(output)) << "a frame that was still on its way";
    }
    player->showWindow();
    EXPECT_TRUE(waitFor([&] { return streams(output); }));
    bool warned = false;
    QObject::connect(player.get(), &Player::resourcesInvalid, [&warned] { warned = true; });
    player.reset(); // while it plays
    EXPECT_TRUE(warned);
    EXPECT_EQ(Player::instance(), nullptr);
}

TEST_F(PlayerTest, ADeskBringsUpAPictureOfTheLibrary)
{
    data.write("show/media/index.csv", "10,0,none,none,1\n" + makeMedia(data, "010_Test", "001_Red.png"));
    QImage picture(64, 36, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(data.path("show/media/010_Test/001_Red.png")));
    const std::unique_ptr<Player> player(Player::instance(true));
    player->showWindow();

    OutputLayerPersonality output;
    MediaLayerPersonality layer(LayerContext(0, ""));
    QByteArray levels = default_levels(output), layer_levels = default_levels(layer);
    set_full_size(levels);
    set_full_size(layer_levels);
    constexpr int folder = 21, file = 22;
    layer_levels[folder] = 10;
    layer_levels[file] = 1;
    const QByteArray header("Art-Net\0\0\x50\0\x0e\0\0\0\0\2\0", 18);
    const QByteArray packet = header + (levels + QByteArray(50, 0) + layer_levels).leftJustified(512, 0);
    const int desk = hosts.socketThere("10.77.0.2", 6454);
    Thumbnail *thumbnail = player->createThumbnail(40, 30, 10); // other tests share the screen
    QImage shown;
    QObject::connect(thumbnail, &Thumbnail::thumb, [&](const QImage &image) { shown = image; });
    EXPECT_TRUE(waitFor([&] {
        TwoHosts::send(desk, "10.77.0.1", 6454, packet.constData(), packet.size());
        return !shown.isNull() && shown.pixelColor(20, 15) == Qt::red;
    }));
    player->removeThumbnail(thumbnail);
    EXPECT_TRUE(shown.isNull());
}

TEST_F(PlayerTest, KeepsItsIdentity)
{
    QByteArray first;
    for (int i = 0; i < 2; ++i) {
        const std::unique_ptr<Player> player(Player::instance(true));
        ASSERT_FALSE(identity_uuid.isNull());
        const QByteArray now = identity_uuid.toByteArray();
        EXPECT_TRUE(data.read(VENDREL_STATUS_FILE).contains(now));
        EXPECT_TRUE(first.isEmpty() || first == now);
        first = now;
    }
}

// A console can have asked for it.
TEST_F(PlayerTest, PlaysInFullModeWhenQuickModeIsStored)
{
    delete Player::instance(true); // writes the file
    QByteArray status = data.read(VENDREL_STATUS_FILE);
    const int options = status.indexOf("E1,") + 3;
    ASSERT_GT(options, 2);
    data.write(VENDREL_STATUS_FILE, status.replace(options, 8, "00000800"));
    const std::unique_ptr<Player> player(Player::instance(true));
    EXPECT_FALSE(player->quickMode());
}

TEST_F(PlayerTest, DoesNotPlayWithoutItsInstallation)
{
    QDir().rmdir("user/firmware");
    const std::unique_ptr<Player> player(Player::instance(true));
    EXPECT_FALSE(player->isInitialised());
}
