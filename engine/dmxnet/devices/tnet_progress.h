#pragma once
// How a firmware upgrade or a run of snapshots tells the host how it goes. The handlers are called from the
// tick.

#include <cstdint>
#include <functional>

#include <QString>

enum TolvNetFailure {
    TNET_FILE_NOT_FOUND = 0,
    TNET_OTHER_PRODUCT = 1,
    TNET_CHECK_FAILED = 2,
    TNET_NO_REPLY = 3, // also: the new firmware isn't running
    TNET_OTHER_RANGE = 4,
};
constexpr float TNET_DONE = -1; // in place of a progress from 0 to 1

using TolvNetProgressHandler =
    std::function<void(const uint8_t *mac, float progress, const QString &text, bool firmware)>;
using TolvNetErrorHandler = std::function<void(const uint8_t *mac, int failure)>;
void tnet_set_progress_handler(TolvNetProgressHandler handler);
void tnet_set_error_handler(TolvNetErrorHandler handler);

void tnet_report_progress(const uint8_t *mac, float progress, const QString &text, bool firmware);
void tnet_report_failure(const uint8_t *mac, TolvNetFailure failure);
