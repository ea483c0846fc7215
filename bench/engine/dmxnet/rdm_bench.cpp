// The RDM device table: twice the devices may cost 2.3 times as much, and a flood must leave the tick its
// time.
#include <benchmark/benchmark.h>
#include <cstring>
#include <random>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/rdm/device_table.h"

namespace
{

void fill_and_sort_rdm_table(benchmark::State &state)
{
    std::mt19937_64 random(1);
    for (auto _ : state) {
        state.PauseTiming();
        rdm_clear_table();
        state.ResumeTiming();
        for (int i = 0; i < state.range(0); ++i)
            rdm_add_device(RDM_ROUTE_ARTNET, i % 64, 0, random() & RDM_BROADCAST, uint32_t(i % 16), 1, 0, 0);
        rdm_sort_devices();
    }
    rdm_clear_table();
}
BENCHMARK(fill_and_sort_rdm_table)
    ->Name("rdm, fill and sort")
    ->Arg(2500)
    ->Arg(5000)
    ->Unit(benchmark::kMicrosecond);

// As a pass of its own, the worst case: the full table is looked over after each.
void tod_data_into_full_table(benchmark::State &state)
{
    constexpr int HEADER = 28, UIDS = 200;
    std::mt19937_64 random(1);
    uint8_t packet[HEADER + UIDS * RDM_UID_SIZE] = {};
    memcpy(packet, "Art-Net\0\0\x81\0\x0e", 12);
    packet[HEADER - 1] = UIDS;
    for (auto _ : state) {
        for (int i = 0; i < UIDS; ++i)
            rdm_uid_to_bytes(random(), packet + HEADER + i * RDM_UID_SIZE);
        artnet_receive_packet(packet, sizeof packet, 0x02004D0A, nullptr);
    }
    rdm_clear_table();
}
BENCHMARK(tod_data_into_full_table)->Name("rdm, a packet of 200 random UIDs")->Unit(benchmark::kMicrosecond);

} // namespace
