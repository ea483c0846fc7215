// Brings what files of older versions hold up to date. Each function looks at show_file_version itself.
#pragma once

struct PersonChannel;
struct Personality;

void upgrade_channel(PersonChannel &channel);
// Call this as soon as the channels were read.
void upgrade_colour_options(Personality &person);
// Call this when the whole record was read.
void upgrade_person(Personality &person);
