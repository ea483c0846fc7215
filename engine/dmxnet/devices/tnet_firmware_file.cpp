// Loads the firmware image that an upgrade sends.
#include <cstring>
#include <vector>

#include <QFileInfo>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/dmxnet/devices/tnet_progress.h"
#include "engine/dmxnet/devices/tnet_wire.h"
#include "engine/foundation/host/host.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int FILE_HEADER_SIZE = 16;
constexpr int64_t LARGEST_IMAGE = 64 << 20;
constexpr uint8_t ERASED_FLASH = 0xFF;

TolvNetFirmwareHeader loaded_header;
std::vector<uint8_t> loaded_image;

// True when the words add up to 0, as those of a whole image do.
bool descramble_image()
{
    constexpr uint32_t multiplier = 0x9E3779B1, increment = 0x7F4A7C15;
    const uint32_t key = uint16_t(loaded_header.state);
    uint32_t sum = 0;
    for (uint32_t at = 0; at + 4 <= loaded_header.scrambled_length; at += 4) {
        const uint32_t word = get_le32(&loaded_image[at]) ^ ((key + at) * multiplier + increment);
        put_le32(&loaded_image[at], word);
        sum += word;
    }
    return sum == 0;
}

bool read_image(FILE *file, int64_t file_size, int product)
{
    uint8_t header[FILE_HEADER_SIZE];
    if (host_fread(header, sizeof header, 1, file, "Load firmware 1") != 1)
        return false;
    loaded_header = {get_le16(header), get_le16(header + 2), get_le32(header + 4), get_le32(header + 8),
                     get_le32(header + 12)};

    const bool any_size = tnet_product(product).traits & TP_CHUNKED || tnet_is_store_or_node(product, true);
    const int64_t length = file_size - loaded_header.data_offset;
    if (loaded_header.data_offset < FILE_HEADER_SIZE || length <= 0 ||
        length < loaded_header.scrambled_length || length > (any_size ? LARGEST_IMAGE : TNET_FLASH_SIZE))
        return false;
    loaded_image.assign(size_t(any_size ? length : TNET_FLASH_SIZE), ERASED_FLASH);
    return !fseek(file, loaded_header.data_offset, SEEK_SET) &&
           host_fread(loaded_image.data(), size_t(length), 1, file, "Load firmware 2") == 1 &&
           descramble_image();
}

} // namespace

int tnet_firmware_load_for(int product, int version)
{
    const char *folder = datadir_file_path_c("firmware");
    const int family = tnet_is_store_family(product, true)  ? TNET_STORE_BOOT
                       : tnet_is_node_family(product, true) ? TNET_NODE_BOOT
                                                            : 0;
    const bool unnumbered = version == 0x9999 || version == 0xFFFF;
    char path[400];
    if (product == TNET_GATEWAY)
        snprintf(path, sizeof path, "%s/firmware_0310_%04X_%04X", folder, product, version);
    else if (family && !unnumbered)
        snprintf(path, sizeof path, "%s/firmware_%04X_%04d", folder, family, version);
    else
        snprintf(path, sizeof path, "%s/firmware_%04X_%04X", folder, family ? family : product, version);
    return tnet_firmware_load(path, product);
}

int tnet_firmware_load(const char *path, int product)
{
    // A running upgrade would go on with the new image, and the device would get a part of each image.
    if (tnet_firmware_busy())
        return 0;
    tnet_firmware_wipe();
    FILE *file = fopen(path, "rbe");
    if (!file) {
        constexpr uint8_t no_mac[6] = {};
        net_set_status("File not found");
        tnet_report_failure(no_mac, TNET_FILE_NOT_FOUND);
        return 0;
    }
    const bool whole = read_image(file, QFileInfo(path).size(), product);
    fclose(file);
    if (!whole) {
        host_log_debug("Firmware file %s is damaged, or too large for its product", path);
        tnet_firmware_wipe();
        return 0;
    }
    net_set_status("Loaded firmware version %02X.%02X", loaded_header.version / 256,
                   loaded_header.version % 256);
    cmd_clear();
    return 1;
}

const TolvNetFirmwareHeader &tnet_firmware_header()
{
    return loaded_header;
}

std::span<const uint8_t> tnet_firmware_image()
{
    return loaded_image;
}

void tnet_firmware_wipe()
{
    if (!loaded_image.empty())
        explicit_bzero(loaded_image.data(), loaded_image.size());
    loaded_image = std::vector<uint8_t>();
    loaded_header = {};
}
