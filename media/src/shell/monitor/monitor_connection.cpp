/*
 * Holds a local copy of one video chip's register and follows whether a monitor is attached to its
 * port. Most setters change a few fields of the copy and then send the whole register by signal,
 * so fields they leave alone go out with their last known values. In the other direction,
 * setStatus replaces the copy with what the hardware reports, and updateConnection turns changes
 * in the port masks into signals.
 */
#include "media/src/shell/monitor/monitor_connection.h"

#include "engine/foundation/host/logger.h"

#include <algorithm>
#include <utility>

static uint8_t register_level(float fraction)
{
    // Adding 0.5 rounds to the nearest level, since the cast cuts off the fraction: 0.5 gives
    // 127.5 + 0.5 = 128. Fractions outside 0 to 1 are clamped first, so the result fits a byte.
    return uint8_t(std::clamp(fraction, 0.0f, 1.0f) * 255 + 0.5f);
}

// Port 1 has mask 0x01 and port 8 has 0x80, the highest that fits the byte.
MonitorConnection::MonitorConnection(int port) : port(port), portMask(uint8_t(1 << (port - 1)))
{
    qRegisterMetaType<StatusRegister>();
    // Qt looks up types by name for queued connections, so the short spelling is registered as
    // well.
    qRegisterMetaType<StatusRegister>("StatusRegister");
    status.chip = uint8_t(port);
}

// ---- To the chip -----------------------------------------------------------------------------------------

uint8_t MonitorConnection::patternCode(uint8_t index)
{
    constexpr uint8_t codes[] = {0x00, 0x80, 0x81, 0x82, 0x83, 0x84, 0x86};
    // An index past the table gives code 0, the same as index 0.
    return index < std::size(codes) ? codes[index] : 0;
}

void MonitorConnection::setScale(float red, float green, float blue, float intensity)
{
    status.scaleRed = register_level(red);
    status.scaleGreen = register_level(green);
    status.scaleBlue = register_level(blue);
    status.scaleIntensity = register_level(intensity);
    emit sendVideoControl(status);
}

void MonitorConnection::setOffset(float red, float green, float blue, float intensity)
{
    status.offsetRed = register_level(red);
    status.offsetGreen = register_level(green);
    status.offsetBlue = register_level(blue);
    status.offsetIntensity = register_level(intensity);
    emit sendVideoControl(status);
}

void MonitorConnection::setTestPattern(uint8_t pattern, uint8_t resolution)
{
    status.source = pattern != 0;
    // Pattern 0 only switches the source back to the input and leaves the old code in place.
    // Pattern 3 becomes index 2, code 0x81.
    if (pattern != 0)
        status.patternCode = patternCode(uint8_t(pattern - 1));
    // The test pattern and the loss fallback share this resolution, as setLossFallback sets none
    // of its own.
    status.patternResolution = status.fallbackResolution = resolution;
    emit sendVideoControl(status);
    emit sendOutputControl();
}

void MonitorConnection::setLossFallback(int pattern)
{
    status.fallbackEnable = pattern != 0;
    if (pattern != 0)
        status.fallbackPattern = patternCode(uint8_t(unsigned(pattern) - 1));
    emit sendVideoControl(status);
}

void MonitorConnection::setHideBoot(bool hide)
{
    status.hideBoot = hide;
    // Hiding also enables the fallback. Turning it off again leaves the fallback enabled.
    if (hide)
        status.fallbackEnable = 1;
    emit sendVideoControl(status);
}

void MonitorConnection::setInput(uint8_t newInput)
{
    input = newInput;
    emit sendInputControl();
}

// ---- From the chip ---------------------------------------------------------------------------------------

void MonitorConnection::updateConnection(uint32_t connectedMask, uint32_t edidMask)
{
    const bool now = connectedMask & portMask;
    // Only a change of state gets in here, so repeated reports neither restart the count nor send
    // gone again.
    if (std::exchange(connected, now) != now) {
        ticksConnected = 0;
        edidRequested = false;
        if (!now)
            emit gone();
    }
    // The exchange stands last, so the flag is set only when a connected monitor has its EDID
    // ready. readEdid is then sent once for each connection.
    if (connected && edidMask & portMask && !std::exchange(edidRequested, true))
        emit readEdid();
}

void MonitorConnection::tick()
{
    constexpr int patience = 5;
    // The count stops at 5, so a missing EDID is logged at most once per connection, on the fifth
    // tick.
    if (connected && ticksConnected < patience && ++ticksConnected == patience && !edidRequested)
        log_printf(LEVEL_ERROR, "DVI %d connected but no EDID", port);
}

void MonitorConnection::setStatus(const StatusRegister &newStatus)
{
    // A report for another chip is dropped before it can overwrite this port's register.
    if (newStatus.chip != port) {
        log_printf(LEVEL_ERROR, "MonitorConnection::setStatus %d update from %d", port, newStatus.chip);
        return;
    }
    status = newStatus;
    statusValid = true;
    if (Logger::isEnabled(LEVEL_DEBUG))
        logStatus();
}

void MonitorConnection::logStatus() const
{
    const StatusRegister &s = status;
    log_printf(LEVEL_DEBUG, "Video control for chip %d:", s.chip);
    log_printf(LEVEL_DEBUG, "         source:     %2.2x  hide boot %d", s.source, s.hideBoot);
    log_printf(LEVEL_DEBUG, "   test pattern: res %2.2x  pattern %2.2x", s.patternResolution, s.patternCode);
    log_printf(LEVEL_DEBUG, "  loss fallback: res %2.2x  pattern %2.2x  enable %2.2x", s.fallbackResolution,
               s.fallbackPattern, s.fallbackEnable);
    log_printf(LEVEL_DEBUG, "         R   G   B   I");
    log_printf(LEVEL_DEBUG, "  Scale  %2.2x  %2.2x  %2.2x  %2.2x", s.scaleRed, s.scaleGreen, s.scaleBlue,
               s.scaleIntensity);
    log_printf(LEVEL_DEBUG, "  Offset %2.2x  %2.2x  %2.2x  %2.2x", s.offsetRed, s.offsetGreen, s.offsetBlue,
               s.offsetIntensity);
}
