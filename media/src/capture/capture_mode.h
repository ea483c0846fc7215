// Vendrel as a screen capture: areas of the desktop become CITP video feeds and DMX levels.
#pragma once

// Restores the feeds of the last run and starts their output. False when the installation isn't complete.
bool initCaptureMode();
// Saves the feeds and ends their output.
void exitCaptureMode();
