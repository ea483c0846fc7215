/*
 * Passes requests to the conversion on the thread "convert" and its reports back, both as queued
 * signals. A request therefore waits in that thread's event loop until the job before it has
 * returned. Stopping goes around this queue: it sets an atomic flag that the running job checks
 * itself.
 */
#include "media/src/convert/conversion_worker_thread.h"

ConversionWorkerThread::ConversionWorkerThread(IStatusReceiver *receiver)
    : WorkerObject("convert"), receiver(receiver), conversion(sender)
{
    using Self = ConversionWorkerThread;
    qRegisterMetaType<QList<ConversionInfo>>("QList<ConversionInfo>"); // for queued signals
    qRegisterMetaType<ConversionInfo>("ConversionInfo");
    qRegisterMetaType<FileStamp>("FileStamp");
    worker = &conversion;
    sender.moveToThread(&thread);

    connect(this, &Self::convertSignal, &conversion, &FormatConversion::convertMedia);
    connect(this, &Self::convertToZMVSignal, &conversion, &FormatConversion::convertToZmv);
    connect(this, &Self::updateThumbsSignal, &conversion, &FormatConversion::updateThumbnails);
    connect(this, &Self::rebuildIndexSignal, &conversion, &FormatConversion::rebuildIndex);
    connect(this, &Self::clearThumbsSignal, &conversion, &FormatConversion::clearThumbnails);
    connect(&conversion, &FormatConversion::thumbnailChanged, this, &Self::thumbnailHasChanged,
            Qt::QueuedConnection);
    connect(&conversion, &FormatConversion::mediaTreated, this, &Self::mediaTreated, Qt::QueuedConnection);
    connect(&conversion, &FormatConversion::txProgress, this, &Self::txProgress, Qt::QueuedConnection);
    connect(&conversion, &FormatConversion::converted, this, &Self::converted, Qt::QueuedConnection);

    // The conversion reports through the sender on its own thread, so these automatic connections
    // queue, and the receiver is called on this object's thread.
    connect(&sender, &ThreadStatusSender::errorSignal, this, &Self::error);
    connect(&sender, &ThreadStatusSender::statusSignal, this, &Self::status);
    connect(&sender, &ThreadStatusSender::progressSignal, this, &Self::progress);
    connect(&sender, &ThreadStatusSender::partProgressSignal, this, &Self::partProgress);
    connect(&sender, &ThreadStatusSender::partProgressSpeedSignal, this, &Self::partProgressSpeed);

    // Connected before the start, so that the log is open before the first job runs.
    connect(&thread, &QThread::started, &conversion, &FormatConversion::started);
    start(QThread::IdlePriority); // the show comes first
}

void ConversionWorkerThread::stopAndDelete()
{
    stopConversion();
    // The object is deleted after its last reports.
    connect(&thread, &QThread::finished, this, &QObject::deleteLater);
    // Takes effect only once the running job has returned to the event loop.
    thread.quit();
}

ConversionWorkerThread::~ConversionWorkerThread()
{
    // The conversion and the sender are destroyed right after this body, so the thread must end
    // here.
    stopConversion();
    stop();
}
