// What all jobs of the conversion share: running ffmpeg, the log of the conversion, and the reports of a job.
#pragma once

#include "engine/foundation/host/logger.h"
#include "media/src/base/status_receiver.h"

#include <QFile>
#include <QStringList>
#include <atomic>

class ConversionRunner
{
public:
    explicit ConversionRunner(IStatusReceiver &status) : status(status) {}
    void openLog(); // on the thread of the jobs: it may wait for the disk

    // From any thread, and for good: it ends the program that runs, the job, and those that still wait.
    void stop() { stopped = true; }
    bool isStopped() const { return stopped; }

    // Runs a program, named before its arguments, to its end. Returns its output or throws ConversionError.
    QByteArray run(const QString &title, const QStringList &command, uint32_t expectedFrames = 0);
    static QString commandText(const QStringList &command); // to show

    // The end of a job, told once.
    void finish(const QString &text, size_t count, size_t errors);
    void reportError(const QString &text);
    void logHeader(const QString &title, const QString &file = {});

    // A file that gets all that the programs write, to show how a film was converted.
    bool openDetails(const QString &path);
    void writeDetails(const QByteArray &text);
    void closeDetails() { details.close(); }

    static QString progressLabel(const QString &path);
    QString label; // of the progress of parts

    int longestSilenceMs = 30000; // a program that says nothing for so long hangs

protected:
    Logger log;
    IStatusReceiver &status;
    QByteArray errorOutput; // of the last program

private:
    struct Run;

    void readOutput(Run &run, const QByteArray &text);
    void readErrorOutput(Run &run, const QByteArray &text);
    void waitForEnd(Run &run);
    QString failure(const Run &run) const;

    std::atomic<bool> stopped = false;
    QFile details;
};
