#pragma once

#include <QAudioDeviceInfo>
#include <QList>
#include <mutex>

// Qt looks for its sound plugins unguarded, and the layers open their devices side by side.
extern std::mutex soundPluginMutex;

// What sound can go to, in the order that the settings count by: the system's choice comes first. The list
// stays the same until a sound server comes.
QList<QAudioDeviceInfo> audioOutputDevices();
void forgetAudioDevices();                   // the devices are listed anew next time
QAudioDeviceInfo defaultAudioOutputDevice(); // the system's

// The place of the system's device in that list, 0 without one. It also lists all in the log.
int defaultAudioDeviceIndex();
int cachedDefaultAudioDeviceIndex(); // looks and logs but once. The window's thread alone
