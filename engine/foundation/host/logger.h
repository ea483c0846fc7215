// The log file of a program. Test the level before you build a line:
//
//   if (Logger::isEnabled(LEVEL_DEBUG))
//       log_printf(LEVEL_DEBUG, "%d heads", count);
//
// Up to LEVEL_DEBUG the process-wide log leaves out lines that come too often (log_limit.h), so a packet from
// the network may be logged without further care. The levels above are traces, and complete.
#pragma once

#include "engine/foundation/host/log_limit.h"

#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QString>
#include <atomic>
#include <cstdarg>

using LogLevel = int; // 0 to 13, with the letters "FEWIDVtRCrMATX"

constexpr LogLevel LEVEL_FATAL = 0; // always on
constexpr LogLevel LEVEL_ERROR = 1;
constexpr LogLevel LEVEL_WARNING = 2;
constexpr LogLevel LEVEL_INFO = 3; // this and those above are on at the start
constexpr LogLevel LEVEL_DEBUG = 4;
constexpr LogLevel LEVEL_FRAME_CLOCK = 5;
constexpr LogLevel LEVEL_DECODER = 6;
constexpr LogLevel LEVEL_RENDER = 7;
constexpr LogLevel LEVEL_WINDOWS = 10;
constexpr LogLevel LEVEL_AUDIO = 11;
constexpr LogLevel LEVEL_TEXT_LAYER = 12;
constexpr int LOG_LEVEL_COUNT = 14;

class Logger
{
public:
    explicit Logger(const QString &path);
    Logger();

    // The process-wide log. All of these do nothing while there is none.
    static Logger *instance() { return process_log.load(std::memory_order_acquire); }
    static bool isEnabled(const LogLevel &level)
    {
        const Logger *log = instance();
        return log && log->enabled[level].load(std::memory_order_relaxed);
    }
    static void vprintf(const LogLevel &level, const char *format, va_list arguments);
    static void vprintfWithFlag(const LogLevel &level, char tag, const char *format, va_list arguments);
    static void start(const QFileInfo &prefix);
    static void stop();

    // Like start and stop, but without their opening and closing lines, for a program with lines of its own.
    static void install(Logger *log);
    static void remove();

    bool openFile(const QString &path);
    void setLevelEnabled(const LogLevel &level, bool on);
    void loadEnabledLevels(QIODevice &maskFile);
    void printf(const LogLevel &level, const char *format, ...) __attribute__((format(printf, 3, 4)));
    void write(const LogLevel &level, char tag, const char *format, va_list arguments);
    // Writes a line without a prefix. The caller holds `mutex`, so that several lines can stay together.
    void writeLine(const char *text);
    static QString newFileName();

    QFile file;
    QMutex mutex;
    QElapsedTimer clock;
    std::atomic<uint8_t> enabled[LOG_LEVEL_COUNT];
    char line[400];

private:
    bool admits(const LogLevel &level, const char *format);

    LogLimit limit;
    static std::atomic<Logger *> process_log;
};

// The engine's own entry. It doesn't test whether the level is on.
void log_printf(const LogLevel &level, const char *format, ...) __attribute__((format(printf, 2, 3)));
