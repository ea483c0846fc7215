// Converts media on a thread of its own, "convert", one request after another.
#pragma once

#include "media/src/convert/format_conversion.h"
#include "media/src/base/thread_status_sender.h"
#include "media/src/base/worker_object.h"

class ConversionWorkerThread : public WorkerObject, public IStatusReceiver
{
    Q_OBJECT

public:
    // `receiver` gets the reports, on the thread that calls this.
    explicit ConversionWorkerThread(IStatusReceiver *receiver);
    ~ConversionWorkerThread() override; // stops the running job

    // These functions return at once; the work is done on the thread "convert".
    void convert(const QList<ConversionInfo> &list) { emit convertSignal(list); }
    void convertToZMV(const ZMVConvertInfo &info) { emit convertToZMVSignal(info); }
    void updateThumbs(const QList<ConversionInfo> &list) { emit updateThumbsSignal(list); }
    void clearThumbs() { emit clearThumbsSignal(); }
    void rebuildIndex() { emit rebuildIndexSignal(); }

    // Ends the running job and all that wait. The thread takes no more jobs: stop() it, too.
    void stopConversion() { conversion.stop(); }
    void stopAndDelete(); // returns before the thread has ended

    void error(const QString &text) override { receiver->error(text); }
    void status(const QString &text) override { receiver->status(text); }
    void progress(size_t done, size_t total, const QString &text) override
    {
        receiver->progress(done, total, text);
    }
    void partProgress(size_t done, size_t total, const QString &text) override
    {
        receiver->partProgress(done, total, text);
    }
    void partProgressSpeed(size_t done, size_t total, const QString &text, float speed) override
    {
        receiver->partProgressSpeed(done, total, text, speed);
    }

signals:
    void convertSignal(const QList<ConversionInfo> &list);
    void convertToZMVSignal(const ZMVConvertInfo &info);
    void updateThumbsSignal(const QList<ConversionInfo> &list);
    void clearThumbsSignal();
    void rebuildIndexSignal();
    void thumbnailHasChanged(uint library, uint element);
    // mediaTreated, txProgress and converted are the signals of FormatConversion.
    void mediaTreated(const QString &path, const FileStamp &version, bool succeeded);
    void txProgress(int library, int element, double progress);
    void converted(const ConversionInfo &request, bool succeeded);

private:
    IStatusReceiver *receiver;
    ThreadStatusSender sender; // lives on the thread "convert", as does the conversion
    FormatConversion conversion;
};
