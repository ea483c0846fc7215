/*
 * Writes the 10-byte header of a message and reads the length back from one.
 */
#include "engine/comms/messages.h"

#include <cstring>

#include "engine/foundation/wire/wire.h"

static constexpr char MAGIC[] = {'T', 'O', 'R', 'K'};

void comms_put_header(uint8_t *message, int type, int length)
{
    memcpy(message, MAGIC, sizeof MAGIC);
    message[4] = COMMS_VERSION;
    // A length of 70000 is stored as 1 here and 4464 in the next two bytes.
    message[5] = uint8_t(length >> 16);
    put_le16(message + 6, length & 0xffff);
    put_le16(message + 8, type);
}

int comms_message_length(const uint8_t *message)
{
    if (memcmp(message, MAGIC, sizeof MAGIC) != 0)
        return 0;
    const int high = message[4] >= COMMS_LONG_VERSION ? message[5] << 16 : 0;
    return high | get_le16(message + 6);
}
