#include "engine/dmxnet/port_programs.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <tuple>

#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/universes.h"

namespace
{
constexpr auto SILENT_TICKS = uint64_t(3 * TICKS_PER_SECOND);
constexpr int LAST_UNIVERSE = 0xFFFF;

// An introduction, behind its header. Both ends run on one machine, so numbers stay as they are in memory.
struct Introduction {
    uint64_t inode;
    uint64_t opened;
    uint16_t watches;
    uint16_t places;
    uint16_t universes; // number of runs of universes
    uint16_t unused;
};

template <typename T> void append(std::vector<uint8_t> *bytes, const T *items, size_t count)
{
    const size_t at = bytes->size();
    bytes->resize(at + count * sizeof(T));
    if (count)
        memcpy(bytes->data() + at, items, count * sizeof(T));
}

template <typename T> std::vector<T> take(std::span<const uint8_t> *bytes, size_t count)
{
    std::vector<T> items(count);
    if (count)
        memcpy(items.data(), bytes->data(), count * sizeof(T));
    *bytes = bytes->subspan(count * sizeof(T));
    return items;
}

// Of several programs that listen to a universe, the one with the strongest claim has it from the kernel.
enum class Claim { stopped_monitor, stopped, monitor, stranger, program };

std::tuple<Claim, uint64_t> claim_of(const PortProgram &program)
{
    const Claim claim = program.answers() ? program.watches ? Claim::monitor : Claim::program
                        : program.watches ? Claim::stopped_monitor
                                          : Claim::stopped;
    return {claim, program.opened};
}

// Finds the program with the strongest claim among those that `takes` is true for. Gives its index,
// or -1 for none. `programs.size()` stands for the strangers, the programs that tell nothing of themselves.
template <typename Takes>
int strongest(std::span<const PortProgram *const> programs, bool strangers, Takes takes)
{
    int best = strangers ? int(programs.size()) : -1;
    std::tuple<Claim, uint64_t> highest = {strangers ? Claim::stranger : Claim::stopped_monitor, 0};
    for (size_t i = 0; i < programs.size(); ++i) {
        if (!takes(*programs[i]) || claim_of(*programs[i]) < highest)
            continue;
        best = int(i);
        highest = claim_of(*programs[i]);
    }
    return best;
}

// The universes where one program may end and another one begin.
std::vector<int> borders(std::span<const PortProgram *const> programs)
{
    std::vector<int> found = {0};
    for (const PortProgram *program : programs)
        for (const UniverseRun &run : program->universes) {
            found.push_back(run.first);
            if (run.last < LAST_UNIVERSE)
                found.push_back(run.last + 1);
        }
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}
} // namespace

bool PortProgram::listens_to(int universe) const
{
    const auto above = std::ranges::upper_bound(universes, universe, {},
                                                [](const UniverseRun &run) { return int(run.first); });
    return above != universes.begin() && std::prev(above)->last >= universe;
}

bool PortProgram::answers() const
{
    return engine_tick - heard <= SILENT_TICKS;
}

uint64_t port_clock()
{
    using namespace std::chrono;
    return uint64_t(duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count());
}

std::vector<UniverseRun> port_universes(const PortKind &kind)
{
    std::vector<int> numbers;
    for (int u = 0; u < universes_in_use(); ++u)
        if (universe_flags[u] & kind.in_flag && universe_flags[u] & (UF_ENABLED | UF_HOT_TAKEOVER))
            numbers.push_back(universe_in_address(u) + kind.first_universe);
    std::ranges::sort(numbers);
    std::vector<UniverseRun> runs;
    for (const int number : numbers) {
        if (number > LAST_UNIVERSE)
            break;
        if (!runs.empty() && number <= runs.back().last + 1)
            runs.back().last = uint16_t(number);
        else
            runs.push_back({uint16_t(number), uint16_t(number)});
    }
    return runs;
}

PortDeal port_share_out(std::span<const PortProgram *const> programs, const std::vector<uint16_t> &strangers)
{
    PortDeal deal;
    for (const PortProgram *program : programs)
        deal.readers.push_back(program->places);
    if (!strangers.empty())
        deal.readers.push_back(strangers);

    deal.rest = strongest(programs, !strangers.empty(), [](const PortProgram &) { return true; });
    // Universes that nobody listens to go to the program with the most sockets, where they crowd out the
    // least. There they also join the program's own universes on both sides into one run: the kernel takes no
    // long lists.
    const auto most_sockets = std::ranges::max_element(deal.readers, {}, &std::vector<uint16_t>::size);
    const int roomiest = int(most_sockets - deal.readers.begin());
    for (const int universe : borders(programs)) {
        const int listener = strongest(programs, !strangers.empty(), [=](const PortProgram &program) {
            return program.listens_to(universe);
        });
        const int reader = listener < 0 ? roomiest : listener;
        if (deal.runs.empty() || deal.runs.back().reader != reader)
            deal.runs.push_back({universe, reader});
    }
    return deal;
}

std::vector<uint8_t> port_introduce(const PortProgram &program, PortNote kind)
{
    const Introduction fields = {program.inode,
                                 program.opened,
                                 program.watches,
                                 uint16_t(program.places.size()),
                                 uint16_t(program.universes.size()),
                                 0};
    std::vector<uint8_t> note(PORT_NOTE_HEADER);
    put_be32(note.data(), PORT_PLACE_MARK);
    note[PORT_NOTE_KIND_AT] = uint8_t(kind);
    append(&note, &fields, 1);
    append(&note, program.places.data(), program.places.size());
    append(&note, program.universes.data(), program.universes.size());
    return note;
}

std::optional<PortProgram> port_read_introduction(std::span<const uint8_t> note)
{
    if (note.size() < PORT_NOTE_HEADER + sizeof(Introduction))
        return {};
    note = note.subspan(PORT_NOTE_HEADER);
    const Introduction fields = take<Introduction>(&note, 1).front();
    if (!fields.places || fields.places > PORT_SOCKETS_MAX || fields.universes > MAX_UNIVERSES ||
        note.size() != fields.places * sizeof(uint16_t) + fields.universes * sizeof(UniverseRun))
        return {};
    PortProgram program = {fields.inode, fields.opened, fields.watches != 0};
    program.places = take<uint16_t>(&note, fields.places);
    program.universes = take<UniverseRun>(&note, fields.universes);
    program.heard = engine_tick;
    return program;
}
