// The default bodies of the host functions, for programs that don't replace them. They do nothing.
#include "engine/foundation/host/host.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

#define HOST_FUNCTION(result, name, parameters, otherwise)                                                   \
    result(*name) parameters = [] parameters -> result { return otherwise; };
#include "engine/foundation/host/host_functions.def"
#undef HOST_FUNCTION

static int no_message(const char *format, ...)
{
    return 0;
}
int (*host_info_message)(const char *format, ...) = no_message;
int (*host_error_message)(const char *format, ...) = no_message;

char *host_fgets(char *buffer, int size, FILE *file, const char *label)
{
    return fgets(buffer, size, file);
}

size_t host_fread(void *buffer, size_t size, size_t count, FILE *file, const char *label)
{
    return fread(buffer, size, count, file);
}
