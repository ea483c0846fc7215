#pragma once
// The home is the console that a visualiser belongs to: the one that the user chose, else the one that was
// followed first. Others only stand in for it.

#include <QString>
#include <cstdint>
#include <set>
#include <string>

extern uint32_t comms_target_ip; // the user's choice, 0 = none
extern uint32_t comms_home_ip;   // the home while the user has chosen none, 0 = none yet
extern uint32_t comms_show_ip;   // the console whose show was taken last, 0 = not known

uint32_t comms_home();
// Call this when the status file was read, before any console is followed.
void comms_home_at_start();
void comms_note_followed(uint32_t ip); // the first console that is followed becomes the home

// Another console than the home, whose show was just taken.
struct StandIn {
    bool home_is_heard;
    bool home_was_met; // the home's show was taken since the start
    bool same_network; // both consoles are on one network
    bool same_rig;     // the patch is that of the home's last show
};
bool becomes_home(const StandIn &other);

// The heads of a show with their places. A copy of the show still has most of them, whatever was changed in
// it since.
using HeadPlaces = std::set<std::string>;
HeadPlaces rig_in_tables();
bool is_same_rig(const HeadPlaces &a, const HeadPlaces &b);

// The show that a console's new show may be a copy of: the last one of this console, or that of the home when
// another console was followed.
struct EarlierShow {
    HeadPlaces rig;
    QString file;
    bool of_other_console;
};
EarlierShow comms_leave_show_for(uint32_t console); // call this before the console's show is loaded
// Call this when the console's show was loaded: the console may become the home.
void comms_note_show_taken(uint32_t console);
