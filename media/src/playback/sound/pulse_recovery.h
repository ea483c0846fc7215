// Recovers from the death of the sound server. Qt 5.15's PulseAudio plugin then frees its connection and its
// loop at once, on the window's thread and without a lock, while the loop's own thread and those of the
// outputs still work with them: the program aborts. So the outputs are told first, the plugin gets to clear
// up only when they have long been closed, and no output is opened until it has tried to connect again.
//
// A server that starts later than the program is found in the same way: the plugin itself looks but once.
#pragma once

#include <functional>

class QAudioDeviceInfo;

// While true, the device must not be opened. Any thread.
bool awaitsSoundServer(const QAudioDeviceInfo &device);
// Looks for a server when the plugin has found none. Any thread.
void followLateSoundServer();
// Runs `call` on the window's thread when a server has started late, or is back.
void whenSoundServerComes(std::function<void()> call);
