#pragma once
// What consoles ask of the visualiser, and what they have told it. The focus line's calls are in
// sceniva/scene/hooks.h. GUI thread.

#include <cstdint>

// Asks the 3D views for a picture, which one of them takes.
int vis_snapshot_request(uint32_t icon_id, uint32_t options);
int vis_snapshot_ack(uint32_t icon_id); // the picture is taken: the consoles may fetch it
void vis_target_object(uint32_t item_id);

void vis_stop_following(); // no links from here on, and the views show the output

// How far Sceniva is with a console.
bool vis_console_linked();   // some console has greeted it
bool vis_console_followed(); // there is a link to the console whose show Sceniva takes
bool vis_console_synced();   // that show is here and up to date: only now are its objects the same on both
                             // sides
