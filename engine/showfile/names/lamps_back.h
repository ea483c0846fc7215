#pragma once
// What follows the lamps when undo or a master has brought records: rows of the table in lamp_holders.cpp.

#include "engine/showfile/names/names.h"

void lamp_numbers_move(int first, int new_first, int count);
void lamp_numbers_go(int first, int count);

void lamps_tell_back(const LampsBack &lamps); // the whole table

void programmer_came_back(const LampsBack &lamps); // with the selection

void devices_wait_for_lamps(int first, int count);
void devices_came_back(const LampsBack &lamps);
