#pragma once
// channel_output: what every channel gives now, for all who read it. Nothing plays cues here, so values come
// from the programmer and from parked channels.

struct HeadRecord;

void output_refresh(const HeadRecord &record);
void output_reset(); // nothing drives any channel
