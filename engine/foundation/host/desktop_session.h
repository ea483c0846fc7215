// On a Wayland desktop both programs run as they do on X11, by way of Xwayland. Qt's own Wayland windows
// can't be put in their place, and share no OpenGL with one another.
#pragma once

// Unless the user has chosen one of Qt's platforms. Call it before the application object exists.
void prefer_x11();

// GTK's dialog for files can be higher than the operator's screen. GNOME opens it on another one then, which
// may be the projector's. Qt's own takes its place, on all desktops that would give GTK's. Call it as early.
void avoid_gtk_dialogs();

// Whether a Wayland compositor has the screens. X11 then shows black for them.
bool is_wayland_session();
