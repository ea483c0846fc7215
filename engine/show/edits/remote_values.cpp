// Channel values that come from other consoles.

#include <vector>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/programmer.h"

namespace
{

// What drives a channel stands in the low byte of its word.
constexpr uint32_t source = 0xFF;
constexpr uint32_t nothing = 0xFF;
constexpr uint32_t other_console = 254;

std::vector<uint32_t> remote_channel_values; // of the form of channel_output; empty while there are none

} // namespace

void chan_mark_sync(int channel)
{
    sync_values_changed = true;
    if (chan_valid(channel))
        head_table[channel].sync_flags |= SYNC_VALUE;
}

void chan_set_remote_values(const RemoteChannelValue *values, int count)
{
    remote_channel_values.resize(size_t(channel_count));
    for (int i = 0; i < count; ++i)
        if (chan_valid(values[i].channel))
            remote_channel_values[values[i].channel] = (values[i].value & ~source) | other_console;
}

void chan_clear_remote_values()
{
    remote_channel_values = {};
}

uint32_t chan_value(int channel)
{
    if (!chan_valid(channel))
        return 0;
    const uint32_t word = channel_output[channel];
    if (remote_channel_values.empty() || (word & source) != nothing)
        return word;
    const uint32_t remote = remote_channel_values[size_t(channel)];
    return (remote & source) == other_console ? remote : word;
}
