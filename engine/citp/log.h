#pragma once
// Logs the messages of CITP peers, for debugging: QT_LOGGING_RULES="citp.verbose=true".

#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(log_category_citp)
Q_DECLARE_LOGGING_CATEGORY(log_category_citp_verbose)
Q_DECLARE_LOGGING_CATEGORY(log_category_citp_index)
