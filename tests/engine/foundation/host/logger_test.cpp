/*
 * Runs the logger against real files, a file size limit, a named pipe and child processes, and
 * reads back what arrived. LoggerTest gives a test its own directory, from which lines() takes the
 * one log; HangingLog puts a pipe there, so that the test decides when the log can write on. The
 * installed Logger is shared by the whole process, so a test that installs one takes it away again
 * before its directory goes. The limit on floods is tested through log_printf() and by asking
 * LogLimit with made-up times.
 */
#include <QBuffer>
#include <QDir>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>
#include <csignal>
#include <fcntl.h>
#include <string>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "engine/foundation/host/log_writer.h"
#include "engine/foundation/host/logger.h"
#include "tests/support/log_capture.h"

namespace
{

class LoggerTest : public testing::Test
{
protected:
    // Gives nothing unless there is exactly one log, so a second file fails a test just as a
    // missing one does.
    QStringList lines() const
    {
        const QStringList files = QDir(dir.path()).entryList({"*.log"});
        QFile file(dir.filePath(files.value(0)));
        if (files.size() != 1 || !file.open(QIODevice::ReadOnly))
            return {};
        return QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    }

    QTemporaryDir dir;
};

void print_with_tag(char tag, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintfWithFlag(LEVEL_INFO, tag, format, arguments);
    va_end(arguments);
}

TEST_F(LoggerTest, OneFileFromStartToStop)
{
    // Neither this line nor the one after stop() may reach the file: it must hold just the
    // starting and the stopping line.
    log_printf(LEVEL_ERROR, "before");
    EXPECT_FALSE(Logger::isEnabled(LEVEL_FATAL));
    Logger::start(QFileInfo(dir.filePath("vendrel")));
    // A start while the log runs must change nothing. If it made a second file, lines() would
    // return an empty list.
    Logger::start(QFileInfo(dir.filePath("second")));
    EXPECT_TRUE(Logger::isEnabled(LEVEL_INFO));
    EXPECT_FALSE(Logger::isEnabled(LEVEL_DEBUG));
    Logger::stop();
    Logger::stop();
    log_printf(LEVEL_ERROR, "after");

    const QString name = QDir(dir.path()).entryList({"*.log"}).value(0);
    EXPECT_TRUE(QRegularExpression("^vendrel_\\d{4}-\\d\\d-\\d\\d_[a-z]{3}_\\d\\d_\\d\\d_\\d\\d\\.log$")
                    .match(name)
                    .hasMatch())
        << qPrintable(name);
    ASSERT_EQ(lines().size(), 2);
    EXPECT_TRUE(QRegularExpression(
                    "^0000\\d\\.\\d{3} I [0-9a-f]{8} Tolvane Vendrel starting at \\d\\d:\\d\\d:\\d\\d$")
                    .match(lines()[0])
                    .hasMatch())
        << qPrintable(lines()[0]);
    EXPECT_TRUE(lines()[1].contains("Stopping logger at "));
}

TEST_F(LoggerTest, PrefixHoldsThreadAndTagAndTheTextIsCut)
{
    Logger::start(QFileInfo(dir.filePath("vendrel")));
    QThread::currentThread()->setObjectName("timing_engine");
    print_with_tag('3', "%s", std::string(500, 'x').c_str());
    QThread::currentThread()->setObjectName("Media");
    print_with_tag(0, "%s", std::string(500, 'x').c_str());
    QThread::currentThread()->setObjectName({});
    Logger::stop();
    // The first 9 characters are the time, such as 00000.012. The thread's name takes 8 columns,
    // cut or padded. 9 + 16 + 374 and 9 + 12 + 378 both make 399 characters, so a tag takes its
    // room from the text and doesn't lengthen the line.
    EXPECT_EQ(lines()[1].mid(9), " I timing_e [3] " + QString(374, 'x'));
    EXPECT_EQ(lines()[2].mid(9), " I Media    " + QString(378, 'x'));
}

TEST_F(LoggerTest, AMaskTurnsLevelsOnAndNeverOff)
{
    // Bit n of the hexadecimal mask stands for letter n: 10 is bit 4, and counting F, E, W, I, D
    // from 0 gives D. ffff has 16 bits but yields 14 letters. Without letters the log must stay
    // empty.
    const struct {
        const char *mask;
        const char *letters;
    } cases[] = {{"ffff\n1", "FEWIDVtRCrMATX"}, {"10", "D"}, {"0", nullptr}, {"no mask", nullptr}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.mask);
        // Each round uses the same name, so a new Logger must begin with an empty file: the third
        // case expects no lines after two that wrote some. The file is read while the log is still
        // open.
        Logger log(dir.filePath("test.log"));
        QByteArray text(c.mask);
        QBuffer mask(&text);
        log.loadEnabledLevels(mask);
        EXPECT_TRUE(log.enabled[LEVEL_WARNING]);
        log.setLevelEnabled(LEVEL_FATAL, false);
        // One past the last level, which has index 13. It must be ignored without a line, as
        // turning a level off is.
        log.setLevelEnabled(14, true);
        EXPECT_TRUE(log.enabled[LEVEL_FATAL]);
        EXPECT_EQ(lines().isEmpty(), !c.letters);
        if (c.letters) {
            EXPECT_TRUE(lines().value(0).endsWith(QString(" Enabled logging for ") + c.letters));
        }
    }
}

TEST_F(LoggerTest, ThreadsMayLogWhileTheLogStops)
{
    Logger::start(QFileInfo(dir.filePath("vendrel")));
    std::atomic<bool> done{false};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&done] {
            while (!done)
                log_printf(LEVEL_INFO, "line of a thread");
        });
    QThread::msleep(20);
    Logger::stop();
    // Gives the threads time to log with no logger there.
    QThread::msleep(5);
    done = true;
    for (std::thread &thread : threads)
        thread.join();
    // The prefix takes 9 + 12 = 21 characters, so a longer line has at least some of its text.
    for (const QString &line : lines())
        EXPECT_GT(line.size(), 21);
}

TEST_F(LoggerTest, OnADiskThatWasFullAllLinesAreWholeOrCounted)
{
    Logger::install(new Logger(dir.filePath("full.log")));
    log_in_background();
    // A write beyond the limit sends SIGXFSZ, which would end the program. Ignored, it lets the
    // write fail with an error, as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    rlimit room;
    getrlimit(RLIMIT_FSIZE, &room);
    // Lowers the soft limit alone, because an ordinary process can't raise its hard limit again.
    const rlimit little{1000, room.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    constexpr int sent = 100;
    for (int i = 0; i < sent; ++i) {
        log_printf(LEVEL_RENDER, "line %i.", i);
        log_settle();
    }
    setrlimit(RLIMIT_FSIZE, &room);
    log_printf(LEVEL_RENDER, "there is room.");
    log_settle();
    log_printf(LEVEL_RENDER, "all is well.");
    Logger::remove();

    const QStringList all = lines(), whole = all.filter(QRegularExpression("line \\d+\\.$"));
    ASSERT_GE(all.size(), 3);
    // The last three lines are the first one that found room, the count, and "all is well." With
    // 30 whole lines the count must be 100 - 30 = 70.
    EXPECT_TRUE(all[all.size() - 3].endsWith("there is room."));
    EXPECT_TRUE(all[all.size() - 2].contains(QString(" %1 lines are missing").arg(sent - whole.size())))
        << qPrintable(all[all.size() - 2]);
}

// A log on a disk that takes nothing until somebody reads it.
class HangingLog : public LoggerTest
{
protected:
    HangingLog()
    {
        const QByteArray path = dir.filePath("pipe").toLocal8Bit();
        mkfifo(path.constData(), 0600);
        // Opened for reading and writing, which on Linux doesn't wait for another end. As the test
        // holds a writing end itself, read() waits for more when a program that logs here dies,
        // and doesn't report an end.
        disk = open(path.constData(), O_RDWR | O_CLOEXEC);
    }
    // Not part of the constructor, so that a test can call it in a child process.
    void start() const
    {
        Logger::install(new Logger(dir.filePath("pipe")));
        log_in_background();
    }
    // Until a line with this text.
    std::vector<std::string> readTo(const std::string &last)
    {
        std::string text;
        char part[1 << 16];
        while (text.find(last) == std::string::npos) {
            const ssize_t length = read(disk, part, sizeof part);
            text.append(part, size_t(std::max<ssize_t>(length, 0)));
        }
        std::vector<std::string> found;
        for (size_t at = 0, end; (end = text.find('\n', at)) != std::string::npos; at = end + 1)
            found.push_back(text.substr(at, end - at));
        return found;
    }

    // The test's end of the pipe. Unread lines fill the pipe, and then the log can't write on.
    int disk;
};

TEST_F(HangingLog, KeepsNobodyWaitingAndTellsWhatIsMissing)
{
    start();
    const std::string filler(300, 'x');
    // With 300 bytes of filler in each, the lines come to twice what may wait, so the log has to
    // drop some while nobody reads.
    constexpr int sent = 2 * LogWriter::MOST_WAITING / 300;
    for (int i = 0; i < sent; ++i)
        log_printf(LEVEL_RENDER, "%s", filler.c_str());
    // Goes on logging so that readTo() finds its text each time and there are lines after the gap,
    // with which the count can come. The loop ends once the instance is gone.
    std::thread end([] {
        while (Logger::instance()) {
            log_printf(LEVEL_RENDER, "the end");
            QThread::msleep(1);
        }
    });
    size_t whole = 0;
    std::string told;
    while (told.empty()) {
        for (const std::string &line : readTo("the end")) {
            whole += line.ends_with(filler);
            if (line.find("lines are missing up to here") != std::string::npos)
                told = line;
        }
    }
    EXPECT_GT(whole * 300, LogWriter::MOST_WAITING / 2);
    // The number stands behind the 21 characters of the prefix. Lines of the other thread can be
    // among the missing, so the sum may exceed sent; a smaller one would mean lines lost without a
    // word.
    EXPECT_GE(std::stoul(told.substr(21)) + whole, size_t(sent));
    // Must come before join(), since the thread runs for as long as there is an instance.
    Logger::remove();
    end.join();
}

TEST_F(HangingLog, HasAllThatWasLoggedBeforeACrash)
{
    void (*const crashes[])() = {
        [] { abort(); }, [] { raise(SIGSEGV); },
#ifdef __x86_64__
        [] { asm volatile("int3"); }, // a library's breakpoint, which doesn't happen again
#endif
    };
    for (const auto crash : crashes) {
        const pid_t program = fork();
        if (program == 0) {
            start(); // not before: a fork can come in the midst of another thread's start
            for (int i = 0; i < 3000; ++i)
                log_printf(LEVEL_RENDER, "line %i of a program that is about to crash", i);
            log_printf(LEVEL_RENDER, "last words");
            crash();
            // Reached if the crash didn't end the child; the status of 0 then fails the check
            // below.
            _exit(0);
        }
        // Lets the child fill the pipe first. 3000 lines of at least 64 bytes are 192,000, about
        // three times what a Linux pipe holds by default, so many are still in the program.
        QThread::msleep(50);
        // Read before waitpid(), as the child may be unable to end while its lines don't fit into
        // the pipe. 3000 lines and the last words make 3001.
        EXPECT_EQ(readTo("last words").size(), 3001u);
        int status = 0;
        waitpid(program, &status, 0);
        EXPECT_NE(status, 0);
    }
}

} // namespace

TEST(LogLimit, AFloodLeavesRoomForOtherLinesAndIsCounted)
{
    const LogCapture log;
    for (int i = 0; i < 5000; ++i) {
        log_printf(LEVEL_DEBUG, "packet %i", i);
        // Not limited, unlike the debug lines of the same loop: all 5000 must be there.
        log_printf(LEVEL_RENDER, "trace %i", i);
    }
    log_printf(LEVEL_ERROR, "something else");
    Logger::remove();
    const int written = log.lines().filter("packet").size();
    EXPECT_GE(written, LogLimit::AT_ONCE);
    // More than AT_ONCE may get through, because the allowance grows again while the loop runs.
    EXPECT_LT(written, 2 * LogLimit::AT_ONCE);
    EXPECT_EQ(log.lines().filter("trace").size(), 5000);
    EXPECT_TRUE(log.lines().contains("something else"));
    EXPECT_TRUE(log.lines().last().endsWith("more lines were left out"));

    LogLimit limit;
    const char *format = "again";
    // At time 0, AT_ONCE lines are allowed and 7 refused. One MS_A_LINE later a single line gets
    // through and tells of the 7; the next one at that moment is refused.
    for (int i = 0; i < LogLimit::AT_ONCE + 7; ++i)
        limit.ask(format, 0);
    EXPECT_EQ(limit.ask(format, LogLimit::MS_A_LINE).left_out, 7u);
    EXPECT_FALSE(limit.ask(format, LogLimit::MS_A_LINE).write);

    // In a flood that lasts, the lines that get through are alone for a while.
    EXPECT_EQ(limit.ask(format, 2 * LogLimit::MS_A_LINE).left_out, 0u);
    EXPECT_EQ(limit.left_out_untold(), 1u);
    // The count was last told at MS_A_LINE, so the one refused line is told of MS_A_COUNT after
    // that.
    EXPECT_EQ(limit.ask(format, LogLimit::MS_A_LINE + LogLimit::MS_A_COUNT).left_out, 1u);

    // A program may run for months.
    int lines = 0;
    // A day has 86,400 seconds, and fewer than 3500 of these lines may be written.
    for (int64_t second = 0; second < 24 * 3600; ++second)
        lines += limit.ask("each second", 1000 * second).write;
    EXPECT_LT(lines, 3500);
    lines = 0;
    // These are 2,592,000 questions in 60 days.
    for (int64_t second = 0; second < 60 * 24 * 3600; second += 2)
        lines += limit.ask("every other second", 1000 * second).write;
    EXPECT_LT(lines, 500'000);
}

TEST(LogLimit, TextsThatAreLoggedAsTheyAreDontHideOneAnother)
{
    const LogCapture log;
    // All these lines share the format "%s". If the format alone decided, this flood would swallow
    // the message about the disk.
    for (int i = 0; i < 5000; ++i)
        log_printf(LEVEL_DEBUG, "%s", ("The peer sent " + std::to_string(i)).c_str());
    log_printf(LEVEL_ERROR, "%s", "The disk is full");
    EXPECT_LT(log.lines().filter("The peer").size(), 2 * LogLimit::AT_ONCE);
    EXPECT_TRUE(log.lines().contains("The disk is full"));

    // A peer can choose its texts, and mustn't get an allowance for each.
    for (int i = 0; i < 5000; ++i)
        log_printf(LEVEL_DEBUG, "%s", std::string(1 + size_t(i / 50), char('A' + i % 50)).c_str());
    // Lengths from 1 to 100 with 50 characters give 5000 different texts. The bound covers the
    // whole log, with the lines from above.
    EXPECT_LT(log.lines().size(), 4 * LogLimit::AT_ONCE);
}
