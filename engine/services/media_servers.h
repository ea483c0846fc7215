// The media servers that the console knows, and what they call the values of their layers' channels.
#pragma once

struct PersonRange;

// The banks or images behind the values of a media head's channel, as ranges. Null when the head is no layer
// of a media server. With `request` the server is asked for their pictures.
const PersonRange *media_value_label(int index, int *count, int request, int value);

// Marks the heads that are layers of a media server.
void media_mark_heads();

void media_servers_reset(); // forgets them all
