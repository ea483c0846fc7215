// A console tries a link with a long message of known content.

#include "engine/comms/exchange/handlers.h"
#include "engine/foundation/host/host.h"

int comms_on_test_message(int, const CommsMessage &message)
{
    constexpr int words_at = 12;
    host_info_message("Comms received test size %i bytes", message.length);
    for (int i = 0; message.holds(words_at + 4 * (i + 1)); ++i) {
        if (const uint32_t word = message.u32(words_at + 4 * i); word != uint32_t(i)) {
            host_error_message("Comms RX test error long32 %i = %i", i, int(word));
            return 0;
        }
    }
    return 1;
}
