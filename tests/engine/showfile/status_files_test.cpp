// What outlives a restart beside the show.
#include "engine/showfile/status_files.h"

#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/foundation/host/host.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/playback_status.h"
#include "engine/showfile/program_status.h"
#include "engine/showfile/show_file.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"

// Collects what keep_status_item() is called with. It outlives a test, so it has to be cleared
// between two reads that are judged apart.
static std::vector<std::vector<int>> status_items;

// Stands in for the program's handler of a playback found in the file, and writes its arguments
// down in their order instead of starting anything.
static int keep_status_item(int playback, int page, int flags, int level, int a, int b, int value)
{
    status_items.push_back({playback, page, flags, level, a, b, value});
    return 1;
}

// The comma expression installs the handler while static objects are initialised, before the first
// test runs; the bool is there just to have something to initialise.
static const bool listening = (host_status_file_item = keep_status_item, true);

// Starts each test from the show's defaults, with an empty patch and a console folder inside the
// test's own data directory, so that hardware files are written there.
class StatusFiles : public testing::Test
{
protected:
    StatusFiles()
    {
        show_set_defaults();
        console = data.path("console").toUtf8();
        console_files_folder = console;
        // The file is there for the sake of its folder, as calibration_write() fails when the
        // folder doesn't exist.
        data.write("console/.keep", "");
    }

    EmptyPatch patch;
    // Refers into patch, which therefore has to be declared, and so constructed, before it.
    const DataDirectory &data = patch.data;
    QByteArray console;
    // Room for 159 characters and the null; the test of long paths below counts on this size.
    char name[160] = "";
};

TEST_F(StatusFiles, TheNextStartFindsTheShowAndTheSetup)
{
    option_web_server_port = 8123;
    EXPECT_EQ(status_write_file("/shows/tour.shw", nullptr), 1);
    // Changed after writing, so that the 8123 can come from nowhere but the file.
    option_web_server_port = 0;
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "/shows/tour.shw");
    EXPECT_EQ(option_web_server_port, 8123);
    // A read that succeeds makes the copy, not the write. The fallback is therefore a file that
    // has been read to its end at least once.
    EXPECT_EQ(data.read("show/laststatus.dat"), data.read("show/status.dat"));

    file_writes_off = 1;
    EXPECT_EQ(status_write_file("/other.shw", nullptr), 0);
}

TEST_F(StatusFiles, ADamagedOneIsReplacedByTheLastGoodOne)
{
    status_write_file("/shows/tour.shw", nullptr);
    // Makes the last good copy that the reads below fall back on.
    status_read_file(name, nullptr);
    // It has a version line and nothing behind it, which isn't enough for a complete file. The
    // read leaves it as it is and takes the copy.
    data.write("show/status.dat", "V,0099,\"Ardova 1\";\n");
    const LogCapture log;
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "/shows/tour.shw");
    EXPECT_TRUE(log.lines().contains("Loaded status last file"));
    EXPECT_EQ(data.read("show/status.dat"), "V,0099,\"Ardova 1\";\n");

    const QByteArray last = data.read("show/laststatus.dat");
    // The first half may parse well as far as it goes. It must neither count as complete nor
    // replace the copy, or the good state would be lost.
    data.write("show/status.dat", last.left(last.size() / 2));
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "/shows/tour.shw");
    EXPECT_EQ(data.read("show/laststatus.dat"), last) << "a cut file isn't a good one";

    // Another program's own name.
    status_file_name = "show/scstatus.dat";
    status_write_file("/shows/room.shw", nullptr);
    EXPECT_TRUE(data.has("show/scstatus.dat"));
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "/shows/room.shw");

    // The name still holds the path of the read before, and a failed read has to empty it.
    EXPECT_EQ(status_read_file(name, "/no/profile"), 0);
    EXPECT_STREQ(name, "");
}

TEST_F(StatusFiles, PasswordsOfOldFilesStandInNoCopy)
{
    strcpy(option_wireless_ssid, "backstage");
    status_write_file("/shows/tour.shw", nullptr);
    QByteArray old = data.read("show/status.dat");
    // The text sought is 14 characters long, and 13 is the place between the last two quotes, so
    // the insertion fills the empty string.
    const int key = old.indexOf("\"backstage\",\"\"") + 13; // behind the network's name
    // If the text isn't found, indexOf() gives -1 and key is 12, which stops the test here.
    ASSERT_GT(key, 13);
    old.insert(key, "sesame");
    data.write("show/status.dat", old);
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(option_wireless_key, "sesame");
    EXPECT_STREQ(name, "/shows/tour.shw");
    // The copy isn't byte for byte in this case: the password is taken out of it and goes to
    // secrets.dat.
    EXPECT_FALSE(data.read("show/laststatus.dat").contains("sesame"));
    EXPECT_TRUE(data.read("secrets.dat").contains("sesame"));
}

TEST_F(StatusFiles, TheConsoleThatTheUserChoseOutlivesItsLink)
{
    // 0 stands for no choice and has to be restored like an address. The 1 set before reading
    // would show a zero that was skipped.
    for (const uint32_t chosen : {0x0500004du, 0u}) {
        comms_target_ip = chosen;
        show_data_sync_ip = 0; // it was switched off first
        status_write_file("", nullptr);
        comms_target_ip = 1;
        EXPECT_EQ(status_read_file(name, nullptr), 1);
        EXPECT_EQ(comms_target_ip, chosen);
        EXPECT_EQ(show_data_sync_ip, 0u);
    }
}

TEST_F(StatusFiles, TheHomeConsoleAndTheNetworkPortAreFoundAgain)
{
    const ChosenPort port = {"enx00e04c680001", 0x0500004d};
    for (const char *file : {"show/status.dat", "vestatus.dat", "grstatus.dat"}) {
        SCOPED_TRACE(file);
        // Just this file carries the addresses of the home and show consoles; the other two leave
        // the zeros. The port's name and address come back from all three.
        const bool sceniva = file == std::string("show/status.dat");
        comms_home_ip = 0x0600004d;
        comms_show_ip = 0x0700004d;
        chosen_port = port;
        EXPECT_TRUE(sceniva                               ? status_write_file("", nullptr)
                    : file == std::string("grstatus.dat") ? status_write_capture_file(file)
                                                          : status_write_server_file(file));
        comms_home_ip = comms_show_ip = 0;
        chosen_port = {};
        EXPECT_TRUE(sceniva ? status_read_file(name, nullptr) : status_read_capture_file(file));
        EXPECT_EQ(comms_home_ip, sceniva ? 0x0600004du : 0u);
        EXPECT_EQ(comms_show_ip, sceniva ? 0x0700004du : 0u);
        EXPECT_STREQ(chosen_port.name, port.name);
        EXPECT_EQ(chosen_port.ip, port.ip);
    }
}

TEST_F(StatusFiles, AShowWhosePathIsCutIsNotRemembered)
{
    const LogCapture log;
    const QByteArray path = data.path("show/" + QString(200, 'x') + ".shw").toUtf8();
    // The second path is as long as a cut one would be: 159 characters fill the buffer. With that
    // length the reader can't tell a whole path from the front of a longer one, and no such file
    // exists here, so it is refused.
    for (const QByteArray &remembered : {path, path.left(159)}) {
        status_write_file(remembered, nullptr);
        EXPECT_EQ(status_read_file(name, nullptr), 1);
        EXPECT_STREQ(name, "");
    }
    // Its 155 characters would fit, but the path is completed with the data directory when it is
    // read, and then it is longer than 159.
    status_write_file("show/" + QByteArray(150, 'x'), nullptr); // it fits without the data directory
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "");
    EXPECT_EQ(log.lines().filter("path is too long").size(), 3);

    // The same text as the cut path above, but now the file is created first. That it exists is
    // what makes a path of full length acceptable.
    const QByteArray longest = data.path("show/" + QString(159 - data.path("show/").size(), 'x')).toUtf8();
    QFile(longest).open(QIODevice::WriteOnly);
    status_write_file(longest, nullptr);
    status_read_file(name, nullptr);
    EXPECT_EQ(name, longest);
}

TEST_F(StatusFiles, TheShowIsFoundInACopyOfTheDataDirectory)
{
    const QByteArray profile = data.path("profile.dat").toUtf8();
    // Both the usual status file and one at a given path have to carry a show path that can move
    // with the data directory.
    for (const char *file : {"", profile.constData()})
        status_write_file(data.path("show/tour.shw").toUtf8(), file);
    const QTemporaryDir other;
    ASSERT_TRUE(datadir_copy_tree(other.filePath("data"), data.path(), false, false));
    // From here on the old directory still exists, so a path stored in full would go unnoticed but
    // for the comparison with the new one.
    datadir_use(other.filePath("data"));
    for (const char *file : {"", profile.constData()}) {
        EXPECT_EQ(status_read_file(name, file), 1);
        EXPECT_EQ(QString(name), other.filePath("data/show/tour.shw"));
    }
}

TEST_F(StatusFiles, TheConsolesHardware)
{
    calibration_words[3] = 0x1234;
    calibration_level = 90;
    option_country = 4;
    snprintf(console_serial, sizeof console_serial, "A-17");
    EXPECT_EQ(calibration_write(), 1);
    EXPECT_EQ(coreparams_write(), 1);
    calibration_words[3] = calibration_level = option_country = 0;
    console_serial[0] = 0;
    // The result speaks of the status file, which is missing. The calibration and the core
    // parameters are loaded all the same, so 0 doesn't mean that nothing has changed.
    EXPECT_EQ(status_read_file(name, nullptr), 0); // only these are there
    EXPECT_EQ(calibration_words[3], 0x1234);
    EXPECT_EQ(calibration_level, 90);
    EXPECT_EQ(option_country, 4);
    EXPECT_STREQ(console_serial, "A-17");
    EXPECT_EQ(setup_universe_count, 8); // at least

    data.write("console/calibrate.dat", "V,0099;t1,1,2,3,4,0;");
    EXPECT_EQ(calibration_read(), 1);
    // There is no 70 in the record and the level was 90 before, so the reader itself puts in this
    // value.
    EXPECT_EQ(calibration_level, 70);

    console_files_folder = "/no/such/folder";
    EXPECT_EQ(calibration_write(), 0);
    EXPECT_EQ(coreparams_read(), 0);
}

TEST_F(StatusFiles, PlaybacksGoOnWhereTheyWere)
{
    CueStack stack = {};
    playback_run[3] = {&stack, 7, 0x11, 0x22, 1};
    // Page 500 is out of range, so this playback must not reach the handler; the one on page 7
    // does.
    playback_run[201] = {&stack, 500, 1, 2, 1};
    const QByteArray path = data.path("playbacks.dat").toUtf8();
    EXPECT_EQ(playback_status_write_file(path), 1);
    EXPECT_EQ(playback_status_read_file(path, 0, 0, 5), 1);
    EXPECT_EQ(status_items, (std::vector<std::vector<int>>{{3, 7, 0x11, 0x22, 1, 0, 5}})); // page 500 is none

    status_items.clear();
    // The file is readable, so the result is 1, but its time lies before the limit and no item is
    // handed on. A word that doesn't match has the same effect in the next line.
    EXPECT_EQ(playback_status_read_file(path, 0xffffffff, 0, 5), 1); // too old
    EXPECT_EQ(playback_status_read_file(path, 0, 9, 5), 1);          // another word
    EXPECT_EQ(playback_status_read_file("", 0, 0, 5), 0);
    EXPECT_TRUE(status_items.empty());
}

// ---- The media server ----

TEST_F(StatusFiles, TheMediaServersOwnSettings)
{
    identity_words[IDENTITY_WINDOW_WIDTH] = 1920;
    identity_uuid = QUuid("{00112233-4455-6677-8899-aabbccddeeff}");
    // Double quotes enclose strings in the file, so those within the name are written as single
    // ones. The negative x is a screen to the left of the first.
    output_screen = {"HDMI \"1\"", -1920, 0, 1920, 1080};
    strcpy(sound_device_name, "hw:CARD=PCH,DEV=0");
    EXPECT_EQ(status_write_server_file("vestatus.dat"), 1);
    // This puts the window's width back to 600; the screen and the sound device are cleared by
    // hand below. What is found later is from the file.
    show_set_defaults();
    output_screen = {};
    sound_device_name[0] = 0;
    EXPECT_EQ(identity_words[IDENTITY_WINDOW_WIDTH], 600u);
    EXPECT_EQ(status_read_capture_file("vestatus.dat"), 1);
    EXPECT_EQ(identity_words[IDENTITY_WINDOW_WIDTH], 1920u);
    EXPECT_EQ(identity_uuid, QUuid("{00112233-4455-6677-8899-aabbccddeeff}"));
    EXPECT_STREQ(output_screen.name, "HDMI '1'");
    EXPECT_EQ(output_screen.x, -1920);
    EXPECT_EQ(output_screen.height, 1080);
    EXPECT_STREQ(sound_device_name, "hw:CARD=PCH,DEV=0");
    EXPECT_EQ(status_read_capture_file("missing.dat"), 0);
}

// Keeps feeds and their outputs in two vectors of the same length. Just setFeed() makes them
// longer, so an output can be set or asked for only where a feed has been set.
class TestFeeds : public CaptureFeeds
{
public:
    int count() const override { return int(feeds.size()); }
    CaptureFeed feed(int index) const override { return feeds[size_t(index)]; }
    void setFeed(int index, const CaptureFeed &feed) override
    {
        if (index >= count())
            feeds.resize(size_t(index) + 1), outputs.resize(size_t(index) + 1);
        feeds[size_t(index)] = feed;
    }
    CaptureOutput output(int index) const override { return outputs[size_t(index)]; }
    void setOutput(int index, const CaptureOutput &output) override { outputs[size_t(index)] = output; }

    std::vector<CaptureFeed> feeds;
    std::vector<CaptureOutput> outputs;
};

TEST_F(StatusFiles, TheFeedsOfTheScreenCapture)
{
    TestFeeds feeds;
    capture_feeds = &feeds;
    feeds.setFeed(0, {1, -1920, 0, 1920, 1080, true, 640, 360, 25, "Left screen", true});
    // Commas and semicolons separate fields and records in the file; within a quoted name they
    // have to survive.
    feeds.setFeed(1, {0, 5, 6, 7, 8, false, 9, 10, 30, "a, b; \"c\"", false});
    feeds.setOutput(1, {true, 55, 1, 3, "RGBW", 16, 8, 2, 4, true, "my.shw", 101});
    option_ip = 0x0100A8C0;
    EXPECT_EQ(status_write_capture_file("grstatus.dat"), 1);

    TestFeeds read;
    // It starts empty, so the reader has to create both feeds before it sets the output of the
    // second.
    capture_feeds = &read;
    option_ip = 0;
    EXPECT_EQ(status_read_capture_file("grstatus.dat"), 1);
    ASSERT_EQ(read.count(), 2);
    EXPECT_EQ(read.feeds[0].x, -1920);
    EXPECT_TRUE(read.feeds[0].keep_aspect_ratio);
    EXPECT_EQ(read.feeds[0].frames_per_second, 25);
    EXPECT_STREQ(read.feeds[0].name, "Left screen");
    EXPECT_TRUE(read.feeds[0].bilinear);
    EXPECT_STREQ(read.feeds[1].name, "a, b; 'c'");
    EXPECT_EQ(read.outputs[1].intensity, 55);
    EXPECT_STREQ(read.outputs[1].pixel_layout, "RGBW");
    EXPECT_EQ(read.outputs[1].columns, 16);
    EXPECT_EQ(read.outputs[1].rows, 8);
    EXPECT_STREQ(read.outputs[1].show_file, "my.shw");
    EXPECT_EQ(read.outputs[1].grid, 101);
    EXPECT_EQ(option_ip, 0x0100A8C0u);

    // An older layout without the field for bilinear, which has to end as false although feed 0
    // had it set. The output numbered 09 belongs to no feed and must be passed over: setOutput()
    // would write behind the end of the vector.
    data.write("old.dat", "V,0048;ef,00,0,0,0,1,1,0,1,1,19,old,1;ed,09,1,200,0,0,\"RGB\",1,1,1,1,0,\"\",0;");
    EXPECT_EQ(status_read_capture_file("old.dat"), 1);
    EXPECT_STREQ(read.feeds[0].name, "old");
    EXPECT_FALSE(read.feeds[0].bilinear);
    EXPECT_EQ(read.count(), 2);
    // The feeds are local to this test, and the global pointer must not outlive them.
    capture_feeds = nullptr;
}
