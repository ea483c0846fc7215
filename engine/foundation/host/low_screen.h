// Dialogs on a screen that is lower than they would like to be: what they hold scrolls, so that their buttons
// can be reached.
#pragma once

#include <QScrollArea>

// A place for the tall part of a window, which doesn't show while there is room for all of it.
QScrollArea *scroll_where_low(QWidget *content);

// Makes a dialog as large as its contents ask for, at least `least`, but no larger than the screen.
void fit_to_screen(QWidget *dialog, QSize least);
