#pragma once
// Head numbers by command. A virtual dimmer follows the number of its fixture.

struct HeadRecord;

// "101", "101/10" with a step, "101/" relative. Without `parse` it goes on from the head before, by the
// cursor of addressing.h.
int head_number_command(HeadRecord *head, int parse);

void patch_number_by_address();
void patch_number_by_type(); // sorted by type, gel and name
// From 1 within each type; or else type after type, the rarest first, each from a number that ends in 1.
void patch_renumber_heads(int per_type);
