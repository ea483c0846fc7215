// The console fetches new fixture libraries, not its visualiser.

#include "engine/foundation/host/variants.h"
#include "engine/personality/index/index.h"

void headlib_request_update() {}

void headlib_download_update() {}
