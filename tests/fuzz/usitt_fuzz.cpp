/*
 * Runs each input through the USITT import, after which the patch is checked and the show emptied.
 */
#include "engine/console/import/usitt_import.h"
#include "tests/fuzz/import_target.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    return import_bytes(
        data, size, [](const char *path) { usitt_import_file(path, USITT_PATCH_FIRST | USITT_CUE_DATA); });
}
