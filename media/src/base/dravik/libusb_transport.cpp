#include "media/src/base/dravik/libusb_transport.h"

#include "engine/foundation/host/host.h"

#include <optional>
#include <span>
#include <usb.h>

namespace
{

constexpr int DRAVIK_VENDOR = 0x10C4;
constexpr int DRAVIK_PRODUCT = 0x857E;
constexpr int HID_GET_REPORT = 1;
constexpr int HID_SET_REPORT = 9;
constexpr int HID_INPUT_REPORT = 0x0100;

bool is_dravik(const struct usb_device &device)
{
    return device.descriptor.idVendor == DRAVIK_VENDOR && device.descriptor.idProduct == DRAVIK_PRODUCT &&
           device.config && device.config->bNumInterfaces > 0;
}

// The endpoints of a plain HID interface that can be read; nothing for other interfaces.
std::optional<DravikDevice> hid_endpoints(const usb_interface &interface, int number)
{
    const usb_interface_descriptor *setting = interface.altsetting;
    if (!setting || setting->bInterfaceClass != USB_CLASS_HID || setting->bInterfaceSubClass ||
        setting->bInterfaceProtocol || !setting->endpoint)
        return {};
    DravikDevice found{nullptr, number};
    for (const usb_endpoint_descriptor &endpoint : std::span(setting->endpoint, setting->bNumEndpoints)) {
        int &kept = endpoint.bEndpointAddress & USB_ENDPOINT_IN ? found.inEndpoint : found.outEndpoint;
        if (!kept)
            kept = endpoint.bEndpointAddress & ~USB_ENDPOINT_DIR_MASK;
    }
    return found.inEndpoint ? std::optional(found) : std::nullopt;
}

bool detach_kernel_driver(usb_dev_handle *handle, int interface)
{
    char driver[256] = "";
    if (usb_get_driver_np(handle, interface, driver, sizeof driver) < 0)
        return true;
    host_log_debug("Dravik: In use by driver \"%s\" ", driver);
    if (usb_detach_kernel_driver_np(handle, interface) >= 0)
        return true;
    host_log_debug("Dravik: Unable to detach from kernel");
    return false;
}

bool claim(usb_dev_handle *handle, int interface)
{
    constexpr int descriptorTimeout = 250;
    if (!detach_kernel_driver(handle, interface))
        return false;
    if (usb_claim_interface(handle, interface) < 0) {
        host_log_debug("Dravik: Unable to claim interface");
        return false;
    }
    char descriptor[1024];
    if (usb_control_msg(handle, USB_ENDPOINT_IN | USB_RECIP_INTERFACE, USB_REQ_GET_DESCRIPTOR,
                        USB_DT_REPORT << 8, interface, descriptor, sizeof descriptor, descriptorTimeout) > 1)
        return true;
    usb_release_interface(handle, interface);
    return false;
}

} // namespace

bool LibusbTransport::find()
{
    usb_init();
    usb_find_busses();
    usb_find_devices();
    for (const usb_bus *bus = usb_get_busses(); bus; bus = bus->next) {
        for (struct usb_device *candidate = bus->devices; candidate; candidate = candidate->next) {
            if (is_dravik(*candidate) && take(candidate))
                return true;
        }
    }
    return false;
}

bool LibusbTransport::take(struct usb_device *candidate)
{
    host_log_debug("Dravik: Found a device");
    usb_dev_handle *handle = nullptr;
    for (int i = 0; i < candidate->config->bNumInterfaces; ++i) {
        const std::optional<DravikDevice> found = hid_endpoints(candidate->config->interface[i], i);
        if (!found)
            continue;
        if (!handle && !(handle = usb_open(candidate))) {
            host_log_debug("Dravik: Unable to open device\n");
            return false;
        }
        if (claim(handle, i)) {
            device = *found;
            device.handle = handle;
            return true;
        }
    }
    if (handle)
        usb_close(handle);
    return false;
}

void LibusbTransport::close(bool release)
{
    if (release)
        usb_release_interface(device.handle, device.interfaceNumber);
    usb_close(device.handle);
    device = {};
}

int LibusbTransport::write(const uint8_t *report, int length, int timeout)
{
    char *bytes = reinterpret_cast<char *>(const_cast<uint8_t *>(report)); // libusb only reads the bytes
    if (device.outEndpoint)
        return usb_interrupt_write(device.handle, device.outEndpoint, bytes, length, timeout);
    return usb_control_msg(device.handle, USB_TYPE_CLASS | USB_RECIP_INTERFACE, HID_SET_REPORT, 0,
                           device.interfaceNumber, bytes, length, timeout);
}

int LibusbTransport::read(uint8_t *report, int length, int timeout)
{
    return usb_interrupt_read(device.handle, device.inEndpoint | USB_ENDPOINT_IN,
                              reinterpret_cast<char *>(report), length, timeout);
}

int LibusbTransport::getReport(uint8_t *report, int length, int timeout, int id)
{
    return usb_control_msg(device.handle, USB_ENDPOINT_IN | USB_TYPE_CLASS | USB_RECIP_INTERFACE,
                           HID_GET_REPORT, HID_INPUT_REPORT + id, device.interfaceNumber,
                           reinterpret_cast<char *>(report), length, timeout);
}
