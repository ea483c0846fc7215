#pragma once
// Media servers and outside visualisers, which announce themselves by CITP.

int citp_poll_peers(); // every tick
