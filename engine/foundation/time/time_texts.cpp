/*
 * Writes the local time, which in the C locale fills all 26 bytes.
 */
#include "engine/foundation/time/time_texts.h"

#include <ctime>

int current_time_text(char *buffer)
{
    const time_t now = time(nullptr);
    tm parts;
    strftime(buffer, CURRENT_TIME_SIZE, "%a %b %e %H:%M:%S %Y\n", localtime_r(&now, &parts));
    return 1;
}
