// The way to the Dravik USB interface, which is a HID device. One thread at a time uses it.
#pragma once

#include <cstdint>

class UsbTransport
{
public:
    virtual ~UsbTransport() = default;

    virtual bool find() = 0;              // opens and claims the first interface that is plugged in
    virtual void close(bool release) = 0; // an interface that was unplugged can't be released

    // These functions give the number of bytes, or a negative errno. Time-outs are in milliseconds.
    virtual int write(const uint8_t *report, int length, int timeout) = 0;
    virtual int read(uint8_t *report, int length, int timeout) = 0;
    virtual int getReport(uint8_t *report, int length, int timeout, int id) = 0;
};
