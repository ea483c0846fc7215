#include "sceniva/scene/msex/client.h"

#include <atomic>

std::recursive_mutex media_mutex;

static MsexSlot msex_slots[MEDIA_SERVERS];
static std::atomic<unsigned> client_resets;

MsexSlot &msex_slot(int slot)
{
    MsexSlot &row = msex_slots[slot];
    if (const unsigned resets = client_resets; std::exchange(row.resets, resets) != resets) {
        row.libraries.clear();
        row.elements.clear();
    }
    return row;
}

void msex_client_reset()
{
    ++client_resets;
}

bool msex_speaks(const MediaServerEntry &entry)
{
    return entry.is_local() || entry.type == MEDIA_TYPE_MSEX || entry.type == MEDIA_TYPE_MSEX_2 ||
           entry.type == MEDIA_TYPE_ONE_OUTPUT;
}

std::vector<int> msex_output_slots(uint32_t address)
{
    const std::lock_guard lock(media_preview_lock);
    std::vector<int> outputs;
    for (int slot = 0; slot < MEDIA_SERVERS; ++slot) {
        const MediaServerEntry &entry = media_servers[slot];
        if (entry.type == MEDIA_TYPE_ONE_OUTPUT && entry.has(MEDIA_ENABLED) && entry.address == address)
            outputs.push_back(slot);
    }
    return outputs;
}
