// Vendrel greets the consoles that call it, and follows none.
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/wire/wire.h"

int comms_dispatch(int link, bool *answered, const uint8_t *message, int length)
{
    return comms_greet(link, answered, message, length);
}
