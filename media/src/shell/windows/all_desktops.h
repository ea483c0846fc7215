// Desktops have several workspaces. A window that is on all of them stays when the operator goes to another.
#pragma once

#include <QWindow>

void showOnAllDesktops(WId window, bool on); // else on the present one
