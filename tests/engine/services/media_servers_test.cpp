#include "engine/services/media_servers.h"

#include <gtest/gtest.h>

#include <QSemaphore>

#include "engine/citp/media_thread.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/services/media_index.h"
#include "engine/show/heads/heads.h"
#include "tests/support/messages.h"
#include "tests/support/rig.h"
#include "tests/support/two_hosts.h"

namespace
{

// "0-4 Dawn|5-5 Dusk"
std::string rangesText(const PersonRange *ranges, int count)
{
    QStringList texts;
    for (int i = 0; i < count; ++i)
        texts += QString("%1-%2 %3").arg(ranges[i].low).arg(ranges[i].high).arg(ranges[i].name);
    return texts.join('|').toStdString();
}

TEST(MediaServers, TheIndexNamesTheImagesOfTheNearestBank)
{
    const DataDirectory data;
    media_server_add(MEDIA_TYPE_VENDREL, "Left", 1, 1, 1, 0, 0);
    EXPECT_EQ(media_read_index_csv(0, 0), 0);
    EXPECT_STREQ(media_index.images()[7].name, "Img 7");
    data.write("thumbs/Left/index.csv", "2 0 a.jpg Dawn\r\n"
                                        "2,5,../../b.jpg,Dusk\n"
                                        "not a line\n2,256,c.jpg,Beyond\n-1,0,c.jpg,Below\n"
                                        "4,1,d.txt,Sixteen letters and more,1,2,3,4,Long, text\n"
                                        "9,0,none,none,0,0,0,0,\n");
    const char *numbered = "0-0 Img 0|1-1 Img 1";
    const std::pair<int, const char *> cases[] = {
        {1, numbered},
        {2, "0-4 Dawn|5-5 Dusk"},
        {3, "0-4 Dawn|5-5 Dusk"},
        {4, "1-1 Sixteen letters|2-2 Add"},
        {6, "1-1 Sixteen letters"},
        {200, numbered},
    };
    for (const auto &[bank, expected] : cases) {
        ASSERT_EQ(media_read_index_csv(0, bank), 1);
        EXPECT_EQ(rangesText(media_index.images(), std::min(media_index.image_count, 2)), expected) << bank;
    }
    media_read_index_csv(0, 2);
    EXPECT_EQ(rangesText(media_index.banks(), media_index.bank_count),
              "2-3 Dawn|4-8 Sixteen letters|9-9 none");
    EXPECT_EQ(media_thumb_slot(int(media_index.images()[1].icon)), data.path("thumbs/Left/.._.._b.jpg"));
    EXPECT_STREQ(media_thumb_slot(int(media_index.banks()[2].icon)), "");
}

TEST(MediaServers, ANameLeadsToNoFolderOutsideTheThumbnails)
{
    const DataDirectory data;
    data.write("show/precious.shw", "x");
    const std::tuple<int, const char *, uint32_t, const char *> cases[] = {
        {5, "../show", 0, "thumbs/.._show"},
        {5, "..", 0x0201000A, "thumbs/10.0.1.2"},
        {12, "Named", 0, "thumbs/local"},
        {14, "", 0x0201000A, "thumbs/10.0.1.2"},
        {5, "..", 0, nullptr},
    };
    for (const auto &[type, name, address, folder] : cases) {
        media_set_next_slot(49);
        media_server_add(type, name, address, 1, 0, 0, 0);
        char path[PATH_FIELD_SIZE];
        EXPECT_EQ(media_thumb_dir(49, path), folder != nullptr);
        EXPECT_EQ(path, folder ? data.path(folder) : "");
        const QString thumbnail = QString(folder ? folder : "thumbs") + "/thumb1_1.jpg";
        data.write(thumbnail, "x");
        media_delete_thumbs(49);
        EXPECT_EQ(data.has(thumbnail), !folder);
    }
    EXPECT_TRUE(data.has("show/precious.shw"));
}

TEST(MediaServers, LayerHeadsAreMarkedAndLabelled)
{
    Rig rig;
    const Rig::Heads heads = rig.patch(
        make_personality("Maker", "Layer", {{ATTRIB_INTENSITY}, {ATTRIB_GOBO2}, {ATTRIB_GOBO1}}), 40);
    rig.data.write("thumbs/Left/index.csv", "0 0 a.jpg Dawn\n3 1 b.jpg Rain\n");
    media_server_add(MEDIA_TYPE_MSEX, "Left", 1, 40, 2, MEDIA_ENABLED, 0);
    const auto marked = [&](size_t i) { return bool(head_table[heads[i] + 2].state & STATE_MEDIA_HEAD); };
    EXPECT_TRUE(!marked(0) && marked(1) && marked(32) && !marked(33));
    EXPECT_EQ(head_table[heads[32]].media_layer, 31);

    media_server_add(MEDIA_TYPE_MSEX, "No heads yet", 2, 8, 0, MEDIA_ENABLED, 0);
    int count;
    EXPECT_EQ(media_value_label(heads[0] + 2, &count, 0, 1), nullptr);
    EXPECT_EQ(media_value_label(heads[1], &count, 0, 1), nullptr);
    const PersonRange *labels = media_value_label(heads[1] + 1, &count, 0, 1);
    EXPECT_EQ(rangesText(labels, count), "0-2 Dawn|3-3 Rain");
    EXPECT_FALSE(media_servers[0].has(MEDIA_REQUEST_IN_PROGRESS));
    Rig::set(heads[1], ATTRIB_GOBO2, 3);
    labels = media_value_label(heads[1] + 2, &count, 1, 1);
    EXPECT_EQ(rangesText(labels, count), "1-1 Rain");
    EXPECT_TRUE(media_servers[0].has(MEDIA_REQUEST_IN_PROGRESS | MEDIA_REFRESH_REQUESTED));

    media_clear_by_first_head(2);
    media_mark_heads();
    EXPECT_FALSE(marked(1));
}

TEST(MediaServers, ABitmapHeadNamesItsImagesByBank)
{
    Rig rig;
    const int head = rig.patch(make_personality("Generic", "Bitmap", {{ATTRIB_GOBO2}, {ATTRIB_GOBO1}}))[0];
    media_server_add(MEDIA_TYPE_MSEX, "Left", 1, 1, 0, 0, 0);
    const std::tuple<int, int, const char *> cases[] = {
        {1, 0, "No Pic"},   {4, 9, "Pic 4-9"},        {63, 1, "Reserved"},   {69, 2, "Gif 2-2"},
        {72, 2, "Mov 9-2"}, {126, 39, "10 hours"},    {126, 45, "Timer 45"}, {127, 6, "Left"},
        {127, 7, "Serv 2"}, {127, 56, "Input Chans"}, {128, 0, "IC 0 "},
    };
    for (const auto &[bank, image, name] : cases) {
        Rig::set(head, ATTRIB_GOBO2, bank);
        int count;
        const PersonRange *labels = media_value_short_label(head + 1, &count);
        ASSERT_EQ(count, 255);
        EXPECT_STREQ(labels[image].name, name);
    }
}

TEST(MediaServers, TheUserIsToldWhyAServerCannotBeReached)
{
    const TwoHosts hosts;
    const std::tuple<uint32_t, const char *, std::vector<std::string>> cases[] = {
        {0, "10.77.0.2", {"Media server 3 not enabled"}},
        {MEDIA_ENABLED, "0.0.0.0", {"Media server 3 no IP address set"}},
        {MEDIA_ENABLED, "10.77.0.99", {"Media server 3, no response from IP address"}},
        {MEDIA_ENABLED, "10.77.0.2", {}},
        {MEDIA_ENABLED, "127.0.0.1", {}},
    };
    for (const auto &[flags, ip, errors] : cases) {
        media_set_next_slot(2);
        media_server_add(MEDIA_TYPE_MSEX, "Left", address(ip), 1, 0, flags, 0);
        EXPECT_EQ(media_connect_status(2), errors.empty()) << ip;
        EXPECT_EQ(take_messages(), errors);
    }
}

TEST(MediaServers, AWorkerThatStaysBusyIsMadeAnew)
{
    static QSemaphore polls;
    static int made;
    struct NeverIdle : MediaThreadWorker {
        void begin() override {}
        void poll() override
        {
            media_touch_activity();
            polls.release();
        }
    };
    media_make_worker = []() -> MediaThreadWorker * { return ++made, new NeverIdle; };
    media_server_add(MEDIA_TYPE_MSEX, "Left", 1, 1, 0, MEDIA_REQUEST_IN_PROGRESS, 0);
    engine_tick = 100;
    media_task_tick();
    polls.acquire();
    media_thread_stop(true);
    media_make_worker = nullptr; // so that no further poll shows it to be alive
    engine_tick += 666;
    media_task_tick();
    EXPECT_TRUE(media_servers[0].has(MEDIA_REQUEST_IN_PROGRESS));
    ++engine_tick;
    media_task_tick();
    EXPECT_FALSE(media_servers[0].has(MEDIA_REQUEST_IN_PROGRESS));

    media_make_worker = []() -> MediaThreadWorker * { return ++made, new NeverIdle; };
    media_request_task();
    media_task_tick();
    polls.acquire();
    media_thread_stop(true);
    EXPECT_EQ(made, 2);
}

} // namespace
