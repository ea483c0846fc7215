#pragma once
// Programmer and RDM devices follow their lamps when undo or a master has replaced head records.
// lamps_back.cpp finds out where each lamp is now and calls these functions through the table in
// lamp_holders.cpp.

#include <span>

#include "engine/show/edits/names.h"

struct UndoRecord;

inline bool is_first_of_lamp(const HeadRecord &record)
{
    return record.personality && record.head_offset == 0;
}

// lamps_back.cpp
void lamp_numbers_move(int first, int new_first, int count);
void lamp_numbers_go(int first, int count);

// lamp_holders.cpp
void lamps_tell_back(const LampsBack &lamps); // calls each came_back of the table

// programmer_back.cpp: the programmer with its selection
void programmer_notes_lamp(std::span<const HeadRecord> lamp); // before its records change
void programmer_steps_aside();
void programmer_came_back(const LampsBack &lamps);
void programmer_waits_no_more();     // after every row of the table was told
UndoRecord *programmer_in_waiting(); // null: no lamp of the programmer was noted

// devices_back.cpp: the RDM devices
void devices_wait_for_lamps(int first, int count);
void devices_came_back(const LampsBack &lamps);
void devices_forget_lamps();
