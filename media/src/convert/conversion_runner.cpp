/*
 * Runs one external program at a time for a conversion, and turns its output into progress, log
 * entries and a result. The run method starts the program and looks at it at short intervals until
 * it has ended; each look takes the new output and checks for a hang or a request to stop.
 * Afterwards the exit state and the collected error output decide between returning the standard
 * output and throwing a ConversionError. The log, the optional details file and the status are
 * shared by all runs.
 */
#include "media/src/convert/conversion_runner.h"

#include "engine/foundation/files/files.h"
#include "media/src/convert/child_program.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/library/media_names.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <ctime>
#include <utility>

namespace
{

// A file in the working folder, which sets the levels of the conversion log.
constexpr char LEVELS_FILE[] = "convertlogging";
// The longest wait between two looks, and so roughly the delay before a request to stop is
// noticed.
constexpr int LOOK_MS = 100;

// ffmpeg is silent while it writes the index of a film, after the last pictures.
constexpr float NEARLY_DONE = 0.99F;

// From "frame=  120 fps= 25.0" it captures 120 and 25.0. The match has to be at the very start of
// the text.
QRegularExpressionMatch match_progress(const QByteArray &text)
{
    static const QRegularExpression progress("^frame\\s*=\\s*(\\d+)\\s*fps=\\s*([\\d\\.]+)");
    return progress.match(QString::fromUtf8(text));
}

// The time that a program has spent on processors.
qint64 computed_ms(pid_t program)
{
    // Covers all threads of the program. If the clock can't be read, the result is 0.
    clockid_t clock;
    timespec time = {};
    if (clock_getcpuclockid(program, &clock) == 0)
        clock_gettime(clock, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

QByteArray last_lines(const QByteArray &text)
{
    // Steps back over up to four line breaks. A final line break counts as one of them, so text
    // that ends with it yields three lines, other text four. Shorter text is returned whole. At 0
    // the search has to stop, because lastIndexOf takes -1 for the end of the text.
    int start = text.size();
    for (int i = 0; i < 4 && start >= 0; ++i)
        start = start > 0 ? text.lastIndexOf('\n', start - 1) : -1;
    return text.mid(start + 1);
}

} // namespace

struct ConversionRunner::Run {
    ChildProgram program;
    QByteArray output;
    uint32_t expectedFrames = 0;
    // Cleared near the end of a film, when silence is normal.
    bool mayHang = true;
    bool timedOut = false;

    void noteOutput()
    {
        silence.restart();
        // Uses the processor time of the last look, so it can be a little out of date.
        computedAtOutput = computed;
    }
    bool hangs(int limitMs);

private:
    QElapsedTimer silence, rest; // the time without output, and the time without computing
    qint64 computed = 0, computedAtOutput = 0;
};

// True when the program hangs. It may also be silent for long while it waits for processors, which the show
// takes first.
bool ConversionRunner::Run::hangs(int limitMs)
{
    const qint64 now = computed_ms(program.id());
    // The rest begins anew whenever the processor time has changed, so this has to be called
    // regularly to be accurate.
    if (now != computed || !rest.isValid())
        rest.start();
    computed = now;
    // Silence alone isn't enough: the program must also have stood still, or computed without a
    // word, for longer than the limit. With a limit of 60 s, a program silent for 90 s that has
    // computed for 20 s of them, the last time a second ago, is only waiting its turn. Once it has
    // computed for over 60 s since its last output, it hangs.
    return mayHang && silence.elapsed() > limitMs &&
           (rest.elapsed() > limitMs || computed - computedAtOutput > limitMs);
}

void ConversionRunner::openLog()
{
    log.openFile(dataFilePath(CONVERSION_LOG_FOLDER, "vendrel_conv_" + Logger::newFileName()));
    QFile levels(LEVELS_FILE);
    if (levels.exists())
        log.loadEnabledLevels(levels);
}

// ---- Running a program -----------------------------------------------------------------------------------

QString ConversionRunner::commandText(const QStringList &command)
{
    // This text is for logs and messages; the program itself gets the unjoined list.
    QStringList parts;
    for (const QString &part : command)
        parts += fs_quote_path(part);
    return parts.join(' ');
}

QByteArray ConversionRunner::run(const QString &title, const QStringList &command, uint32_t expectedFrames)
{
    log.printf(LEVEL_DEBUG, "%s: %s", title.toUtf8().constData(), commandText(command).toUtf8().constData());
    // A member, unlike the standard output, so text of the run before must not reach the checks in
    // failure.
    errorOutput.clear();
    // Local, so that its ChildProgram kills and reaps a program that is still running if an
    // exception leaves this method.
    Run run;
    run.expectedFrames = expectedFrames;
    if (const QString problem = run.program.start(command, QDir::tempPath()); !problem.isEmpty())
        throw ConversionError{
            QStringLiteral("process didn't start (%1) %2").arg(commandText(command), problem)};
    // 0 means that the number of frames is unknown or irrelevant, and no progress is reported.
    if (expectedFrames > 0)
        status.partProgress(0, expectedFrames, label);
    waitForEnd(run);

    const QString problem = failure(run);
    if (problem.isEmpty()) {
        if (expectedFrames > 0)
            status.partProgress(expectedFrames, expectedFrames, label);
        return run.output;
    }
    log.printf(LEVEL_ERROR, "Last error output: %s", last_lines(errorOutput).constData());
    log.printf(LEVEL_ERROR, "Last standard output: %s", last_lines(run.output).constData());
    throw ConversionError{problem};
}

void ConversionRunner::waitForEnd(Run &run)
{
    // Starts the clock of silence, which would otherwise have no valid start for a program that
    // never writes.
    run.noteOutput();
    for (bool running = true; running;) {
        running = !run.program.waitForEnd(LOOK_MS);
        // The output is read after the program's end too, so its last words aren't lost. The
        // exchange empties the buffers, so no text is handled twice.
        readErrorOutput(run, std::exchange(run.program.errorOutput, {}));
        readOutput(run, std::exchange(run.program.output, {}));
        // Once set it stays set, so that failure can tell the cause of the kill below.
        run.timedOut |= running && run.hangs(longestSilenceMs);
        // After the kill the loop goes on until the end has been seen.
        if (running && (run.timedOut || stopped))
            run.program.kill();
    }
}

QString ConversionRunner::failure(const Run &run) const
{
    // Comes first, because a program killed for its silence also counts as crashed. One killed by
    // a request to stop is reported below with 9, the number of SIGKILL.
    if (run.timedOut)
        return QStringLiteral("Process timed out");
    const int code = run.program.exitCode();
    if (run.program.hasCrashed())
        return QStringLiteral("Didn't exit normally (%1)").arg(code);
    // FFmpeg's exit code is 0 even when the disk was full at the very end.
    if (code == 0)
        return errorOutput.contains("Error closing file") ? QStringLiteral("The output isn't complete")
                                                          : QString();
    if (constexpr char full[] = "No space left on device"; errorOutput.contains(full))
        return QStringLiteral(": ") + full;
    return QStringLiteral(": FFMPEG failed with unknown error. Exit code=%1").arg(code);
}

void ConversionRunner::readOutput(Run &run, const QByteArray &text)
{
    // Empty text must not count as output, or each look would restart the clock of silence.
    if (text.isEmpty())
        return;
    run.noteOutput();
    log.printf(LEVEL_DEBUG, "stdout: %s", text.constData());
    writeDetails(text);
    run.output += text;
    const QRegularExpressionMatch match = match_progress(text);
    if (run.expectedFrames > 0 && match.hasMatch())
        status.partProgress(match.captured(1).toUInt(), run.expectedFrames, label);
}

void ConversionRunner::readErrorOutput(Run &run, const QByteArray &text)
{
    if (text.isEmpty())
        return;
    run.noteOutput();
    log.printf(LEVEL_DEBUG, "stderr: %s", text.constData());
    writeDetails(text);
    errorOutput += text;
    const QRegularExpressionMatch match = match_progress(text);
    if (run.expectedFrames == 0 || !match.hasMatch())
        return;
    const uint32_t frame = match.captured(1).toUInt();
    status.partProgressSpeed(frame, run.expectedFrames, label, match.captured(2).toFloat());
    // Of 1000 expected frames, the 990th is enough. The limit is rounded down, so for a single
    // frame it is 0.
    if (run.mayHang && frame >= uint32_t(float(run.expectedFrames) * NEARLY_DONE)) {
        log.printf(LEVEL_DEBUG, "99%% reached, process timeout disabled.");
        run.mayHang = false;
    }
}

// ---- Reports ---------------------------------------------------------------------------------------------

void ConversionRunner::finish(const QString &text, size_t count, size_t errors)
{
    if (errors > 0) {
        reportError(text + " with errors");
    } else {
        log.printf(LEVEL_INFO, "%s", text.toUtf8().constData());
        status.status(text);
    }
    // The bars are filled even after errors, since the work is over either way.
    status.progress(count, count, {});
    status.partProgress(1, 1, {});
}

void ConversionRunner::reportError(const QString &text)
{
    log.printf(LEVEL_ERROR, "%s", text.toUtf8().constData());
    status.error(text);
}

void ConversionRunner::logHeader(const QString &title, const QString &file)
{
    if (!log.enabled[LEVEL_INFO])
        return;
    const QByteArray rule(80, '-');
    const QString now = QDateTime::currentDateTime().toString("yyyy-MM-dd hh:mm:ss");
    // Held for the whole header, so that other threads using this mutex can't write between its
    // lines.
    const QMutexLocker lock(&log.mutex);
    log.writeLine(rule);
    log.writeLine((now + ' ' + title).toUtf8());
    if (!file.isEmpty())
        log.writeLine((" input file  : " + file).toUtf8());
    log.writeLine(rule);
}

bool ConversionRunner::openDetails(const QString &path)
{
    // A QFile must be closed before it gets another name. If opening fails, writeDetails simply
    // writes nothing.
    details.close();
    details.setFileName(path);
    return details.open(QIODevice::Append);
}

void ConversionRunner::writeDetails(const QByteArray &text)
{
    if (details.isOpen())
        details.write(text + '\n');
}

// The last two folders and the name of a path.
QString ConversionRunner::progressLabel(const QString &path)
{
    // "/data/media/001_a/002_b.mkv" becomes "media/001_a/002_b.mkv"; a path with fewer parts is
    // returned whole.
    static const QRegularExpression ending("([^/]+/[^/]+/[^/]+)$");
    const QRegularExpressionMatch match = ending.match(path);
    return match.hasMatch() ? match.captured(1) : path;
}
