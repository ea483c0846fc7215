/*
 * Holds one handler for progress and one for failures and passes each report on to it; setting a
 * handler replaces the last, and reports made without one are dropped.
 */
#include "engine/dmxnet/devices/tnet_progress.h"

static TolvNetProgressHandler progress_handler;
static TolvNetErrorHandler error_handler;

void tnet_set_progress_handler(TolvNetProgressHandler handler)
{
    progress_handler = std::move(handler);
}

void tnet_set_error_handler(TolvNetErrorHandler handler)
{
    error_handler = std::move(handler);
}

void tnet_report_progress(const uint8_t *mac, float progress, const QString &text, bool firmware)
{
    if (progress_handler)
        progress_handler(mac, progress, text, firmware);
}

void tnet_report_failure(const uint8_t *mac, TolvNetFailure failure)
{
    if (error_handler)
        error_handler(mac, failure);
}
