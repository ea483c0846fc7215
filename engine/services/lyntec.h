// Panels that switch the power of the rig, as the console's set-up holds them.
#pragma once

#include <cstdint>

constexpr int LYNTEC_PANELS = 10;

struct LyntecPanel {
    uint32_t address; // IPv4, first octet in the lowest byte; 0 = no panel
    uint32_t settings[4];
    char name[16];
    char user[30];
    char password[30];
};
extern LyntecPanel lyntec_panels[LYNTEC_PANELS];
