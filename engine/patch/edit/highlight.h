#pragma once
// Lights a channel or a head, so that it can be found on stage while patching.

#include <cstdint>

class LampsBack;

extern uint16_t highlight_level;
extern int highlight_count; // channels with STATE_HIGHLIGHT

// The running highlight, which follows the cursor.
extern int highlight_channel; // 0 = none
extern bool channel_highlight_on;
extern bool head_highlight_on;

// ---- The flag of a channel, which the host shows. It can't be set in test mode. ----

int head_set_highlight(int index, int level);    // 0 clears it
int head_toggle_highlight(int index, int level); // 1 when it is set now
void head_clear_highlights();

// ---- The running highlight ----

void channel_highlight(int index);
void head_highlight_head(int index);
void highlight_move_to(int index);
void highlight_release(int index); // ends the highlight when it is on this channel
void head_highlight_off();         // ends the highlight, and clears all flags
void highlight_suspend();
void highlight_resume();
void highlight_refresh_all();
void highlight_follow_move(int source, int destination, int count);
void highlight_forget(int first, int count); // call this when these heads go
void highlight_came_back(const LampsBack &lamps);

// The head at its home values with its intensity up.
void head_highlight_in_programmer(int index);
void head_unhighlight_in_programmer(int index);
