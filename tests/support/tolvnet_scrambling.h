#pragma once
// The scrambling of TolvNet as a device does it, apart from the engine's code: the other half of each
// direction.

#include <cstdint>
#include <vector>

namespace device_side
{

inline void scramble(std::vector<uint8_t> &bytes, bool sending, unsigned key, unsigned mix, size_t turns,
                     unsigned step)
{
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        const unsigned before = bytes[i] + 256u * bytes[i + 1], after = (before ^ key) % 65536;
        bytes[i] = uint8_t(after);
        bytes[i + 1] = uint8_t(after / 256);
        const unsigned shifted = ((sending ? after : before) ^ mix) << (i / 2 % turns + 1);
        key = (shifted % 65536 + shifted / 65536 - step) % 65536;
    }
}

inline void scrambleForConsole(std::vector<uint8_t> &bytes)
{
    scramble(bytes, true, 0xC6A1, 0x3B75, 13, 0x2E09);
}

inline void unscrambleFromConsole(std::vector<uint8_t> &bytes)
{
    scramble(bytes, false, 0x5A3C, 0x9D2B, 15, 0x1F47);
}

} // namespace device_side
