// What Sceniva does with the messages of consoles.
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/wire/wire.h"

int comms_dispatch(int link, bool *answered, const uint8_t *message, int length)
{
    return comms_greet(link, answered, message, length);
}
