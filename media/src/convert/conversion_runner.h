// What all jobs of the conversion share: running ffmpeg, the conversion's log, and the reports of a job.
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
    void openLog(); // call this on the thread of the jobs, as it may wait for the disk

    // Ends the running program, its job and all jobs that wait, for good. Any thread may call this.
    void stop() { stopped = true; }
    bool isStopped() const { return stopped; }

    // Runs a program, named before its arguments, to its end. Returns its output or throws ConversionError.
    QByteArray run(const QString &title, const QStringList &command, uint32_t expectedFrames = 0);
    static QString commandText(const QStringList &command); // the command as a text for the user

    // Reports the end of a job. Call this once a job.
    void finish(const QString &text, size_t count, size_t errors);
    void reportError(const QString &text);
    void logHeader(const QString &title, const QString &file = {});

    // The details are a file with all output of the programs, to show how a film was converted.
    bool openDetails(const QString &path);
    void writeDetails(const QByteArray &text);
    void closeDetails() { details.close(); }

    static QString progressLabel(const QString &path);
    QString label; // names the part of the job in progress reports

    int longestSilenceMs = 30000; // a program that is silent for so long may hang

protected:
    Logger log;
    IStatusReceiver &status;
    QByteArray errorOutput; // the errors that the last program wrote

private:
    struct Run;

    void readOutput(Run &run, const QByteArray &text);
    void readErrorOutput(Run &run, const QByteArray &text);
    void waitForEnd(Run &run);
    QString failure(const Run &run) const;

    std::atomic<bool> stopped = false;
    QFile details;
};
