// Converts media on a thread of its own, "convert", one request after another.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/playback/status_receiver.h"
#include "media/src/playback/worker_object.h"

class ConversionWorkerThread : public WorkerObject, public IStatusReceiver
{
    Q_OBJECT

public:
    explicit ConversionWorkerThread(IStatusReceiver *receiver); // reports go there, on this thread

    // Each only asks for the work.
    void convert(const QList<ConversionInfo> &list) { emit convertSignal(list); }
    void updateThumbs(const QList<ConversionInfo> &list) { emit updateThumbsSignal(list); }
    void clearThumbs() { emit clearThumbsSignal(); }
    void rebuildIndex() { emit rebuildIndexSignal(); }

    void stopConversion(); // ends what runs now; stop() then drops what waits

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
    void updateThumbsSignal(const QList<ConversionInfo> &list);
    void clearThumbsSignal();
    void rebuildIndexSignal();
    void thumbnailHasChanged(uint library, uint element);

private:
    IStatusReceiver *receiver;
};
