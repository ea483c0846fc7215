#include "media/src/convert/conversion_runner.h"

#include "engine/foundation/files/files.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/library/media_names.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QProcess>
#include <QRegularExpression>
#include <csignal>
#include <ctime>
#include <sys/prctl.h>

namespace
{

constexpr char LEVELS_FILE[] = "convertlogging"; // in the working folder
constexpr int LOOK_MS = 100;

// ffmpeg is silent while it writes the index of a film, after the last pictures.
constexpr float NEARLY_DONE = 0.99F;

QRegularExpressionMatch match_progress(const QByteArray &text)
{
    static const QRegularExpression progress("^frame\\s*=\\s*(\\d+)\\s*fps=\\s*([\\d\\.]+)");
    return progress.match(QString::fromUtf8(text));
}

// The time that a program has spent on processors.
qint64 computed_ms(qint64 program)
{
    clockid_t clock;
    timespec time = {};
    if (clock_getcpuclockid(pid_t(program), &clock) == 0)
        clock_gettime(clock, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

QByteArray last_lines(const QByteArray &text)
{
    int start = text.size();
    for (int i = 0; i < 4 && start >= 0; ++i)
        start = start > 0 ? text.lastIndexOf('\n', start - 1) : -1;
    return text.mid(start + 1);
}

} // namespace

struct ConversionRunner::Run {
    class Program : public QProcess
    {
        void setupChildProcess() override { prctl(PR_SET_PDEATHSIG, SIGKILL); } // it ends with us
    } process;
    QByteArray output;
    uint32_t expectedFrames = 0;
    bool mayHang = true;
    bool timedOut = false;

    void noteOutput()
    {
        silence.restart();
        computedAtOutput = computed;
    }
    bool hangs(int limitMs);

private:
    QElapsedTimer silence, rest; // without output; without computing
    qint64 computed = 0, computedAtOutput = 0;
};

// A program that waits for processors, which the show takes first, can be silent for long without hanging.
bool ConversionRunner::Run::hangs(int limitMs)
{
    const qint64 now = computed_ms(process.processId());
    if (now != computed || !rest.isValid())
        rest.start();
    computed = now;
    return mayHang && silence.elapsed() > limitMs &&
           (rest.elapsed() > limitMs || computed - computedAtOutput > limitMs);
}

ConversionRunner::ConversionRunner(IStatusReceiver &status) : status(status)
{
    log.openFile(dataFilePath(CONVERSION_LOG_FOLDER, "vendrel_conv_" + Logger::newFileName()));
    QFile levels(LEVELS_FILE);
    if (levels.exists())
        log.loadEnabledLevels(levels);
}

// ---- Running a program -----------------------------------------------------------------------------------

QString ConversionRunner::commandText(const QStringList &command)
{
    QStringList parts;
    for (const QString &part : command)
        parts += fs_quote_path(part);
    return parts.join(' ');
}

QByteArray ConversionRunner::run(const QString &title, const QStringList &command, uint32_t expectedFrames)
{
    log.printf(LEVEL_DEBUG, "%s: %s", title.toUtf8().constData(), commandText(command).toUtf8().constData());
    errorOutput.clear();
    Run run;
    run.expectedFrames = expectedFrames;
    run.process.setWorkingDirectory(QDir::tempPath());
    run.process.setStandardInputFile(QProcess::nullDevice()); // ffmpeg takes keys as commands
    run.process.start(command.first(), command.mid(1));
    if (!run.process.waitForStarted())
        throw ConversionError{QStringLiteral("process didn't start (%1) %2")
                                  .arg(commandText(command), run.process.errorString())};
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
    run.noteOutput();
    bool running = true;
    while (running) {
        running = !run.process.waitForFinished(LOOK_MS) && run.process.state() != QProcess::NotRunning;
        readErrorOutput(run, run.process.readAllStandardError());
        readOutput(run, run.process.readAllStandardOutput());
        run.timedOut |= running && run.hangs(longestSilenceMs);
        if (running && (run.timedOut || stopped))
            run.process.kill();
    }
}

QString ConversionRunner::failure(const Run &run) const
{
    const QProcess &process = run.process;
    if (run.timedOut)
        return QStringLiteral("Process timed out");
    if (process.exitStatus() != QProcess::NormalExit)
        return QStringLiteral("Didn't exit normally (%1)").arg(process.exitCode());
    // The exit code doesn't tell when the disk was full at the very end.
    if (process.exitCode() == 0)
        return errorOutput.contains("Error closing file") ? QStringLiteral("The output isn't complete")
                                                          : QString();
    // A wait that was too short counts as an error there, too.
    const bool isUnknown = process.error() == QProcess::UnknownError || process.error() == QProcess::Timedout;
    return ": " +
           (isUnknown
                ? QStringLiteral("FFMPEG failed with unknown error. Exit code=%1").arg(process.exitCode())
                : process.errorString());
}

void ConversionRunner::readOutput(Run &run, const QByteArray &text)
{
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
    const QMutexLocker lock(&log.mutex);
    log.writeLine(rule);
    log.writeLine((now + ' ' + title).toUtf8());
    if (!file.isEmpty())
        log.writeLine((" input file  : " + file).toUtf8());
    log.writeLine(rule);
}

bool ConversionRunner::openDetails(const QString &path)
{
    details.close();
    details.setFileName(path);
    return details.open(QIODevice::Append);
}

void ConversionRunner::writeDetails(const QByteArray &text)
{
    if (details.isOpen())
        details.write(text + '\n');
}

// Folder, folder and file.
QString ConversionRunner::progressLabel(const QString &path)
{
    static const QRegularExpression ending("([^/]+/[^/]+/[^/]+)$");
    const QRegularExpressionMatch match = ending.match(path);
    return match.hasMatch() ? match.captured(1) : path;
}
