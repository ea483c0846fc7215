// Switching the machine off when the program has ended.
#pragma once

enum PowerRequest { POWER_STAYS, POWER_OFF, POWER_REBOOT };
extern int powerRequest; // set it, then quit

void carryOutPowerRequest();
