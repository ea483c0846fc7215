// When the sound server dies, Qt 5.15's PulseAudio plugin frees its connection and its loop at once, on the
// window's thread and without a lock, while the loop's own thread and those of the outputs still work with
// them: the program aborts. So the outputs are told first, the plugin gets to clear up only when they have
// long been closed, and none is opened until it has tried to connect again.
//
// One that comes later than the program is found in the same way: the plugin itself looks but once.
#pragma once

#include <functional>

class QAudioDeviceInfo;

bool awaitsSoundServer(const QAudioDeviceInfo &device); // then it must not be opened. Any thread
void followLateSoundServer();                           // when the plugin has found none. Any thread
void whenSoundServerComes(std::function<void()> call);  // late, or back. On the window's thread
