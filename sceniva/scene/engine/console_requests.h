#pragma once
// What consoles ask of the visualiser, and what they have told it. The focus line's calls are in
// sceniva/scene/hooks.h. GUI thread.

#include <cstdint>

int vis_snapshot_request(uint32_t icon_id, uint32_t options); // some view takes the picture
int vis_snapshot_ack(uint32_t icon_id);                       // it is taken: the consoles may fetch it
void vis_target_object(uint32_t item_id);

bool vis_console_state_bit2(); // the console's show is here and up to date
bool vis_console_linked();     // to one that isn't a visualiser itself
