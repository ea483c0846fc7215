// What the host functions do in a program that doesn't define them itself: nothing. They are weak, so that a
// definition in the program takes their place.
#include "engine/foundation/host/host.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

#define HOST_FUNCTION(result, name, parameters, otherwise)                                                   \
    __attribute__((weak)) result name parameters                                                             \
    {                                                                                                        \
        return otherwise;                                                                                    \
    }
#include "engine/foundation/host/host_functions.def"
#undef HOST_FUNCTION

__attribute__((weak)) int host_info_message(const char *format, ...)
{
    return 0;
}
__attribute__((weak)) int host_error_message(const char *format, ...)
{
    return 0;
}

char *host_fgets(char *buffer, int size, FILE *file, const char *label)
{
    return fgets(buffer, size, file);
}

size_t host_fread(void *buffer, size_t size, size_t count, FILE *file, const char *label)
{
    return fread(buffer, size, count, file);
}
