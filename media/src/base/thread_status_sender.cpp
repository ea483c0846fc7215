/*
 * Gives Qt the name size_t, by which a queued connection finds out how to copy such arguments.
 */
#include "media/src/base/thread_status_sender.h"

#include <QMetaType>

ThreadStatusSender::ThreadStatusSender()
{
    qRegisterMetaType<size_t>("size_t"); // for queued signals
}
