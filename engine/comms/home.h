#pragma once
// The home is the console that a visualiser belongs to: the one that the user chose, else the one that was
// followed first. Others only stand in for it.

#include <QString>
#include <cstdint>
#include <set>
#include <string>

extern uint32_t comms_target_ip; // the user's choice, 0 = none
extern uint32_t comms_home_ip;   // then it is this one, 0 = none yet
extern uint32_t comms_show_ip;   // whose show was taken last, 0 = not known

uint32_t comms_home();
void comms_home_at_start();            // when the status file was read, and nobody is followed yet
void comms_note_followed(uint32_t ip); // the first one is the home

// Another console than the home, whose show was just taken.
struct StandIn {
    bool home_is_heard;
    bool home_was_met; // since the start
    bool same_network; // as the home's
    bool same_rig;     // as in the last show of the home
};
bool becomes_home(const StandIn &other);

// The heads of a show by their places. A copy of it has most of them, whatever was changed in it since.
using HeadPlaces = std::set<std::string>;
HeadPlaces rig_in_tables();
bool is_same_rig(const HeadPlaces &a, const HeadPlaces &b);

// What was shown before the show that a console brings: its own last one, or the home's when another console
// was followed. That one may go on in it.
struct EarlierShow {
    HeadPlaces rig;
    QString file;
    bool of_other_console;
};
EarlierShow comms_leave_show_for(uint32_t console); // before it is loaded
void comms_note_show_taken(uint32_t console);       // when it was: the console may become the home
