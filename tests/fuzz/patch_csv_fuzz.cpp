/*
 * Imports each input twice into the same show, first plainly and then with other flags over what
 * the first pass left.
 */
#include "engine/console/import/patch_import.h"
#include "tests/fuzz/import_target.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    return import_bytes(data, size, [](const char *path) {
        patch_import(path, 0, 0);
        patch_import(path, IMPORT_UPDATE | IMPORT_MORPH | IMPORT_CLONE, 0);
    });
}
