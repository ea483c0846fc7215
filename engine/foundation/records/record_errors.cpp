#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"

char rf_last_error[401];
char rf_first_error[401];

namespace
{

// A damaged file can hold millions of faults, and each line of the log goes to the disk at once.
constexpr int most_reports = 200;
int reports;

} // namespace

void rf_clear_errors()
{
    rf_last_error[0] = 0;
    rf_first_error[0] = 0;
    reports = 0;
}

void rf_report_error(const char *message)
{
    if (!strncmp(message, rf_last_error, sizeof rf_last_error - 1))
        return;
    snprintf(rf_last_error, sizeof rf_last_error, "%s", message);
    if (++reports > most_reports)
        return;
    char text[400];
    snprintf(text, sizeof text, "Line %i : %s", rf_line_number, message);
    host_log_debug("%s", text);
    if (reports == most_reports)
        host_log_debug("Further errors of this file are not logged");
    if (!rf_first_error[0])
        snprintf(rf_first_error, sizeof rf_first_error, "%s", text);
}

void rf_show_first_error()
{
    if (rf_first_error[0])
        host_error_message("%s", rf_first_error);
}
