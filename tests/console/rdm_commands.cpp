// RDM: the console as a controller, and its heads as devices. Requests take some ticks; "rdm" shows the
// result.

#include <QByteArray>
#include <utility>

#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/llrp.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/dmxnet/sockets.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/settings.h"
#include "engine/show/settings/universes.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"

namespace
{

// Zero means that no head waits. address_rdm_device_by_head sets it, select_rdm_head takes it back
// to zero, and until then list_rdm_devices reports busy.
int head_to_select; // as soon as the device under the cursor has told its modes

std::string rest_of_rdm_line(Words &words)
{
    // std::ws skips the blanks before the text, while getline keeps those within it, so a label or
    // a file name may hold spaces. With nothing left on the line the result is empty.
    std::string text;
    std::getline(words >> std::ws, text);
    return text;
}

// For commands whose first word is a UID.
template <bool (*run)(RdmDevice *, Words &)> bool with_rdm_device(Words &words)
{
    // fromHex skips whatever isn't a hex digit, so a UID may be typed with or without its colon:
    // 1234:00000001 becomes six bytes, toHex writes them as 123400000001, and that is read as one
    // number in base 16.
    std::string uid;
    words >> uid;
    RdmDevice *device = rdm_find_device(QByteArray::fromHex(uid.c_str()).toHex().toULongLong(nullptr, 16));
    // The handler runs only with a device that was found, so none of those behind this template
    // has to test the pointer. The UID is already taken from the words, and the handler reads what
    // follows it.
    return device ? run(device, words) : refuse("No such RDM device");
}

bool list_rdm_devices(Words &)
{
    for (const RdmDevice &device : rdm_devices()) {
        // A device's universe counts from 0 and is shown from 1, so 2 prints as 3. It is shown if
        // the device's route says that it is known, or if the device is reached as a responder;
        // otherwise 0 stands in its place.
        const bool our_line = device.route & RDM_UNIVERSE_KNOWN || rdm_route(device) == RDM_ROUTE_RESPONDER;
        printf("%s %i-%03i %3i chs, %s %s, mode %i of %i, \"%s\"", qPrintable(rdm_uid_text(device.uid)),
               our_line ? device.universe + 1 : 0, device.start_address, device.footprint,
               device.manufacturer_label, device.model_description, device.personality,
               device.personality_count, device.device_label);
        // The result is an index into head_table, not the number the user knows, which is looked
        // up there. Index 0 means that no head belongs to the device.
        if (const int head = rdm_device_head(&device))
            printf(", head %u", head_table[head].head_number);
        puts(device.flags & RDM_RESPONDING ? "" : ", silent");
    }
    // Three things count as busy: a running procedure, requests still in the pump, and a head
    // waiting to be selected. The procedure alone has a status text, so for the other two nothing
    // follows the colon. When all is done the line is missing.
    if (rdm_proc_state_get() || !rdm_pump_idle() || head_to_select)
        printf("busy:%s\n", rdm_proc_state_get() ? rdm_proc_status_text() : "");
    return true;
}

bool read_rdm_details(RdmDevice *device, Words &)
{
    // The sensors are asked for only if the request for the parameters was accepted. The replies
    // come in later ticks and are shown by list_rdm_details.
    return rdm_request_parameters(device) && rdm_request_sensors(device);
}

bool list_rdm_details(Words &)
{
    char text[1000];
    // A parameter without a reply is listed too, with its value left blank, so that one can see
    // what is still to come.
    for (int i = 0; i < rdm_param_desc_count; ++i) {
        rdm_param_value_text(text, rdm_param_values[i].raw, i);
        printf("%04X %-32s %s\n", rdm_param_descs[i].pid, rdm_param_descs[i].description,
               rdm_param_values[i].received ? text : "");
    }
    if (rdm_device_status_text(text, sizeof text, rdm_find_device(rdm_detail_device)))
        puts(text);
    return true;
}

bool label_rdm_device(RdmDevice *device, Words &words)
{
    // The string that rest_of_rdm_line returns lives until the whole call has ended, so its
    // c_str() stays valid for as long as the call runs.
    return rdm_set_device_label(device, rest_of_rdm_line(words).c_str());
}

bool address_rdm_device(RdmDevice *device, Words &words)
{
    return rdm_set_dmx_address(device, next_number(words, UNIVERSE_SLOTS));
}

bool address_rdm_device_by_head(RdmDevice *device, Words &words)
{
    // Notes the head first and leaves the selecting to select_rdm_head. The cursor wants an index,
    // which is the device's distance from the start of rdm_device_table. The address mode goes on
    // only once the cursor is on the device.
    head_to_select = next_head(words);
    return head_to_select && rdm_set_cursor(int(device - rdm_device_table)) &&
           rdm_set_address_mode(RDM_ADDRESS_DEVICE);
}

// The second half of rdm-head, tried at each tick. It waits until the pump has no more requests,
// because the device's modes must have come before the head can be sent to it.
void select_rdm_head()
{
    if (!head_to_select || !rdm_pump_idle())
        return;
    sel_clear_all();
    // The head is selected while the address mode is still on, since that is what makes the
    // selection address the device; the mode goes off afterwards. The exchange sets the waiting
    // head to 0, or each idle tick would select it again.
    sel_add_head(std::exchange(head_to_select, 0));
    rdm_set_address_mode(RDM_ADDRESS_OFF);
}

bool change_rdm_mode(RdmDevice *device, Words &words)
{
    // The highest mode that can be chosen is the count the device itself has told.
    return rdm_set_personality(device, next_number(words, device->personality_count), 1);
}

bool identify_rdm_device(RdmDevice *device, Words &words)
{
    // Just the exact word "off" ends it. An empty rest or another word starts it.
    return rdm_identify_exclusive(device, rest_of_rdm_line(words) != "off");
}

bool learn_rdm_type(RdmDevice *device, Words &)
{
    return rdm_start_personality_info_uid(device->uid) || refuse("Operation already in progress");
}

bool patch_rdm_device(RdmDevice *device, Words &)
{
    return rdm_patch_device(device) || refuse(engine_message_text);
}

bool upload_to_rdm_device(RdmDevice *device, Words &words)
{
    return rdm_ftc_start_upload(device, rest_of_rdm_line(words).c_str(), 0);
}

bool download_from_rdm_device(RdmDevice *device, Words &words)
{
    // Without a name the download gets a null pointer rather than an empty string. The temporary
    // string inside the conditional lives until the call has returned.
    return rdm_ftc_start_download(device, has_more(words) ? rest_of_rdm_line(words).c_str() : nullptr, 0);
}

bool fix_rdm_patch(Words &)
{
    const RdmFixResult result = rdm_fix_all(1, 1);
    printf("%i of %i\n", result.fixed, result.devices);
    return true;
}

bool respond_to_rdm(Words &words)
{
    // Universes are typed from 1 and indexed from 0: "rdm-respond 3" sets up index 2, whose input
    // and output addresses both become 2.
    const int universe = next_number(words, universes_in_use()) - 1;
    if (!univ_set_mode(universe, US_MODE_RDM_RESPONDER))
        return false;
    uni_setup_flags[universe] = UF_ENABLED | UF_ARTNET_IN;
    univ_set_out_address(universe, universe);
    univ_set_in_address(universe, universe);
    // The responders are rebuilt last, when the universe has its mode, flags and addresses.
    rdmresp_rebuild();
    return true;
}

bool list_rdm_responders(Words &)
{
    for (const RdmResponderDevice &device : rdmresp_devices)
        printf("%s %i-%03i \"%s\"%s\n", qPrintable(rdm_uid_text(device.uid)), device.universe + 1,
               device.start_address, device.device_label, device.identify ? " identifying" : "");
    return true;
}

bool use_rdmnet_broker(Words &words)
{
    std::string host;
    // Both words must be read before anything is connected. A bare "rdmnet" fails at the host and
    // goes straight to the counts.
    if (words >> host >> option_rdmnet_port) {
        option_rdmnet_ip = net_resolve(host.c_str());
        rdmnet_poll(1);
    }
    printf("%i clients, %i endpoints\n", rdmnet_count_clients(), rdmnet_count_endpoints());
    return true;
}

bool probe_by_llrp(Words &)
{
    // Sets the lowest bit and leaves the other bits of the mode as they were.
    option_llrp_mode |= 1;
    return llrp_open(0) && llrp_probe_start();
}

// The commands that begin with a UID go through with_rdm_device. The lambdas turn results of other
// types into the bool that a command returns; puts, for one, gives a negative number when it
// fails.
const ConsoleCommands rdm_commands({
    {"rdm", "", "the RDM devices that were found; 0-1 is on a line that isn't ours", list_rdm_devices},
    {"rdm-discover", "", "finds and reads them",
     [](Words &) { return puts(rdm_start_discovery(RDM_ALL_UNIVERSES)) >= 0; }},
    {"rdm-read", "UID", "asks for its parameters and sensors", with_rdm_device<read_rdm_details>},
    {"rdm-details", "", "those that were read", list_rdm_details},
    {"rdm-label", "UID TEXT", "", with_rdm_device<label_rdm_device>},
    {"rdm-address", "UID 1-512", "its head follows", with_rdm_device<address_rdm_device>},
    {"rdm-head", "UID NUMBER", "selects the head that it is, which sends it there",
     with_rdm_device<address_rdm_device_by_head>},
    {"rdm-mode", "UID NUMBER", "its head follows", with_rdm_device<change_rdm_mode>},
    {"rdm-identify", "UID [off]", "it alone shows itself", with_rdm_device<identify_rdm_device>},
    {"rdm-learn", "UID", "makes a fixture type of its slots", with_rdm_device<learn_rdm_type>},
    {"rdm-patch", "UID", "a head for it", with_rdm_device<patch_rdm_device>},
    {"rdm-fix", "", "moves overlapping devices apart and patches all", fix_rdm_patch},
    {"rdm-send", "CLASS,PID,DATA", "in hexadecimal, to the first device",
     [](Words &words) { return rdm_send_text_command(rest_of_rdm_line(words).c_str()) != 0; }},
    {"rdm-upload", "UID FILE", "", with_rdm_device<upload_to_rdm_device>},
    {"rdm-download", "UID [NAME]", "into the data directory's folder rdm",
     with_rdm_device<download_from_rdm_device>},
    {"rdm-options", "HEX", "8 logs every request and reply",
     [](Words &words) { return bool(words >> std::hex >> rdm_options); }},
    {"rdm-respond", "UNIVERSE", "its heads answer RDM over Art-Net", respond_to_rdm},
    {"rdm-responders", "", "those heads", list_rdm_responders},
    {"rdmnet", "[ADDRESS PORT]", "connects to a broker, or counts its clients", use_rdmnet_broker},
    {"llrp", "", "finds devices without a broker", probe_by_llrp},
});

// rdm_tick comes first, so that select_rdm_head sees the pump as this tick has left it. Both run
// offline too; the polling of RDMnet and LLRP doesn't.
const ConsoleTick rdm_console_tick([] {
    rdm_tick();
    select_rdm_head();
    if (console_options.offline)
        return;
    rdmnet_poll(0);
    llrp_poll(0);
});

} // namespace
