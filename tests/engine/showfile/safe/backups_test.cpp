/*
 * Tests how a finished new file takes the place of a show, and what becomes of the old one.
 * replace() writes the content to a temporary file and calls show_replace_file(), which puts it at
 * the show's path. The old file is then dropped, kept under a given name, or put in backuparchive
 * if the option is on. The contents are plain digits, so a backup tells by itself which save it
 * came from. The age of a backup decides whether it may be overwritten, and make_old() sets it
 * through the file's time.
 */
#include "engine/showfile/safe/backups.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

#include "engine/foundation/files/unfinished_file.h"
#include "engine/show/settings/options.h"
#include "tests/support/data_directory.h"

namespace
{

class Backups : public testing::Test
{
protected:
    DataDirectory data;
    // Both paths are built from data, which must therefore be declared before them.
    const QByteArray show = data.path("show/a.shw").toUtf8();
    const QByteArray temporary = data.path("show/new").toUtf8();

    int replace(const QByteArray &content, const char *keep_as = nullptr)
    {
        data.write("show/new", content);
        return show_replace_file(temporary.constData(), show.constData(), keep_as);
    }

    QStringList archive() const { return QDir(data.path("backuparchive")).entryList(QDir::Files); }

    void make_old(const QString &name, int hours) const
    {
        QFile file(data.path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // Only the time of the last change is set back; the content stays.
        ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-3600 * hours),
                                     QFileDevice::FileModificationTime));
    }
};

TEST_F(Backups, OneForTheWeekdayThenOneForTheQuarterOfAnHour)
{
    option_backup_archive = 1;
    EXPECT_TRUE(replace("1"));
    EXPECT_TRUE(archive().isEmpty()) << "there was none before";

    // The first backup, for the weekday, gets "1", the content that "2" replaced.
    EXPECT_TRUE(replace("2"));
    ASSERT_EQ(archive().size(), 1);
    const QString weekday = "backuparchive/" + archive()[0];
    EXPECT_EQ(data.read(weekday), "1");

    // The weekday's backup is still young, so "2" goes into a second file and the first keeps its
    // "1".
    EXPECT_TRUE(replace("3"));
    ASSERT_EQ(archive().size(), 2);
    EXPECT_EQ(data.read(weekday), "1");

    // Both are young: the last one is only dropped.
    EXPECT_TRUE(replace("4"));
    EXPECT_EQ(archive().size(), 2);
    EXPECT_EQ(data.read("show/a.shw"), "4");
    EXPECT_EQ(QDir(data.path("show")).entryList(QDir::Files), QStringList("a.shw"));
}

TEST_F(Backups, ReplacesOldBackups)
{
    option_backup_archive = 1;
    // All seven days are prepared, so the test works on whichever day it runs.
    for (const char *day : {"mon", "tues", "wed", "thur", "fri", "sat", "sun"}) {
        const QString name = QString("backuparchive/backup%1.sbk").arg(day);
        data.write(name, "old");
        // One hour more than three days.
        make_old(name, 73);
    }
    replace("1");
    replace("2");
    int replaced = 0;
    for (const QString &name : archive())
        replaced += data.read("backuparchive/" + name) == "1";
    // Only today's backup may be replaced. The other six stay old, and no eighth file is added.
    EXPECT_EQ(replaced, 1);
    EXPECT_EQ(archive().size(), 7);

    // A quarter of an hour comes again each day.
    replace("3");
    // Only the names for a quarter of an hour contain a digit. At 13 hours such a file is old
    // enough to be replaced.
    for (const QString &name : archive().filter(QRegularExpression("\\d")))
        make_old("backuparchive/" + name, 13);
    replace("4");
    // The contents are joined, so it doesn't matter which of the files took the "3".
    QByteArray kept;
    for (const QString &name : archive())
        kept += data.read("backuparchive/" + name);
    EXPECT_TRUE(kept.contains("3"));
}

TEST_F(Backups, KeepsTheOldFileUnderItsOtherName)
{
    option_backup_archive = 0;
    const QByteArray last = data.path("show/lastshow.shw").toUtf8();
    for (const char *content : {"1", "2", "3"})
        EXPECT_TRUE(replace(content, last.constData()));
    // The name holds the file before the current one: with "3" in place it is "2", and "1" is
    // gone.
    EXPECT_EQ(data.read("show/lastshow.shw"), "2");
    EXPECT_TRUE(archive().isEmpty());
}

TEST_F(Backups, AFailureLeavesBothFiles)
{
    replace("1");
    // Without the new file there is nothing to move into place, and the old one must not have been
    // touched by then.
    QFile::remove(data.path("show/new"));
    EXPECT_FALSE(show_replace_file(temporary.constData(), show.constData(), nullptr));
    EXPECT_EQ(data.read("show/a.shw"), "1");

    FILE *full = fopen("/dev/full", "wb");
    // The text fits in the buffer of the stream, so this call still succeeds. The device refuses
    // it only when the buffer is written out, so the error has to be noticed on closing.
    fprintf(full, "a show");
    EXPECT_FALSE(file_close_synced(full));
}

} // namespace
