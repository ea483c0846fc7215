// The Dravik interface on the machine's USB buses, by libusb 0.1.
#pragma once

#include "media/src/base/dravik/usb_transport.h"

struct usb_dev_handle;
struct usb_device;

struct DravikDevice {
    usb_dev_handle *handle = nullptr;
    int interfaceNumber = 0;
    int inEndpoint = 0;  // the endpoint's number, without the direction
    int outEndpoint = 0; // 0 = none: reports then go by control transfers
};

class LibusbTransport : public UsbTransport
{
public:
    bool find() override;
    void close(bool release) override;
    int write(const uint8_t *report, int length, int timeout) override;
    int read(uint8_t *report, int length, int timeout) override;
    int getReport(uint8_t *report, int length, int timeout, int id) override;

private:
    bool take(struct usb_device *candidate);

    DravikDevice device;
};
