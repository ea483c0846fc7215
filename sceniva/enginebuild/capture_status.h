// The status file of the screen capture. Sceniva captures nothing, so only the network's address counts here.
#pragma once

#include <cstdio>

int capture_status_read(const char *path); // 0 when it can't be opened
void capture_status_write_net(FILE *file);
