#include "engine/personality/edit/check.h"
#include "engine/personality/library/library.h"
#include "tests/fuzz/import_target.h"

// A fixture that is accepted can be checked and written again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    return read_bytes(data, size, [](const char *path) {
        if (Personality *personality = pers_load_file(path)) {
            pers_check(personality);
            pers_write_file("output", personality, true);
        }
        pers_unload_all();
    });
}
