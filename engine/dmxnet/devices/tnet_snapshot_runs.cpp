// Sends cues to a device as its snapshots, and fetches them back: one frame for each snapshot and port.
#include <algorithm>
#include <cstring>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_progress.h"
#include "engine/dmxnet/devices/tnet_snapshot_cues.h"
#include "engine/dmxnet/devices/tnet_snapshots.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/cues/cues.h"
#include "engine/show/programmer/command_line.h"

namespace
{

// Byte offsets into a snapshot record. Each of the two planes takes 512 bytes (13 to 524 and 525
// to 1036), and the name takes the last 16.
enum SnapshotField {
    SNAP_NUMBER = 2,
    SNAP_VALUE = 4,
    SNAP_PORT = 8,
    SNAP_PORT_COUNT = 10,
    SNAP_FLAGS = 12,
    SNAP_LEVELS = 13,
    SNAP_SECOND_PLANE = 525,
    SNAP_NAME = 1037,
    SNAP_SIZE = 1053,
};
// An acknowledgement has its flags at another offset than a full record does, though the bits mean
// the same.
constexpr int ACK_FLAGS = 4;
constexpr uint8_t SNAP_HAS_LEVELS = 0x1, SNAP_ACCEPTED = 0x2;
constexpr double ANSWER_TICKS = 99.9999;
// Counts repeats, so a pair is requested at most three times before the run gives up.
constexpr int PAIR_RETRIES = 2;

// The state of one run. Sending and retrieving each have their own, so both can go on at once, but
// starting a run replaces an earlier one of the same kind. A run has no end mark: it is over when
// `waiting` is false and nothing requests again.
struct SnapshotRun {
    bool waiting;   // for the answer to a request
    uint8_t mac[6]; // names the device, since the table is sorted meanwhile
    int source;
    int number; // from 1
    int port;   // from 1
    int retries;
    uint64_t request_tick;
    int unrecorded; // the last snapshot that found no place in the show, 0 = none

    void start(const TolvNetDevice &device, int new_source)
    {
        *this = {false, {}, new_source, 1, 1, 0, 0, 0};
        memcpy(mac, device.mac, sizeof mac);
    }
    // Sets the tick anew for each request, repeats included, so every attempt gets the full time
    // to be answered.
    void note_request()
    {
        waiting = true;
        request_tick = engine_tick;
    }
    bool is_overdue() const { return waiting && double(engine_tick - request_tick) > ANSWER_TICKS; }

    // Null when the frame isn't an answer that this run waits for.
    TolvNetDevice *answerer(const TolvNetFrame &frame) const
    {
        // Looked up for each frame, so a device that has left the table gives null. The address
        // must match too, so that another device's answer can't move the run on.
        TolvNetDevice *device = tnet_device_with_mac(mac);
        return waiting && device && device->ip == frame.source ? device : nullptr;
    }
} sending, retrieving;

// The console's universe on an output, from port 1 on.
int output_universe(const TolvNetDevice &device, int port)
{
    // The port is compared with the count before it is used as an index, so a port past the end
    // simply has no universe.
    const bool is_output = port <= device.port_count && tnet_port_is_output(device.ports[port - 1]);
    return is_output ? tnet_port_universe(&device.ports[port - 1]) : TNET_NO_UNIVERSE;
}

// The first port from this one on that shows a universe of the console, or 0.
int next_output(const TolvNetDevice &device, int port)
{
    for (; port <= device.port_count; ++port)
        if (output_universe(device, port) != TNET_NO_UNIVERSE)
            return port;
    return 0;
}

bool has_outputs(const TolvNetDevice *device)
{
    if (!device || !device->port_count)
        cmd_report("Device does not have required ports", 1);
    else if (!next_output(*device, 1))
        cmd_report("No ports configured outputting from this console", 1);
    else
        return true;
    return false;
}

void retry_pair(SnapshotRun &run, void (*request)(TolvNetDevice &device), const char *failure)
{
    // Cleared first, so that a run that gives up isn't found overdue again on each tick. The
    // request sets it again when there is another attempt.
    run.waiting = false;
    TolvNetDevice *device = tnet_device_with_mac(run.mac);
    if (device && run.retries++ < PAIR_RETRIES)
        request(*device);
    else
        net_set_status("%s", failure);
}

// ---- Sending ----

void export_pair(const TolvNetDevice &device, uint8_t *record)
{
    const int universe = output_universe(device, sending.port);
    const int cue =
        universe == TNET_NO_UNIVERSE ? 0 : tnet_snapshot_cue(sending.source, sending.number - 1, false);
    int value = 0;
    char name[SNAP_SIZE - SNAP_NAME];
    // Without a cue or a universe the record keeps its zero flags and goes out without levels, so
    // the device still answers and the run moves on.
    if (!cue ||
        !cue_export_dmx(cue, universe, record + SNAP_LEVELS, record + SNAP_SECOND_PLANE, &value, name))
        return;
    put_le32(record + SNAP_VALUE, uint32_t(value));
    tnet_write_text(record + SNAP_NAME, sizeof name, name);
    record[SNAP_FLAGS] = SNAP_HAS_LEVELS;
}

void send_pair(TolvNetDevice &device)
{
    // The run ends here rather than in the acknowledgement, once the number has passed the last
    // snapshot. `waiting` is already false by then.
    if (sending.number > TNET_SNAPSHOTS) {
        net_set_status("Sending scenes to device complete");
        return tnet_report_progress(device.mac, TNET_DONE, {}, false);
    }
    uint8_t record[SNAP_SIZE] = {};
    put_le16(record + SNAP_NUMBER, sending.number);
    put_le16(record + SNAP_PORT, sending.port);
    put_le16(record + SNAP_PORT_COUNT, device.port_count);
    export_pair(device, record);

    sending.note_request();
    // Each snapshot counts for 10 percent, shared among the ports: snapshot 2, port 3 of 4 gives 2
    // * 10 / 4 + 10 = 15. The lower limit of 1 avoids a division by zero if the ports have gone
    // meanwhile.
    const double percent =
        (sending.port - 1) * 10.0 / std::max<int>(device.port_count, 1) + (sending.number - 1) * 10;
    net_set_status("Sending scene %d, port %d (%3.0f%%)", sending.number, sending.port, percent);
    tnet_send_to(&device, OPCODE_LOAD_SNAPSHOT, record, sizeof record);
    // The progress is reported last, since the host's handler may change the device table.
    tnet_report_progress(device.mac, float(percent / 100), QString("Sending scene %1").arg(sending.number),
                         false);
}

void send_pair_again()
{
    retry_pair(sending, send_pair, "Sending scenes to device failed");
}

// ---- Retrieving ----

void request_pair(TolvNetDevice &device)
{
    // The device's ports can change while the run goes on.
    if (!device.port_count)
        return net_set_status("Device has no ports");
    // Skips ports that show no universe of the console, and stores the port found, since the
    // answer is compared with it. When none is left the run stops, as `waiting` is still false.
    retrieving.port = next_output(device, retrieving.port);
    if (!retrieving.port)
        return net_set_status("No matching protocol and address");

    retrieving.note_request();
    uint8_t request[6] = {};
    put_le16(request + 2, retrieving.number);
    put_le16(request + 4, retrieving.port);
    tnet_send_to(&device, OPCODE_RETRIEVE_SNAPSHOT, request, sizeof request);
}

void request_pair_again()
{
    retry_pair(retrieving, request_pair, "Retrieving scenes from device failed");
}

// The snapshot's cue is made only now that levels have come: a snapshot that the device doesn't hold leaves
// the show as it is.
void record_levels(TolvNetDevice &device, int universe, const uint8_t *record)
{
    // A reference into the device's record, so the cue made for the first port is found again for
    // the snapshot's further ports, and each adds its own universe to it.
    uint16_t &cue = device.snapshot_cues[retrieving.number - 1];
    // Once a snapshot has found no place, its remaining ports don't try to make a cue again. The
    // next snapshot has another number and does try.
    if (!cue && retrieving.unrecorded != retrieving.number)
        cue = uint16_t(tnet_snapshot_cue(retrieving.source, retrieving.number - 1, true));
    char name[SNAP_SIZE - SNAP_NAME];
    tnet_read_text(name, sizeof name, record + SNAP_NAME);
    if (!cue || !cue_import_dmx(cue, universe, record + SNAP_LEVELS, record + SNAP_SECOND_PLANE,
                                int(get_le32(record + SNAP_VALUE)), name))
        retrieving.unrecorded = retrieving.number;
}

void request_next_pair(TolvNetDevice &device)
{
    retrieving.waiting = false;
    retrieving.retries = 0;
    // With outputs on ports 1 and 3, the step from 1 goes to 2, where an output still follows, and
    // request_pair moves on to 3. After 3 none follows, so the snapshot is complete.
    if (!next_output(device, ++retrieving.port)) {
        const int index = retrieving.number - 1;
        // The cue is placed only after its last port, because an empty cue would be removed here.
        // If no levels came the entry is 0 and nothing is placed.
        tnet_place_snapshot_cue(retrieving.source, index, device.snapshot_cues[index]);
        retrieving.port = 1;
        if (++retrieving.number > TNET_SNAPSHOTS) {
            host_show_changed();
            host_refresh_all();
            return net_set_status(retrieving.unrecorded ? "Retrieving scenes from device failed"
                                                        : "Retrieved all scenes from device");
        }
    }
    request_pair(device);
}

} // namespace

// A result of 1 says that the run has begun. The rest is driven by acknowledgements and timeouts
// from the tick.
int tnet_send_snapshots(TolvNetDevice *device, int source)
{
    if (!has_outputs(device))
        return 0;
    sending.start(*device, source);
    send_pair(*device);
    return 1;
}

void tnet_on_snapshot_ack(const TolvNetFrame &frame)
{
    TolvNetDevice *device = sending.answerer(frame);
    if (!device)
        return;
    // A refusal uses up the same retries as a timeout, and repeats the pair at once.
    if (!(frame.payload[ACK_FLAGS] & SNAP_ACCEPTED))
        return send_pair_again();
    sending.waiting = false;
    sending.retries = 0;
    // Unlike retrieving, sending visits every port, also those without an output, which get a
    // record without levels.
    if (++sending.port > device->port_count) {
        sending.port = 1;
        ++sending.number;
    }
    send_pair(*device);
}

int tnet_retrieve_snapshots(TolvNetDevice *device, int source)
{
    if (!has_outputs(device))
        return 0;
    retrieving.start(*device, source);
    // Entries left by an earlier run would otherwise be taken for this run's cues and overwritten.
    std::ranges::fill(device->snapshot_cues, 0);
    // The patch is filled before the first request, so that the levels have channels to land on
    // when they arrive. A failure ends the run before anything is sent.
    if (!tnet_patch_dimmers_if_empty(device->port_count))
        return 0;
    request_pair(*device);
    return 1;
}

void tnet_on_snapshot_retrieved(const TolvNetFrame &frame)
{
    const uint8_t *record = frame.payload;
    TolvNetDevice *device = retrieving.answerer(frame);
    // The port is compared before the flags, so a refusal that concerns another port doesn't cost
    // a retry.
    if (!device || get_le16(record + SNAP_PORT) != retrieving.port)
        return;
    if (!(record[SNAP_FLAGS] & SNAP_ACCEPTED))
        return request_pair_again();
    // A late answer about an earlier snapshot, or cut levels, would spoil this one.
    const bool has_levels = record[SNAP_FLAGS] & SNAP_HAS_LEVELS;
    const int universe = output_universe(*device, retrieving.port);
    // Ignored frames leave `waiting` set, so the timeout will ask again. If the port has stopped
    // being an output, that new request moves on to the next one that is.
    if (get_le16(record + SNAP_NUMBER) != retrieving.number || universe == TNET_NO_UNIVERSE ||
        (has_levels && frame.length < SNAP_SECOND_PLANE))
        return;
    // An accepted answer without levels makes no cue but still advances the run.
    if (has_levels)
        record_levels(*device, universe, record);
    request_next_pair(*device);
}

void tnet_check_snapshot_timeouts()
{
    // This also ends a run whose device has left the table: retry_pair finds no record for it and
    // reports the failure.
    if (sending.is_overdue())
        send_pair_again();
    if (retrieving.is_overdue())
        request_pair_again();
}
