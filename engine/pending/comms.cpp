// The harmless least of calls between consoles that aren't built yet.

#include "engine/comms/comms.h"

uint32_t ms_state;
uint32_t comms_state_flags;
uint16_t net_tx_inhibit;

int comms_on_console_announce(const uint8_t *)
{
    return 1;
}

void comms_update_console_info(const uint8_t *) {}

int sync_item_changed(StageItem *)
{
    return 0;
}

int sync_item_removed(StageItem *)
{
    return 0;
}
