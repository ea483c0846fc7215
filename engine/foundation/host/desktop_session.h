// On a Wayland desktop both programs run as they do on X11, by way of Xwayland. Qt's own Wayland windows
// can't be put in their place, and share no OpenGL with one another.
#pragma once

// Unless the user has chosen one of Qt's platforms. Call it before the application object exists.
void prefer_x11();

// Whether a Wayland compositor has the screens. X11 then shows black for them.
bool is_wayland_session();
