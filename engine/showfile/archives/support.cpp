/*
 * Deletes old logs, condenses the session logs into one summary and packs that summary with the
 * show file and the recent logs into a zip. log_files lists a folder with each file's name, path
 * and modification time, and the deletion, the summary and the packing all walk such a list.
 * support_zip_create has the summary built before it packs, because the summary is the first file
 * of the zip. The path of the last zip that was written stays in a static buffer. The long jobs
 * raise the host's busy timeout at their start and set it back to 0 at their end.
 */
#include "engine/showfile/archives/support.h"

#include <QRegularExpression>
#include <algorithm>
#include <ctime>
#include <vector>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/plain_files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/time_texts.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr int LOG_WORK_SECONDS = 300;
constexpr time_t SECONDS_A_DAY = 86400;
constexpr const char *SUMMARY_NAME = "log/sessionlog.txt";

// Starts out empty and changes only after a zip was written, so a failed attempt leaves the path
// of the one before.
char support_zip_path[PATH_FIELD_SIZE];

struct LogFile {
    QString name;
    QString path;
    time_t written;
};

// The log files, the oldest first.
std::vector<LogFile> log_files(const char *name_pattern, const char *folder = "log")
{
    // The pattern may match anywhere in the name. A caller that means the whole name has to bring
    // its own ^ and $.
    const QRegularExpression wanted(name_pattern);
    std::vector<LogFile> logs;
    for (const QFileInfo &file :
         QDir(datadir_file_path(folder)).entryInfoList(QDir::Files | QDir::NoSymLinks))
        if (const time_t written = file_mtime(QFile::encodeName(file.filePath()));
            written && file.fileName().contains(wanted))
            logs.push_back({file.fileName(), file.filePath(), written});
    // The sort is stable: logs with equal times keep the order of the directory listing.
    std::ranges::stable_sort(logs, {}, &LogFile::written);
    return logs;
}

std::vector<LogFile> session_logs()
{
    return log_files("\\.log");
}

// "Tue_04_03_2025_09_05_07.log" is "Tue 04 03 2025 09:05:07".
QByteArray session_name(const QString &file_name)
{
    // The last four characters, ".log", go first. In the example the first four underscores lie
    // within and after the date and become blanks; the fifth and sixth stand between hours,
    // minutes and seconds and become colons.
    QByteArray name = file_name.chopped(4).toUtf8();
    int count = 0;
    for (char &letter : name)
        if (letter == '_')
            letter = ++count == 5 || count == 6 ? ':' : ' ';
    return name;
}

QByteArray next_log_line(QFile &log)
{
    // A longer line comes in pieces, one with each call. An empty result means the end of the
    // file, since a blank line still has its line break.
    constexpr qint64 longest_line = 10000;
    return log.readLine(longest_line);
}

bool is_end_record(const QByteArray &line)
{
    constexpr unsigned short end_code = 13;
    unsigned time = 0;
    unsigned short code = 0;
    // Both numbers are hexadecimal, so the code 13 stands in the log as "d": "65a1b2c3,d," is an
    // end record, "65a1b2c3,13," is not.
    return sscanf(line.constData(), "%8x,%hx,", &time, &code) == 2 && time && code == end_code;
}

QByteArray session_ending(QFile &log)
{
    // In a log of 20000 bytes the search begins at 19000. Without an end record the text from
    // 14000 onwards is shown instead. Short logs are read from 0.
    constexpr qint64 searched = 1000, shown_before = 5000;
    const qint64 tail = std::max<qint64>(log.size() - searched, 0);
    log.seek(tail);
    next_log_line(log); // the first line may be cut
    for (QByteArray line; !(line = next_log_line(log)).isEmpty();)
        if (is_end_record(line))
            return line;
    log.seek(std::max<qint64>(tail - shown_before, 0));
    return "No END record found - last lines in file:" + log.readAll();
}

QByteArray session_summary(const LogFile &file)
{
    QFile log(file.path);
    // A log that can't be opened adds nothing, and the summary goes on with the next one.
    if (!log.open(QIODevice::ReadOnly))
        return {};
    QByteArray text =
        "*******************************\n" + session_name(file.name) + " : Started log session\n";
    for (int i = 0; i < 2; ++i)
        text += next_log_line(log);
    text += "File size " + QByteArray::number(log.size()) + '\n';
    text += session_ending(log);
    // The file's last modification counts as the end of the session. ctime_r ends its text with a
    // line break, which trimmed() takes off so that the words after it stay on the same line.
    char ended[CURRENT_TIME_SIZE];
    return text + QByteArray(ctime_r(&file.written, ended)).trimmed() + " : Ended log session\n";
}

} // namespace

static void remove_old_logs(const char *folder)
{
    // "Tue_04_03_2025_09_05_07.log" of a console, "vendrel_2025-03-04_tue_09_05_07.log" of a program. The
    // whole name counts: users keep files of their own here too.
    constexpr const char *names =
        "(?i)^((mon|tue|wed|thu|fri|sat|sun)_\\d\\d_\\d\\d_\\d{4}"
        "|\\w+_\\d{4}-\\d\\d-\\d\\d_(mon|tue|wed|thu|fri|sat|sun))(_\\d\\d){3}\\.log$";
    constexpr qint64 most_bytes = 200'000'000;
    const std::vector<LogFile> logs = log_files(names, folder);
    qint64 newer = 0; // what the logs after this one take
    // Goes from the newest log to the oldest. With logs of 150, 100 and 80 MB, the first two see 0
    // and 150 MB before them and stay; the third sees 250 MB and goes. The newest can only go by
    // its age.
    for (auto log = logs.rbegin(); log != logs.rend(); ++log) {
        // The size is taken before the file may be removed, and a removed log still counts for the
        // older ones.
        const qint64 size = QFileInfo(log->path).size();
        if (log->written + 60 * SECONDS_A_DAY < time(nullptr) || newer > most_bytes)
            fs_remove_file(log->path);
        newer += size;
    }
}

int logs_remove_old()
{
    host_set_busy_timeout(LOG_WORK_SECONDS);
    remove_old_logs("log");
    remove_old_logs("log/conversion");
    const int result = file_remove(datadir_file_path_c("log/ardovaweb.log"));
    host_set_busy_timeout(0);
    return result;
}

int session_log_build()
{
    host_set_busy_timeout(LOG_WORK_SECONDS);
    const std::vector<LogFile> logs = session_logs();
    QByteArray summary;
    for (const LogFile &log : logs)
        summary += session_summary(log);
    // Without logs the file isn't touched, so an earlier summary stays in place.
    const bool written = !logs.empty() && replace_file(datadir_file_path(SUMMARY_NAME), summary);
    host_set_busy_timeout(0);
    return written;
}

int support_zip_create()
{
    char now[CURRENT_TIME_SIZE];
    current_time_text(now);
    // Blanks and colons become underscores, so that the time can be part of a file name.
    const QByteArray stamp = QByteArray(now).trimmed().replace(' ', '_').replace(':', '_');
    const QString path = datadir_file_path(QString::asprintf("log/support_%s.zip", stamp.constData()));

    session_log_build();
    // session_log_build has set the timeout back to 0, so it is raised again for the packing.
    host_set_busy_timeout(LOG_WORK_SECONDS);
    QStringList files = {datadir_file_path(SUMMARY_NAME),
                         datadir_file_path(QString::fromUtf8(show_file_name))};
    for (const LogFile &log : session_logs())
        if (time(nullptr) - log.written < 7 * SECONDS_A_DAY)
            files += log.path;
    for (const QString &file : files)
        host_log_debug("Adding file %s to Support file", qUtf8Printable(file));
    const bool written = archive_zip_files(path, files);
    if (written)
        snprintf(support_zip_path, sizeof support_zip_path, "%s", qUtf8Printable(path));
    host_set_busy_timeout(0);
    return written;
}

const char *support_zip_path_get()
{
    return support_zip_path;
}

void firmware_remove_ch346()
{
    fs_remove_file(datadir_firmware_path("CH346_V1.50.hex"));
}
