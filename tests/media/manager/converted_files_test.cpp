/*
 * Follows the states of films through conversions, moves and restarts of the server. come() and
 * go() tell of files in the folder, ask() and finish() of conversions, and record() gives the text
 * from which read() restores the states later. A record line holds a date in nanoseconds, a length
 * and a name, which may end in a slash; a film's state follows from its lines together with the
 * files found. Libraries go by the number of the folder, so 014_A and 014_B belong together.
 */
#include "media/src/manager/converted_files.h"

#include <gtest/gtest.h>

namespace
{

constexpr qint64 second = 1'000'000'000;

// The states of a server that starts, with these files in the folder.
ConvertedFiles started(const QByteArray &record, const ConvertedFiles::Versions &found, qint64 written = 0)
{
    ConvertedFiles files;
    files.read(record, written, found);
    return files;
}

} // namespace

TEST(ConvertedFiles, AreRememberedAlsoForOlderServers)
{
    using S = FilmSource;
    const FileStamp cut = {100 * second, 5};
    const struct {
        const char *record;
        S::State state, stateWhenGone;
    } cases[] = {
        {"100000000000 5 014_A/001_a.mov\n", S::MADE, S::AWAY},
        {"100000000000 5 014_A/001_a.mov\n0 -1 014_A/001_a.mov/\n", S::FAILED, S::WAITING},
        {"100000000000 5 014_A/001_a.mov\n100000000000 5 014_A/001_a.mov/\n", S::REPLACED, S::WAITING},
        {"100000000000 5 014_A/001_a.mov/\n", S::AWAY, S::AWAY},
        {"0 -1 014_A/001_a.mov/\n", S::WAITING, S::WAITING},
        {"0 -1 014_A/001_a.mov\n", S::MADE, S::WAITING},
    };
    for (const auto &c : cases) {
        // The line with the bare slash makes the difference for a film noted as 0 -1: with it the
        // film is MADE, without it, as in the record of an older server below, WAITING.
        const QByteArray record = QByteArray("0 -1 /\n") + c.record;
        const ConvertedFiles files = started(record, {{"014_A/001_a.mov", cut}});
        EXPECT_EQ(files.source("014_A/001_a.mov").state, c.state) << c.record;
        // Reading and writing again must change nothing, or a state would drift with each start.
        EXPECT_EQ(files.record(0), record);
        EXPECT_EQ(started(record, {}).source("014_A/001_a.mov").state, c.stateWhenGone) << c.record;
    }
    const ConvertedFiles waited = started("0 -1 014_A/001_a.mov\n", {{"014_A/001_a.mov", cut}});
    EXPECT_EQ(waited.source("014_A/001_a.mov").state, S::WAITING)
        << "an older server had still to convert it";
    // Folder B has no date of its own, but the film has the date and length noted for folder A.
    const ConvertedFiles moved =
        started("100000000000 5 014_A/001_a.mov/\n0 -1 014_B/001_a.mov\n", {{"014_B/001_a.mov", cut}});
    EXPECT_TRUE(moved.source("014_B/001_a.mov").tellsOf(cut)) << "or would have converted it anew";
}

// Also where copying has given every file another date; but a new cut can be as long as the one before.
TEST(ConvertedFiles, KnowsItsFilesByTheirDatesUnlessTheseWereLost)
{
    const QString name = "014_A/001_a.mov";
    const FileStamp cut = {5000 * second, 5};
    // The record is given the time 9000 s. When reading is told the same time, dates count: 8000
    // instead of 5000 is a new cut. Told 20001, it takes the dates for lost and the length
    // decides: 5 is known, 6 is new. Differences of 2 seconds or exactly one hour are let pass.
    const QByteArray record =
        started("5000000000000 5 014_A/001_a.mov\n", {{name, cut}}).record(9000 * second);
    const struct {
        const char *what;
        FileStamp found;
        qint64 written;
        bool isKnown;
    } cases[] = {
        {"on a disk that counts every other second", {5002 * second, 5}, 9000, true},
        {"on a disk without time zones", {(5000 + 3600) * second, 5}, 9000, true},
        {"in a copy without dates", {20000 * second, 5}, 20001, true},
        {"a new cut in such a copy", {20000 * second, 6}, 20001, false},
        {"a new cut of the same length", {8000 * second, 5}, 9000, false},
    };
    for (const auto &c : cases)
        EXPECT_EQ(started(record, {{name, c.found}}, c.written * second).source(name).tellsOf(c.found),
                  c.isKnown)
            << c.what;

    const QString another = "014_A/002_b.mov";
    const QByteArray both = started("5000000000000 5 014_A/001_a.mov\n5000000000000 5 014_A/002_b.mov\n",
                                    {{name, cut}, {another, cut}})
                                .record(9000 * second);
    // Both films are 3000 s later than noted while the record's time is unchanged, so even the one
    // of equal length is new.
    const FileStamp asLong = {8000 * second, 5}, longer = {8000 * second, 6};
    EXPECT_FALSE(
        started(both, {{name, asLong}, {another, longer}}, 9000 * second).source(name).tellsOf(asLong))
        << "two new cuts, one of the same length";
}

TEST(ConvertedFiles, AFileThatMovesKeepsItsState)
{
    const FileStamp cut = {100 * second, 5}, other = {200 * second, 5};
    ConvertedFiles files;
    for (const char *name : {"014_A/001_made.mov", "014_A/002_stopped.mov", "014_A/003_waits.mov"}) {
        files.come(name, cut, {});
        files.ask(name, {cut});
    }
    files.finish("014_A/001_made.mov", cut, true);
    files.finish("014_A/002_stopped.mov", cut, false);
    // Rows build on those before them: the fourth moves the film that the first brought to 014_B.
    const struct {
        const char *before, *after;
        FileStamp version;
        FilmSource::State state;
    } cases[] = {
        {"014_A/001_made.mov", "014_B/001_made.mov", cut, FilmSource::MADE},
        {"014_A/002_stopped.mov", "014_B/002_stopped.mov", cut, FilmSource::FAILED},
        {"014_A/003_waits.mov", "014_B/003_waits.mov", cut, FilmSource::WAITING},
        {"014_B/001_made.mov", "015_B/001_made.mov", cut, FilmSource::WAITING}, // into another library
        {"014_B/002_stopped.mov", "014_C/002_stopped.mov", other, FilmSource::WAITING},
    };
    for (const auto &c : cases) {
        // The new name comes first, while the old one still has the state it is to take over.
        files.come(c.after, c.version, {c.before});
        files.go(c.before);
        EXPECT_EQ(files.source(c.after).state, c.state) << c.after;
    }
    // The converted film stays with library 14 when its source goes to library 15, while a move
    // within 14 leaves nothing under the old name.
    EXPECT_EQ(files.source("014_B/001_made.mov").state, FilmSource::AWAY);
    EXPECT_EQ(files.source("014_A/001_made.mov").state, FilmSource::UNKNOWN);
}

TEST(ConvertedFiles, ANewCutWaitsHoweverTheOneBeforeEnds)
{
    const FileStamp before = {100 * second, 5}, cut = {200 * second, 5};
    const QString name = "014_A/001_a.mov";
    for (const bool succeeded : {true, false}) {
        ConvertedFiles files;
        files.come(name, before, {});
        files.ask(name, {before});
        // Asked for while the one before is still being converted, so the end of that one must not
        // settle the state.
        files.ask(name, {cut});
        files.finish(name, before, succeeded);
        EXPECT_EQ(files.source(name).state, FilmSource::WAITING);
        EXPECT_EQ(started(files.record(0), {{name, cut}}).source(name).state, FilmSource::WAITING);
        files.finish(name, cut, succeeded);
        EXPECT_EQ(files.source(name).state, succeeded ? FilmSource::MADE : FilmSource::FAILED);
    }
}

TEST(ConvertedFiles, WhatFailedWaitsOnceItIsAskedForAgain)
{
    const FileStamp cut = {100 * second, 5};
    const QString name = "014_A/001_a.mov";
    ConvertedFiles files;
    files.come(name, cut, {});
    files.ask(name, {cut});
    files.finish(name, cut, false);
    // The second request must clear the failure in the record at once, not when it ends.
    files.ask(name, {cut});
    EXPECT_EQ(started(files.record(0), {{name, cut}}).source(name).state, FilmSource::WAITING)
        << "the server was killed meanwhile";
    files.finish(name, cut, false);
    EXPECT_EQ(files.source(name).state, FilmSource::FAILED);
}

TEST(ConvertedFiles, OfTwoShowsWithOneFilmTheLastHasIt)
{
    const FileStamp cut = {100 * second, 5}, other = {100 * second, 6};
    ConvertedFiles files;
    const auto make = [&](const char *name, const FileStamp &version) {
        files.come(name, version, {});
        files.ask(name, {version});
        files.finish(name, version, true);
    };
    make("014_A/001_intro.mov", cut);
    // Both are film 001 of library 14, so they would become the same clip, and the later one takes
    // it.
    make("014_B/001_intro.avi", other);
    EXPECT_EQ(files.source("014_A/001_intro.mov").state, FilmSource::REPLACED);
    EXPECT_TRUE(files.isReplaced("014_A/001_intro.mov"));
    files.go("014_B/001_intro.avi");
    EXPECT_FALSE(files.isReplaced("014_A/001_intro.mov"));
    make("014_A/001_intro.mov", cut);
    EXPECT_EQ(files.source("014_B/001_intro.avi").state, FilmSource::WAITING) << "whenever it is back";

    // Older servers don't tell whose film it is, and one came while none ran.
    const QByteArray record = "100000000000 5 014_A/001_intro.mov/\n100000000000 6 014_B/001_intro.avi/\n";
    // The record has no line with a bare slash, so it stays open whose film was made; the one
    // found and the newcomer both wait.
    files = started(record, {{"014_A/001_intro.mov", cut}, {"014_C/001_intro.mov", {1, 1}}});
    EXPECT_EQ(files.source("014_A/001_intro.mov").state, FilmSource::WAITING);
    EXPECT_EQ(files.source("014_C/001_intro.mov").state, FilmSource::WAITING);
}
