#pragma once
// Whether the user may edit the stage now. Its ids mean the same on the console only while the two are in
// step, and what is edited on an older show would be lost with it. GUI thread.

#include <QString>

// The reason why the user may not edit, in words; empty when he may.
QString vis_move_refusal(); // moving and turning, which only a console can do
QString vis_edit_refusal(); // all else. While no console is followed it is done here, and is nowhere saved

// These also show the reason beside the pointer.
bool vis_may_move();
bool vis_may_edit();             // shows, too, that an edit without a console won't be saved
void vis_tell_of_refused_edit(); // the console has refused an edit
