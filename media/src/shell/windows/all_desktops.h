// Desktops have several workspaces. A window that is on all of them stays when the operator goes to another.
#pragma once

#include <QWindow>

// Else on the one of its companion, or without that on the present one.
void showOnAllDesktops(WId window, bool on, WId companion);
