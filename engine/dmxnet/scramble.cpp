#include "engine/dmxnet/scramble.h"

#include "engine/foundation/wire/wire.h"

namespace
{

constexpr uint16_t FIRST_KEY = 0x5A3C;

// The key of the next word follows from the current word as it is sent.
uint16_t next_key(uint16_t sent, int index)
{
    const unsigned mixed = sent ^ 0x9D2Bu;
    const int turn = index % 15 + 1;
    return uint16_t((mixed << turn | mixed >> (16 - turn)) - 0x1F47);
}

template <bool scrambling> void apply(void *data, int length)
{
    auto *bytes = static_cast<uint8_t *>(data);
    uint16_t key = FIRST_KEY;
    for (int i = 0; i < length / 2; ++i) {
        uint8_t *at = bytes + i * 2;
        const uint16_t before = get_le16(at);
        const uint16_t after = before ^ key;
        put_le16(at, after);
        key = next_key(scrambling ? after : before, i);
    }
}

} // namespace

void net_scramble_words(void *data, int length)
{
    apply<true>(data, length);
}

void net_unscramble_words(void *data, int length)
{
    apply<false>(data, length);
}
