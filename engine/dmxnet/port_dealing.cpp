/*
 * Writes a small socket filter that tells the kernel which socket gets a packet, and attaches it.
 * The constructor of Program emits the steps in the order in which they run: notes that name their
 * place, packets without levels, the universe, a search through the runs, and a block for each
 * reader that picks one of its sockets. port_packet_universe reads the universe in the same way
 * outside the kernel.
 */
#include "engine/dmxnet/port_dealing.h"

#include <span>

#include <linux/filter.h>
#include <sys/socket.h>

#include "engine/foundation/wire/wire.h"

namespace
{
// The kernel's program in the making. Its jumps only lead forward.
class Program
{
public:
    Program(const PortKind &kind, const PortDeal &deal) : kind(kind), deal(deal)
    {
        give_addressed();
        give_rest();
        load_universe();
        find_reader(deal.runs);
        for (size_t reader = 0; reader < deal.readers.size(); ++reader)
            give_reader(int(reader));
    }

    bool attach(int fd)
    {
        sock_fprog program = {uint16_t(code.size()), code.data()};
        return !setsockopt(fd, SOL_SOCKET, SO_ATTACH_REUSEPORT_CBPF, &program, sizeof program);
    }

private:
    struct Jump {
        size_t at;
        int reader;
    };

    void add(int operation, uint32_t value = 0) { code.push_back(BPF_STMT(uint16_t(operation), value)); }
    // Skips the next `when_true` instructions when the comparison with `value` holds, else `when_false`.
    void skip_if(int comparison, uint32_t value, uint8_t when_true, uint8_t when_false)
    {
        code.push_back(BPF_JUMP(uint16_t(BPF_JMP | comparison | BPF_K), value, when_true, when_false));
    }
    size_t jump()
    {
        add(BPF_JMP | BPF_JA);
        return code.size() - 1;
    }
    // The distance counts from the instruction after the jump. A jump at 10, with 15 instructions
    // so far, gets 4 and lands on 15, the one added next.
    void land(size_t jump) { code[jump].k = uint32_t(code.size() - jump - 1); }

    // A load past the packet's end would end the program with 0, which is a place, too.
    void need_length(int length)
    {
        add(BPF_LD | BPF_W | BPF_LEN);
        skip_if(BPF_JGE, uint32_t(length), 1, 0);
        add(BPF_RET | BPF_K, deal.readers[size_t(deal.rest)].front());
    }

    void give_addressed()
    {
        need_length(PORT_PLACE_AT + 2);
        add(BPF_LD | BPF_W | BPF_ABS, 0);
        skip_if(BPF_JEQ, PORT_PLACE_MARK, 0, 2);
        add(BPF_LD | BPF_H | BPF_ABS, PORT_PLACE_AT);
        add(BPF_RET | BPF_A);
    }

    void give_rest()
    {
        need_length(kind.offset + 2);
        add(BPF_LD | BPF_H | BPF_ABS, uint32_t(kind.mark_offset));
        skip_if(BPF_JEQ, kind.mark, 1, 0);
        add(BPF_RET | BPF_K, deal.readers[size_t(deal.rest)].front());
    }

    // A load of two bytes would take the high byte first, so the bytes are loaded singly.
    // Pathport's 0x04 0x00 gives 1024, and shifted by 9 universe 2.
    void load_universe()
    {
        const int high = kind.offset + kind.low_byte_first;
        add(BPF_LD | BPF_B | BPF_ABS, uint32_t(high));
        add(BPF_ALU | BPF_LSH | BPF_K, 8);
        add(BPF_MISC | BPF_TAX);
        add(BPF_LD | BPF_B | BPF_ABS, uint32_t(kind.offset + !kind.low_byte_first));
        add(BPF_ALU | BPF_OR | BPF_X);
        add(BPF_ALU | BPF_RSH | BPF_K, uint32_t(kind.shift));
    }

    // Needs at least one run, in ascending order. With runs from 0, 10 and 20, universe 15 is
    // compared with 10, then with 20, and ends at the second run.
    void find_reader(std::span<const PortDeal::Run> runs)
    {
        if (runs.size() == 1) {
            jumps.push_back({jump(), runs.front().reader});
            return;
        }
        const size_t half = runs.size() / 2;
        skip_if(BPF_JGE, uint32_t(runs[half].first), 0, 1);
        // A comparison can skip 255 instructions at most, hence the separate jump.
        const size_t upper = jump();
        find_reader(runs.first(half));
        land(upper);
        find_reader(runs.subspan(half));
    }

    // Spreads the universes over a program's sockets.
    void give_reader(int reader)
    {
        for (const Jump &jump : jumps)
            if (jump.reader == reader)
                land(jump.at);
        const std::vector<uint16_t> &places = deal.readers[size_t(reader)];
        // With three sockets, universe 7 leaves 1 and goes to places[1]. The last place needs no
        // comparison. The list must not be empty, as its size is the divisor.
        add(BPF_ALU | BPF_MOD | BPF_K, uint32_t(places.size()));
        for (size_t i = 0; i + 1 < places.size(); ++i) {
            skip_if(BPF_JEQ, uint32_t(i), 0, 1);
            add(BPF_RET | BPF_K, places[i]);
        }
        add(BPF_RET | BPF_K, places.back());
    }

    const PortKind &kind;
    const PortDeal &deal;
    std::vector<sock_filter> code;
    std::vector<Jump> jumps;
};
} // namespace

int port_packet_universe(const PortKind &kind, const uint8_t *packet, int length)
{
    if (length < kind.offset + 2 || get_be16(packet + kind.mark_offset) != kind.mark)
        return -1;
    const uint8_t *at = packet + kind.offset;
    return (kind.low_byte_first ? get_le16(at) : get_be16(at)) >> kind.shift;
}

bool port_deal(int fd, const PortKind &kind, const PortDeal &deal)
{
    return Program(kind, deal).attach(fd);
}
