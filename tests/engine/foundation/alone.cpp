// Linked with the foundation and nothing else of the engine: that fails as soon as a source there needs more.
#include "engine/foundation/host/host.h"

// Each program has its own.
void host_log_debug(const char *, ...) {}
void host_log_error(int, int, uint32_t, const char *, ...) {}

int main() {}
