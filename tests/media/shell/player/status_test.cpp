/*
 * Checks how messages wait, show and disappear, with moments handed in instead of real waiting.
 * The first tests drive a MessageList directly: messages are added, expire drops those too old for
 * a given moment, and take returns the one to show. The others feed a PrioritisedStatusReceiver
 * with errors, statuses and progress and read back what it would display, so each step depends on
 * the calls before it.
 */
#include "media/src/shell/player/prioritised_status_receiver.h"
#include "media/src/base/thread_status_sender.h"

#include <QSet>
#include <gtest/gtest.h>

// Seconds after the newest message got its time. One that has none counts from now.
template <typename Message> static void expire_after(MessageList<Message> &list, int seconds)
{
    // back() needs at least one item, so call this only while something is still in the list.
    const QDateTime time = list.items.back().time;
    list.expire((time.isValid() ? time : QDateTime::currentDateTime()).addSecs(seconds));
}

TEST(MessageList, KeepsTextsAsLongAsOneReads)
{
    MessageList<StatusMessage> list;
    for (const char *text : {"one", "two", "three"})
        list.add({text, {}, StatusKind::Timed});
    // With equal times the messages must still leave in turn: all three remain after 1 second,
    // only the last after 2, and that one goes between 3 and 4.
    for (StatusMessage &message : list.items) // all at once
        message.time = list.items.back().time;
    expire_after(list, 1);
    EXPECT_EQ(list.items.size(), 3u);
    expire_after(list, 2);
    EXPECT_EQ(list.take().text, "three");
    expire_after(list, 3);
    EXPECT_EQ(list.items.size(), 1u);
    expire_after(list, 4);
    EXPECT_EQ(list.take().text, "");
}

TEST(MessageList, NothingStaysForEverWhenTheClockIsSetBack)
{
    MessageList<StatusMessage> list;
    list.add({"status", {}, StatusKind::Timed});
    // The moment lies an hour before the message's own time, which must drop it rather than keep
    // it for another hour.
    expire_after(list, -3600);
    EXPECT_TRUE(list.items.empty());
}

TEST(MessageList, AnErrorWaitsUntilItWasShown)
{
    MessageList<StatusMessage> list;
    list.add({"error", {}, StatusKind::Untimed});
    expire_after(list, 100);
    EXPECT_EQ(list.take().text, "error");
    expire_after(list, 4);
    EXPECT_TRUE(list.items.empty());
}

TEST(PrioritisedStatusReceiver, ShowsErrorsFirstAndTheLatestProgress)
{
    PrioritisedStatusReceiver receiver;
    receiver.partProgressSpeed(1, 2, "part", 25);
    EXPECT_FALSE(receiver.hasMessages());
    receiver.status("status");
    receiver.error("error");
    EXPECT_TRUE(receiver.hasMessages());
    EXPECT_EQ(receiver.takeStatus().text, "error");

    receiver.progress(5, 10, "x");
    receiver.progress(6, 10, "y");
    // Even 100 seconds later unfinished progress stays, while 10 of 10 below is gone after 2
    // seconds.
    expire_after(receiver.progressList, 100);
    const ProgressMessage shown = receiver.takeProgress(receiver.progressList);
    EXPECT_EQ(shown.text, "y");
    EXPECT_EQ(shown.done, 6u);
    receiver.progress(10, 10, "z");
    expire_after(receiver.progressList, 1);
    EXPECT_EQ(receiver.takeProgress(receiver.progressList).text, "z");
    expire_after(receiver.progressList, 2);
    EXPECT_EQ(receiver.takeProgress(receiver.progressList).text, "");
}

TEST(PrioritisedStatusReceiver, TellsHowFarTheWorkIsAndHowLongItTakes)
{
    // The remaining time is (total - done) / speed: (200 - 50) / 10 gives 15s, and 7300 / 1 gives
    // 2h 1m 40s. Exactly 3600 stays 60m, with a space where the seconds would be. Speed 0 leaves
    // out the time, and a finished part or a total of 0 leaves out the whole part.
    struct {
        size_t done, total;
        float speed;
        const char *line;
    } const cases[] = {
        {50, 200, 10, "Converting - a.mov (25%) (eta: 15s)"},
        {0, 7300, 1, "Converting - a.mov (0%) (eta: 2h 1m 40s)"},
        {0, 3600, 1, "Converting - a.mov (0%) (eta: 60m )"},
        {1, 3, 0, "Converting - a.mov (33%)"},
        {200, 200, 10, "Converting"},
        {0, 0, 10, "Converting"},
    };
    PrioritisedStatusReceiver receiver;
    EXPECT_EQ(receiver.line(), "");
    receiver.progress(1, 3, "Converting");
    for (const auto &c : cases) {
        receiver.partProgressSpeed(c.done, c.total, "a.mov", c.speed);
        EXPECT_EQ(receiver.line(), c.line);
    }
    receiver.error("No room");
    EXPECT_EQ(receiver.line(), "No room");
    EXPECT_TRUE(receiver.hasError());
}

TEST(PrioritisedStatusReceiver, TheLastErrorsComeAgain)
{
    PrioritisedStatusReceiver receiver;
    // Collects into a set, so neither order nor repeats matter; the empty text stands for seconds
    // without an error.
    const auto shown = [&receiver] { // each has its turn, and nothing else
        QSet<QString> texts;
        for (int second = 0; second < 12; ++second)
            texts += receiver.pastError(QDateTime::currentDateTime().addSecs(second));
        return texts;
    };
    receiver.error("Couldn't open '/convert/012_A/001_a.mp4'");
    receiver.error("Process timed out: /convert/012_A/002_b.mp4");
    receiver.error("Media conversion complete with errors");
    EXPECT_EQ(shown(), QSet<QString>({"", "Couldn't open '/convert/012_A/001_a.mp4'",
                                      "Process timed out: /convert/012_A/002_b.mp4"}));
    // This path has no leading slash, unlike the one in the error, and must match all the same.
    receiver.partProgress(0, 1, "convert/012_A/001_a.mp4"); // is tried again
    EXPECT_EQ(shown(), QSet<QString>({"", "Process timed out: /convert/012_A/002_b.mp4"}));
    receiver.error("Ignoring '003_c.mp4' in library 5: user libraries start at 10");
    receiver.forgetFile("/convert/012_A/002_b.mp4"); // they got another name
    // The error names only the file and library 5, so it has to be matched with the folder 005_A.
    receiver.forgetFile("/convert/005_A/003_c.mp4");
    EXPECT_EQ(shown(), QSet<QString>({""}));
}
