// Sound that the PulseAudio library has been given can be replaced as long as it isn't played, which Qt has
// no call for.
#pragma once

#include <cstdint>

class QObject;

// Of this thread. It tells whether an output that was started belongs to the library.
int pulseStreamsOpened();

// The next write of this thread begins so many bytes before the end of what was written.
void pulseGoBack(int64_t bytes);

QObject *pulseEngineWithoutServer(); // Qt's, when it found none. Else null
