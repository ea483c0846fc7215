// Sound that the PulseAudio library has been given can be replaced as long as it isn't played, which Qt has
// no call for.
#pragma once

#include <cstdint>

class QObject;

// How many streams this thread has opened. If starting an output raises the count, that output plays through
// PulseAudio.
int pulseStreamsOpened();

// The next write of this thread begins so many bytes before the end of what was written.
void pulseGoBack(int64_t bytes);

QObject *pulseEngineWithoutServer(); // Qt's engine when it found no server, else null
