#include "engine/showfile/show_file.h"
#include "tests/fuzz/import_target.h"

// Whatever was taken from a damaged file can be saved again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    return read_bytes(data, size, [](const char *path) {
        show_load_file(path, 0);
        show_configure_after_load();
        show_save_file("output", 0);
        show_new(0);
    });
}
