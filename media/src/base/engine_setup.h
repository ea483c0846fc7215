// The console engine inside the media server: it receives DMX for two universes, and keeps the settings.
#pragma once

#include <QMutex>

// Held during the engine's pass, which runs on the thread "dmx". Whoever touches the engine's sockets,
// universes, time code or table of consoles from another thread takes it.
extern QMutex enginePassMutex;

// Whether the settings came from a file. Otherwise the first window is placed anew.
extern bool statusFileWasRead;

// Starts the engine. False when the installation isn't complete. Call this before anything asks for a
// setting.
bool initPlayerEngine();

// Lets the two universes listen to the protocol and addresses of the settings, or starts the USB interface.
void applyDravikPortConfig();
void reopenDmxInputSockets();

// Runs one pass of the engine, which is due every 30 ms.
void runEngineTick();
