#pragma once
// Media servers and outside visualisers, which announce themselves by CITP.

int citp_poll_peers();         // every tick
int citp_poll_peers_connect(); // 1 when the link to an outside visualiser was made
