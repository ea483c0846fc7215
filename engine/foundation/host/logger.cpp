/*
 * Builds each line in a buffer that the log's mutex guards, and writes it to the file directly or
 * through a LogWriter. The static calls go to the process-wide log: admits() asks the limit about
 * the kind of line, write() puts the prefix and the text together, and writeLine() passes them on.
 * log_in_background() needs an installed log with an open file. remove() first takes the log from
 * its callers, then reports what was left out, waits for the writer and closes the file.
 */
#include "engine/foundation/host/logger.h"

#include <QDateTime>
#include <QLocale>
#include <QThread>
#include <cinttypes>
#include <cstring>
#include <set>
#include <string>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/crash_signals.h"
#include "engine/foundation/host/log_writer.h"

std::atomic<Logger *> Logger::process_log;

namespace
{

constexpr char level_letters[] = "FEWIDVtRCrMATX";
// The constructor copies this once. Later lines overwrite the places marked x and rely on the
// spaces and the dot staying.
constexpr char prefix[] = "xxxxx.xxx x xxxxxxxx "; // seconds, level, thread
constexpr int letter_column = 10;
constexpr int thread_column = 12;
constexpr int thread_width = 8;
constexpr int text_column = sizeof prefix - 1;

void put_elapsed(char *line, uint32_t milliseconds)
{
    // From the last digit to the first, past the dot in column 5: 12345 ms become "00012.345".
    // After 100,000 seconds the count starts again at 0.
    for (const int column : {8, 7, 6, 4, 3, 2, 1, 0}) {
        line[column] = char('0' + milliseconds % 10);
        milliseconds /= 10;
    }
}

void put_thread(char *column)
{
    const QByteArray name = QThread::currentThread()->objectName().toLatin1();
    if (name.isEmpty()) {
        auto id = reinterpret_cast<quintptr>(QThread::currentThreadId());
        // Without a name, the lowest 32 bits of the thread's id stand there as eight hexadecimal
        // digits.
        for (int i = thread_width - 1; i >= 0; --i, id >>= 4)
            column[i] = "0123456789abcdef"[id & 15];
        return;
    }
    const int length = qMin(int(name.size()), thread_width);
    memset(column, ' ', thread_width);
    memcpy(column, name.constData(), size_t(length));
}

// Texts that are logged as they are share the format "%s". The log's limit takes those that begin alike for
// one kind of line: this function gives them the same pointer, as a format of their own would.
const char *kind_of_text(std::string_view text)
{
    constexpr size_t beginning = 24;
    constexpr size_t most_kinds = 50; // texts can come from the network
    static QMutex kinds_mutex;
    static auto &kinds = *new std::set<std::string>; // threads log until the very end
    const QMutexLocker lock(&kinds_mutex);
    // The kind ends before the first digit, so "Client 12 left" and "Client 7 left" are both
    // "Client ".
    std::string kind(text.substr(0, std::min(text.find_first_of("0123456789"), beginning)));
    // Once the set is full, all new beginnings share the empty kind, and the limit's table stops
    // growing with them.
    if (kinds.size() >= most_kinds && !kinds.contains(kind))
        kind.clear();
    // The limit compares pointers. A set doesn't move its strings, so equal beginnings get the
    // same lasting pointer.
    return kinds.insert(kind).first->c_str();
}

const char *kind_of_line(const char *format, va_list arguments)
{
    if (strcmp(format, "%s") != 0)
        return format;
    va_list copy;
    // Reading the argument from the caller's list would use it up before the line is formatted.
    va_copy(copy, arguments);
    const char *text = va_arg(copy, const char *);
    va_end(copy);
    return kind_of_text(text ? text : "");
}

std::atomic<const Logger *> background_log;
std::atomic<LogWriter *> background_writer; // the writer of background_log

LogWriter *writer_of(const Logger *log)
{
    return log == background_log ? background_writer.load() : nullptr;
}

QByteArray time_now()
{
    return QTime::currentTime().toString("hh:mm:ss").toLatin1();
}

} // namespace

Logger::Logger()
{
    memcpy(line, prefix, sizeof prefix);
    clock.start();
    for (int i = 0; i < LOG_LEVEL_COUNT; ++i)
        enabled[i] = i <= LEVEL_INFO;
}

Logger::Logger(const QString &path) : Logger()
{
    openFile(path);
}

bool Logger::openFile(const QString &path)
{
    fs_make_parent_dir(path);
    file.setFileName(path);
    if (file.open(QIODevice::WriteOnly | QIODevice::Text))
        return true;
    qWarning("Logger: Failed to open log file: %s", path.toLocal8Bit().constData());
    return false;
}

void Logger::setLevelEnabled(const LogLevel &level, bool on)
{
    // Levels out of range are ignored, and a call that turns LEVEL_FATAL off has no effect.
    if (level >= 0 && level < LOG_LEVEL_COUNT)
        enabled[level] = on;
    enabled[LEVEL_FATAL] = true;
}

void Logger::loadEnabledLevels(QIODevice &maskFile)
{
    if (!maskFile.open(QIODevice::ReadOnly | QIODevice::Text))
        return;
    // Bit n stands for level n: "30" turns on 4 and 5. Text that isn't hexadecimal gives 0 and
    // changes nothing, and no level is ever turned off here.
    const uint mask = maskFile.readLine(64).trimmed().toUInt(nullptr, 16);
    QByteArray letters;
    for (int level = 0; level < LOG_LEVEL_COUNT; ++level) {
        if (mask >> level & 1) {
            setLevelEnabled(level, true);
            letters += level_letters[level];
        }
    }
    if (!letters.isEmpty())
        this->printf(LEVEL_INFO, "Enabled logging for %s", letters.constData());
}

void Logger::write(const LogLevel &level, char tag, const char *format, va_list arguments)
{
    // Taken before the lock, so that the line has the time of the call and not that of its turn.
    const auto elapsed = uint32_t(clock.elapsed());
    const QMutexLocker lock(&mutex);
    put_elapsed(line, elapsed);
    put_thread(line + thread_column);
    char *text = line + text_column;
    LogWriter *writer = writer_of(this);
    // The report uses the same buffer and prefix, so it must be written before the caller's line
    // is put there.
    if (const uint64_t missing = writer ? writer->missingToTell() : 0) {
        line[letter_column] = level_letters[LEVEL_WARNING];
        snprintf(text, size_t(line + sizeof line - text),
                 "%" PRIu64 " lines are missing up to here: the disk didn't take them in time", missing);
        writeLine(line);
    }
    line[letter_column] = level_letters[level];
    if (tag) {
        *text++ = '[';
        *text++ = tag;
        *text++ = ']';
        *text++ = ' ';
    }
    // What doesn't fit is cut off: of the 400 bytes the prefix takes 21 and the final zero one,
    // which leaves 378 for the text, or 374 after a tag.
    vsnprintf(text, size_t(line + sizeof line - text), format, arguments);
    writeLine(line);
}

void Logger::writeLine(const char *text)
{
    if (!file.isOpen())
        return;
    if (LogWriter *writer = writer_of(this)) {
        // The writer adds the newline and copies the text, so the buffer is free for the next
        // line.
        writer->add(text);
        return;
    }
    file.write(text);
    file.write("\n", 1);
    file.flush();
}

void log_in_background()
{
    Logger *log = Logger::instance();
    if (!log || !log->file.isOpen())
        return;
    // The change falls between two lines. Those before it were flushed one by one, so none can
    // reach the file after the writer's first.
    const QMutexLocker lock(&log->mutex);
    background_writer = new LogWriter(log->file.handle());
    // Set after the writer: a thread that finds its log here must also find the writer.
    background_log = log;
    on_crash(log_settle);
}

// Also at the very end of the program, when the last destructor may have logged.
[[gnu::destructor]] void log_settle()
{
    if (LogWriter *writer = background_writer)
        writer->settle();
}

void Logger::printf(const LogLevel &level, const char *format, ...)
{
    // Lines that come this way are tested for their level but not limited, unlike those of the
    // static calls.
    if (!enabled[level])
        return;
    va_list arguments;
    va_start(arguments, format);
    write(level, 0, format, arguments);
    va_end(arguments);
}

QString Logger::newFileName()
{
    const QDateTime now = QDateTime::currentDateTime();
    return QLocale::c().toString(now, "yyyy-MM-dd_ddd_hh_mm_ss").toLower() + ".log";
}

void Logger::vprintf(const LogLevel &level, const char *format, va_list arguments)
{
    vprintfWithFlag(level, 0, format, arguments);
}

void Logger::vprintfWithFlag(const LogLevel &level, char tag, const char *format, va_list arguments)
{
    if (Logger *log = instance(); log && log->admits(level, kind_of_line(format, arguments)))
        log->write(level, tag, format, arguments);
}

bool Logger::admits(const LogLevel &level, const char *format)
{
    // Traces don't touch the limit, so they neither lose lines nor use up an allowance.
    if (level > LEVEL_DEBUG)
        return true;
    QMutexLocker lock(&mutex);
    const LogLimit::Verdict verdict = limit.ask(format, clock.elapsed());
    // printf() locks the same mutex, which isn't recursive, and would wait forever.
    lock.unlock();
    if (verdict.left_out)
        this->printf(LEVEL_INFO, "%" PRIu64 " lines like the next one were left out", verdict.left_out);
    return verdict.write;
}

void Logger::start(const QFileInfo &prefix)
{
    if (instance())
        return;
    install(new Logger(prefix.filePath() + "_" + newFileName()));
    log_in_background();
    instance()->printf(LEVEL_INFO, "Tolvane Vendrel starting at %s", time_now().constData());
}

void Logger::stop()
{
    if (Logger *log = instance()) {
        log->printf(LEVEL_INFO, "Stopping logger at %s", time_now().constData());
        remove();
    }
}

void Logger::install(Logger *log)
{
    // Without this level the opening and closing lines would be dropped.
    log->setLevelEnabled(LEVEL_INFO, true);
    process_log = log;
}

void Logger::remove()
{
    // Of several callers only one gets the pointer, and later log calls find no log.
    Logger *log = process_log.exchange(nullptr);
    if (!log)
        return;
    // Another thread can still be inside a log call, so the object stays: a program has one log in its life.
    static std::atomic<Logger *> ended; // a leak checker finds it here
    ended = log;
    QMutexLocker lock(&log->mutex);
    const uint64_t left_out = log->limit.left_out_untold();
    lock.unlock();
    if (left_out)
        log->printf(LEVEL_INFO, "%" PRIu64 " more lines were left out", left_out);
    // Held until the file is closed, so that no other thread can add a line after the writer has
    // settled.
    lock.relock();
    if (LogWriter *writer = writer_of(log); writer && !writer->settle())
        return; // a disk that hangs keeps the file, but not the program
    log->file.close();
}

void log_printf(const LogLevel &level, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(level, format, arguments);
    va_end(arguments);
}
