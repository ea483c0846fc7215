/*
 * Turns the numbers found in RDM messages into short texts for display. Each kind of number has
 * its own table, which name_of searches from the top, with a fallback text for numbers that are
 * not listed. The lookups give pointers to string literals, which stay valid for the whole run and
 * must not be freed. Only rdm_uid_text builds a new string.
 */
#include "engine/dmxnet/rdm/protocol/names.h"

#include <span>

#include "engine/dmxnet/rdm/protocol/packet.h"

namespace
{
// The number is a plain int, so one type and one search serve 16-bit PIDs as well as the one-byte
// codes.
struct NumberName {
    int number;
    const char *name;
};

// clang-format off
const NumberName PID_NAMES[] = {
    {0x0001, "Disc unique branch"},
    {0x0002, "Disc mute"},
    {0x0003, "Disc unmute"},
    {0x0010, "Procised devices"},
    {0x0011, "Proxied device count"},
    {0x0015, "Comms status"},
    {0x0020, "Queued message"},
    {0x0030, "Status message"},
    {0x0031, "Status ID Description"},
    {0x0032, "Clear status ID"},
    {0x0033, "Sub device status report"},
    {0x0050, "Supported parameters"},
    {0x0051, "Parameter description"},
    {0x0060, "Device info"},
    {0x0070, "Product detail ID list"},
    {0x0080, "Device model description"},
    {0x0081, "Manufacturer label"},
    {0x0082, "Device label"},
    {0x0090, "Factory defaults"},
    {0x00A0, "Language capability"},
    {0x00B0, "Language"},
    {0x00C0, "Software version"},
    {0x00C1, "Boot software version ID"},
    {0x00C2, "Boot software version label"},
    {0x00E0, "DMX personality"},
    {0x00E1, "DMX personality description"},
    {0x00F0, "DMX start address"},
    {0x0120, "Slot info"},
    {0x0121, "Slot description"},
    {0x0122, "Default slot value"},
    {0x0140, "DMX block address"},
    {0x0141, "DMX fail mode"},
    {0x0142, "DMX startup mode"},
    {0x0200, "Sensor definition"},
    {0x0201, "Sensor value"},
    {0x0202, "Record sensors"},
    {0x0340, "Dimmer info"},
    {0x0341, "Minimum level"},
    {0x0342, "Maximum level"},
    {0x0343, "Curve"},
    {0x0344, "Curve description"},
    {0x0345, "Output response time"},
    {0x0346, "Output response desc"},
    {0x0347, "Modulation freq"},
    {0x0348, "Modulation freq desc"},
    {0x0400, "Device hours"},
    {0x0401, "Lamp hours"},
    {0x0402, "Lamp strikes"},
    {0x0403, "Lamp state"},
    {0x0404, "Lamp on mode"},
    {0x0405, "Device power cycles"},
    {0x0440, "Burn in"},
    {0x0500, "Display invert"},
    {0x0501, "Display level"},
    {0x0600, "Pan invert"},
    {0x0601, "Tilt invert"},
    {0x0602, "Pan tilt swap"},
    {0x0603, "Real time clock"},
    {0x0640, "Lock pin"},
    {0x0641, "Lock state"},
    {0x0642, "Lock state description"},
    {0x0700, "List interfaces"},
    {0x0701, "Interface label"},
    {0x0702, "Interface hardware address level"},
    {0x0703, "IPV4 DHCP mode"},
    {0x0704, "IPV4 zeroconf mode"},
    {0x0705, "IPV4 current address"},
    {0x0706, "IPV4 static address"},
    {0x0707, "Interface renew DHCP"},
    {0x0708, "Interface release DHCP"},
    {0x0709, "Interface apply configuration"},
    {0x070A, "IPV4 default route"},
    {0x070B, "DNS IPV4 name server"},
    {0x070C, "DNS hostname"},
    {0x070D, "DNS domain name"},
    {0x0900, "Endpoint list"},
    {0x0901, "Endpoint list change"},
    {0x0902, "Indentify endpoint"},
    {0x0903, "Endpoint to list"},
    {0x0904, "Endpoint mode"},
    {0x0905, "Endpoint label"},
    {0x0906, "RDM traffic enable"},
    {0x0907, "Discovery state"},
    {0x0908, "Background discovery"},
    {0x0909, "Endpoint timing"},
    {0x090A, "Endpoint timing description"},
    {0x090B, "Endpoint responders"},
    {0x090C, "Endpoint Responder list change"},
    {0x090D, "Binding control field"},
    {0x090E, "Bkgd Queued Status Policy"},
    {0x090F, "Bkgd Queued Status Policy Description"},
    {0x1000, "Identify device"},
    {0x1001, "Reset device"},
    {0x1010, "Power state"},
    {0x1020, "Perform selftest"},
    {0x1021, "Self test description"},
    {0x1030, "Capture preset"},
    {0x1031, "Preset playback"},
    {0x1040, "Identify mode"},
    {0x1041, "Preset info"},
    {0x1042, "Preset status"},
    {0x1043, "Preset mergemode"},
    {0x1044, "Power on self test"},
    {0x1200, "FTC Initiate"},
    {0x1201, "FTC Transfer upload"},
    {0x1202, "FTC Commit"},
    {0x1203, "FTC Cancel"},
    {0x1204, "FTC Get filelist"},
    {0x1205, "FTC Transfer download"},
};

// The types here run from 0 to 8 without a gap, but they are still looked up by number, so the
// order of the lines does not matter.
const NumberName DATA_TYPE_NAMES[] = {
    {0, "Not defined"},
    {1, "Bit field"},
    {2, "ASCII"},
    {3, "Bytes"},
    {4, "Signed bytes"},
    {5, "16 bit"},
    {6, "Signed 16 bit"},
    {7, "32 bit"},
    {8, "Signed 32 bit"},
};

// These are reasons for a refused request. Reason 6, for example, gives "Data OOR", while 11 is
// past the list and gives the fallback of rdm_nack_text.
const NumberName NACK_NAMES[] = {
    {0, "Unknown PID"},
    {1, "Format Error"},
    {2, "Hardware Fault"},
    {3, "Proxy Reject"},
    {4, "Write Protect"},
    {5, "Unsupported Command"},
    {6, "Data OOR"},
    {7, "Buffer Full"},
    {8, "Packet Size Unsupported"},
    {9, "Sub Device OOR"},
    {10, "Proxy Buffer Full"},
};

// The numbers have gaps, such as 14 and 15, and jump from 22 to 127. The position in the table
// therefore says nothing about the status, and an index in place of the search would give wrong
// texts.
const NumberName FTC_STATUS_NAMES[] = {
    {0, "Status ok"},
    {1, "Init ok UL"},
    {2, "Init ok DL"},
    {3, "Status in progress"},
    {4, "Transfer complete"},
    {5, "Modal error"},
    {6, "Switch to Bootloader"},
    {7, "Session ID mismatch"},
    {8, "Unsuppoted File ID"},
    {9, "File not compatible"},
    {10, "File not available"},
    {11, "Packet CRC error"},
    {12, "File CRC error"},
    {13, "Validation error"},
    {16, "E137 lock active"},
    {17, "Other lock active"},
    {18, "Write protect"},
    {19, "Invalid direction"},
    {20, "Offset error"},
    {21, "Filesize error"},
    {22, "FTC Version error"},
    {127, "Unresolved error"},
};
// clang-format on

const char *name_of(int number, std::span<const NumberName> names, const char *otherwise)
{
    // The first match wins, so a number that was entered twice would show its upper line only. The
    // search is linear, which does for tables of about a hundred lines at most.
    for (const NumberName &entry : names)
        if (entry.number == number)
            return entry.name;
    // Reached for negative and too large numbers as well, so callers need no range check and get a
    // null only if they pass one as the fallback.
    return otherwise;
}
} // namespace

const char *rdm_pid_name(int pid)
{
    // The fallback is chosen before the search but used only when it fails. A maker's own PID thus
    // gets its general text unless the table has a line for it: 0x0060 gives "Device info" either
    // way.
    return name_of(pid, PID_NAMES, rdm_is_maker_pid(pid) ? "Manufacturer_specific" : "Unknown PID");
}

const char *rdm_data_type_name(int type)
{
    // Type 5 gives "16 bit", and a type above 8 gives "Unknown".
    return name_of(type, DATA_TYPE_NAMES, "Unknown");
}

const char *rdm_nack_text(int reason)
{
    // Takes the bare reason number. The PID that was refused is not part of the text.
    return name_of(reason, NACK_NAMES, "Unknown NR");
}

const char *rdm_ftc_status_text(int status)
{
    // Covers good results as well as errors: 0 gives "Status ok" and 12 gives "File CRC error".
    // The fallback speaks of an error, whatever the unlisted status stands for.
    return name_of(status, FTC_STATUS_NAMES, "Unknown error");
}

QString rdm_uid_text(uint64_t uid)
{
    // Pads with zeros, so that every UID has the same width and texts sort in the order of the
    // numbers.
    const QChar zero('0');
    // The cast keeps the low 32 bits, the device's part: 0x00010000002A becomes "0001-0000002A".
    // QString writes hex digits in lower case, hence toUpper. The second arg finds its mark
    // intact, because the first one puts in nothing but hex digits.
    return QString("%1-%2").arg(rdm_maker(uid), 4, 16, zero).arg(uint32_t(uid), 8, 16, zero).toUpper();
}
