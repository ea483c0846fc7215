#include "engine/dmxnet/port_sharing.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/dmxnet/port_neighbours.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"

namespace
{
// The header of a packet that is handed on to another program.
struct Copied {
    // Inode of the program that the packet is for. By now another program may have that one's place.
    uint64_t reader;
    uint32_t source;
    int32_t adapter;
};
constexpr size_t COPY_HEADER = PORT_NOTE_HEADER + sizeof(Copied);

constexpr auto LOOK_TICKS = uint64_t(TICKS_PER_SECOND);
constexpr size_t PROGRAMS_MAX = 16;
// After this many nanoseconds without a note from this program, the others take it for stopped.
constexpr uint64_t REPLACED_AFTER = 3'000'000'000;

uint32_t own_address(const PortSockets &set)
{
    return set.ip ? set.ip : htonl(INADDR_LOOPBACK);
}

void send_note(const PortSockets &set, int place, std::vector<uint8_t> *note)
{
    put_be16(note->data() + PORT_PLACE_AT, place);
    sock_sendto(set.fds[0], own_address(set), set.kind.port, note->data(), int(note->size()));
}

int places_in_row(const PortSockets &set)
{
    return set.count + int(set.nearby.size());
}

// Introduces this program to every socket on the port. The note also tells each socket its place in the row.
void tell_everybody(const PortSockets &set, PortNote kind)
{
    std::vector<uint8_t> note = port_introduce(set.own, kind);
    for (int place = 0; place < places_in_row(set); ++place)
        send_note(set, place, &note);
}

// Introduces this program to the programs that it knows, and to itself: when its own note doesn't arrive, a
// stranger deals the packets out by now.
void tell_those_known(const PortSockets &set)
{
    std::vector<uint8_t> note = port_introduce(set.own, PortNote::here);
    send_note(set, set.own.places.front(), &note);
    for (const PortProgram &program : set.others)
        send_note(set, program.places.front(), &note);
}

// The places in the row that no known program has. A program that is stopped while the row moves up can't
// tell its new places, so all sockets are counted first: a place that nobody claims may be that program's.
std::vector<uint16_t> places_of_strangers(const PortSockets &set)
{
    size_t known = set.own.places.size();
    for (const PortProgram &program : set.others)
        known += program.places.size();
    if (known >= size_t(places_in_row(set)))
        return {};
    std::vector<uint16_t> places(size_t(places_in_row(set)));
    std::iota(places.begin(), places.end(), uint16_t(0));
    const auto remove = [&](const PortProgram &program) {
        for (const uint16_t place : program.places)
            std::erase(places, place);
    };
    remove(set.own);
    std::ranges::for_each(set.others, remove);
    return places;
}

// Deals the packets out anew, but only after a change: the kernel takes its time.
void deal(PortSockets *set)
{
    std::vector<const PortProgram *> programs = {&set->own};
    for (const PortProgram &program : set->others)
        programs.push_back(&program);
    PortDeal wanted = port_share_out(programs, places_of_strangers(*set));
    if (!set->changed && wanted == set->dealt)
        return;
    if (!port_deal(set->fds[0], set->kind, wanted))
        sock_log_error("Levels for this computer alone can't be dealt out");
    set->dealt = std::move(wanted);
}

void look_around(PortSockets *set)
{
    std::vector<uint64_t> nearby = port_neighbours(set->ip, set->kind.port, {set->fds, size_t(set->count)});
    if (nearby == set->nearby)
        return;
    set->nearby = std::move(nearby);
    std::erase_if(set->others, [&](const PortProgram &program) {
        return !std::ranges::binary_search(set->nearby, program.inode);
    });
    set->changed = true;
}

void follow_universes(PortSockets *set)
{
    if (!set->kind.in_flag || set->universe_changes == universe_index_changes())
        return;
    set->universe_changes = universe_index_changes();
    std::vector<UniverseRun> universes = port_universes(set->kind);
    set->changed |= universes != set->own.universes;
    set->own.universes = std::move(universes);
}

void meet(PortSockets *set, PortProgram program)
{
    if (program.inode == set->own.inode) {
        set->still_dealt = true;
        return;
    }
    const auto known = std::ranges::find(set->others, program.inode, &PortProgram::inode);
    if (known == set->others.end()) {
        if (set->others.size() == PROGRAMS_MAX)
            return;
        set->others.push_back(std::move(program));
        set->changed = true;
        return;
    }
    set->changed |=
        !known->answers() || known->places != program.places || known->universes != program.universes;
    *known = std::move(program);
}
} // namespace

void port_agree(PortSockets *set)
{
    set->own.heard = engine_tick;
    follow_universes(set);
    if (!set->changed && engine_tick < set->next_look)
        return;
    set->next_look = engine_tick + LOOK_TICKS;
    set->agreed = port_clock();
    look_around(set);
    set->changed |= !set->still_dealt;
    if (!set->changed && set->nearby.empty())
        return;
    deal(set);
    set->still_dealt = false;
    if (set->changed)
        tell_everybody(*set, PortNote::here);
    else
        tell_those_known(*set);
    set->changed = false;
}

bool port_was_replaced(const PortSockets &set)
{
    return port_clock() - set.agreed > REPLACED_AFTER;
}

void port_take_leave(const PortSockets &set)
{
    if (!set.others.empty())
        tell_everybody(set, PortNote::leaving);
}

bool port_take_note(PortSockets *set, int index, PortDatagram *datagram)
{
    const std::span<const uint8_t> note = datagram->bytes;
    // A socket only ever moves towards the front of the row, and a note for a place behind the row's end
    // comes to any socket: the lowest place that was named here is the right one.
    uint16_t &place = set->own.places[size_t(index)];
    if (const uint16_t named = get_be16(note.data() + PORT_PLACE_AT); named < place) {
        place = named;
        set->changed = true;
    }
    const auto kind = PortNote(note[PORT_NOTE_KIND_AT]);
    if (kind == PortNote::copy && note.size() >= COPY_HEADER) {
        Copied copied;
        memcpy(&copied, note.data() + PORT_NOTE_HEADER, sizeof copied);
        *datagram = {note.subspan(COPY_HEADER), copied.source, copied.adapter};
        return copied.reader == set->own.inode;
    }
    std::optional<PortProgram> program = port_read_introduction(note);
    if (program && kind == PortNote::here)
        meet(set, std::move(*program));
    else if (program && kind == PortNote::leaving)
        set->changed |= std::erase_if(set->others, [&](const PortProgram &other) {
                            return other.inode == program->inode;
                        }) > 0;
    return false;
}

void port_hand_on(const PortSockets &set, const PortDatagram &datagram)
{
    const std::span<const uint8_t> packet = datagram.bytes;
    const int universe =
        set.kind.holds_several ? -1 : port_packet_universe(set.kind, packet.data(), int(packet.size()));
    for (const PortProgram &program : set.others) {
        if (universe >= 0 && !program.listens_to(universe))
            continue;
        const size_t socket = universe < 0 ? 0 : size_t(universe) % program.places.size();
        const Copied copied = {program.inode, datagram.source, datagram.adapter};
        uint8_t header[COPY_HEADER] = {};
        put_be32(header, PORT_PLACE_MARK);
        put_be16(header + PORT_PLACE_AT, program.places[socket]);
        header[PORT_NOTE_KIND_AT] = uint8_t(PortNote::copy);
        memcpy(header + PORT_NOTE_HEADER, &copied, sizeof copied);

        sockaddr_in to = sock_address(own_address(set), set.kind.port);
        iovec parts[] = {{header, sizeof header}, {const_cast<uint8_t *>(packet.data()), packet.size()}};
        const msghdr message = {&to, sizeof to, parts, std::size(parts), nullptr, 0, 0};
        sendmsg(set.fds[0], &message, MSG_DONTWAIT);
    }
}
