#pragma once

// Asks the windows of a process to close, as the button in their title bar does. False while it shows none.
bool close_windows_of(long pid);
