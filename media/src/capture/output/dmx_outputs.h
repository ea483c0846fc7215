// The three kinds of output, which all feeds share. Only the "DMX Thread" may use them.
#pragma once

#include "media/src/capture/output/dmx_settings.h"

#include <cstdint>
#include <functional>
#include <span>

namespace ScreenCapture
{

// True when the output is open. A socket is tried once for each network interface that the user chooses. The
// USB interface counts as open while it is plugged in.
bool openOutput(OutputType type);

// Sends whole universes of `levels` and gives their number.
int sendUniverses(OutputType type, int startUniverse, std::span<const uint8_t> levels);

// LED strips keep the last levels that came. So each universe that was sent and isn't in use any more gets a
// dark packet, and its sACN stream ends.
void darkenUniverses(const std::function<bool(OutputType type, int universe)> &isInUse);

} // namespace ScreenCapture
