/*
 * Defines the logging categories, whose quoted names are what filter rules match.
 */
#include "engine/citp/log.h"

Q_LOGGING_CATEGORY(log_category_citp, "citp")
Q_LOGGING_CATEGORY(log_category_citp_verbose, "citp.verbose")
Q_LOGGING_CATEGORY(log_category_citp_index, "citp.index")
