// The least of the conversion until it is built: requests are signals that nobody hears.
#include "media/src/convert/conversion_worker_thread.h"

ConversionWorkerThread::ConversionWorkerThread(IStatusReceiver *receiver)
    : WorkerObject("convert"), receiver(receiver)
{
}

void ConversionWorkerThread::stopConversion() {}
